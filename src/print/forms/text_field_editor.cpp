/*
 * Edits one element of a print text directly in the caller's object, with one page of controls per
 * kind of text. SetField keeps pointers to the element and its configuration, fills the lists and
 * loads the controls, and nothing can be edited before it has run. After that, a change in a
 * control leads to FormToField, which adjusts dependent controls, writes the current page into the
 * element and calls OnChange. While m_loading is set, changes made by the code are not taken for
 * edits. A second dialog edits a copy of the settings for higher assemblies, which replaces the
 * original only when confirmed.
 */
#include "print/forms/text_field_editor.h"

#include "base/translation.h"
#include "catalog/custom_properties.h"
#include "config/program_settings.h"
#include "print/forms/print_text_edit.h"
#include "print/forms/property_dialog.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/value_edits.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QStackedWidget>

namespace
{
// By kind.
const QStringList TextKindCaptions = {u"!!Text aus Datenbank"_s,   u"!!Funktion"_s,
                                      u"!!Text aus Steuerdatei"_s, u"!!Fester Text"_s,
                                      u"!!Formatiertes Feld"_s,    u"!!Text aus Teileeigenschaften"_s};

QStringList GetPartPropertyNames(TVakConfig &config)
{
    const QString key = Settings::partsListInfoKey + "\\CommonInfo\\CustomProperties"_L1;
    QStringList names;
    for (const TNoteCategory &category : ReadNoteCategories(config, key))
        names << category.Key;
    return names;
}

QString FieldPageName(int kind)
{
    return u"TabSheet"_s + QString::number(kind + 1);
}
} // namespace

TextFieldSources GetTextFieldSources(const TPrintPropertyTextData &text)
{
    const TPrintConfigBaseObject &owner = *text.GetOwner();
    return {.higherLevel = owner.GetInheritedOption(),
            .fieldTypes = owner.GetTextDataCode(text),
            .level = owner.GetInheritedValue()};
}

// Throws instead of returning null, both for a property without an owner and for an owner outside
// a configuration, so callers can use the reference without a check.
TPrintConfigBase &GetPrintRoot(const TPrintProperty &property)
{
    TPrintConfigBase *root = property.GetOwner() ? GetPrintConfigBase(*property.GetOwner()) : nullptr;
    if (!root)
        throw CVException(u"Programmfehler: Die Eigenschaft gehört zu keiner Druckkonfiguration"_s);
    return *root;
}

void FillTextKinds(QComboBox &combo, std::initializer_list<quint8> kinds, quint8 allowed)
{
    combo.clear();
    for (const quint8 kind : kinds) {
        // Each kind is one bit, so kind 3 is offered only when allowed contains 8. The kind is
        // also the index of its caption and must stay below the number of captions.
        if (allowed & 1 << kind)
            combo.addItem(TranslateText(TextKindCaptions[kind]), kind);
    }
}

using FieldEditor = TFormPrintPropertyDlgDataBaseFieldHelpDlg;

// The suffix keeps the object names of the two instances apart: an empty one gives ComboSprache,
// and Prop gives ComboSpracheProp. The widgets are created without a parent and get one when AddTo
// lays them out.
FieldEditor::RecordControls::RecordControls(const QString &suffix)
    : languageLabel(new QLabel(u"!!Sprache:"_s)), language(Named(u"ComboSprache"_s + suffix, new QComboBox)),
      higherLevel(Named(u"CheckBoxAusRoot"_s + suffix, new QCheckBox(u"!!aus übergeordneter Baugruppe"_s))),
      settings(Named(u"ButtonEinstellungen"_s + suffix, new QPushButton(u"!!Einstellungen..."_s)))
{
    languageLabel->setBuddy(language);
    settings->setAutoDefault(false);
}

void FieldEditor::RecordControls::AddTo(QWidget &page, const QString &caption, QWidget *name)
{
    auto *layout = new QFormLayout(&page);
    layout->addRow(caption, name);
    layout->addRow(languageLabel, language);
    auto *level = new QHBoxLayout;
    level->addWidget(higherLevel);
    level->addWidget(settings);
    level->addStretch();
    layout->addRow(level);
}

// The data of an item is what the element stores: the number of a language of the run, or a code.
void FieldEditor::RecordControls::SetLanguages(TPrintConfigBase &root)
{
    language->clear();
    // The count is read before the item is added, so the first caption gets 1 and the second 2.
    // This works only because the list was cleared and the captions come before the language
    // codes.
    for (const QString &caption : GetPrintLanguageCaptions(root))
        language->addItem(caption, QString::number(language->count() + 1));
    for (const QString &code : root.GetConfig().GetDataBaseLanguages())
        language->addItem(code, code);
    languageLabel->setVisible(root.SupportsLanguages());
    language->setVisible(root.SupportsLanguages());
}

void FieldEditor::RecordControls::Load(const TPrintPropertyTextDataField &field)
{
    // A language that is not on offer stays what it is.
    if (!field.Language.isEmpty() && language->findData(field.Language) < 0)
        language->addItem(field.Language, field.Language);
    // An empty language matches no entry, so nothing is selected. UpdateDataBaseLanguage then
    // picks the first entry for a database field that has languages, while the part property page
    // stays without a selection.
    language->setCurrentIndex(language->findData(field.Language));
    higherLevel->setChecked(field.HigherLevel.Active);
    settings->setEnabled(field.HigherLevel.Active);
}

void FieldEditor::RecordControls::Save(TPrintPropertyTextDataField &field) const
{
    // A box counts as hidden here when SetLanguages hid it, not merely because its page or window
    // is off screen. A language is therefore kept even if the form is saved before it is shown.
    // Without a selection the result is an empty string.
    field.Language = language->isHidden() ? QString() : language->currentData().toString();
    // The rest of HigherLevel is left alone, so unticking the box and ticking it again brings back
    // the levels chosen earlier.
    field.HigherLevel.Active = higherLevel->isChecked();
    settings->setEnabled(field.HigherLevel.Active);
}

// Only builds and connects the controls. m_field is still null, so a signal raised before the
// first SetField ends at the check at the top of FormToField.
FieldEditor::TFormPrintPropertyDlgDataBaseFieldHelpDlg(QObject *owner)
    : TVakForm(owner), m_kindPanel(Named(u"PanelTop"_s, new QWidget)), m_kind(Named(u"ComboArt"_s, new QComboBox)),
      m_pages(Named(u"Notebook"_s, new QStackedWidget)), m_databaseField(Named(u"EditDataBase"_s, new TextFieldEdit)),
      m_databaseRecord({}), m_partProperty(Named(u"ComboPropertyTypes"_s, new QComboBox)), m_partRecord(u"Prop"_s),
      m_fixedText(new PrintTextEdit(
          u"!!Text:"_s, {.languageGroup = u"pnlSprache"_s, .single = u"EditStatic"_s, .multi = u"SprachEditStatic"_s})),
      m_function(Named(u"ComboFunction"_s, new QComboBox)), m_controlValue(Named(u"EditSteuerFeld"_s, new QLineEdit))
{
    setObjectName(u"FormPrintPropertyDlgDataBaseFieldHelpDlg"_s);
    setWindowTitle(u"!!Text festlegen..."_s);
    auto *kindLayout = new QFormLayout(m_kindPanel);
    kindLayout->addRow(u"!!Textart:"_s, m_kind);
    AddPages();
    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_kindPanel);
    layout->addWidget(m_pages, 1);
    SetMainPanel(panel);
    PrepareLayout();

    const auto change = Guarded(this, &FieldEditor::FormToField);
    m_databaseField->OnChange = m_fixedText->OnChange = change;
    for (QComboBox *combo : {m_databaseRecord.language, m_partRecord.language, m_function})
        connect(combo, &QComboBox::currentIndexChanged, this, change);
    // This box is editable, and typing does not have to change its current index, so its text is
    // watched instead.
    connect(m_partProperty, &QComboBox::currentTextChanged, this, change);
    connect(m_controlValue, &QLineEdit::textChanged, this, change);
    for (const RecordControls *record : {&m_databaseRecord, &m_partRecord}) {
        connect(record->higherLevel, &QCheckBox::toggled, this, change);
        connect(record->settings, &QPushButton::clicked, this, Guarded(this, &FieldEditor::EditHigherLevelSettings));
    }
    // The page changes even while an element is being loaded, whereas FormToField then returns at
    // once. After a choice by the user it stores the new kind together with the values already on
    // that page, which replace the former value.
    connect(m_kind, &QComboBox::currentIndexChanged, this, Guarded([this] {
                ShowKindPage();
                FormToField();
            }));
}

// The index of a page is the kind.
void FieldEditor::AddPages()
{
    // A kind gets its page even if no controls are put on it below, as a gap would shift the
    // indexes of the pages after it.
    for (int kind = fkDatabaseField; kind <= fkPartProperty; ++kind)
        m_pages->addWidget(Named(FieldPageName(kind), new QWidget));
    m_databaseRecord.AddTo(*m_pages->widget(fkDatabaseField), u"!!Feld:"_s, m_databaseField);
    m_databaseField->setMinimumWidth(TextWidth(*this, 40));
    m_databaseField->AddButton(u"ImgDb_12"_s, u"!!Feld auswählen"_s, [this] { ChooseDatabaseField(); })
        ->setObjectName(u"ButtonDataBase"_s);
    m_partRecord.AddTo(*m_pages->widget(fkPartProperty), u"!!Name:"_s, m_partProperty);
    m_partProperty->setEditable(true);
    (new QVBoxLayout(m_pages->widget(fkFixedText)))->addWidget(m_fixedText);
    (new QFormLayout(m_pages->widget(fkFunction)))->addRow(u"!!Funktion:"_s, m_function);
    (new QFormLayout(m_pages->widget(fkControlFile)))->addRow(u"!!Feld:"_s, m_controlValue);
}

void FieldEditor::ShowKindSelector(bool visible)
{
    m_kindPanel->setVisible(visible);
}

void FieldEditor::SetField(TPrintPropertyTextDataField &field, TPrintConfigBase &root, const TextFieldSources &sources,
                           quint8 kinds, quint8 functionGroup)
{
    // Clearing and filling the lists raises signals that would otherwise write half-loaded
    // controls into the element. The rollback resets the flag however the method is left. m_field
    // and m_root are set next because the fill methods read them.
    const QScopedValueRollback loading(m_loading, true);
    m_field = &field;
    m_root = &root;
    m_sources = sources;
    // The caller's kinds are narrowed to what the configuration allows. For example, kinds 0, 1
    // and 2 together are 7, and taking out kind 2 leaves 3.
    if (!root.AllowsControlFileFields())
        kinds &= ~(1 << fkControlFile);
    if (!root.AllowsPartPropertyFields())
        kinds &= ~(1 << fkPartProperty);
    FillTextKinds(*m_kind, {fkDatabaseField, fkPartProperty, fkFixedText, fkFunction, fkControlFile}, kinds);
    FillFunctions(functionGroup);
    m_partProperty->clear();
    m_partProperty->addItems(GetPartPropertyNames(root.GetConfig()));
    m_databaseRecord.SetLanguages(root);
    m_partRecord.SetLanguages(root);
    m_databaseRecord.higherLevel->setVisible(sources.higherLevel);
    m_databaseRecord.settings->setVisible(sources.higherLevel);
    LoadField();
    ShowKindPage();
    UpdateDataBaseLanguage();
}

void FieldEditor::FillFunctions(quint8 group)
{
    m_function->clear();
    for (const TPrintFieldFunction &function : PrintFieldFunctions) {
        // ConfigKinds has one bit per data kind, so data kind 2 is tested with 4. The untranslated
        // Name is the item's data because it is what the element stores, which keeps the stored
        // value independent of the user's language.
        if (function.Group == group && function.ConfigKinds & 1 << m_root->GetDataKind())
            m_function->addItem(TranslateText(function.Caption), function.Name);
    }
    // Others stay where they are used already.
    const QString used = m_field->Kind == fkFunction ? m_field->Value : QString();
    if (!used.isEmpty() && m_function->findData(used) < 0)
        m_function->addItem(GetPrintFunctionCaption(used), used);
}

void FieldEditor::LoadField()
{
    const int kind = m_kind->findData(m_field->Kind);
    TPrintPropertyTextDataField empty;
    empty.UserLanguage = m_field->UserLanguage;
    // Hands the element only to the page of its own kind and a blank one to the others, so that a
    // fixed text does not turn up as a field name. If the kind is not on offer, every page is
    // blank, but the element itself keeps its data until the first edit.
    const auto valuesOf = [&](quint8 ofKind) -> const TPrintPropertyTextDataField & {
        return kind >= 0 && m_field->Kind == ofKind ? *m_field : empty;
    };
    m_kind->setCurrentIndex(std::max(0, kind));
    m_databaseField->SetValue(valuesOf(fkDatabaseField).Value);
    m_databaseRecord.Load(valuesOf(fkDatabaseField));
    if (valuesOf(fkPartProperty).Kind == fkPartProperty)
        m_partProperty->setCurrentText(m_field->Value);
    m_partRecord.Load(valuesOf(fkPartProperty));
    m_function->setCurrentIndex(m_function->findData(valuesOf(fkFunction).Value));
    m_controlValue->setText(valuesOf(fkControlFile).Value);
    const TPrintPropertyTextDataField &text = valuesOf(fkFixedText);
    m_fixedText->SetTexts(*m_root, text.UserLanguage, text.Value, text.ValueMulti);
}

// Not every field has texts in several languages, or exists in an assembly above.
void FieldEditor::UpdateDataBaseLanguage()
{
    // Setting the check box and the language raises signals that would call FormToField again from
    // within itself. The rollback restores the previous value rather than false, so the guard of
    // SetField stays in force when this runs inside it.
    const QScopedValueRollback loading(m_loading, true);
    const QString name = m_databaseField->GetValue();
    // The table is the part before the first dot and the field is all the rest: A.B.C gives A and
    // B.C.
    const QString table = name.section(u'.', 0, 0);
    const QString field = name.section(u'.', 1);
    const bool isPluginField = table.size() > 1 && IsBracketedName(table);
    const bool hasLevels = !isPluginField && table != "IMAGES"_L1;
    m_databaseRecord.higherLevel->setEnabled(hasLevels);
    // Disabling is not enough, because Save stores the tick of a disabled box too.
    if (!hasLevels)
        m_databaseRecord.higherLevel->setChecked(false);
    m_databaseRecord.settings->setEnabled(m_databaseRecord.higherLevel->isChecked());

    const TRefVakDataBaseDescription description = m_root->GetConfig().GetDataBaseDescription();
    const bool hasLanguages =
        m_root->SupportsLanguages() &&
        (isPluginField || description->IsMultiLanguageField(table, field) || description->IsEnumField(table, field));
    QComboBox &language = *m_databaseRecord.language;
    language.setEnabled(hasLanguages);
    // No selection is saved as an empty language. In the opposite case a missing choice becomes
    // the first entry of the list, so that a field with languages gets one without the user's
    // help.
    if (!hasLanguages)
        language.setCurrentIndex(-1);
    else if (language.currentIndex() < 0)
        language.setCurrentIndex(0);
}

void FieldEditor::ShowKindPage()
{
    m_pages->setCurrentIndex(m_kind->currentData().toInt());
}

void FieldEditor::FormToField()
{
    if (m_loading || !m_field)
        return;
    // Has to come before the values are read, as it may untick the higher level or change the
    // language to suit the field just entered.
    UpdateDataBaseLanguage();
    m_field->Kind = quint8(m_kind->currentData().toInt());
    // Only the values of the current kind are written. What another kind left behind, such as
    // ValueMulti of a fixed text, stays in the element.
    switch (m_field->Kind) {
    case fkDatabaseField:
        m_field->Value = m_databaseField->GetValue();
        m_databaseRecord.Save(*m_field);
        break;
    case fkPartProperty:
        m_field->Value = m_partProperty->currentText();
        m_partRecord.Save(*m_field);
        break;
    case fkFunction:
        m_field->Value = m_function->currentData().toString();
        break;
    case fkControlFile:
        m_field->Value = m_controlValue->text();
        break;
    case fkFixedText:
        m_fixedText->GetTexts(m_field->UserLanguage, m_field->Value, m_field->ValueMulti);
        break;
    }
    if (OnChange)
        OnChange();
}

void FieldEditor::ChooseDatabaseField()
{
    const QString field =
        m_root->EditDatabaseField(m_tables, m_databaseField->GetValue(), m_sources.fieldTypes, m_sources.level);
    if (!field.isEmpty())
        m_databaseField->SetValue(field);
}

void FieldEditor::EditHigherLevelSettings()
{
    TFormPrintPropertyDlgDataBaseFieldHelpDlgEinstellungen dialog(this, m_field->HigherLevel);
    if (!dialog.ShowModal())
        return;
    // Written straight to the element, since this form has no controls from which FormToField
    // could read these settings. Active keeps its value because GetSettings starts from the copy
    // that was passed to the dialog.
    m_field->HigherLevel = dialog.GetSettings();
    if (OnChange)
        OnChange();
}

using LevelDialog = TFormPrintPropertyDlgDataBaseFieldHelpDlgEinstellungen;

LevelDialog::TFormPrintPropertyDlgDataBaseFieldHelpDlgEinstellungen(QObject *owner,
                                                                    const TPrintConfigDataFromHigherLevel &settings)
    : TVakForm(owner), m_settings(settings),
      m_levelsUp(Named(u"RadioButtonEbene"_s, new QRadioButton(u"!!Daten aus übergeordneter Baugruppe"_s))),
      m_levelCount(Named(u"SpinEditEbene"_s, new QSpinBox)),
      m_ofType(
          Named(u"RadioButtonTyp"_s,
                new QRadioButton(u"!!Daten aus übergeordneter Baugruppe, welche von diesem Stücklistentyp ist"_s))),
      m_typeName(Named(u"ComboBoxTyp"_s, new QComboBox)),
      m_typeCorrection(Named(u"SpinEditHigherLevelTypCorrection"_s, new QSpinBox)),
      m_topLevel(Named(u"RadioButtonRoot"_s, new QRadioButton(u"!!Daten aus oberster Ebene des Katalogs"_s))),
      m_installationPoint(
          Named(u"RadioButtonHighInstallationPoint"_s, new QRadioButton(u"!!Daten aus dem Einbauort der Baugruppe"_s)))
{
    setObjectName(u"FormPrintPropertyDlgDataBaseFieldHelpDlgEinstellungen"_s);
    setWindowTitle(u"!!Eigenschaften"_s);
    // Must come before the values are set. Until AddLevels has widened the range, a spin box
    // accepts 0 to 99 and would turn a correction of -2 into 0, and the type box would not take a
    // name that is not in its list.
    AddLevels(*LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen})));
    m_typeName->addItems(GetConfig().GetStuecklistenEbenenNames(true));
    // Only the values of the stored type are shown, the others start with defaults. Three levels
    // up, for instance, appear as a count of 3 with an empty type name and a correction of 0.
    m_typeName->setCurrentText(settings.LevelType == settings.OfPartsListType ? settings.TypeName : QString());
    m_typeCorrection->setValue(settings.LevelType == settings.OfPartsListType ? settings.TypeCorrection : 0);
    m_levelCount->setValue(settings.LevelType == settings.LevelsUp ? settings.LevelCount : 1);
    // LevelType is the index into this array, so the order of the buttons must match its values. A
    // value of 4 or more selects the top level.
    QRadioButton *const byType[] = {m_topLevel, m_installationPoint, m_levelsUp, m_ofType};
    byType[settings.LevelType < std::size(byType) ? settings.LevelType : 0]->setChecked(true);
    PrepareLayout();
    UpdateEnabled();
}

void LevelDialog::AddLevels(QVBoxLayout &layout)
{
    constexpr int maxLevels = 100;
    m_levelCount->setRange(1, maxLevels);
    m_typeCorrection->setRange(-maxLevels, maxLevels);
    m_typeName->setEditable(true);
    auto *note = new QLabel(u"!!Positive Werte bedeuten eine Ebene unterhalb des gesuchten Stücklistentyps. Negative "
                            "Werte oberhalb."_s);
    note->setWordWrap(true);

    const int indent = style()->pixelMetric(QStyle::PM_IndicatorWidth) * 2;
    auto *levels = new QFormLayout;
    levels->setContentsMargins(indent, 0, 0, 0);
    levels->addRow(u"!!Anzahl Ebenen:"_s, m_levelCount);
    auto *type = new QFormLayout;
    type->setContentsMargins(indent, 0, 0, 0);
    type->addRow(u"!!Stücklistentyp:"_s, m_typeName);
    type->addRow(u"!!Ebenenkorrektur:"_s, m_typeCorrection);
    type->addRow(note);
    layout.addWidget(m_levelsUp);
    layout.addLayout(levels);
    layout.addWidget(m_ofType);
    layout.addLayout(type);
    layout.addWidget(m_topLevel);
    layout.addWidget(m_installationPoint);
    // The buttons share one parent through the layout, so ticking one releases the other. Both
    // report it, and UpdateEnabled gives the right result from the last of these calls.
    for (QRadioButton *button : {m_levelsUp, m_ofType, m_topLevel, m_installationPoint})
        connect(button, &QRadioButton::toggled, this, [this] { UpdateEnabled(); });
}

void LevelDialog::UpdateEnabled()
{
    m_levelCount->setEnabled(m_levelsUp->isChecked());
    m_typeName->setEnabled(m_ofType->isChecked());
    m_typeCorrection->setEnabled(m_ofType->isChecked());
}

// Starts from the original settings and changes only what belongs to the chosen type. Going from 3
// levels up to a parts list type sets LevelType, TypeName and TypeCorrection, while LevelCount
// remains 3.
TPrintConfigDataFromHigherLevel LevelDialog::GetSettings() const
{
    TPrintConfigDataFromHigherLevel settings = m_settings;
    if (m_levelsUp->isChecked()) {
        settings.LevelType = settings.LevelsUp;
        settings.LevelCount = m_levelCount->value();
    } else if (m_ofType->isChecked()) {
        settings.LevelType = settings.OfPartsListType;
        settings.TypeName = m_typeName->currentText();
        settings.TypeCorrection = m_typeCorrection->value();
    } else {
        settings.LevelType = m_topLevel->isChecked() ? settings.TopLevel : settings.InstallationPoint;
    }
    return settings;
}

#include "moc_text_field_editor.cpp"
