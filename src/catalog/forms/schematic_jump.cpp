/*
 * Resolves a reference either to an assembly of the catalogue or to an item of a circuit diagram,
 * depending on what IsElectricalReference says. An assembly is handed back to the caller, while an
 * item is shown by a command to the host program. A single hit is taken at once, and several hits
 * open a dialog with a grid. The check without a dialog uses the same searches as the jump itself,
 * so both go by the same hits.
 */
#include "catalog/forms/schematic_jump.h"

#include "hostlink/host_link.h"
#include "hostlink/related_info.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"

#include "base/html_snippets.h"

#include <QPushButton>
#include <QVBoxLayout>

namespace
{
void ShowSchematicItemInHost(const TEDocuFromMechanikLink &item)
{
    // The order is fixed: the command, the values of the diagram's key, then type and id of the
    // item. AddLink looks the item up by the same values in the same order.
    SendHostCommand(QStringList(u"ED"_s) + item.schema.Values() << item.itemType << item.itemId);
}

// Lets the user choose between items of circuit diagrams. The program shows the one that is chosen.
class TFormMechToEDocuPanel : public TVakForm
{
public:
    explicit TFormMechToEDocuPanel(QObject *owner) : TVakForm(owner), m_grid(new TCVStringGrid)
    {
        setObjectName(u"FormMechToEDocuPanel"_s);
        setWindowTitle(u"!!Verweis zum Schaltplan"_s);
        m_grid->setObjectName(u"GridLinks"_s);
        m_grid->SetMultiSelect(false);
        m_grid->OnActivate = [this](int row) { GoToLink(row); };
        m_grid->OnLink = [this](int row, int, const QString &) { GoToLink(row); };
        auto *panel = new QWidget;
        panel->setObjectName(u"PanelMain"_s);
        (new QVBoxLayout(panel))->addWidget(m_grid);
        (new QVBoxLayout(this))->setContentsMargins({});
        SetMainPanel(panel);
        PrepareLayout();
        ResizeToText(130, 15);
    }

    // The path leads to the assembly that the reference is in.
    void ShowLinks(const TEDocuFromMechanikLinks &links, const QString &language, const TNavigationPath &path)
    {
        // Rows and links belong together by index, so both are emptied at the same time.
        m_links.clear();
        m_grid->Clear();
        m_grid->SetColumns(
            {{u"!!Nummer"_s}, {u"!!Bezeichnung"_s}, {u"!!Seitennummer"_s}, {u"!!Seitentitel"_s}, {u"!!Schaltplan"_s}});
        for (const TEDocuFromMechanikLink &link : links)
            AddLink(link, language, path);
        m_grid->FitColumns();
        // When all items were missing from the database the grid is empty and there is no row to
        // select.
        if (!m_links.isEmpty())
            m_grid->SelectRow(0);
    }

private:
    // Unless the item is missing.
    void AddLink(const TEDocuFromMechanikLink &link, const QString &language, const TNavigationPath &path)
    {
        TVakRecord item;
        // Returns before anything is added to m_links or the grid, so a missing item does not
        // shift the indexes of those that follow.
        if (!GetDbs().GetRecord(item, u"EITEMS"_s,
                                {u"EI_SCHEMA"_s, u"EI_SCHEMAVER"_s, u"EI_ITEMTYPE"_s, u"EI_ITEMID"_s},
                                link.schema.Values() << link.itemType << link.itemId))
            return;
        TEDocuSchematic schematic(GetDbs(), link.schema);
        const auto textOf = [&](const QString &field) {
            return schematic.TranslateText(item.Value(field), GetDataBaseLanguage());
        };
        // Built once and used for all rows. The target "item" is only a placeholder, since OnLink
        // ignores it and goes by the row. The envelope is removed because the snippet becomes part
        // of a larger piece of HTML.
        static const QString arrow =
            u"<a href=\"item\">"_s + StripHtmlEnvelope(ImageHtmlSnippet(u"ImgLink_11"_s)) + u"</a>"_s;
        // Only the name is encoded. The arrow is markup already and would show up as text if it
        // were encoded along with it.
        const QString number = HtmlEncodeText(textOf(u"EI_NAME"_s) + u' ', true, true);
        QString sheet, place;
        // An item without a position in the diagram is still offered, with sheet number and sheet
        // title left empty.
        const bool isPlaced = FindItemMainPosition(GetDbs(), link, sheet, place);
        m_links << link;
        m_grid->AddRow({EncloseInHtml(number + arrow), TextToHtml(textOf(u"EI_DESCRIPTION"_s)),
                        isPlaced ? TextToHtml(schematic.GetSheetName(sheet, language)) : QString(),
                        isPlaced ? TextToHtml(schematic.GetSheetTitle(sheet, language)) : QString(),
                        TextToHtml(schematic.GetSchematicTitle(language, &path))});
    }

    // Used for a double function: activating a row and clicking its link. The command is sent
    // before the dialog closes, and the form that owns the related information hears of it last.
    void GoToLink(int row)
    {
        ShowSchematicItemInHost(m_links.at(row));
        accept();
        NotifyOwningRelatedInfoForm(this);
    }

    TCVStringGrid *const m_grid;
    TEDocuFromMechanikLinks m_links; // by row
};

// Lets the user choose between assemblies, whose headers it gets.
class TFormSelectSeriall : public TVakForm
{
public:
    // Adds one row for each assembly in the given order, without leaving any out, so the selected
    // row is also the index into the list of the caller.
    TFormSelectSeriall(QObject *owner, const TVakRecords &assemblies) : TVakForm(owner), m_grid(new TCVStringGrid)
    {
        setObjectName(u"FormSelectSeriall"_s);
        setWindowTitle(u"!!Auswahl Serienstand"_s);
        m_grid->setObjectName(u"gridResults"_s);
        m_grid->SetMultiSelect(false);
        m_grid->SetColumns({{u"!!Baugruppe"_s}, {u"!!Funktion"_s}, {u"!!Benennung"_s}});
        for (const TVakRecord &assembly : assemblies) {
            const VersionedKey material = assembly.GetKey(u"K_MATNR"_s, u"K_MVER"_s);
            m_grid->AddRow({material.number, assembly.Value(u"K_FUNKTION"_s),
                            GetDbs().GetMaterialText(material, GetDataBaseLanguage(), true)});
        }
        m_grid->OnActivate = [this](int) { accept(); };
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        // The caller uses the selected row as an index, so OK is available only while there is
        // one. The handler is in place before the first row is selected below.
        m_grid->OnSelect = [this, ok = buttons->GetButton(btOK)] { ok->setEnabled(GetSelectedRow() >= 0); };
        LayOutDialog(this, new TCVTitle(u"!!Bitte wählen Sie eine Baugruppe aus"_s), buttons)->addWidget(m_grid);
        PrepareLayout();
        ResizeToText(70, 20);
        m_grid->FitColumns();
        m_grid->SelectRow(0);
    }

    int GetSelectedRow() const { return m_grid->GetSelectedRow(); }

private:
    TCVStringGrid *const m_grid;
};

// False means that nothing was found or that the user closed the choice without picking an item.
// The host gets its command in here or in the dialog, so the caller has nothing more to do on
// true.
bool ShowItem(TVakForm &mainWindow, const QString &reference, const TNavigationPath &path)
{
    const TEDocuFromMechanikLinks items = FindLinkedItems(mainWindow.GetDbs(), reference, path);
    if (items.isEmpty())
        return false;
    if (items.size() == 1) {
        ShowSchematicItemInHost(items.first());
        return true;
    }
    TFormMechToEDocuPanel choice(&mainWindow);
    choice.ShowLinks(items, mainWindow.GetDataBaseLanguage(), path);
    return choice.ShowModal();
}
} // namespace

// An electrical reference is looked up by the path, any other as a function starting from the
// assembly. For each kind one hit is enough.
bool CheckDestinationModule(TVakDbs &database, const VersionedKey &assembly, const TNavigationPath &path,
                            const QString &reference)
{
    if (IsElectricalReference(reference))
        return !FindLinkedItems(database, reference, path).isEmpty();
    return FindAssembliesByFunction(database, assembly, reference).Count() > 0;
}

// The destination is written only when an assembly has been settled on. With an electrical
// reference, on cancel and without a hit it keeps the value the caller gave it, so a caller that
// wants to tell these cases apart should pass it in empty.
bool SelectDestinationModule(TVakForm &mainWindow, const VersionedKey &assembly, const TNavigationPath &path,
                             const QString &reference, VersionedKey &destination)
{
    if (IsElectricalReference(reference))
        return ShowItem(mainWindow, reference, path);
    const TVakRecords assemblies = FindAssembliesByFunction(mainWindow.GetDbs(), assembly, reference);
    // Stays 0 if there is only one assembly, which is then taken without asking.
    int chosen = 0;
    if (assemblies.Count() > 1) {
        TFormSelectSeriall choice(&mainWindow, assemblies);
        if (!choice.ShowModal())
            return false;
        chosen = choice.GetSelectedRow();
    }
    // Also covers an empty result: with no assemblies 0 >= 0 holds, and GetRecord is not reached.
    if (chosen >= assemblies.Count())
        return false;
    // The key of the assembly itself comes from K_VARI and K_VER. The dialog shows K_MATNR
    // instead, which is the material number and does not serve as destination.
    destination = assemblies.GetRecord(chosen).GetKey(u"K_VARI"_s, u"K_VER"_s);
    return true;
}
