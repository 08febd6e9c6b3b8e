#pragma once

#include "db/catalogue_db.h"

#include <QWidget>

class DataGrid;
class DrawingPanel;
struct TGearLink;
class QLabel;
class QTabBar;
class TVakForm;

// The entries that pass the record filter, in their order, and the type of the list.
TVakRecords ReadPartsList(TVakDbs &database, const VersionedKey &assembly, TEbenenDaten &level);
// The assembly that an entry stands for; empty for parts.
inline VersionedKey GetInnerAssembly(const TVakRecord &entry)
{
    return entry.GetKey(QStringLiteral("K_SACH"), QStringLiteral("K_SVER"));
}

// The open assembly: its parts list, as the catalogue configures it for this type of list, and its drawings. A row
// marks its place in the drawing, a click there selects the row.
class AssemblyView : public QWidget
{
    Q_OBJECT

public:
    // The form gives the catalogue. It owns the view.
    explicit AssemblyView(TVakForm &form);

    std::function<void(const VersionedKey &assembly)> OnOpen; // of an assembly in the list

    void ShowAssembly(const VersionedKey &assembly);
    const VersionedKey &GetAssembly() const { return m_assembly; }
    // The first entry of that part or assembly; false when there is none.
    bool SelectMaterial(const VersionedKey &material);

private:
    struct Row {
        TVakRecord katalog;
        QStringList texts; // by column; read when the row is shown
    };
    struct Sheet {
        QString number;
        VersionedKey image;
    };

    void OpenAssembly(int row); // nothing happens for a part
    QString CellText(int row, int column);
    QString GetValue(int row, const QString &field) const; // of the parts list, as "TABLE.FIELD"
    QString PositionHint(const QString &position) const;
    void ReadSheets();
    void ShowSheet(int index);
    void ScrollSheets(int offset);
    TGearLink MakeLink(const TVakRecord &record) const; // of the table LINKS
    void RowSelected();
    void SelectPosition(const QString &position);

    TVakForm &m_form;
    VersionedKey m_assembly;
    TEbenenDaten m_level;
    std::vector<Row> m_rows;
    std::vector<Sheet> m_sheets;
    QLabel *const m_heading;
    QTabBar *const m_sheetTabs;
    DrawingPanel *const m_drawing;
    DataGrid *const m_list;
};
