/*
 * Builds dialogs from the program's own edit controls and fills them with fixed values or values
 * read from the open catalogue. EditSamples only returns names with closures; a dialog comes into
 * being when its closure is called. The field and control samples then make a local form, add its
 * rows and block in Run until it is closed, while the mapping and database samples hand over to
 * dialogs of the program. The closures refer to the catalogue without owning it, so it must
 * outlive the list.
 */
#include "forms/edit_samples.h"

#include "host/catalogue.h"

#include "dbbackends/forms/configure_form.h"
#include "ui/dialog_frame.h"
#include "ui/edit_control.h"
#include "ui/field_mapping.h"
#include "ui/form_helpers.h"
#include "ui/language_edits.h"
#include "ui/multi_file_edit.h"
#include "ui/panels.h"

namespace
{
// A dialog with two buttons around a form layout. Rows are added first and Run comes last. The
// form owns the edit controls through m_controls; the layout is held by a plain pointer, because
// it belongs to the dialog once the constructor has added it.
class SampleForm : public TVakForm
{
public:
    explicit SampleForm(Catalogue &catalogue)
        : TVakForm(&catalogue.FormOwner()), m_catalogue(catalogue), m_fields(new QFormLayout)
    {
        setObjectName(u"SampleForm"_s);
        setWindowTitle(u"Machine Catalogue"_s);
        LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))->addLayout(m_fields);
    }

    void AddField(const QString &name, const QString &value, EditControlMode mode)
    {
        // The name is split at the first dot only: "MAT.M_MATNR" gives table "MAT" and field
        // "M_MATNR", and a further dot would stay in the field.
        const QString table = name.section(u'.', 0, 0);
        const QString field = name.section(u'.', 1);
        EditControlOptions options{.mode = mode, .value = value};
        options.multiSelect = mode == emSearch;
        // The control must live as long as its edit is on the form, so it is kept in a member. The
        // unique_ptr keeps its address when the vector grows.
        m_controls.push_back(std::make_unique<TCVEditControl>(m_catalogue.Database(), m_catalogue.Values(), table,
                                                              field, options, this));
        FieldEdit *edit = m_controls.back()->GetEdit();
        edit->setObjectName(field);
        AddRow(m_catalogue.Config().GetFieldDisplayName(table, field), edit);
    }
    void AddRow(const QString &caption, QWidget *edit) { m_fields->addRow(caption, edit); }
    void Run()
    {
        // Comes after the last AddRow, so that the layout is complete when it is prepared.
        PrepareLayout();
        ShowModal();
    }

private:
    Catalogue &m_catalogue;
    QFormLayout *const m_fields;
    std::vector<std::unique_ptr<TCVEditControl>> m_controls;
};

// Finds a record by a single key column and returns one of its fields. ShowFields gets the text
// number of part 2010300 this way, so that it is one the open catalogue really has.
QString FirstValue(Catalogue &catalogue, const QString &table, const QString &keyField, const QString &key,
                   const QString &field)
{
    TVakRecord record;
    catalogue.Database().GetRecord(record, table, {keyField}, {key});
    return record.ValueOrEmpty(field);
}

void ShowFields(Catalogue &catalogue, EditControlMode mode)
{
    SampleForm form(catalogue);
    const bool isRecord = mode == emRecord;
    const QString part = u"2010300"_s;
    const struct {
        QString name;
        QString value;
    } fields[] = {
        {u"MAT.M_MATNR"_s, part},
        {u"MAT.M_TEXTNR"_s, FirstValue(catalogue, u"MAT"_s, u"M_MATNR"_s, part, u"M_TEXTNR"_s)},
        {u"MAT.M_BESTFLAG"_s, u"1"_s},
        {u"MAT.M_HINWEIS"_s, u"<SOE>VS</SOE><SOE>DR</SOE>"_s},
        {u"MAT.M_BILD"_s, u"FILTER"_s},
        {u"PREISE.P_PREIS"_s, u"1.234,56"_s},
        {u"KATALOG.K_ANWENDUNG"_s, u"LW"_s},
        {u"KATALOG.K_SEQNR"_s, u"10"_s},
        {u"KATALOG.K_EBENE"_s, u"BAUGRUPPE"_s},
        {u"DOKU.D_SPRACH"_s, u"DE"_s},
        {u"POOL.P_SPRACH"_s, {}},
        {u"BEST_H.B_DATUM"_s, u"20240229"_s},
        {u"BEST_H.B_ART"_s, u"1"_s},
        {u"DOKU.$$FulltextField$$"_s, {}},
    };
    // Both modes show the same fields, but only emRecord fills them in. A search mask starts with
    // empty values, although the array, with its look-up in the database, has been built by then.
    for (const auto &field : fields)
        form.AddField(field.name, isRecord ? field.value : QString(), mode);
    form.Run();
}

void ShowOtherEdits(Catalogue &catalogue)
{
    SampleForm form(catalogue);
    // The edits here are made without a parent. AddRow puts them into the layout, which makes them
    // children of the form, and the form deletes them.
    auto *files = new TCVMultiFileEdit;
    files->setObjectName(u"Files"_s);
    files->SetFiles({u"C:\\Import\\Teile.xlsx"_s, u"C:\\Import\\*.txt"_s});
    form.AddRow(u"TCVMultiFileEdit"_s, files);
    auto *folder = new TCVSprachEdit(DirEditCtrl);
    folder->SetLanguageText(u"DE"_s, u"C:\\Katalog\\DE"_s);
    folder->SetLanguageText(u"EN"_s, u"C:\\Katalog\\EN"_s);
    form.AddRow(u"DirEditCtrl"_s, folder);
    auto *lines = new TCVSprachEdit(EditCtrl, true);
    lines->SetLanguageText(u"DE"_s, u"Motor\r\nGetriebe\r\nKabine"_s);
    form.AddRow(u"EditCtrl"_s, lines);
    auto *panel = new TCVAdvancedPanel;
    panel->SetCaption(u"Seriennummer"_s, true);
    panel->SetExtText(u"<a href=\"act\">Deaktivieren</a>"_s);
    auto *content = new QVBoxLayout(panel->GetContent());
    content->addWidget(new TCVIntegerEdit);
    form.AddRow(u"TCVAdvancedPanel"_s, panel);
    form.Run();
}

void ShowFieldMapping(Catalogue &catalogue)
{
    // Run is not called on this form. It is there because EditItem wants an owner.
    SampleForm owner(catalogue);
    TDBMappingConfigurationList list;
    TConfigItem &item = list.AddItem();
    list.EditItem(item, owner);
}

void ShowLogin()
{
    QString user = u"katalog"_s;
    QString password;
    GetDatabaseDialogs().login(u"MS-SQL"_s, u"SRV01\\KATALOG"_s, u"Maschinen"_s, user, password);
}
} // namespace

std::vector<FormSample> EditSamples(Catalogue &catalogue)
{
    // The lambdas capture a parameter that is itself a reference, so they refer to the caller's
    // catalogue and stay valid after this function has returned.
    return {{u"record"_s, [&] { ShowFields(catalogue, emRecord); }},
            {u"search-mask"_s, [&] { ShowFields(catalogue, emSearch); }},
            {u"edits"_s, [&] { ShowOtherEdits(catalogue); }},
            {u"field-mapping"_s, [&] { ShowFieldMapping(catalogue); }},
            {u"database-login"_s, ShowLogin},
            {u"database-settings"_s, [&] { catalogue.Database().Configure(); }}};
}
