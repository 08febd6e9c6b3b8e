/*
 * Shows one criterion as a panel that folds: a caption, a link that switches it on or off, and a
 * control chosen by the kind of the criterion. The controls deliver values in their stored form;
 * GetInput collects them, ValidateInput checks them with a message, and ApplyToFilter passes them
 * to SetValues, which marks the filter as modified. The criterion is not kept but found again by
 * the name attached to the panel. Several values that one entry cannot show are represented by a
 * placeholder text, which GetInput translates back into the values the criterion already has.
 */
#include "serialstart/filter_panel.h"

#include "serialstart/filter_value_editor.h"

#include "ui/enum_edits.h"
#include "ui/form_helpers.h"
#include "ui/program_colors.h"
#include "ui/value_edits.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "db/model/enum_set.h"
#include "db/record_filter.h"

namespace
{
// A value that is typed, or picked from those that are offered and those that were used before.
class FilterLookupEdit : public TCVStringEditAutoComplete
{
public:
    explicit FilterLookupEdit(const FilterValueTexts &texts) : m_texts(texts)
    {
        AddListButton();
        // A real text narrows the list to the entries that contain it, in upper or lower case:
        // "ab" finds "Abc" and "Cab" but not "Xyz". With a placeholder in the entry the whole list
        // is offered. An empty result is reported as false.
        OnGetList = [this](QStringList &list, const QString &text) {
            list = IsRealFilterValue(text) ? m_offered.filter(text, Qt::CaseInsensitive) : m_offered;
            return !list.isEmpty();
        };
        // What stands for no value is no text to go on typing in.
        OnEnter = [this] {
            // Posted, so that the selection is made after the entry has finished handling the
            // focus. The text is tested then, not when the focus arrives.
            AppLoop::Post(this, [this] {
                if (!IsRealFilterValue(GetText()))
                    GetLine().selectAll();
            });
        };
    }

    void OfferValues(const QStringList &values)
    {
        m_offered.clear();
        for (const QString &value : values) {
            if (!value.isEmpty())
                m_offered << m_texts.ToDisplayValue(value);
        }
        // Done on the displayed texts, so stored values that look the same to the user appear
        // once.
        m_offered.removeDuplicates();
    }

protected:
    QString TextOfValue(const QString &value) const override
    {
        return value.isEmpty() ? NoFilterValueText() : m_texts.ToDisplayValue(value);
    }
    // An empty text stands for no value, but not where a date is expected.
    QString GetError(const QString &text) const override
    {
        const bool isMissing = text.isEmpty() && IsDateFilterKind(m_texts.GetKind());
        // A text counts as wrong when it has no stored form. What IsRealFilterValue rejects, such
        // as a placeholder, is not tested here.
        const bool isWrong = IsRealFilterValue(text) && m_texts.ToStoredValue(text).isEmpty();
        return isMissing || isWrong ? m_texts.GetErrorText() : QString();
    }
    QString ValueOfText(const QString &text) const override
    {
        // The placeholder has no stored form and passes unchanged, so that GetInput can recognise
        // it and leave the criterion's values alone.
        return text == SeveralFilterValuesText() ? text : m_texts.ToStoredValue(text);
    }

private:
    const FilterValueTexts &m_texts;
    QStringList m_offered; // as they are shown
};

// Shows that several values are selected, which one entry cannot, until another is chosen.
void ShowSelection(ChoiceEdit &edit, const QStringList &values)
{
    if (values.size() > 1) {
        // Value and text of the extra entry are the same, by which GetInput knows it. It is
        // appended last, hence the index: after three entries it is number 3, counted from 0.
        edit.AddItem(SeveralFilterValuesText(), SeveralFilterValuesText());
        edit.SetIndex(edit.GetItemCount() - 1);
    } else if (values.size() == 1) {
        edit.SetValue(values.first());
    }
}
} // namespace

TCVFilterPanel::TCVFilterPanel(TVakForm &form, TVakFilter &filter, const QString &filterName, bool readOnly)
    : m_form(form), m_filter(filter), m_readOnly(readOnly)
{
    setObjectName("Filter_"_L1 + filterName);
    // GetCriterion searches by this name, so it must be attached before the first call below. In
    // turn m_texts must exist before NewEdit, whose controls use it.
    AttachFilterName(this, filterName);
    SetMinimizeButtonVisible(false);
    m_texts = std::make_unique<FilterValueTexts>(form.GetConfig(), form.GetViewerLanguage(), GetCriterion().Art);
    m_edit = NewEdit();
    if (m_edit) {
        m_edit->setObjectName(filterName);
        (new QVBoxLayout(GetContent()))->addWidget(m_edit);
        if (readOnly)
            m_edit->SetReadOnly(true);
    }
    ShowActiveState();
}

// Defined here because the header only declares FilterValueTexts, and unique_ptr needs the
// complete type to delete it.
TCVFilterPanel::~TCVFilterPanel() = default;

TVakFilterTyp &TCVFilterPanel::GetCriterion() const
{
    // The filter must hold a criterion of the attached name, since the result is dereferenced at
    // once.
    return *m_filter.FindByName(GetAttachedFilterName(this));
}

void TCVFilterPanel::DoExtTextLinkClick(const QString &)
{
    SetActive(!GetCriterion().FilterAktiv);
    FocusControlSafe(m_edit);
}

void TCVFilterPanel::SetActive(bool active)
{
    TVakFilterTyp &criterion = GetCriterion();
    if (m_readOnly || criterion.FilterAktiv == active)
        return;
    criterion.FilterAktiv = active;
    // Runs on switching off as well as on. A criterion of kind fkBoolean has no control, so its
    // values come from the defaults and not from an entry.
    if ((criterion.Art == fkBoolean || criterion.Art == fkBooleanField) && criterion.HasDefaultValues())
        criterion.FilterValue = criterion.FilterPreValues;
    ShowActiveState();
}

void TCVFilterPanel::ShowActiveState()
{
    const TVakFilterTyp &criterion = GetCriterion();
    const bool active = criterion.FilterAktiv;
    const QString caption = criterion.FilterText.GetText(m_form.GetViewerLanguage());
    SetCaption(caption.isEmpty() ? criterion.Filtername : caption, active && !m_readOnly);
    SetMinimized(!active || !m_edit);
    if (m_readOnly) {
        SetExtText(u"<span style='color:%1'>%2</span>"_s.arg(GetProgramColor(COLOR_GRAYTEXT).name(),
                                                             TranslateText(u"!!Nicht veränderbar"_s).toHtmlEscaped()));
        return;
    }
    const QString action = TranslateText(active ? u"!!Deaktivieren"_s : u"!!Aktivieren"_s);
    // The target of the link has no meaning: DoExtTextLinkClick ignores it and toggles the state.
    SetExtText(u"<html><a href=\"act\">%1</a></html>"_s.arg(action.toHtmlEscaped()),
               GetProgramColor(active ? COLOR_HOTLIGHT : COLOR_HIGHLIGHT));
}

FieldEdit *TCVFilterPanel::NewEdit()
{
    const TVakFilterTyp &criterion = GetCriterion();
    // The order of the tests decides. fkBoolean and kinds from FilterKindCount on get no control,
    // whatever else is set; then FilterComboLookup wins over FilterCombo, and both win over the
    // kind. An fkEnumField with FilterCombo thus gets the fixed list, not the enumeration.
    if (criterion.Art == fkBoolean || criterion.Art >= FilterKindCount)
        return nullptr;
    if (criterion.FilterComboLookup)
        return NewLookupEdit();
    if (criterion.FilterCombo)
        return NewFixedList();
    switch (criterion.Art) {
    case fkEnumField:
        return NewEnumEdit();
    case fkEnumSetField:
        return NewEnumSetEdit();
    case fkBooleanField:
        return NewBooleanEdit();
    default:
        return NewValueListEdit();
    }
}

FieldEdit *TCVFilterPanel::NewLookupEdit()
{
    auto *edit = new FilterLookupEdit(*m_texts);
    const TVakFilterTyp &criterion = GetCriterion();
    edit->OfferValues(criterion.FilterPreValues + criterion.FilterLookupValues);
    edit->SetValue(criterion.ValueCount() > 1 ? SeveralFilterValuesText() : criterion.FilterValue.value(0));
    edit->AddButton(u"ImgDelete_12"_s, u"!!Leeren"_s, [this, edit] {
        TVakFilterTyp &cleared = GetCriterion();
        // Clearing also forgets the values used before, so that just those of the catalogue are
        // offered afterwards. It changes the criterion at once, without waiting for ApplyToFilter.
        cleared.FilterLookupValues.clear();
        SetValues({});
        edit->SetValue({});
        edit->OfferValues(cleared.FilterPreValues);
    });
    return edit;
}

FieldEdit *TCVFilterPanel::NewFixedList()
{
    auto *edit = new TCVComboEdit;
    const TVakFilterTyp &criterion = GetCriterion();
    edit->AddItem({}, NoFilterValueText());
    QStringList values = criterion.FilterPreValues;
    // A chosen value that is not offered joins the list, or it could not be shown: with A and B
    // offered and C chosen, the entries are none, A, B, C. For several values ShowSelection adds
    // the placeholder instead.
    if (criterion.ValueCount() == 1 && !values.contains(criterion.FilterValue.first()))
        values << criterion.FilterValue;
    for (const QString &value : values) {
        if (!value.isEmpty())
            edit->AddItem(value, m_texts->ToDisplayValue(value));
    }
    ShowSelection(*edit, criterion.FilterValue);
    // Set after the list is filled and its value chosen, so that building the control does not
    // write to the filter.
    edit->OnChange = [this] { ApplyToFilter(); };
    return edit;
}

// Of the enumerations, values that are offered are chosen when the panel opens, until the user has chosen others.

FieldEdit *TCVFilterPanel::NewEnumEdit()
{
    auto *edit = new TCVEnumComboBox;
    const TVakFilterTyp &criterion = GetCriterion();
    if (criterion.Filteritems.Count() > 0) {
        const TVakFilterItem &item = criterion.Filteritems.GetItem(0);
        edit->FillByField(m_form.GetDbs(), m_form.GetVisObject(), m_form.GetDataBaseLanguage(), item.Tabelle, item.Von);
    }
    edit->KeepUnlisted = true; // without its value the criterion would let everything pass
    // One entry can show one default, so the list is cut down to the last: for {A, B} with a
    // DefaultValueCount of 2, mid(1) leaves {B}. Passing both would show the placeholder.
    ShowSelection(*edit, criterion.ValueCount() > 0 ? criterion.FilterValue
                                                    : criterion.FilterPreValues.mid(criterion.DefaultValueCount() - 1));
    return edit;
}

FieldEdit *TCVFilterPanel::NewEnumSetEdit()
{
    auto *edit = new TCVEnumCheckComboBox;
    const TVakFilterTyp &criterion = GetCriterion();
    if (criterion.Filteritems.Count() > 0) {
        const TVakFilterItem &item = criterion.Filteritems.GetItem(0);
        edit->FillByField(m_form.GetDbs(), m_form.GetDataBaseLanguage(), item.Tabelle, item.Von);
    }
    edit->KeepUnlisted = true;
    // Check boxes can show several values, so here the defaults are ticked together. They travel
    // as one encoded text, which GetInput splits again.
    edit->SetValue(EncodeSoeStrings(criterion.ValueCount() > 0 ? criterion.FilterValue : criterion.FilterPreValues));
    return edit;
}

FieldEdit *TCVFilterPanel::NewBooleanEdit()
{
    auto *edit = new TCVBooleanSelect;
    const TVakFilterTyp &criterion = GetCriterion();
    edit->SetLanguage(m_form.GetViewerLanguage(), true);
    ShowSelection(*edit, criterion.ValueCount() > 0 ? criterion.FilterValue : criterion.FilterPreValues.mid(0, 1));
    return edit;
}

FieldEdit *TCVFilterPanel::NewValueListEdit()
{
    m_isValueList = true;
    TVakFilterTyp &criterion = GetCriterion();
    // The offered values become part of the criterion as soon as the panel is built. One that is
    // read-only has to keep its values and is left out.
    if (!m_readOnly)
        criterion.AddValues(criterion.FilterPreValues);
    auto *edit = new TextFieldEdit;
    edit->GetLine().setReadOnly(true);
    edit->SetValue(m_texts->GetSummaryText(criterion.FilterValue));
    edit->AddButton({}, u"!!Werte bearbeiten"_s, [this, edit] { EditValueList(*edit); });
    return edit;
}

void TCVFilterPanel::EditValueList(TextFieldEdit &edit)
{
    TFormEdFilter editor(&m_form, GetCriterion());
    editor.InitialDir = m_filter.ImportFile;
    editor.ShowModal();
    // Just the folder is remembered, and it is where the next loading starts.
    if (!editor.FileName.isEmpty())
        m_filter.ImportFile = UniExtractFileDir(editor.FileName);
    SetValues(editor.GetValues());
    edit.SetValue(m_texts->GetSummaryText(editor.GetValues()));
}

// The values that the control stands for.
QStringList TCVFilterPanel::GetInput() const
{
    const TVakFilterTyp &criterion = GetCriterion();
    const QString value = m_edit->GetValue();
    if (m_isValueList || value == SeveralFilterValuesText())
        return criterion.FilterValue;
    if (criterion.Art == fkEnumSetField)
        return SplitSoeValues(value);
    // An empty entry means no values, not a list with one empty value.
    return value.isEmpty() ? QStringList() : QStringList(value);
}

bool TCVFilterPanel::IsInputValid() const
{
    const QStringList values = GetInput();
    const int kind = GetCriterion().Art;
    // An empty list passes the second test, so whether nothing may be entered is for the control
    // to decide.
    return m_edit->IsValid() &&
           std::ranges::all_of(values, [kind](const QString &value) { return IsSelectableFilterValue(kind, value); });
}

bool TCVFilterPanel::ValidateInput()
{
    if (!m_edit || m_readOnly || IsInputValid())
        return true;
    SetMinimized(false);
    ShowErrorMessage(m_texts->GetErrorText());
    FocusControlSafe(m_edit);
    return false;
}

void TCVFilterPanel::ApplyToFilter()
{
    // Wrong input is dropped without a message, because a control may call this while it changes.
    // Whoever needs the user to correct it calls ValidateInput first.
    if (!m_edit || m_readOnly || !IsInputValid())
        return;
    const QStringList values = GetInput();
    SetValues(values);
    TVakFilterTyp &criterion = GetCriterion();
    if (criterion.FilterComboLookup && values.size() == 1)
        criterion.AddHistoryValue(values.first());
}

void TCVFilterPanel::SetValues(const QStringList &values)
{
    TVakFilterTyp &criterion = GetCriterion();
    // The same values leave Modified as it is, so choosing the placeholder or applying twice does
    // not count as a change.
    if (criterion.FilterValue == values)
        return;
    criterion.FilterValue = values;
    m_filter.Modified = true;
}

#include "moc_filter_panel.cpp"
