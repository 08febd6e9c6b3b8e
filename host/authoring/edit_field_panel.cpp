#include "host/authoring/edit_field_panel.h"

#include "ui/cell_delegate.h"
#include "ui/edit_control.h"
#include "ui/form_helpers.h"
#include "ui/language_edits.h"
#include "ui/value_edits.h"

#include "base/translation.h"
#include "base/user_interaction.h"

#include <QFormLayout>
#include <QPushButton>

static void ShowCaptionBold(const QFormLayout &layout, QWidget &edit)
{
    QWidget *caption = layout.labelForField(&edit);
    QFont bold = caption->font();
    bold.setBold(true);
    caption->setFont(bold);
}

EditFieldPanel::EditFieldPanel(TVakForm &form, const TStuecklistenFelder &fields)
{
    auto *content = new QWidget;
    auto *layout = new QFormLayout(content);
    layout->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    const QList<TListViewColDesc> captions = GetColumnDescriptions(fields, form.GetViewerLanguage());
    for (int i = 0; i < fields.Count(); ++i) {
        const TStuecklistenFeld &field = fields.GetFeld(i);
        const QString &table = field.GetTableName();
        const QString &name = field.GetFieldName();
        if (!field.Visible || GetEdit(name) || !form.GetDbs().DbFieldExists(table, name))
            continue;
        FieldEdit *edit = TCVEditControl(form.GetDbs(), form.GetVisObject(), table, name, {}, content).GetEdit();
        edit->setObjectName(name);
        edit->SetReadOnly(!field.Editing);
        edit->SetCharCase(field.CharCase);
        if (auto *text = qobject_cast<TCVSprachEditWithTextId *>(edit))
            text->SetIsOnlyTextIdAllowed(field.OnlyTextIdAllowed);
        m_entries << Entry{table, name, captions[i].caption, edit, field.MussFeld && field.Editing};
        edit->OnChange = [this, entry = m_entries.last()] { TakeOver(entry); };
        layout->addRow(captions[i].caption, edit);
        if (m_entries.last().isRequired)
            ShowCaptionBold(*layout, *edit);
    }
    setWidget(content);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus); // the first field has it when a window opens
    for (QWidget *background : {viewport(), content})
        background->setAutoFillBackground(false);
    ShowRecords({});
}

void EditFieldPanel::ShowBold(const QStringList &fields)
{
    for (const Entry &entry : std::as_const(m_entries)) {
        if (fields.contains(entry.table + u'.' + entry.field))
            ShowCaptionBold(*static_cast<QFormLayout *>(widget()->layout()), *entry.edit);
    }
}

FieldEdit *EditFieldPanel::GetEdit(const QString &field) const
{
    const auto found = std::ranges::find(m_entries, field, &Entry::field);
    return found == m_entries.end() ? nullptr : found->edit;
}

void EditFieldPanel::ShowRecords(const QList<TVakDatenSatz *> &records)
{
    m_records = records;
    const QScopedValueRollback showing(m_isShowing, true);
    widget()->setEnabled(!records.isEmpty());
    for (const Entry &entry : m_entries)
        Show(entry);
}

void EditFieldPanel::Show(const Entry &entry)
{
    const auto isSame = [&](auto value) {
        return std::ranges::all_of(
            m_records, [&](const TVakDatenSatz *record) { return value(*record) == value(*m_records.first()); });
    };
    if (auto *texts = qobject_cast<TCVSprachEdit *>(entry.edit)) {
        const auto textsOf = [&](const TVakDatenSatz &record) {
            const TVakMultiSprache *value = record.GetMultiSprache(entry.table, entry.field);
            return value ? *value : TVakMultiSprache();
        };
        const QString language = texts->GetLanguage();
        TVakMultiSprache shown = m_records.isEmpty() ? texts->GetMultiSprache() : textsOf(*m_records.first());
        if (m_records.isEmpty() || !isSame([&](const TVakDatenSatz &record) { return textsOf(record).GetTexts(); }))
            shown.ClearTexts();
        texts->AssignValue(shown);
        texts->SelectLanguage(language);
        return;
    }
    const auto valueOf = [&](const TVakDatenSatz &record) { return record.GetValue(entry.table, entry.field); };
    entry.edit->SetValue(m_records.isEmpty() || !isSame(valueOf) ? QString() : valueOf(*m_records.first()));
}

void EditFieldPanel::TakeOver(const Entry &entry)
{
    if (m_isShowing)
        return;
    const auto *texts = qobject_cast<TCVSprachEdit *>(entry.edit);
    // A number that is pasted often brings a blank: nobody would see why nothing has that number.
    const QString value =
        qobject_cast<TextFieldEdit *>(entry.edit) ? TrimRightText(entry.edit->GetValue()) : entry.edit->GetValue();
    for (TVakDatenSatz *record : std::as_const(m_records)) {
        if (texts)
            record->SetMultiSprache(entry.table, entry.field, texts->GetMultiSprache());
        else
            record->SetFieldValue(entry.table, entry.field, value);
    }
    if (OnChange)
        OnChange(entry.field);
}

// Longer ones that are stored already stay as they are.
bool EditFieldPanel::FindTooLongText(const Entry &entry, QString &language) const
{
    const auto *edit = qobject_cast<TCVSprachEdit *>(entry.edit);
    const int limit = edit ? edit->GetEditor().GetMaxLength() : 0;
    if (limit <= 0)
        return false;
    for (const TVakDatenSatz *record : m_records) {
        const TVakMultiSprache *texts = record->GetMultiSprache(entry.table, entry.field);
        for (const QString &code : texts ? texts->GetLanguages() : QStringList()) {
            const QString text = texts->GetText(code);
            if (text.size() <= limit || text == record->GetOriginalValue(entry.table, entry.field, code))
                continue;
            language = code;
            return true;
        }
    }
    return false;
}

bool EditFieldPanel::IsValid() const
{
    QString language;
    return std::ranges::all_of(
        m_entries, [&](const Entry &entry) { return entry.edit->IsValid() && !FindTooLongText(entry, language); });
}

void EditFieldPanel::CheckValues()
{
    for (const Entry &entry : std::as_const(m_entries)) {
        QString language;
        if (FindTooLongText(entry, language)) {
            auto *edit = static_cast<TCVSprachEdit *>(entry.edit);
            edit->SelectLanguage(language);
            edit->setFocus();
            throw CVException(
                TranslateText(u"!!Der Text in \"%1\" ist in der Sprache %2 zu lang: höchstens %3 Zeichen."_s)
                    .arg(entry.caption, language)
                    .arg(edit->GetEditor().GetMaxLength()));
        }
        if (entry.edit->IsValid())
            continue;
        entry.edit->setFocus();
        throw CVException(TranslateText(u"!!Was in \"%1\" steht, ist dort nicht möglich."_s).arg(entry.caption));
    }
}

QString EditFieldPanel::FindMissingValue(const TVakDatenSatz &record) const
{
    const auto isMissing = [&](const Entry &entry) {
        const TVakMultiSprache *texts = record.GetMultiSprache(entry.table, entry.field);
        if (!texts)
            return TrimText(record.GetValue(entry.table, entry.field)).isEmpty();
        return std::ranges::all_of(texts->GetLanguages(),
                                   [&](const QString &code) { return TrimText(texts->GetText(code)).isEmpty(); });
    };
    const auto missing =
        std::ranges::find_if(m_entries, [&](const Entry &entry) { return entry.isRequired && isMissing(entry); });
    return missing == m_entries.end() ? QString() : missing->caption;
}

void EditFieldPanel::RequireValues(const TVakDatenSatz &record) const
{
    if (const QString missing = FindMissingValue(record); !missing.isEmpty())
        throw CVException(TranslateText(u"!!\"%1\" muss ausgefüllt sein."_s).arg(missing));
}

void FieldsForm::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        return TVakForm::keyPressEvent(event);
    const QWidget *start = focusWidget();
    do // whoever presses Enter once too often must not press a button
        focusNextChild();
    while (qobject_cast<QPushButton *>(focusWidget()) && focusWidget() != start);
    if (!HasFocusWithin(GetShownFields()))
        FocusFirstControl(GetShownFields());
    if (auto *fields = FindParentOfClass<QScrollArea>(focusWidget()))
        fields->ensureWidgetVisible(focusWidget());
}

#include "moc_edit_field_panel.cpp"
