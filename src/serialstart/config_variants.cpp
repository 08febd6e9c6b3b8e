/*
 * Two lists of configuration variants share one layout here: a modal dialog over all variants, and
 * an embeddable form over those with settings below one key. The form's New opens the dialog
 * through ChooseVariant, keeps the chosen name in NewVariants and refills itself, since the dialog
 * may also have created or deleted variants. Deleting in the dialog removes a whole variant,
 * deleting in the form just the settings below its key. Both ask through MayDelete first and read
 * the configuration anew afterwards. The form needs its key before its list can be filled.
 */
#include "serialstart/config_variants.h"

#include "ui/dialog_frame.h"
#include "ui/grid_commands.h"
#include "ui/message_dialogs.h"

#include "base/translation.h"

#include <QListWidget>

namespace
{
// The list with its buttons at the right. Returns the command that deletes.
QAction *LayOutList(QBoxLayout &layout, QListWidget *list, const std::function<void()> &create,
                    const std::function<void()> &remove)
{
    list->setObjectName(u"ListBox"_s);
    auto *commands = new GridCommands(*list, Qt::Vertical);
    commands->Add(u"ButtonNew"_s, u"!!Neu..."_s, create, Qt::Key_Insert);
    auto *row = new QHBoxLayout;
    row->addWidget(list, 1);
    row->addWidget(commands);
    layout.addLayout(row, 1);
    return commands->Add(u"ButtonDelete"_s, u"!!Löschen..."_s, remove, Qt::Key_Delete);
}

// No is the default button, and any answer other than Yes counts as a refusal. The warning is put
// directly before the question and may be empty.
bool MayDelete(const QString &warning, QObject *owner)
{
    return MessageDialogOwned(warning + TranslateText(u"!!Möchten Sie die Variante wirklich löschen?"_s),
                              mtConfirmation, {mbYes, mbNo}, mbNo, owner) == mbYes;
}

QString DeletionWarning()
{
    QString text = TranslateText(u"!!Die Variante wird vollständig gelöscht! Dies kann sich an folgenden Stellen "
                                 "auswirken:"_s) +
                   "\r\n\r\n"_L1;
    for (const QString &area :
         {u"!!Import"_s, u"!!Export"_s, u"!!Grundeinstellungen"_s, u"!!Sprachen"_s, u"!!Stückliste"_s,
          u"!!Anzeige 2D/3D"_s, u"!!Zusatzinformationen"_s, u"!!Notizen"_s, u"!!Filter"_s, u"!!Preise"_s, u"!!Suche"_s,
          u"!!Bestellsystem"_s, u"!!Installation"_s, u"!!Viewer"_s})
        text += "\t- "_L1 + TranslateText(area) + "\r\n"_L1;
    return text + "\r\n\r\n"_L1;
}

// Empty when the user gives up.
QString AskVariantName()
{
    QString name;
    while (ExecuteInputQuery(TranslateText(u"!!Variante"_s),
                             TranslateText(u"!!Geben Sie den Namen der neuen Variante ein:"_s), name)) {
        // An empty entry ends the loop just like cancelling, and testing for it here keeps name[0]
        // below within bounds.
        if (name.isEmpty() || IsValidVariantName(name))
            return name;
        // "3D" gets the message about the first character, "a b" the one about the permitted
        // characters.
        const bool beginsWithDigit = name[0] >= u'0' && name[0] <= u'9';
        ShowErrorBox(TranslateText(
            beginsWithDigit ? u"!!Der Name muss mit einem der Zeichen \"a..z, A..Z\" beginnen"_s
                            : u"!!Die angegebene Bezeichnung ist nicht erlaubt. Es sind nur die Zeichen \"a..z, A..Z, "
                              "0..9\", sowie \"_\" und \"-\" erlaubt"_s));
    }
    return {};
}

class TFormDlgSelectKonfig : public TVakForm
{
public:
    explicit TFormDlgSelectKonfig(QObject *owner)
        : TVakForm(owner), m_list(new QListWidget), m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
    {
        setObjectName(u"FormDlgSelectKonfig"_s);
        setWindowTitle(u"!!Variante wählen"_s);
        // m_delete has to be set before the signals are connected and the list is filled, because
        // UpdateButtons dereferences it.
        m_delete = LayOutList(
            *LayOutDialog(this, new TCVTitle(u"!!Wählen Sie die gewünschte Variante"_s), m_buttons), m_list,
            [this] { New(); }, [this] { Delete(); });
        connect(m_list, &QListWidget::currentRowChanged, this, [this] { UpdateButtons(); });
        connect(m_list, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
        PrepareLayout();
        ResizeToText(60, 18);
        FillList();
    }

    QString GetSelectedName() const
    {
        const QListWidgetItem *item = m_list->currentItem();
        return item ? item->text() : QString();
    }

private:
    void FillList()
    {
        const int selected = m_list->currentRow();
        m_list->clear();
        m_list->addItems(GetConfig().GetVariants());
        // Keeps the row where possible: with row 4 selected and three variants left, row 2 is
        // taken; the initial -1 becomes 0. The inner max keeps the upper bound from falling below
        // the lower one when the list is empty, which std::clamp does not allow.
        m_list->setCurrentRow(std::clamp(selected, 0, std::max(0, m_list->count() - 1)));
        // Needed for an empty list, where no row becomes current and so no signal updates the
        // buttons.
        UpdateButtons();
    }

    void UpdateButtons()
    {
        const bool isSelected = m_list->currentItem();
        m_buttons->GetButton(btOK)->setEnabled(isSelected);
        m_delete->setEnabled(isSelected);
    }

    void New()
    {
        const QString name = AskVariantName();
        if (name.isEmpty())
            return;
        const WaitCursor waiting;
        GetConfig().AddVariant(name);
        FillList();
        // value(0) yields a null pointer when the name is not in the list, and then nothing is
        // selected.
        m_list->setCurrentItem(m_list->findItems(name, Qt::MatchFixedString | Qt::MatchCaseSensitive).value(0));
    }

    void Delete()
    {
        if (!MayDelete(DeletionWarning(), this))
            return;
        const WaitCursor waiting;
        GetConfig().DeleteVariant(GetSelectedName());
        // Moves up before the refill, so that the predecessor ends up selected: of A, B, C with B
        // deleted, row 1 becomes 0 and A is current. The name had to be read before this step.
        if (m_list->currentRow() > 0)
            m_list->setCurrentRow(m_list->currentRow() - 1);
        FillList();
    }

    QListWidget *const m_list;
    QAction *m_delete = nullptr;
    TCVButtonPanel *const m_buttons;
};
} // namespace

bool IsValidVariantName(const QString &name)
{
    // The anchors make the whole name count, and \z also refuses a trailing line break. A
    // backslash must stay excluded, because names become one level of a key path in VariantKey.
    static const QRegularExpression valid(u"\\A[A-Za-z][A-Za-z0-9._-]*\\z"_s);
    return valid.match(name).hasMatch();
}

// Variants created or deleted in the dialog stay so even when it is cancelled; only the choice is
// dropped.
QString ChooseVariant(QObject *owner)
{
    TFormDlgSelectKonfig dialog(owner);
    return dialog.ShowModal() ? dialog.GetSelectedName() : QString();
}

TFormSelectKonfig::TFormSelectKonfig(QObject *owner) : TVakForm(owner), m_list(new QListWidget)
{
    setObjectName(u"FormSelectKonfig"_s);
    setWindowTitle(u"!!Variante wählen"_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    m_delete = LayOutList(
        *new QVBoxLayout(panel), m_list, [this] { New(); }, [this] { Delete(); });
    SetMainPanel(panel);
    m_delete->setEnabled(false);
    // Row 0 is the standard configuration, which cannot be deleted.
    connect(m_list, &QListWidget::currentRowChanged, this, [this](int row) { m_delete->setEnabled(row > 0); });
    PrepareLayout();
}

void TFormSelectKonfig::SetCVKKey(const QString &key)
{
    if (key == CVKKey)
        return;
    CVKKey = key;
    FillList();
}

void TFormSelectKonfig::CheckKey() const
{
    if (CVKKey.isEmpty())
        throw CVException(u"Error: TFormSelectKonfig variable CVKKey must not be empty"_s);
}

// For the variant "Tablet" and the key "Import\Price" this gives "Variants\Tablet\Import\Price".
QString TFormSelectKonfig::VariantKey(const QString &variant) const
{
    return "Variants\\"_L1 + variant + u'\\' + CVKKey;
}

// The selection is kept by name, as rows can shift. A name leaves NewVariants once it has
// settings, or it would be listed twice. With variants A, B, C, settings only for A, and
// NewVariants A, B, D, the list becomes standard, A, B.
void TFormSelectKonfig::FillList()
{
    CheckKey();
    const QString selected = GetSelectedVariant();
    const QStringList variants = GetConfig().GetVariants();
    QStringList names;
    for (const QString &variant : variants) {
        if (GetConfig().KeyExists(VariantKey(variant)))
            names << variant;
    }
    // Without those that were deleted since.
    NewVariants.removeIf([&](const QString &name) { return names.contains(name) || !variants.contains(name); });
    m_list->clear();
    m_list->addItem(TranslateText(u"!![ Standardkonfiguration ]"_s));
    m_list->addItems(names + NewVariants);
    SelectVariant(selected);
}

QString TFormSelectKonfig::GetSelectedVariant() const
{
    return m_list->currentRow() > 0 ? m_list->currentItem()->text() : QString();
}

void TFormSelectKonfig::SelectVariant(const QString &name)
{
    // Searches upwards from the last row and stops at row 0 without comparing, which makes the
    // standard configuration the fallback. In an empty list the start is -1 and nothing is
    // selected.
    int row = GetCount() - 1;
    while (row > 0 && m_list->item(row)->text() != name)
        --row;
    m_list->setCurrentRow(row);
}

int TFormSelectKonfig::GetCount() const
{
    return m_list->count();
}

void TFormSelectKonfig::New()
{
    CheckKey();
    const QString variant = ChooseVariant(this);
    const WaitCursor waiting;
    // Without this entry a variant that has no settings below the key yet would be missing after
    // FillList, and SelectVariant could not find it.
    if (!variant.isEmpty() && !NewVariants.contains(variant))
        NewVariants << variant;
    FillList(); // also after cancelling: variants may have been deleted
    if (!variant.isEmpty())
        SelectVariant(variant);
}

void TFormSelectKonfig::Delete()
{
    CheckKey();
    const QString variant = GetSelectedVariant();
    if (variant.isEmpty() || !MayDelete({}, this))
        return;
    const WaitCursor waiting;
    TVakConfig &config = GetConfig();
    ConfigCache bracket(config);
    config.DeleteKey(VariantKey(variant));
    // Branch by branch: the variant itself stays, also when nothing is left in it.
    const QString key = "Variants\\"_L1 + variant;
    // Goes through the direct subkeys, such as "Variants\Tablet\Import", and never passes the
    // variant's own key.
    for (const QString &branch : config.ReadSubKeys(key))
        config.PruneVariantKeys(key + u'\\' + branch);
    bracket.Finish();
    // Otherwise a variant chosen here earlier would remain in the list without settings. FillList
    // then no longer finds the selected name and falls back to the standard configuration.
    NewVariants.removeAll(variant);
    FillList();
}

#include "moc_config_variants.cpp"
