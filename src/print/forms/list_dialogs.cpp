/*
 * Builds the dialogs that edit sort fields, index texts, grouping, module filter rules and page
 * conditions of a print configuration. A dialog works on m_copy from its PropertyDialog base:
 * edits reach it either at once through signal handlers or later in TakeControls. The constructors
 * call PrepareLayout once the controls are in the layout, and show the fields, rules or conditions
 * after that. Field lists come from one factory function, and the grouping dialog opens the sort
 * dialog on a part of its own copy. The classes are hidden in the unnamed namespace, so other
 * files reach them through the registration at the end.
 */
#include "print/forms/list_dialogs.h"

#include "base/translation.h"
#include "print/forms/field_list_edit.h"
#include "print/forms/property_dialog.h"
#include "ui/guarded.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

namespace
{
using FieldEditorForm = TFormPrintPropertyDlgDataBaseFieldHelpDlg;

// Creates the field list for a property that has Fields and Tables. Both callers pass their
// m_copy, so the list is built on the copy and not on the property being edited. Field types and
// tables are set here and replace what the caller put there; kinds, newKind and text remain the
// caller's choice.
PrintFieldListEdit *NewIndexFieldList(TVakForm &form, PrintFieldsProperty &property, TPrintConfigBase &root,
                                      PrintFieldListEdit::Options options)
{
    // Just this member of sources is replaced, so a higherLevel flag set by the caller survives.
    options.sources.fieldTypes = root.GetTextDataCode({});
    options.tables = property.Tables;
    // Without a text function of the caller, entries are numbered: number 2 gives the translated
    // word, then " 2:" and the display text of the field. The lambda holds root by reference, so
    // root has to outlive the list.
    if (!options.text) {
        options.text = [&root](int number, const TPrintPropertyTextDataField &field) {
            return TranslateText(u"!!Feld"_s) + u" %1:"_s.arg(number) + field.GetDisplayText(root.GetConfig());
        };
    }
    return new PrintFieldListEdit(form, property.Fields, root, options);
}

class TFormPrintPropertyDlgSortField : public PropertyDialog<TPrintPropertySort>
{
public:
    explicit TFormPrintPropertyDlgSortField(TPrintPropertySort &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgSortField"_s, u"!!Sortierung festlegen..."_s)
    {
        // The text function given here keeps the factory from installing its numbered default, so
        // an entry shows the bare Value of the field.
        PrintFieldListEdit *fields =
            NewIndexFieldList(*this, m_copy, m_root,
                              {.sources = {.higherLevel = property.AllowHigherLevel},
                               .text = [](int, const TPrintPropertyTextDataField &field) { return field.Value; }});
        m_layout->addWidget(fields);
        PrepareLayout();
        fields->ShowFields();
    }
};

// The texts of a page or section in an index, and whether it has any.
template <typename Property>
class IndexDialog : public PropertyDialog<Property>
{
public:
    struct Texts {
        QString name;
        QString title;
        QString isInIndex;
    };
    // The base depends on the template parameter, so its members are found only through this->; a
    // plain m_copy would not compile here.
    IndexDialog(Property &property, const Texts &texts, const PrintFieldListEdit::Options &options)
        : PropertyDialog<Property>(property, texts.name, texts.title)
    {
        auto *box = new QGroupBox(texts.isInIndex);
        box->setObjectName(u"GroupBox"_s);
        box->setCheckable(true);
        // Set before the signal is connected, so loading the state does not write to the copy.
        box->setChecked(this->m_copy.IsInIndex);
        // The flag goes straight into the copy, which is why this class needs no TakeControls.
        // Unchecking clears IsInIndex and leaves the fields alone, so they are still there when
        // the box is checked again.
        QObject::connect(box, &QGroupBox::toggled, this, [this](bool on) { this->m_copy.IsInIndex = on; });
        // As a child of the checkable box, the list is disabled by Qt while the box is unchecked.
        PrintFieldListEdit *fields = NewIndexFieldList(*this, this->m_copy, this->m_root, options);
        (new QVBoxLayout(box))->addWidget(fields);
        this->m_layout->addWidget(box);
        this->PrepareLayout();
        fields->ShowFields();
    }
};

// The permitted kinds are a bit mask in which the kind is the bit number. The shift binds tighter
// than the |, so the fixed text is added to the SingleKinds.
class TFormPrintPropertyDlgPageIndexData : public IndexDialog<TPrintPropertyPageIndexData>
{
public:
    explicit TFormPrintPropertyDlgPageIndexData(TPrintPropertyPageIndexData &property)
        : IndexDialog(property,
                      {.name = u"FormPrintPropertyDlgPageIndexData"_s,
                       .title = u"!!Inhalte für das Seitenverzeichnis festlegen..."_s,
                       .isInIndex = u"!!Seite in das Seitenverzeichnis aufnehmen"_s},
                      {.kinds = FieldEditorForm::SingleKinds | 1 << fkFixedText})
    {
    }
};

// Permits three kinds of field, and newKind is one of them.
class TFormPrintPropertyDlgMainIndexData : public IndexDialog<TPrintPropertyMainIndexData>
{
public:
    explicit TFormPrintPropertyDlgMainIndexData(TPrintPropertyMainIndexData &property)
        : IndexDialog(property,
                      {.name = u"FormPrintPropertyDlgMainIndexData"_s,
                       .title = u"!!Texte für das Inhaltsverzeichnis festlegen..."_s,
                       .isInIndex = u"!!Abschnitt im Inhaltsverzeichnis anzeigen"_s},
                      {.kinds = 1 << fkFunction | 1 << fkControlFile | 1 << fkFixedText, .newKind = fkFixedText})
    {
    }
};

// Enabled, limit, separator, placeholder and maximum live in the controls until TakeControls
// collects them. The fields have no control here: the sort dialog edits them directly in
// m_copy.Fields, and ShowSample reads them from there.
class TFormPrintPropertyDlgGrouping : public PropertyDialog<TPrintPropertyGrouping>
{
public:
    explicit TFormPrintPropertyDlgGrouping(TPrintPropertyGrouping &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgGrouping"_s, u"!!Gruppierung festlegen..."_s),
          m_enabled(Named(u"cb_Enabled"_s, new QGroupBox(u"!!Stichwortverzeichnis gruppieren"_s))),
          m_fields(Named(u"LabelFields"_s, new QLabel)), m_separator(Named(u"EditTrenner"_s, new QLineEdit)),
          m_sample(Named(u"LabelBeispiel"_s, new QLabel)),
          m_limit(Named(u"cb_LimitValues"_s, new QGroupBox(u"!!Werteanzahl beschränken"_s))),
          m_maxValues(Named(u"EditMaxValues"_s, new QSpinBox)),
          m_placeHolder(Named(u"EditPlatzhalter"_s, new QLineEdit))
    {
        // The copy gets the owner of the original before AddControls and ShowSample, which work
        // with it.
        m_copy.SetOwner(property.GetOwner());
        AddControls();
        PrepareLayout();
        // The controls are filled before their signals are connected, so one call of ShowSample
        // below covers them instead of one for each value.
        m_enabled->setChecked(m_copy.Value.Enabled);
        m_separator->setText(m_copy.Value.Separator);
        m_limit->setChecked(m_copy.Value.LimitNumValues);
        // The spin box clamps to the range set in AddControls, so a stored 0 appears as 1 and is
        // taken back as 1.
        m_maxValues->setValue(m_copy.Value.MaxNumValues);
        m_placeHolder->setText(m_copy.Value.PlaceHolder);
        ShowSample();
        const auto change = Guarded([this] { ShowSample(); });
        for (QGroupBox *box : {m_enabled, m_limit})
            connect(box, &QGroupBox::toggled, this, change);
        for (QLineEdit *edit : {m_separator, m_placeHolder})
            connect(edit, &QLineEdit::textChanged, this, change);
        connect(m_maxValues, &QSpinBox::valueChanged, this, change);
    }

protected:
    void TakeControls() override
    {
        // The whole Value is replaced. A member not named here falls back to its default, so a new
        // setting must be added to this list, and the names must follow the order of their
        // declaration.
        m_copy.Value = {.Enabled = m_enabled->isChecked(),
                        .LimitNumValues = m_limit->isChecked(),
                        .Separator = m_separator->text(),
                        .PlaceHolder = m_placeHolder->text(),
                        .MaxNumValues = m_maxValues->value()};
    }

private:
    void AddControls()
    {
        constexpr int maxValues = 10'000;
        m_enabled->setCheckable(true);
        m_limit->setCheckable(true);
        // The range must be set before the constructor calls setValue, because a new spin box ends
        // at 99 and would cut larger values.
        m_maxValues->setRange(1, maxValues);
        auto *change = Named(u"ButtonFields"_s, new QPushButton(u"!!Felder ändern..."_s));
        // Otherwise Enter could press this button instead of the default button of the dialog.
        change->setAutoDefault(false);
        // The nested dialog edits the fields inside the copy of this one. The sample is refreshed
        // whatever the result of ShowModal, which costs nothing if the fields are unchanged.
        connect(change, &QPushButton::clicked, this, Guarded([this] {
                    TFormPrintPropertyDlgSortField(m_copy.Fields).ShowModal();
                    ShowSample();
                }));
        auto *limit = new QFormLayout(m_limit);
        limit->addRow(u"!!maximale Anzahl:"_s, m_maxValues);
        limit->addRow(u"!!Fortsetzungszeichen:"_s, m_placeHolder);
        auto *layout = new QFormLayout(m_enabled);
        m_fields->setWordWrap(true);
        layout->addRow(m_fields);
        layout->addRow(change);
        layout->addRow(u"!!Trennzeichen:"_s, m_separator);
        layout->addRow(u"!!Beispiel:"_s, m_sample);
        // The limit box lies inside the grouping box, so switching off the grouping disables the
        // limit as well, while its check mark is kept.
        layout->addRow(m_limit);
        m_layout->addWidget(m_enabled);
    }

    // Previews the grouping from the current state of the controls, not from m_copy.Value, which
    // is behind until TakeControls runs. A limit of 3 with separator ", " and placeholder "..."
    // gives "1, 2, 3...".
    void ShowSample()
    {
        constexpr int unlimited = 9;
        const bool enabled = m_enabled->isChecked();
        const bool limited = m_limit->isChecked();
        m_fields->setText(TranslateText(u"!!Felder:"_s) +
                          (enabled ? u' ' + m_copy.Fields.GetDisplayText() : QString()));
        // More than fit into the window say nothing more.
        constexpr int shown = 20;
        QStringList numbers;
        // Without grouping the loop does not start and the sample stays empty. Without a limit it
        // ends at 9, and a limit of 500 is cut to 20 numbers.
        for (int i = 1; enabled && i <= std::min(shown, limited ? m_maxValues->value() : unlimited); ++i)
            numbers << QString::number(i);
        // The placeholder follows the last number without a separator, and just when a limit is in
        // force.
        m_sample->setText(numbers.join(m_separator->text()) + (enabled && limited ? m_placeHolder->text() : QString()));
    }

    QGroupBox *const m_enabled;
    QLabel *const m_fields;
    QLineEdit *const m_separator;
    QLabel *const m_sample;
    QGroupBox *const m_limit;
    QSpinBox *const m_maxValues;
    QLineEdit *const m_placeHolder;
};

// Edits a list of rules, with the selected rule shown in the panel below. ShowRule moves a rule
// into the controls, TakeRule moves the controls back into the rule on each change. The list
// itself holds no rules: it counts, names, adds, removes and swaps them through callbacks on
// m_copy.Filters.
class TFormPrintPropertyModuleFilterList : public PropertyDialog<TPrintPropertyModuleFilterList>
{
public:
    explicit TFormPrintPropertyModuleFilterList(TPrintPropertyModuleFilterList &property)
        : PropertyDialog(property, u"FormPrintPropertyModuleFilterList"_s, u"!!Diese Baugruppen nicht drucken..."_s),
          m_rules(new PrintItemList(
              {.count = [this] { return int(m_copy.Filters.size()); },
               .text = [this](int i) { return m_copy.Filters.at(i).GetDisplayText(); },
               .add = [this] { m_copy.Filters.emplace_back(); },
               .remove = [this](int i) { m_copy.Filters.erase(m_copy.Filters.begin() + i); },
               .exchange = [this](int i, int j) { std::swap(m_copy.Filters.at(i), m_copy.Filters.at(j)); },
               .keepsSelection = true})),
          m_panel(Named(u"PanelData"_s, new QGroupBox(u"!!Regel bearbeiten"_s))),
          m_type(Named(u"ComboType"_s, new QComboBox))
    {
        // Set before the first Select at the end of the constructor, so that this selection can
        // already reach ShowRule.
        m_rules->OnSelect = [this](int index) { ShowRule(index); };
        m_layout->addWidget(new QLabel(u"!!Regeln"_s));
        m_layout->addWidget(m_rules, 1);
        m_layout->addWidget(m_panel);
        auto *layout = new QHBoxLayout(m_panel);
        layout->addWidget(NewActionBox());
        layout->addWidget(NewConditionBox());
        PrepareLayout();
        // Comes last because ShowRule needs the buttons and check boxes made above. An empty list
        // selects -1, for which ShowRule hides the panel.
        m_rules->Select(m_copy.Filters.empty() ? -1 : 0);
    }

private:
    using Rule = TPrintPropertyModuleFilterListElement;
    // Ties a check box to the member of Rule it stands for, so loading and storing are plain loops
    // over m_flags.
    struct Flag {
        bool Rule::*value;
        QCheckBox *box;
    };

    QWidget *NewActionBox()
    {
        auto *box = new QGroupBox(u"!!Aktion"_s);
        auto *layout = new QVBoxLayout(box);
        const auto add = [&](const QString &name, const QString &caption, bool Rule::*value) {
            m_flags.push_back({value, Named(name, new QCheckBox(caption))});
            layout->addWidget(m_flags.back().box);
            connect(m_flags.back().box, &QCheckBox::toggled, this, Guarded([this] { TakeRule(); }));
        };
        // HideModule has to be added first, as UpdateEnabled takes the front of m_flags for it.
        add(u"cb_HideModule"_s, u"!!Baugruppe nicht drucken"_s, &Rule::HideModule);
        add(u"cb_HideChilds"_s, u"!!Unterbaugruppen nicht drucken"_s, &Rule::HideChilds);
        add(u"cb_ShowInDirectory"_s, u"!!Baugruppe in Inhaltsverzeichnis trotzdem anzeigen"_s, &Rule::ShowInDirectory);
        add(u"cb_ShowInDirectoryIfValidChilds"_s, u"!!Bei gültigen Unterbaugruppen im Inhaltsverzeichnis anzeigen"_s,
            &Rule::ShowInDirectoryIfValidChilds);
        add(u"cb_UseSubModulsForPageNo"_s, u"!!Nummerierung beginnt bei Unterbaugruppen"_s,
            &Rule::UseSubModulesForPageNo);
        return box;
    }

    // The index of a button is the function of the rule.
    QWidget *NewConditionBox()
    {
        auto *box = new QGroupBox(u"!!Gültig für"_s);
        auto *layout = new QFormLayout(box);
        const auto add = [&](const QString &name, const QString &caption) {
            m_functions.push_back(Named(name, new QRadioButton(caption)));
            layout->addRow(m_functions.back());
            connect(m_functions.back(), &QRadioButton::toggled, this, Guarded([this] { TakeRule(); }));
        };
        // The order of these calls fixes the stored numbers: type 0, without images 1, without
        // entries 2. The type must also stay first because UpdateEnabled takes the front button
        // for it.
        add(u"rb_StkType"_s, u"!!Baugruppen eines bestimmten Stücklistentyps"_s);
        layout->addRow(u"!!Stücklistentyp:"_s, m_type);
        add(u"rb_WithoutImages"_s, u"!!Baugruppen ohne Zeichnungen"_s);
        add(u"rb_WithoutEntries"_s, u"!!Baugruppen ohne Stücklisteneinträge"_s);
        m_type->setEditable(true);
        m_type->addItems(GetConfig().GetStuecklistenEbenenNames(true));
        // Connected after the items are added, since filling the combo box changes its current
        // text.
        connect(m_type, &QComboBox::currentTextChanged, this, Guarded([this] { TakeRule(); }));
        return box;
    }

    void ShowRule(int index)
    {
        // Setting the controls fires their signals. Without this flag the first one would run
        // TakeRule and overwrite the rule with what the other controls still show of the previous
        // rule. The flag is reset on the early return too.
        const QScopedValueRollback loading(m_loading, true);
        m_panel->setVisible(index >= 0);
        if (index < 0)
            return;
        const Rule &rule = m_copy.Filters.at(index);
        // A function number beyond the buttons selects the last one: with three buttons, 7 becomes
        // index 2.
        m_functions.at(std::min<size_t>(rule.FilterFunction, m_functions.size() - 1))->setChecked(true);
        m_type->setCurrentText(rule.Value);
        for (const Flag &flag : m_flags)
            flag.box->setChecked(rule.*flag.value);
        UpdateEnabled();
    }

    // Stores the whole panel in the selected rule, whichever control has changed. Choosing another
    // radio button toggles two of them and so runs this twice, which does no harm.
    void TakeRule()
    {
        // Nothing is stored while ShowRule loads the controls or while no rule is selected.
        if (m_loading || m_rules->GetSelected() < 0)
            return;
        Rule &rule = m_copy.Filters.at(m_rules->GetSelected());
        const auto function = std::ranges::find_if(m_functions, &QRadioButton::isChecked);
        rule.FilterFunction = quint8(function - m_functions.begin());
        // The text is kept even if the rule is not about a type, so it reappears when the user
        // switches back.
        rule.Value = m_type->currentText();
        for (const Flag &flag : m_flags)
            rule.*flag.value = flag.box->isChecked();
        // The list takes its texts from the rules, so it has to be refreshed after the rule is
        // changed.
        m_rules->UpdateTexts();
        UpdateEnabled();
    }

    // The type can be edited only for the first function, and the flags other than the two for
    // hiding only while HideModule is checked. Disabled boxes keep their check marks, and TakeRule
    // still stores them.
    void UpdateEnabled()
    {
        m_type->setEnabled(m_functions.front()->isChecked());
        const bool isHidden = m_flags.front().box->isChecked();
        for (const Flag &flag : m_flags) {
            if (flag.value != &Rule::HideModule && flag.value != &Rule::HideChilds)
                flag.box->setEnabled(isHidden);
        }
    }

    PrintItemList *const m_rules;
    QGroupBox *const m_panel;
    QComboBox *const m_type;
    std::vector<Flag> m_flags;
    std::vector<QRadioButton *> m_functions;
    bool m_loading = false;
};

// Chooses two page markers as conditions. The combo boxes show captions, but the marker names in
// the item data are what is stored.
class TFormPrintPropertyDlgPageDataFlow : public PropertyDialog<TPrintPropertyPageDataFlow>
{
public:
    explicit TFormPrintPropertyDlgPageDataFlow(TPrintPropertyPageDataFlow &property)
        : PropertyDialog(property, u"FormPrintPropertyDlgPageDataFlow"_s, u"!!Seitensteuerung..."_s),
          m_not(Named(u"ConditionNotCombo"_s, new QComboBox)), m_only(Named(u"ConditionOnlyCombo"_s, new QComboBox))
    {
        m_layout->addWidget(new QLabel(u"!!Bei dieser Bedingung die Seite nicht drucken:"_s));
        m_layout->addWidget(m_not);
        m_layout->addWidget(new QLabel(u"!!Nur bei dieser Bedingung drucken:"_s));
        m_layout->addWidget(m_only);
        PrepareLayout();
        FillMarkers(*m_not, m_copy.DataFlow.DoNotPrintCondition);
        FillMarkers(*m_only, m_copy.DataFlow.DoOnlyPrintCondition);
    }

protected:
    void TakeControls() override
    {
        m_copy.DataFlow.DoNotPrintCondition = m_not->currentData().toString();
        m_copy.DataFlow.DoOnlyPrintCondition = m_only->currentData().toString();
    }

private:
    // Fills a combo box with "no condition" and the page markers known to the owner of the
    // property, which therefore must have one.
    void FillMarkers(QComboBox &combo, const QString &selected) const
    {
        QStringList names;
        m_property.GetOwner()->GetPageMarkerNames(names);
        // This entry has to stay at index 0, the fallback used below.
        combo.addItem(TranslateText(u"!!keine Bedingung"_s), QString());
        for (const QString &name : names) {
            const QString caption = m_property.GetOwner()->GetPageMarkerCaption(name);
            // A marker without a caption is shown by its name.
            combo.addItem(caption.isEmpty() ? name : caption, name);
        }
        // findData returns -1 for a name that is not among the markers; max turns this into index
        // 0, so the box shows "no condition".
        combo.setCurrentIndex(std::max(0, combo.findData(selected)));
    }

    QComboBox *const m_not;
    QComboBox *const m_only;
};
} // namespace

// Each dialog is registered by its class alone; the property type it edits is the template
// argument of its PropertyDialog base.
void RegisterListPropertyEditors()
{
    RegisterPropertyDialog<TFormPrintPropertyDlgSortField>();
    RegisterPropertyDialog<TFormPrintPropertyDlgPageIndexData>();
    RegisterPropertyDialog<TFormPrintPropertyDlgMainIndexData>();
    RegisterPropertyDialog<TFormPrintPropertyDlgGrouping>();
    RegisterPropertyDialog<TFormPrintPropertyModuleFilterList>();
    RegisterPropertyDialog<TFormPrintPropertyDlgPageDataFlow>();
}
