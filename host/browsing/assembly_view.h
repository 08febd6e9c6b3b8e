#pragma once

#include "db/catalogue_db.h"
#include "db/model/navigation_path.h"

#include <QWidget>

class DataGrid;
class DrawingPanel;
class NotesPanel;
class PluginLibrary;
class RelatedPanels;
struct EntryDocuments;
struct ImageVariant;
struct TGearLink;
class QLabel;
class QTabBar;
class QToolButton;
class TCVImageView;
class TVakForm;

// A drawing of the pool as it is stored. The type is that for DrawingPanel.
struct PoolDrawing {
    QByteArray file;
    QString type;
};
PoolDrawing ReadPoolDrawing(TVakDbs &database, const VersionedKey &image, const ImageVariant &variant);
// A hotspot as it looks in drawings of that type of list.
TGearLink MakeHotspotLink(const TVakRecord &hotspot, const TEbenenDaten &level);
// What the catalogue sets for viewers of drawings.
void ApplyViewerSettings(TVakConfig &config, TCVImageView &view);

// The drawing beside a parts list.
struct ShownDrawing {
    int sheet = -1; // which one of the assembly; -1: there is none
    QRectF part;    // that is seen, as shares of its sides
    QImage model;   // as it is turned; null for a flat drawing
};

// The open assembly: its parts list, as the catalogue configures it for this type of list, and its drawings. A row
// marks its place in the drawing, a click there selects the row. Beside the list stands what the library knows about
// the row.
class AssemblyView : public QWidget
{
    Q_OBJECT

public:
    // The form gives the catalogue. It owns the view.
    AssemblyView(TVakForm &form, const PluginLibrary &library);

    // Of an assembly in the list; the number is that of its entry.
    std::function<void(const VersionedKey &assembly, const QString &runningNumber)> OnOpen;
    std::function<void(const QString &language, const VersionedKey &document, int page)> OnDocument;

    // The last one of the path. When it is shown already, row, sheet and zoom stay.
    void ShowAssembly(const TNavigationPath &path);
    // The next one is shown from its beginning, with its drawing read anew.
    void Forget();
    const TNavigationPath &GetPath() const { return m_path; }
    TNavigationPath GetWholePath() const; // from the top of the catalogue
    const VersionedKey &GetAssembly() const { return m_assembly; }
    // The first entry of that part or assembly; false when there is none.
    bool SelectMaterial(const VersionedKey &material);
    VersionedKey GetSelectedPart() const; // empty for none
    QString GetSelectedEntry() const;     // its running number; empty for none
    ShownDrawing GetShownDrawing() const;
    void SetPartsListMenu(QMenu *menu);
    // Offers to order the selected part: a button, a key and a menu of the parts list. The parts come as the basket
    // takes them.
    void AllowOrders(std::function<void(const TVakRecords &parts)> order);
    // Marks the place in the drawing, which is that of a sheet, that has this text or what stands before its first
    // blank.
    void MarkPlace(const VersionedKey &drawing, const QString &text);

private:
    struct Row {
        TVakRecord katalog;
        QStringList texts; // by column, the mark of documents last; read when the row is shown
    };
    struct Sheet {
        QString number;
        VersionedKey image;
    };
    struct DrawingKey {
        VersionedKey image;
        QString language;
        QString usage;

        bool operator==(const DrawingKey &) const = default;
    };

    void OpenAssembly(int row); // nothing happens for a part
    void ShowColumns();
    void FitColumns();
    QString CellText(int row, int column);
    void ReadTexts(int firstRow); // and those of the next rows, which are mostly shown, too
    EntryDocuments GetDocuments(int row) const;
    void ShowDocuments(int row);
    QString GetValue(int row, const QString &field) const; // of the parts list, as "TABLE.FIELD"
    const QString &GetKeyField() const;                    // whose value the links of the drawing have
    QList<std::pair<QString, QString>> DescribeRow(int row, bool TStuecklistenFeld::*isShown);
    void ChooseValue(int column);
    void FilterRows();
    QString GetHint(const TGearLink &link);
    void ReadSheets(const QString &firstSheet);
    void ShowSheet(int index);
    void ScrollSheets(int offset);
    void RowSelected();
    void ShowSheetOf(int row);
    bool CanOrder(int row) const;
    TVakRecord GetOrderedPart(int row) const;
    void ShowRelated(int row);
    int FindPosition(const QString &position) const; // -1 when no entry has it
    void SelectPosition(const QString &position);
    void OpenPlace(const TGearLink &link); // or what its text refers to

    TVakForm &m_form;
    const PluginLibrary &m_library;
    TNavigationPath m_path;
    VersionedKey m_assembly;
    TEbenenDaten m_level;
    std::vector<Row> m_rows;
    std::map<int, QString> m_columnFilter; // by column the value that is left
    std::vector<Sheet> m_sheets;
    DrawingKey m_shownDrawing;
    QLabel *const m_heading;
    QToolButton *const m_orderButton;
    QAction *const m_order;
    QLabel *const m_replacement;  // what can come in the place of the selected part
    QLabel *const m_headingLines; // the customer's
    QTabBar *const m_sheetTabs;
    DrawingPanel *const m_drawing;
    QLabel *const m_noDrawing;
    DataGrid *const m_list;
    RelatedPanels *const m_related;
    NotesPanel *const m_notes;
};
