/*
 * Edits one part in a modal form, either loaded by its key or newly set up. Both ways meet in
 * RunEditor, which returns the key only after the form was closed by a successful Save. The form
 * keeps its own copy of the part, so the caller's one stays unchanged.
 */
#include "host/authoring/material_editor.h"

#include "host/authoring/edit_field_panel.h"

#include "ui/dialog_frame.h"
#include "ui/vak_form.h"

#include "base/translation.h"
#include "catalog/material.h"
#include "db/edit_fields.h"

namespace
{
TStuecklistenFelder GetPartFields(TVakConfig &config)
{
    TStuecklistenFelder fields = BuildEditFields(PartTable, config);
    // Number and version form the key, so they are shown even if the configuration hides them. One
    // that is not among the fields is skipped.
    for (const QString &key : {PartNumber, u"M_VER"_s}) {
        if (TStuecklistenFeld *field = fields.FindFeldByParts(PartTable, key))
            field->Visible = true;
    }
    return fields;
}

class MaterialEditor : public TVakForm
{
public:
    MaterialEditor(TVakForm &owner, const TMaterial &part, bool isNew)
        : TVakForm(&owner), m_part(part), m_isNew(isNew),
          m_fields(new EditFieldPanel(*this, GetPartFields(GetConfig())))
    {
        setObjectName(u"MaterialEditor"_s);
        setWindowTitle(isNew ? u"!!Neues Material"_s : u"!!Material bearbeiten"_s);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] { Save(); };
        LayOutDialog(this, nullptr, buttons)->addWidget(m_fields, 1);
        m_fields->ShowRecord(m_part);
        ResizeToText(80, 25);
        PrepareLayout();
    }

    VersionedKey GetKey() const { return m_part.GetKey(); }

private:
    void Save()
    {
        m_fields->CheckValues();
        if (!m_part.IsValidKeyValue(PartNumber, m_part.GetKey().number))
            throw CVException(TranslateText(u"!!Es fehlt die Nummer."_s));
        // Asked for new parts only, since an existing one is naturally found in the database.
        if (m_isNew && m_part.ExistsInDatabase(GetDbs()))
            throw CVException(TranslateText(u"!!Schlüssel ist in Datenbank bereits vorhanden"_s));
        QStringList warnings;
        TMaterial part = m_part; // stays as it was entered when this fails
        DbTransaction transaction(GetDbs());
        // An existing part without changes is not written at all; the form just closes.
        if (m_isNew) {
            part.Insert(GetDbs(), &warnings);
        } else if (part.IsModified()) {
            // Has to precede the update, after which the record would hold the new values.
            part.RequireUnchanged(GetDbs());
            part.Update(GetDbs(), &warnings);
        }
        // An exception before this line leaves the transaction uncommitted and the form open.
        // Warnings are shown afterwards, so it does not stay open while somebody reads them.
        transaction.Commit();
        ShowSaveWarnings(warnings);
        accept();
    }

    TMaterial m_part;
    const bool m_isNew;
    EditFieldPanel *const m_fields;
};

bool RunEditor(TVakForm &owner, const TMaterial &part, bool isNew, VersionedKey &key)
{
    MaterialEditor editor(owner, part, isNew);
    if (!editor.ShowModal())
        return false;
    // Taken from the edited part, as its number may have changed. After a cancel the caller's key
    // is untouched.
    key = editor.GetKey();
    return true;
}
} // namespace

bool EditMaterial(TVakForm &owner, VersionedKey &part)
{
    TMaterial material;
    if (!material.LoadByKey(owner.GetDbs(), part.Values()))
        throw CVException(TranslateText(u"!!Das Material \"%1\" gibt es nicht."_s).arg(part.number));
    return RunEditor(owner, material, false, part);
}

bool CreateMaterial(TVakForm &owner, VersionedKey &part)
{
    TMaterial material;
    // Comes before the setters, whose values it would otherwise clear.
    material.InitEmpty(owner.GetDbs());
    material.SetMaterialNumber(part.number);
    material.SetMaterialVersion(part.version);
    material.SetFieldValue(PartTable, u"M_BESTFLAG"_s, u"1"_s);
    return RunEditor(owner, material, true, part);
}
