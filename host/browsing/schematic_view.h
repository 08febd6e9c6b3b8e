#pragma once

#include "catalog/schematics.h"

#include <QTimer>
#include <QWidget>

class DataGrid;
class DrawingPanel;
class PluginLibrary;
class QLabel;
class QTabBar;
class QToolButton;
class TVakForm;

// The open circuit diagram: its sheets, its items and, of the selected one, the parts that it is and the assemblies
// that have them or whose drawings show it. A row marks its place in the drawing, a click there selects the row.
class SchematicView : public QWidget
{
    Q_OBJECT

public:
    // The form gives the catalogue. It owns the view.
    SchematicView(TVakForm &form, const PluginLibrary &library);

    // An assembly whose drawing shows the item under that designation.
    std::function<void(const VersionedKey &assembly, const VersionedKey &drawing, const QString &designation)> OnOpen;
    // One whose parts list has the part.
    std::function<void(const VersionedKey &assembly, const VersionedKey &part)> OnOpenPart;
    // Whether it belongs to what is open.
    std::function<bool(const VersionedKey &assembly)> OnIsOffered;

    // The entry of the structure that shows a diagram, in the user's language where there are several. Empty when the
    // record filter hides it.
    TVakRecord FindEntry(const VersionedKey &schema) const;
    // These do nothing for the diagram that is open already. False when there is none.
    bool ShowSchematic(const VersionedKey &entry);
    bool ShowSchematic(const TVakRecord &entry);
    VersionedKey GetSchema() const { return m_entry.GetKey(u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s); }
    // Of the open diagram.
    bool SelectItem(const QString &type, const QString &id);
    // After a change of the language, the filter or the database.
    void Close();

private:
    struct Item {
        TVakRecord row;
        QStringList texts; // by column; read when the row is shown
    };

    TVakRecord ChooseEntry(const QString &numberField, const QString &versionField, const VersionedKey &key) const;
    void ReadSheets();
    void ReadItems();
    void ShowSheet(int index);
    QString ItemText(int row, int column);
    void ItemSelected();
    void ShowParts();
    TVakRecords ReadParts(const TVakRecord &item);
    void AddAssemblies();
    void AddAssembliesThatShow(const TVakRecord &item);
    void AddAssembliesWithParts();
    void OpenAssembly(int part);
    void OfferDocument();
    void ShowDocument();

    TVakForm &m_form;
    const PluginLibrary &m_library;
    TVakRecord m_entry; // of ESCHEMAENTRY
    std::optional<TEDocuSchematic> m_schematic;
    TVakRecords m_sheets;
    std::vector<Item> m_items;
    QStringList m_shownItems;              // on the sheet, by type and id
    TVakRecords m_parts;                   // of the selected item
    QList<VersionedKey> m_mechanicalParts; // the same ones in the parts catalogue
    QTimer m_rest; // since it was selected: to find its assemblies takes a second in a large catalogue
    QLabel *const m_heading;
    QToolButton *const m_document;
    QTabBar *const m_sheetTabs;
    DrawingPanel *const m_drawing;
    DataGrid *const m_itemList;
    DataGrid *const m_partList;
};
