/*
 * Prints one order into a preview and lets the user pick an order field from a tree. For printing,
 * the stored layout and an adapter for the order data are combined, the pages are laid out, and
 * problems such as cut texts are reported before the preview opens. The field dialog lists groups
 * with their fields below them and returns the choice as group and field joined by a dot.
 */
#include "catalogprint/forms/order_list_print.h"

#include "catalogprint/forms/catalogue_print.h"
#include "catalogprint/orders/order_print_config.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/plugin_filter.h"
#include "print/page_engine.h"
#include "print/text_object.h"
#include "ui/data_tree.h"
#include "ui/dialog_frame.h"
#include "ui/vak_form.h"

namespace
{
// Attached to the items of fields but not to those of groups, which is how the dialog tells them
// apart.
struct OrderFieldKey : TreeItemData {
    explicit OrderFieldKey(const QString &key) : key(key) {}
    const QString key;
};

class TFormDlgSelectBestellFeld : public TVakForm
{
public:
    // Fills the tree once with the fields that the adapter offers for fieldKind. A field without a
    // caption appears under its plain name, so it can still be chosen.
    TFormDlgSelectBestellFeld(QObject *owner, const TVakBestellListeBase &adapter, int fieldKind)
        : TVakForm(owner), m_tree(new DataTree), m_key(new QLabel)
    {
        setObjectName(u"FormDlgSelectBestellFeld"_s);
        setWindowTitle(u"!!Wählen Sie das gewünschte Feld aus"_s);
        m_tree->setObjectName(u"TreeView"_s);
        m_key->setObjectName(u"Label1"_s);
        m_tree->OnSelect = [this] { m_key->setText(GetSelectedKey()); };
        m_tree->OnActivate = [this](DataTreeItem &) {
            // Activating a group yields an empty key and must not close the dialog.
            if (!GetSelectedKey().isEmpty())
                accept();
        };
        QVBoxLayout *layout = LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}));
        layout->addWidget(m_tree);
        layout->addWidget(m_key);
        ResizeToText(70, 26);
        PrepareLayout();
        for (const QString &group : adapter.GetFieldGroups(fieldKind)) {
            DataTreeItem *top = m_tree->Add(nullptr, adapter.GetGroupCaption(group));
            for (const QString &field : adapter.GetGroupFields(group, fieldKind)) {
                const QString caption = adapter.GetFieldCaption(group, field, GetViewerLanguage());
                m_tree->Add(top, caption.isEmpty() ? field : caption, {},
                            std::make_unique<OrderFieldKey>(group + u'.' + field));
            }
        }
    }

    // Walks the whole tree for an exact match. An empty or unknown key leaves the selection alone.
    void Preselect(const QString &key)
    {
        for (QTreeWidgetItemIterator it(m_tree); *it; ++it) {
            auto *item = static_cast<DataTreeItem *>(*it);
            const auto *field = item->Get<OrderFieldKey>();
            if (field && field->key == key) {
                m_tree->Reveal(*item);
                return;
            }
        }
    }

    // Empty without a selection and also for a group, so callers treat both as no choice.
    QString GetSelectedKey() const
    {
        const DataTreeItem *item = m_tree->GetSelectedItem();
        const auto *field = item ? item->Get<OrderFieldKey>() : nullptr;
        return field ? field->key : QString();
    }

private:
    DataTree *const m_tree;
    QLabel *const m_key;
};

// Searches depth first, testing the object itself before its children, and returns the first match
// or null. The result belongs to the layout.
const TPrintDataTextObject *FindTextWithRoom(const TPrintConfigBaseObject &object)
{
    const auto *text = dynamic_cast<const TPrintDataTextObject *>(&object);
    if (text && text->HasPagesOfRoom())
        return text;
    for (int i = 0; i < object.GetChildCount(); ++i) {
        if (const TPrintDataTextObject *found = FindTextWithRoom(object.GetChild(i)))
            return found;
    }
    return nullptr;
}

// Takes the list by value because it is changed here. If the group caption were "Misc", the name
// "Misc Note" would be shown as "Note".
void TellCutTexts(const TPrintConfigBestell &layout, QStringList texts)
{
    texts.removeDuplicates();
    // Layouts name their texts after the group of the field, too, which says nothing to those who print.
    const QString group = layout.GetAdapter().GetGroupCaption(u"MISC"_s) + u' ';
    texts.replaceInStrings(group, QString());
    QString message = TranslateText(u"!!Diese Texte haben im Layout nicht genug Platz und sind abgeschnitten."_s);
    // The advice names a text of this very layout, so it is left out when none has room for long
    // texts.
    if (const TPrintDataTextObject *text = FindTextWithRoom(layout))
        message +=
            u' ' +
            TranslateText(u"!!Platz für lange Texte hat \"%1\"."_s).arg(QString(text->Name->Value).remove(group));
    MessageDialogWithLines(message, texts, mtWarning, {mbOK}, mbOK);
}
} // namespace

QString ChooseOrderField(TVakBestellListeBase &adapter, const QString &current, int fieldKind)
{
    TFormDlgSelectBestellFeld form(TVakForm::GetMainForm(), adapter, fieldKind);
    form.Preselect(current);
    return form.ShowModal() ? form.GetSelectedKey() : QString();
}

// Raises an exception for an unknown order before a message or the preview appears. When nothing
// was printed or the run was cancelled it returns without showing pages.
void PrintOrderList(TVakForm &owner, const QString &orderKey, bool asOrder, const QString &number)
{
    TVakConfig &config = owner.GetConfig();
    const auto layout = MakePrintObject<TPrintConfigBestell>();
    layout->LoadStored(config);
    std::unique_ptr<TVakBestellListeBase> adapter = NewOrderListAdapter(config);
    // The adapter is moved into the data object below, so it gets its visObject while the local
    // pointer still owns it.
    adapter->VisObject = &owner.GetVisObject();
    TPrintDataObjectBestell data(
        {.dbs = &owner.GetDbs(), .visObject = &owner.GetVisObject(), .plugins = owner.GetFilterWrapper()},
        std::move(adapter));
    data.OrderKey = orderKey;
    data.AsOrder = asOrder;
    data.Language = owner.GetViewerLanguage();
    TCVVPEngine engine;
    engine.SetTitle(TranslateText(asOrder ? u"!!Bestellung"_s : u"!!Angebot"_s) + u' ' +
                    (number.isEmpty() ? orderKey : number));
    data.KeepsWholeTexts = true;
    const bool printed = LayOutPages(*layout, data, engine);
    if (data.GetOrderType() < 0)
        throw CVException(TranslateText(u"!!Es gibt keine solche Bestellung."_s));
    if (printed && !data.CutTexts.isEmpty())
        TellCutTexts(*layout, data.CutTexts);
    // The note has to be in the engine before Preview is called.
    if (!data.HasOwnAddress())
        engine.PreviewNote =
            TranslateText(u"!!Hier fehlt der Absender oder der Empfänger. Eintragen können Sie beide im Menü Datei, "
                          "\"Adressen für Bestellungen\"."_s);
    if (printed)
        engine.Preview(true);
}
