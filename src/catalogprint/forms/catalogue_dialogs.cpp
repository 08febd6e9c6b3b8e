/*
 * Builds the dialogs for the properties of catalogue layouts and registers them with the print
 * editors. Each dialog fills its controls from m_copy in the constructor and writes them back to
 * m_copy in TakeControls, while nested editors change m_copy at once.
 * RegisterCataloguePropertyEditors ties the dialogs to their property classes and adds two editors
 * that are chosen by class name.
 */
#include "catalogprint/forms/catalogue_dialogs.h"

#include "catalogprint/catalogue_config.h"
#include "catalogprint/sheet_matching.h"

#include "base/translation.h"
#include "config/catalogue_texts.h"
#include "print/forms/property_dialog.h"
#include "print/forms/property_list.h"
#include "print/forms/text_dialog.h"
#include "ui/field_selection.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/guarded.h"
#include "ui/language_edits.h"
#include "ui/value_edits.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace
{
QGroupBox *NewSwitchedBox(const QString &name, const QString &caption, bool on)
{
    auto *box = Named(name, new QGroupBox(caption));
    box->setCheckable(true);
    // Must follow setCheckable, which switches the box on. While the box is off, Qt disables the
    // controls in it, but they keep their values.
    box->setChecked(on);
    return box;
}

// Shows what a button edits.
TextFieldEdit *NewShownText(const QString &name, std::function<void()> edit)
{
    auto *text = Named(name, new TextFieldEdit);
    // The line cannot be typed into: it shows a display text, and changes come only through the
    // editor behind the button.
    text->GetLine().setReadOnly(true);
    // The button is named after the field: "EditText" gets "EditTextButton".
    text->AddButton(u"ImgEdit"_s, u"!!Bearbeiten"_s, std::move(edit))->setObjectName(name + "Button"_L1);
    return text;
}

class TFormPrintPropertyDlgInhaltSortField : public PropertyDialog<TPrintPropertySortInhalt>
{
public:
    explicit TFormPrintPropertyDlgInhaltSortField(TPrintPropertySortInhalt &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgInhaltSortField"_s, u"!!Sortierung festlegen..."_s),
          m_asModules(Named(u"CheckBoxAsModules"_s, new QCheckBox(u"!!Sortierung wie die Baugruppen im Katalog"_s))),
          m_struct(Named(u"CheckBoxStruct"_s, new QCheckBox(u"!!Über die Struktur sortieren"_s)))
    {
        // The nested sort editor is opened on the copy, so the copy has to have the owner of the
        // property first.
        m_copy.SetOwner(property.GetOwner());
        auto *fields = Named(u"ButtonModuleSort"_s, new QPushButton(u"!!Sortierung der Unterbaugruppen"_s));
        // Push buttons in a dialog are auto-default in Qt, and the Enter key could open the
        // sorting instead of confirming the dialog.
        fields->setAutoDefault(false);
        for (QWidget *part : std::initializer_list<QWidget *>{m_asModules, m_struct, fields})
            m_layout->addWidget(part);
        m_layout->addStretch();
        connect(fields, &QPushButton::clicked, this,
                Guarded([this, fields] { m_copy.SortObject.DoEdit(fields->mapToGlobal(QPoint())); }));
        // Connected before the boxes get their values: if SameAsBaugruppe is set, setChecked below
        // emits toggled and disables both controls. If it is not set, no signal comes and they
        // stay enabled, as they were created.
        connect(m_asModules, &QCheckBox::toggled, m_struct, &QWidget::setDisabled);
        connect(m_asModules, &QCheckBox::toggled, fields, &QWidget::setDisabled);
        m_struct->setChecked(m_copy.SortWithStruct);
        m_asModules->setChecked(m_copy.SameAsBaugruppe);
        PrepareLayout();
    }

protected:
    void TakeControls() override
    {
        m_copy.SameAsBaugruppe = m_asModules->isChecked();
        // A disabled box keeps its check mark, so this setting is preserved while the order of the
        // catalogue is in use.
        m_copy.SortWithStruct = m_struct->isChecked();
    }

private:
    QCheckBox *const m_asModules;
    QCheckBox *const m_struct;
};

class TFormPrintPropertyDlgUseImageIndex : public PropertyDialog<TPrintPropertyUseImageIndex>
{
public:
    explicit TFormPrintPropertyDlgUseImageIndex(TPrintPropertyUseImageIndex &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgUseImageIndex"_s, u"!!Abgleich Zeichnung und Stückliste"_s),
          m_enabled(NewSwitchedBox(u"GroupBoxEnabled"_s, u"!!Stücklisten passend zu den Zeichnungsblättern drucken"_s,
                                   m_copy.Value.Enabled)),
          m_type(Named(u"ComboBoxTyp"_s, new QComboBox)),
          m_fieldLabel(Named(u"ElLabelField"_s, new QLabel(u"!!Feld:"_s))),
          m_field(Named(u"EditField"_s, new TextFieldEdit))
    {
        // The index of an entry is stored as Typ, so the order here must agree with
        // TUseImageIndexValue, and new entries belong at the end.
        for (const QString &text : {u"!!verwende Einstellungen der Stückliste"_s, u"!!Zuordnung über den Blattindex"_s,
                                    u"!!Zuordnung über die Positionsnummer"_s})
            m_type->addItem(TranslateText(text));
        m_field->AddButton(u"ImgDb_12"_s, u"!!Feld auswählen"_s, [this] { ChooseField(); })
            ->setObjectName(u"EditFieldButton"_s);
        m_fieldLabel->setBuddy(m_field);
        // The field keeps its place while it is hidden.
        for (QWidget *part : std::initializer_list<QWidget *>{m_fieldLabel, m_field}) {
            QSizePolicy policy = part->sizePolicy();
            policy.setRetainSizeWhenHidden(true);
            part->setSizePolicy(policy);
        }
        auto *field = new QHBoxLayout;
        field->addWidget(m_fieldLabel);
        field->addWidget(m_field, 1);
        auto *layout = new QVBoxLayout(m_enabled);
        layout->addWidget(m_type);
        layout->addLayout(field);
        m_layout->addWidget(m_enabled);
        m_layout->addStretch();
        connect(m_type, &QComboBox::currentIndexChanged, this, [this] { ShowField(); });
        // A stored number beyond the list selects the last entry: with three entries, 7 becomes 2.
        m_type->setCurrentIndex(std::min<int>(m_copy.Value.Typ, m_type->count() - 1));
        m_field->SetValue(m_copy.Value.Field);
        // Needed besides the signal: the combo box already stands on 0 after the entries were
        // added, so that setting 0 again emits nothing.
        ShowField();
        PrepareLayout();
    }

protected:
    void TakeControls() override
    {
        // The field is stored even while it is hidden or the box is off, so that switching back
        // brings it up again.
        m_copy.Value = {
            .Enabled = m_enabled->isChecked(), .Typ = quint8(m_type->currentIndex()), .Field = m_field->GetValue()};
    }

private:
    void ShowField()
    {
        const bool needsField = m_type->currentIndex() != TUseImageIndexValue::AsPartsListType;
        m_fieldLabel->setVisible(needsField);
        m_field->setVisible(needsField);
    }

    void ChooseField()
    {
        QString field;
        // Cancelling or choosing nothing leaves the present field as it is.
        if (ShowSelectFieldDialog(GetConfig(),
                                  {.tables = {u"MAT"_s, u"KATALOG"_s},
                                   .typeMask = m_root.GetTextDataCode({}),
                                   .addTextTypes = true,
                                   .includeMultiLanguage = true},
                                  m_field->GetValue(), field, this) &&
            !field.isEmpty())
            m_field->SetValue(field);
    }

    QGroupBox *const m_enabled;
    QComboBox *const m_type;
    QLabel *const m_fieldLabel;
    TextFieldEdit *const m_field;
};

// The text of the bookmarks for one type of parts list.
class TFormPrintPropertyDlgNamedTextData : public PropertyDialog<TNamedTextData>
{
public:
    explicit TFormPrintPropertyDlgNamedTextData(TNamedTextData &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgNamedTextData"_s, u"!!Text festlegen..."_s),
          m_text(NewShownText(u"EditText"_s, [this] { EditText(); })), m_type(Named(u"ComboBoxTyp"_s, new QComboBox))
    {
        m_copy.SetOwner(property.GetOwner());
        auto *layout = new QFormLayout;
        layout->addRow(u"!!Text:"_s, m_text);
        layout->addRow(u"!!Stücklistentyp:"_s, m_type);
        m_layout->addLayout(layout);
        // Editable, so that a type that is not in the list can be entered. A stored name of that
        // kind is also shown, whereas a fixed list would ignore it in setCurrentText.
        m_type->setEditable(true);
        m_type->addItems(GetConfig().GetStuecklistenEbenenNames(true));
        m_type->setCurrentText(m_copy.Name);
        m_text->setMinimumWidth(TextWidth(*this, 50));
        PrepareLayout();
        ShowText();
    }

protected:
    // The text is missing here because EditText has already put it into m_copy.
    void TakeControls() override { m_copy.Name = m_type->currentText(); }

private:
    // Calls the version of the base class by name, so that the field shows the text alone, while
    // the type has its own control.
    void ShowText() { m_text->SetValue(m_copy.TPrintPropertyTextData::GetDisplayText()); }

    void EditText()
    {
        // The editor works on this temporary object, and m_copy stays untouched if it is
        // cancelled.
        TPrintPropertyPDFSectionText text; // a plain text with all kinds of fields
        text.SetOwner(m_copy.GetOwner());
        text.Tables = m_copy.Tables;
        text.Assign(m_copy);
        if (!ExecuteTextDataDlg(text, {.higherLevel = true, .fieldTypes = m_root.GetTextDataCode({}), .level = 0}))
            return;
        // Takes over the part of the base class only; the name of the type is not in the temporary
        // text and must not be lost.
        m_copy.TPrintPropertyTextData::Assign(text);
        ShowText();
    }

    TextFieldEdit *const m_text;
    QComboBox *const m_type;
};

class TFormPrintPropertyDlgPDFBookmarks : public PropertyDialog<TPrintPropertyPDFBookMarks>
{
public:
    explicit TFormPrintPropertyDlgPDFBookmarks(TPrintPropertyPDFBookMarks &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgPDFBookmarks"_s, u"!!PDF-Lesezeichen konfigurieren..."_s),
          m_rootNode(NewSwitchedBox(u"GroupBoxUseRootNode"_s, u"!!Zusätzlichen Hauptknoten erstellen"_s,
                                    m_copy.RootNodeActive)),
          m_rootText(Named(u"SprachEditRootNodeText"_s, new TCVSprachEdit(EditCtrl, true))),
          m_sections(NewSwitchedBox(u"GroupBoxSectionTexts"_s,
                                    u"!!Lesezeichen für Abschnitte erstellen (z.B. Inhaltsverzeichnis)"_s,
                                    m_copy.SectionsActive)),
          m_sectionText(NewShownText(u"EditSectionTexts"_s, [this] { EditSectionText(); })),
          m_userTexts(NewSwitchedBox(u"GroupBoxUserDefinedModuleTexts"_s,
                                     u"!!Benutzerdefinierte Überschriften der Baugruppen verwenden"_s,
                                     m_copy.UserModuleTextsActive)),
          m_list(Named(u"ListBoxUserDefinedModuleTexts"_s, new QListWidget))
    {
        // Nested texts are edited on the copy, so it needs the owner before any of the commands
        // can run.
        m_copy.SetOwner(property.GetOwner());
        AddLanguages();
        (new QFormLayout(m_rootNode))->addRow(u"!!Bezeichnung:"_s, m_rootText);
        (new QFormLayout(m_sections))->addRow(u"!!Werte:"_s, m_sectionText);
        m_layout->addWidget(m_rootNode);
        m_layout->addWidget(m_sections);
        m_layout->addWidget(m_userTexts, 1);
        // Must come before ShowTexts: it creates the actions that UpdateButtons enables and
        // disables, and until then their pointers are null.
        AddUserTexts();
        PrepareLayout();
        ShowRootText();
        ShowTexts(0);
    }

protected:
    void TakeControls() override
    {
        // Built anew from the check boxes. Languages are numbered from 1 and the boxes from 0:
        // with boxes 0 and 2 checked, the result is 1 and 3.
        m_copy.Languages.clear();
        for (int i = 0; i < m_languages.size(); ++i) {
            if (m_languages[i]->isChecked())
                m_copy.Languages << i + 1;
        }
        m_copy.RootNodeActive = m_rootNode->isChecked();
        // Merged instead of assigned, because the control offers just the languages of viewer and
        // database. Section text and user texts are not fetched, as their commands change m_copy
        // directly.
        m_copy.RootNodeText.MergeTexts(m_rootText->GetMultiSprache());
        m_copy.SectionsActive = m_sections->isChecked();
        m_copy.UserModuleTextsActive = m_userTexts->isChecked();
    }

private:
    void AddLanguages()
    {
        auto *box = Named(u"ElGroupBox2"_s, new QGroupBox(u"!!Für diese Sprachen Lesezeichen anlegen"_s));
        auto *layout = new QHBoxLayout(box);
        for (int number = 1; number <= m_root.GetMaxPrintLanguages(); ++number) {
            auto *language = new QCheckBox(TranslateText(u"!!Sprache"_s) + u" %1"_s.arg(number));
            m_languages << Named(u"CheckBoxLanguage%1"_s.arg(number), language);
            language->setChecked(m_copy.Languages.contains(number));
            layout->addWidget(language);
        }
        m_layout->addWidget(box);
    }

    void ShowRootText()
    {
        TVakMultiSprache texts;
        // Gives each offered language an empty entry first, so that it can be filled in even where
        // the property has no text for it yet.
        for (const QString &language : GetViewerAndDataBaseLanguages(GetConfig()))
            texts.SetText(language, {});
        texts.UpdateExistingLanguages(m_copy.RootNodeText);
        m_rootText->AssignValue(texts);
        m_rootText->SelectLanguage(GetViewerLanguage());
    }

    void EditSectionText()
    {
        // The text is shown again whether or not the editor was confirmed, so its result is not
        // needed.
        m_copy.SectionText.DoEdit(m_sectionText->mapToGlobal(QPoint()));
        ShowSectionText();
    }
    void ShowSectionText() { m_sectionText->SetValue(m_copy.SectionText.GetDisplayText()); }

    void AddUserTexts()
    {
        auto *commands = new GridCommands(*m_list, Qt::Vertical);
        commands->Add(
            u"btnNew"_s, u"!!Neu"_s, [this] { AddText(); }, Qt::Key_Insert);
        // The action is kept because it depends on the selected row; the one for a new text can be
        // used at any time and is not kept.
        m_edit = commands->Add(
            u"btnEdit"_s, u"!!Bearbeiten"_s, [this] { EditText(); }, Qt::Key_F2);
        m_delete = commands->Add(
            u"btnDelete"_s, u"!!Löschen"_s, [this] { DeleteText(); }, Qt::Key_Delete);
        m_up = commands->Add(
            u"btnUp"_s, u"!!Nach oben"_s, [this] { MoveText(-1); }, Qt::ALT | Qt::Key_Up);
        m_down = commands->Add(
            u"btnDown"_s, u"!!Nach unten"_s, [this] { MoveText(1); }, Qt::ALT | Qt::Key_Down);
        auto *layout = new QHBoxLayout(m_userTexts);
        layout->addWidget(m_list, 1);
        layout->addWidget(commands);
        connect(m_list, &QListWidget::currentRowChanged, this, [this] { UpdateButtons(); });
        connect(m_list, &QListWidget::itemDoubleClicked, this, Guarded([this] { EditText(); }));
    }

    void ShowTexts(int selected)
    {
        // The list is rebuilt as a whole, so that its rows have the same order as
        // m_copy.UserModuleTexts. The commands rely on this when they use a row as index.
        m_list->clear();
        for (const TNamedTextData &text : m_copy.UserModuleTexts)
            m_list->addItem(text.GetDisplayText());
        // The limit covers a deleted last row: of three texts, deleting row 2 leaves two, and row
        // 1 is selected. An empty list gives -1, which means no selection.
        m_list->setCurrentRow(std::min(selected, m_list->count() - 1));
        ShowSectionText();
        // Called directly as well, since an empty list that stays at row -1 sends no signal.
        UpdateButtons();
    }

    void UpdateButtons()
    {
        const int row = m_list->currentRow();
        m_edit->setEnabled(row >= 0);
        m_delete->setEnabled(row >= 0);
        // With three rows, row 0 can only go down, row 2 only up and row 1 both ways; without a
        // selection neither is possible.
        m_up->setEnabled(row > 0);
        m_down->setEnabled(row >= 0 && row + 1 < m_list->count());
    }

    bool EditNamedText(TNamedTextData &text) { return text.DoEdit(m_list->mapToGlobal(QPoint())); }

    void AddText()
    {
        // The new text is already at the end of the list while it is being edited; if the editor
        // is cancelled, it is taken off again.
        if (EditNamedText(m_copy.AddNew()))
            ShowTexts(int(m_copy.UserModuleTexts.size()) - 1);
        else
            m_copy.UserModuleTexts.pop_back();
    }

    void EditText()
    {
        const int row = m_list->currentRow();
        if (row >= 0 && EditNamedText(m_copy.UserModuleTexts.at(size_t(row))))
            ShowTexts(row);
    }

    void DeleteText()
    {
        const int row = m_list->currentRow();
        // Needs a selected row, which UpdateButtons ensures by disabling the command at -1.
        m_copy.UserModuleTexts.erase(m_copy.UserModuleTexts.begin() + row);
        ShowTexts(row);
    }

    void MoveText(int step)
    {
        const int row = m_list->currentRow();
        // The neighbour must exist: UpdateButtons enables a direction only where there is one. Row
        // 2 with step -1 swaps 2 and 1, and the selection follows the text to row 1.
        std::swap(m_copy.UserModuleTexts.at(size_t(row)), m_copy.UserModuleTexts.at(size_t(row + step)));
        ShowTexts(row + step);
    }

    // Entry i stands for language i + 1.
    QList<QCheckBox *> m_languages;
    QGroupBox *const m_rootNode;
    TCVSprachEdit *const m_rootText;
    QGroupBox *const m_sections;
    TextFieldEdit *const m_sectionText;
    QGroupBox *const m_userTexts;
    QListWidget *const m_list;
    QAction *m_edit = nullptr;
    QAction *m_delete = nullptr;
    QAction *m_up = nullptr;
    QAction *m_down = nullptr;
};
} // namespace

void RegisterCataloguePropertyEditors()
{
    RegisterPropertyDialog<TFormPrintPropertyDlgInhaltSortField>();
    RegisterPropertyDialog<TFormPrintPropertyDlgUseImageIndex>();
    RegisterPropertyDialog<TFormPrintPropertyDlgNamedTextData>();
    RegisterPropertyDialog<TFormPrintPropertyDlgPDFBookmarks>();
    RegisterPropertyEditor(u"TPrintPropertyPDFSectionText"_s, [](TPrintProperty &property, QPoint) {
        // The cast relies on the class name under which the editor is registered.
        auto &text = static_cast<TPrintPropertyPDFSectionText &>(property);
        constexpr int sectionTexts = 7;
        TextFieldSources sources = GetTextFieldSources(text);
        // Replaces the field types found for the text by those that the layout allows; the other
        // sources stay as they are.
        sources.fieldTypes = GetPrintRoot(text).GetTextDataCode({});
        sources.level = sectionTexts;
        return ExecuteTextDataDlg(text, sources);
    });
    // Its columns are those of the screen, so that there are none to edit.
    RegisterPrintEditForm(u"TPrintViewerStkLstAutoObject"_s, [](TPrintConfigBaseObject &object, QObject *owner) {
        auto *form = new TFormPrintObjectProperties(owner);
        form->SetObject(object);
        return form;
    });
}
