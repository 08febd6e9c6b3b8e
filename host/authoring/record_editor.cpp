/*
 * Lets the user change one record of the catalogue, a material or a document, in a modal dialog. A
 * single template serves both: it shows a working copy, keeps another as the record was at the
 * start, and stores a third inside a transaction. Saving runs from the checks of the fields
 * through Store to closing the dialog, and an exception on the way leaves the dialog open with
 * what was entered. The caller's key changes only after a save that succeeded.
 */
#include "host/authoring/record_editor.h"

#include "host/authoring/edit_field_panel.h"

#include "ui/dialog_frame.h"
#include "ui/saving.h"
#include "ui/value_edits.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "catalog/material.h"
#include "db/edit_fields.h"

namespace
{
// As the catalogue has it for the table, with the fields of the key in any case.
TStuecklistenFelder GetFields(TVakConfig &config, const QString &table, const QStringList &keyFields)
{
    // Fields of the key are made visible whatever the catalogue says, because the number must be
    // open to change here and Save refuses a record without one.
    TStuecklistenFelder fields = BuildEditFields(table, config);
    for (const QString &key : keyFields) {
        if (TStuecklistenFeld *field = fields.FindFeldByParts(table, key))
            field->Visible = true;
    }
    return fields;
}

template <typename Record>
class RecordEditor : public FieldsForm
{
public:
    RecordEditor(TVakForm &owner, const QString &title, const QString &name, const Record &record, bool isNew)
        : FieldsForm(&owner), m_record(record), m_before(record), m_isNew(isNew),
          m_fields(new EditFieldPanel(*this, GetFields(GetConfig(), record.GetTableName(), record.GetKeyFields())))
    {
        setObjectName(name);
        setWindowTitle(title);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] { Save(); };
        LayOutDialog(this, nullptr, buttons)->addWidget(m_fields, 1);
        m_fields->ShowRecord(m_record);
        if (isNew)
            CountAsTyped(PartNumber);
        ResizeToText(80, 25);
        PrepareLayout();
        // Compared by value with the first copy: somebody who types a change and takes it back is
        // not asked.
        AskBeforeLoss([this] { return !m_record.EqualsDatenSatz(m_before); });
    }

    // False when the user cancels.
    template <typename Key>
    bool Run(Key &key)
    {
        if (!ShowModal())
            return false;
        key = m_saved;
        return true;
    }

protected:
    QWidget *GetShownFields() const override { return m_fields; }

private:
    // A proposal that is too long is refused then.
    void CountAsTyped(const QString &field)
    {
        auto *edit = qobject_cast<TextFieldEdit *>(m_fields->GetEdit(field));
        if (!edit)
            return;
        const QString text = edit->GetText();
        edit->SetValue({});
        edit->SetText(text);
    }
    void Save()
    {
        m_fields->CheckValues();
        // An existing record that nobody has touched may lack required values and can still be
        // closed with OK.
        if (m_isNew || m_record.IsModified())
            m_fields->RequireValues(m_record);
        if (IsNumberMissing(m_record.GetKey()))
            throw CVException(TranslateText(u"!!Es fehlt die Nummer."_s));
        if (m_isNew && m_record.ExistsInDatabase(GetDbs()))
            throw CVException(TranslateText(u"!!Schlüssel ist in Datenbank bereits vorhanden"_s));
        QStringList warnings;
        try {
            if (!SaveWithOthersChanges([&](const EOthersChanges::Answer &answer) { Store(answer, warnings); }))
                return;
        } catch (const std::exception &) {
            // Any failure of the save arrives here. Just the one that comes from a vanished
            // material becomes a question; the others go on to the caller.
            if (!IsPartGone())
                throw;
            const QString question = u"!!\"%1\" gibt es nicht mehr: Jemand anders hat das Material inzwischen gelöscht "
                                     "oder umbenannt. Soll es mit Ihren Werten neu angelegt werden?"_s;
            // With Yes the second Save takes the way of a new record: all required values, the
            // check for duplicates, Insert. IsPartGone is false from then on, so another failure
            // is raised and not asked about again. With No the dialog stays open.
            m_isNew = AskYesNo(TranslateText(question).arg(m_before.GetSavedName())) == mbYes;
            return m_isNew ? Save() : void();
        }
        ShowSaveWarnings(warnings);
        accept();
    }
    bool IsPartGone() const
    {
        // Asks for the key as it was loaded, since the one in m_record may already be a new number
        // that the database cannot know.
        return !m_isNew && m_record.GetTableName() == PartTable && !m_before.ExistsInDatabase(GetDbs());
    }
    void Store(const EOthersChanges::Answer &answer, QStringList &warnings)
    {
        Record record = m_record; // stays as it was entered when this fails
        DbTransaction transaction(GetDbs());
        if (m_isNew) {
            record.Insert(GetDbs(), &warnings);
        } else if (record.IsModified()) {
            // Changes of others are merged before Update and in the same transaction. The answer
            // comes in from outside, so Store can run again with another one on a fresh copy.
            EOthersChanges::RequireAnswer(record.MergeOthersChanges(GetDbs(), answer.keepMine), answer);
            record.Update(GetDbs(), &warnings);
        }
        transaction.Commit();
        // Taken after Commit, so Run hands out a key that the database really has.
        m_saved = record.GetKey();
    }
    static bool IsNumberMissing(const VersionedKey &key) { return TrimText(key.number).isEmpty(); }
    static bool IsNumberMissing(const LocalizedKey &key) { return IsNumberMissing(key.key); }

    Record m_record;
    const Record m_before;
    decltype(m_record.GetKey()) m_saved;
    bool m_isNew;
    EditFieldPanel *const m_fields;
};
} // namespace

bool EditMaterial(TVakForm &owner, VersionedKey &part)
{
    TMaterial material;
    if (!material.LoadByKey(owner.GetDbs(), part.Values()))
        throw CVException(TranslateText(u"!!Das Material \"%1\" gibt es nicht."_s).arg(part.number));
    return RecordEditor(owner, u"!!Material bearbeiten"_s, u"MaterialEditor"_s, material, false).Run(part);
}

bool CreateMaterial(TVakForm &owner, VersionedKey &part)
{
    TMaterial material;
    material.InitEmpty(owner.GetDbs());
    // The proposals are set before the editor copies the record, so they belong to its first state
    // and do not count as changes of the user.
    material.SetMaterialNumber(part.number);
    material.SetMaterialVersion(part.version);
    material.SetFieldValue(PartTable, u"M_BESTFLAG"_s, u"1"_s);
    return RecordEditor(owner, u"!!Neues Material"_s, u"MaterialEditor"_s, material, true).Run(part);
}

bool EditDocument(TVakForm &owner, LocalizedKey &document)
{
    TBasisDokument record;
    if (!record.LoadDocument(owner.GetDbs(), document))
        throw CVException(TranslateText(u"!!Das Dokument \"%1\" ist nicht im Katalog."_s).arg(document.key.number));
    return RecordEditor(owner, u"!!Dokument bearbeiten"_s, u"DocumentEditor"_s, record, false).Run(document);
}
