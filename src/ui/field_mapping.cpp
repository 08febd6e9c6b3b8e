/*
 * Shows, copies and edits entries that map one database field to another with a choice of letter
 * case. EditItem opens the dialog, SetEditItem fills its edits from the entry, and OK leads to
 * TakeOver, which writes to that same entry once both names are there. Until then the entry is
 * unchanged, so cancelling needs no undo. The names are kept without their table, which is put in
 * front only for the field selection.
 */
#include "ui/field_mapping.h"

#include "ui/choice_edits.h"
#include "ui/dialog_frame.h"
#include "ui/field_selection.h"
#include "ui/form_helpers.h"
#include "ui/value_edits.h"

#include "base/translation.h"

QString TDBMappingConfiguration::GetCellText(int, const QString &) const
{
    return OrgDBField + " -> "_L1 + DestDBField;
}

void TDBMappingConfiguration::Assign(const TConfigItem &source)
{
    // A source of another type raises std::bad_cast. Only the mapping part is copied, not the
    // TConfigItem base.
    DbFieldMapping::operator=(dynamic_cast<const TDBMappingConfiguration &>(source));
}

namespace
{
class TDBMappingConfigurationEdit : public TConfigItemEdit
{
public:
    // NewFieldEdit can be called among the initialisers because the base form is complete by then
    // and the function reads none of the members still to be set.
    explicit TDBMappingConfigurationEdit(QObject *owner)
        : TConfigItemEdit(owner), m_source(NewFieldEdit(u"EditSourceDBFeld"_s, u"KATALOG"_s)),
          m_target(NewFieldEdit(u"EditDestDBFeld"_s, u"STRUKT"_s)), m_charCase(new TCVComboEdit)
    {
        setObjectName(u"DBMappingConfigurationEdit"_s);
        setWindowTitle(u"!!Auswahl"_s);
        m_charCase->setObjectName(u"cbxUpperLower"_s);
        // The number of the enumerator serves as token; SetEditItem and TakeOver must convert in
        // the same way.
        for (const EditCharCase charCase : {ecNormal, ecUpperCase, ecLowerCase})
            m_charCase->AddItem(QString::number(charCase), GetCharCaseName(charCase));

        auto *fields = new QFormLayout;
        fields->addRow(u"!!Datenbankfeld:"_s, m_source);
        fields->addRow(u"!!Ziel-Datenbankfeld:"_s, m_target);
        fields->addRow(u"!!Groß-/Kleinschreibung:"_s, m_charCase);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] { TakeOver(); };
        LayOutDialog(this, new TCVTitle(u"!!Feld-Mapping"_s), buttons)->addLayout(fields);
        PrepareLayout();
    }

    void SetEditItem(TConfigItem &item) override
    {
        TConfigItemEdit::SetEditItem(item);
        // The cast is unchecked and relies on the list's NewItem, which creates this type.
        const auto &mapping = static_cast<const TDBMappingConfiguration &>(item);
        m_source->SetValue(mapping.OrgDBField);
        m_target->SetValue(mapping.DestDBField);
        m_charCase->SetValue(QString::number(mapping.CharCase));
    }

private:
    TextFieldEdit *NewFieldEdit(const QString &name, const QString &table)
    {
        auto *edit = new TextFieldEdit;
        edit->setObjectName(name);
        edit->setMinimumWidth(TextWidth(*this, 40));
        edit->SetCharCase(ecUpperCase);
        edit->AddButton(u"ImgDb_12"_s, u"!!Feld auswählen"_s, [this, edit, table] {
            FieldSelection selection{.tables = {table}, .addTextTypes = true, .includeMultiLanguage = true};
            // Each type sets the bit of its own number, the way the selection dialog tests it.
            for (const int type :
                 {dtString, dtMemo, dtBlob, dtBoolean, dtInteger, dtPrice, dtDate, dtEnum, dtPicture, dtEnumSet})
                selection.typeMask |= 1 << type;
            QString field;
            // From "NAME" in the source edit the dialog starts at "KATALOG.NAME"; of the answer
            // only the part behind the point is kept.
            if (ShowSelectFieldDialog(GetConfig(), selection, table + u'.' + edit->GetValue(), field, this))
                edit->SetText(TextAfterChar(field, u'.'));
        });
        edit->AddButton(u"ImgDelete_12"_s, u"!!Löschen"_s, [edit] { edit->SetText({}); });
        return edit;
    }

    void TakeOver()
    {
        // Returning without accept() keeps the dialog open with what was entered, and nothing has
        // been written yet.
        if (m_source->GetValue().isEmpty() || m_target->GetValue().isEmpty()) {
            ShowErrorMessage(TranslateText(u"!!Das Feld darf nicht leer sein"_s));
            return;
        }
        auto &mapping = static_cast<TDBMappingConfiguration &>(*EditedItem);
        mapping.OrgDBField = m_source->GetValue();
        mapping.DestDBField = m_target->GetValue();
        mapping.CharCase = EditCharCase(m_charCase->GetValue().toInt());
        accept();
    }

    TextFieldEdit *const m_source;
    TextFieldEdit *const m_target;
    TCVComboEdit *const m_charCase;
};
} // namespace

bool TDBMappingConfigurationList::EditItem(TConfigItem &item, TVakForm &owner)
{
    TDBMappingConfigurationEdit form(&owner);
    form.SetEditItem(item);
    return form.ShowModal();
}
