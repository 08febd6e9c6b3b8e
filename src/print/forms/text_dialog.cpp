/*
 * Edits a text property through one working copy per kind of text and writes the chosen one back
 * on OK. Loading sorts the property into either a single-value page or the format page, and the
 * kind selector then switches between them without moving any content. GetText reads the page that
 * is current and serves three purposes: storing on OK, recording the state at opening, and
 * detecting unsaved changes. The pages have to exist before LoadProperty runs, and the kinds have
 * to be in the selector before a kind can be selected there.
 */
#include "print/forms/text_dialog.h"

#include "print/forms/field_list_edit.h"
#include "print/forms/print_text_edit.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"

#include <QComboBox>
#include <QLabel>
#include <QStackedWidget>

namespace
{
using FieldEditorForm = TFormPrintPropertyDlgDataBaseFieldHelpDlg;

// Ties a kind of text to the object names of its page and of the panel that takes the embedded
// editor.
struct TextPage {
    quint8 kind;
    QString name;
    QString panel;
};
// The order matters: a position here is also the page's index in m_singlePages, which ShowKindPage
// relies on. fkFormatted is left out on purpose, as a kind not found here leads to the format
// page.
const TextPage SingleTextPages[] = {{fkFixedText, u"TabSheet1"_s, u"PanelStaticField"_s},
                                    {fkDatabaseField, u"TabSheet2"_s, u"PanelDatenbankfeld"_s},
                                    {fkPartProperty, u"TabSheet6"_s, u"PanelPartPropertyfeld"_s},
                                    {fkFunction, u"TabSheet3"_s, u"PanelFunktion"_s},
                                    {fkControlFile, u"TabSheet4"_s, u"PanelSteuerdatei"_s}};
} // namespace

TFormPrintPropertyDlgDataBaseField::TFormPrintPropertyDlgDataBaseField(QObject *owner, TPrintPropertyTextData &property,
                                                                       const TextFieldSources &sources)
    : TVakForm(owner), m_property(property), m_root(GetPrintRoot(property)), m_sources(sources),
      m_kinds(property.GetAllowedFieldKinds()), m_kind(Named(u"ComboArtX"_s, new QComboBox)),
      m_singlePages(Named(u"Notebook"_s, new QStackedWidget)), m_formatPage(new QWidget),
      m_format(new PrintTextEdit(
          u"!!Formatierungszeichenkette:"_s,
          {.languageGroup = u"PanelSprachTyp2"_s, .single = u"MemoFormat"_s, .multi = u"SprachMemoFormat"_s}))
{
    SetConfig(&m_root.GetConfig());
    setObjectName(u"FormPrintPropertyDlgDataBaseField"_s);
    setWindowTitle(u"!!Text festlegen..."_s);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] {
        GetText(m_property);
        accept();
    };
    QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(u"!!Text festlegen..."_s), buttons);
    auto *kindLayout = new QHBoxLayout;
    auto *kindLabel = new QLabel(u"!!Textart:"_s);
    kindLabel->setBuddy(m_kind);
    kindLayout->addWidget(kindLabel);
    kindLayout->addWidget(m_kind, 1);
    layout->addLayout(kindLayout);
    auto *pages = new QWidget;
    auto *pageLayout = new QVBoxLayout(pages);
    pageLayout->setContentsMargins({});
    pageLayout->addWidget(m_singlePages, 1);
    pageLayout->addWidget(m_formatPage, 1);
    layout->addWidget(ScrollWhereTooSmall(pages), 1);
    AddSinglePages();
    AddFormatPage();
    PrepareLayout();

    FillTextKinds(*m_kind, {fkFixedText, fkDatabaseField, fkPartProperty, fkFunction, fkControlFile, fkFormatted},
                  m_kinds);
    // Selects the kind before the signal is connected, so the first ShowKindPage has to be called
    // by hand.
    LoadProperty();
    ShowKindPage();
    connect(m_kind, &QComboBox::currentIndexChanged, this,
            Guarded(this, &TFormPrintPropertyDlgDataBaseField::ShowKindPage));
    // The comparison starts from what the controls return, not from m_property, so a difference
    // that comes from loading alone doesn't count as a change by the user.
    GetText(m_shown);
    AskBeforeLoss([this] {
        TPrintPropertyTextData text;
        GetText(text);
        return !text.IsEqual(m_shown);
    });
}

void TFormPrintPropertyDlgDataBaseField::AddSinglePages()
{
    for (const TextPage &kind : SingleTextPages) {
        auto *page = new QWidget;
        page->setObjectName(kind.name);
        auto *panel = new QWidget;
        panel->setObjectName(kind.panel);
        auto *layout = new QVBoxLayout(page);
        layout->setContentsMargins({});
        layout->addWidget(panel);
        m_singlePages->addWidget(page);

        // Creates the map entry. Entries of a std::map keep their address, so the field can be
        // handed to its editor by reference while further kinds are added.
        SinglePage &single = m_single[kind.kind];
        single.field.Kind = kind.kind;
        single.editor = new FieldEditorForm(this);
        single.editor->ShowKindSelector(false);
        single.editor->EmbedInto(panel);
    }
}

void TFormPrintPropertyDlgDataBaseField::AddFormatPage()
{
    // Kinds are a bit mask with bit number = kind. Without language support the bit of the fixed
    // text is removed from the kinds offered for a format's fields.
    const quint8 fixedText = m_root.SupportsLanguages() ? 0 : 1 << fkFixedText;
    m_fields =
        new PrintFieldListEdit(*this, m_text.Fields, m_root,
                               {.sources = m_sources,
                                .tables = m_property.Tables,
                                .kinds = quint8(m_kinds & ~fixedText),
                                .text = [this](int number, const TPrintPropertyTextDataField &field) {
                                    // Shows the number by which the format refers to the field:
                                    // number 2 with display text "Width" gives "%2 :Width".
                                    return u'%' + QString::number(number) + " :"_L1 + field.GetDisplayText(GetConfig());
                                }});
    m_formatPage->setObjectName(u"TabSheet5"_s);
    auto *layout = new QVBoxLayout(m_formatPage);
    layout->setContentsMargins({});
    layout->addWidget(m_format, 1);
    layout->addWidget(m_fields, 3);
}

void TFormPrintPropertyDlgDataBaseField::LoadProperty()
{
    m_text.Assign(m_property);
    // Must come before the loop, which hands the filled fields to the editors.
    const quint8 kind = LoadSingleText();
    for (auto &[ofKind, page] : m_single) {
        page.editor->SetTables(m_property.Tables);
        page.editor->SetField(page.field, m_root, m_sources, FieldEditorForm::AllKinds);
    }
    m_format->SetTexts(m_root, m_text.UserLanguage, m_text.FormatString, m_text.FormatStringMulti);
    m_fields->ShowFields();
    // findData gives -1 for a kind that isn't in the selector; the first entry is then taken.
    m_kind->setCurrentIndex(std::max(0, m_kind->findData(kind)));
}

// Gives a text without a format to the page of its kind. Returns the kind to show.
quint8 TFormPrintPropertyDlgDataBaseField::LoadSingleText()
{
    // Without fields the format string is itself the text, so it moves into the value of the
    // fixed-text field. GetText does the reverse.
    if (m_property.Fields.GetFieldCount() == 0) {
        TPrintPropertyTextDataField &field = m_single[fkFixedText].field;
        field.Value = m_property.FormatString;
        field.ValueMulti.Assign(m_property.FormatStringMulti);
        field.UserLanguage = m_property.UserLanguage;
        return fkFixedText;
    }
    const TPrintPropertyTextDataField &first = m_property.Fields.GetField(0);
    // One field counts as a single value if it has no format around it and its kind has a page.
    // One field with the format "%1 mm" therefore opens as a format, as do two fields without any.
    if (m_property.Fields.GetFieldCount() > 1 || !m_property.IsFormatEmpty() || !m_single.contains(first.Kind))
        return fkFormatted;
    m_single[first.Kind].field = first;
    return first.Kind;
}

quint8 TFormPrintPropertyDlgDataBaseField::GetKind() const
{
    // An empty selector has index -1 and counts as fixed text, which has a page in m_single.
    return m_kind->currentIndex() < 0 ? quint8(fkFixedText) : quint8(m_kind->currentData().toInt());
}

void TFormPrintPropertyDlgDataBaseField::ShowKindPage()
{
    const auto *const page = std::ranges::find(SingleTextPages, GetKind(), &TextPage::kind);
    const bool isFormat = page == std::end(SingleTextPages);
    if (!isFormat)
        m_singlePages->setCurrentIndex(int(page - SingleTextPages));
    m_singlePages->setVisible(!isFormat);
    m_formatPage->setVisible(isFormat);
    // m_isLarge is empty at first and so equals neither value, which makes the first call set the
    // size. Later, switching between two single kinds returns here and keeps the size the user
    // gave the window.
    if (m_isLarge == isFormat)
        return;
    m_isLarge = isFormat;
    for (QWidget *control : findChildren<QWidget *>()) {
        if (!m_formatPage->isAncestorOf(control)) // its lists can be small
            control->updateGeometry();            // none tells what it needs while the form is hidden
    }
    // Recalculates the layout now; otherwise sizeHint could still be that of the previous page.
    layout()->invalidate();
    layout()->activate();
    // Limits the window to 90 % of the free screen area: 1920 x 1040 allows at most 1728 x 936.
    resize(sizeHint().boundedTo(screen()->availableSize() * 0.9));
}

void TFormPrintPropertyDlgDataBaseField::GetText(TPrintPropertyTextData &text) const
{
    const quint8 kind = GetKind();
    if (kind == fkFormatted) {
        // The fields come from m_text, but the texts being typed are held by m_format and have to
        // be fetched over the copied ones.
        text.Assign(m_text);
        m_format->GetTexts(text.UserLanguage, text.FormatString, text.FormatStringMulti);
        return;
    }
    // Throws if the kind has no page, so a kind added to the selector also needs an entry in
    // SingleTextPages or a branch of its own above.
    const TPrintPropertyTextDataField &field = m_single.at(kind).field;
    text.Clear();
    text.UserLanguage = 0;
    if (kind == fkFixedText) {
        text.UserLanguage = field.UserLanguage;
        text.FormatString = field.Value;
        text.FormatStringMulti.Assign(field.ValueMulti);
    } else {
        // The field is stored without setting a format, which is how LoadSingleText recognises a
        // single value next time.
        text.Fields.AddField(field);
    }
}

bool ExecuteTextDataDlg(TPrintPropertyTextData &property, const TextFieldSources &sources)
{
    // The dialog is a temporary that exists until ShowModal returns; it holds the property by
    // reference and writes to it when OK is clicked.
    return TFormPrintPropertyDlgDataBaseField(TVakForm::GetMainForm(), property, sources).ShowModal();
}

#include "moc_text_dialog.cpp"
