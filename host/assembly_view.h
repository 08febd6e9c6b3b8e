#pragma once

#include "db/catalogue_db.h"
#include "db/model/navigation_path.h"

#include <QWidget>

class DataGrid;
class DrawingPanel;
struct TGearLink;
class QLabel;
class QTabBar;
class TVakForm;

// The entries that pass the record filter, in their order, and the type of the list.
TVakRecords ReadPartsList(TVakDbs &database, const TModuleId &assembly, TEbenenDaten &level);
// The assembly that an entry stands for; without a name for parts.
inline TModuleId GetInnerAssembly(const TVakRecord &entry)
{
    return {entry.Value(QStringLiteral("K_SACH")), entry.Value(QStringLiteral("K_SVER")), {}};
}

// The open assembly: its parts list, as the catalogue configures it for this type of list, and its drawings. A row
// marks its place in the drawing, a click there selects the row.
class AssemblyView : public QWidget
{
    Q_OBJECT

public:
    // The form gives the catalogue. It owns the view.
    explicit AssemblyView(TVakForm &form);

    std::function<void(const TModuleId &assembly)> OnOpen; // of an assembly in the list

    void ShowAssembly(const TModuleId &assembly);
    const TModuleId &GetAssembly() const { return m_assembly; }
    // The first entry of that part or assembly; false when there is none.
    bool SelectMaterial(const QString &number, const QString &version);

private:
    struct Row {
        TVakRecord katalog;
        QStringList texts; // by column; read when the row is shown
    };
    struct Sheet {
        QString number;
        QString image;
        QString imageVersion;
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
    TModuleId m_assembly;
    TEbenenDaten m_level;
    std::vector<Row> m_rows;
    std::vector<Sheet> m_sheets;
    QLabel *const m_heading;
    QTabBar *const m_sheetTabs;
    DrawingPanel *const m_drawing;
    DataGrid *const m_list;
};
