/*
 * Shows the properties that several print objects have in common as a grid, and writes a change to
 * all of them. The first object supplies the rows; GetCellText and GetValueText turn them into
 * text, and NewEditor or the property's own dialog edits them. Both ways of editing end in Change,
 * which passes the new value on to children and to the other objects before it reports it.
 * CreateEditForm picks this grid when an object has no special form, and the number boxes at the
 * end also serve dialogs with lengths.
 */
#include "print/forms/property_list.h"

#include "base/html_snippets.h"
#include "base/translation.h"
#include "print/forms/table_editor.h"
#include "print/list_properties.h"
#include "ui/data_grid.h"

#include <QComboBox>

#include <typeinfo>

namespace
{
constexpr int CaptionColumn = 0;
constexpr int ValueColumn = 1;
constexpr int UnitColumn = 2;

std::map<QString, PrintEditFormFactory> &EditForms()
{
    // Built at the first call, so a registration works even while other static objects are still
    // being set up.
    static std::map<QString, PrintEditFormFactory> forms;
    return forms;
}

// A value that was only looked at keeps all its decimals.
class NumberCellEdit : public TCVFloatSpinEdit, public TCVTreeInplaceEditor
{
public:
    NumberCellEdit(QWidget *parent, bool isLength) : TCVFloatSpinEdit(parent)
    {
        // Lengths have two decimals and steps of 0.1, other numbers are whole. The range starts at
        // 0, as TakeText takes nothing below it.
        constexpr int largest = 10'000;
        SetDecimal(isLength ? 2 : 0);
        setSingleStep(isLength ? 0.1 : 1);
        setRange(0, largest);
    }
    void StartEdit(const QString &cellText) override
    {
        m_cellText = cellText;
        SetValue(locale().toDouble(cellText));
        // Read back from the box, so it is the rounded form. A cell with 12.3456 shows 12.35; if
        // that is left alone, EndEdit returns 12.3456 and TakeText sees no change.
        m_startText = text();
        selectAll();
    }
    QString EndEdit() override
    {
        // Brings typed text into the box's own format first, so that 12.5 typed over 12.50 does
        // not count as a change.
        interpretText();
        return text() == m_startText ? m_cellText : text();
    }

private:
    QString m_cellText;
    QString m_startText;
};
} // namespace

void RegisterPrintEditForm(const QString &className, PrintEditFormFactory factory)
{
    EditForms()[className] = std::move(factory);
}

TPrintPropertyForm *CreateEditForm(TPrintConfigBaseObject &object, QObject *owner)
{
    // A registered form wins, also for a table, but needs the exact class name; the cast below
    // takes in classes derived from the table as well.
    if (const auto registered = EditForms().find(object.GetClassName()); registered != EditForms().end())
        return registered->second(object, owner);
    if (auto *table = dynamic_cast<TPrintTableObject *>(&object)) {
        auto *form = new TFormPrintPropertyDlgTableConfig(owner);
        form->SetTable(*table);
        return form;
    }
    // Null tells the caller that there is nothing to edit.
    if (object.GetPropertyCount() == 0)
        return nullptr;
    auto *form = new TFormPrintObjectProperties(owner);
    form->SetObject(object);
    return form;
}

TFormPrintObjectProperties::TFormPrintObjectProperties(QObject *owner) : TPrintPropertyForm(owner), m_list(new DataGrid)
{
    setObjectName(u"FormPrintObjectProperties"_s);
    setWindowTitle(u"!!Eigenschaften"_s);
    m_list->setObjectName(u"ParameterList"_s);
    m_list->SetColumns({{u"!!Eigenschaft"_s, 22}, {u"!!Wert"_s, 30}, {{}, 4}});
    m_list->horizontalHeader()->setStretchLastSection(false);
    m_list->horizontalHeader()->setSectionResizeMode(ValueColumn, QHeaderView::Stretch);
    m_list->OnCellText = [this](int row, int column) { return GetCellText(row, column); };
    m_list->OnCellStyle = [this](int row, int, CellStyle &style) {
        // Values edited by dialog must not open a cell editor; EditValue runs their dialog.
        style.editable = GetShownProperty(row).EditKind != TPrintProperty::ByDialog;
    };
    m_list->OnCellHintNeeded = [this](TFlyer &hint, int row, int, const QString &) { FillHint(hint, row); };
    m_list->OnLink = [this](int row, int, const QString &) { EditValue(row); };
    m_list->OnActivate = [this](int row) { EditValue(row); };
    m_list->SetEditor(ValueColumn, [this](QWidget *parent, int row, int) { return NewEditor(parent, row); });
    m_list->OnEdit = [this](int row, int, const QString &text) { TakeText(row, text); };

    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(m_list);
    SetMainPanel(panel);
    ResizeToText(80, 25);
    PrepareLayout();
}

// Keeps the pointers without owning them, so the objects must live for as long as they are shown
// here.
void TFormPrintObjectProperties::SetObjects(const std::vector<TPrintConfigBaseObject *> &objects)
{
    m_objects = objects;
    RefreshProperties();
}

void TFormPrintObjectProperties::RefreshProperties()
{
    QMap<QString, QString> names; // by what people read
    for (int i = 0; !m_objects.empty() && i < m_objects.front()->GetPropertyCount(); ++i) {
        // The key sorts by translated caption. The name behind the tab keeps two properties with
        // the same caption apart, which would otherwise replace each other in the map.
        const TPrintProperty &property = m_objects.front()->GetProperty(i);
        if (IsShown(property))
            names.insert(TranslateText(property.Caption) + u'\t' + property.Name, property.Name);
    }
    m_names = names.values();
    const auto isLength = [&](const QString &name) {
        return m_objects.front()->FindProperty(name)->EditKind == TPrintProperty::ByLength;
    };
    // The unit column is worth its space only if at least one row is a length.
    m_list->setColumnHidden(UnitColumn, std::ranges::none_of(m_names, isLength));
    m_list->SetRowCount(int(m_names.size()));
}

bool TFormPrintObjectProperties::IsShown(const TPrintProperty &property) const
{
    // One object that lacks the property, hides it or has it in another class is enough to drop
    // the row. The equal class is what lets IsEqual and Assign work between the objects later, and
    // the lookups by name elsewhere rely on finding something.
    return std::ranges::all_of(m_objects, [&](const TPrintConfigBaseObject *object) {
        const TPrintProperty *same = object->FindProperty(property.Name);
        return same && same->Visible && typeid(*same) == typeid(property);
    });
}

QString TFormPrintObjectProperties::GetCellText(int row, int column) const
{
    const TPrintProperty &property = GetShownProperty(row);
    switch (column) {
    case CaptionColumn:
        return property.Caption.isEmpty() ? property.Name : TranslateText(property.Caption);
    case ValueColumn:
        // The link is what OnLink reacts to. The value is encoded because marks such as < > would
        // otherwise be read as tags.
        return "<html><a href=\"value\">"_L1 + HtmlEncodeText(GetValueText(property), false, true) + "</a></html>"_L1;
    default:
        return property.EditKind == TPrintProperty::ByLength ? GetUnitName(property.GetMassSystem()) : QString();
    }
}

QString TFormPrintObjectProperties::GetValueText(const TPrintProperty &property) const
{
    const bool isSame = std::ranges::all_of(m_objects, [&](const TPrintConfigBaseObject *object) {
        return object->FindProperty(property.Name)->IsEqual(property);
    });
    const QString text = isSame ? property.GetDisplayText() : TranslateText(u"!!verschiedene Werte"_s);
    // Something has to be there to see and to click on.
    constexpr int emptyLength = 20;
    return text.trimmed().isEmpty() ? QString(emptyLength, QChar::Nbsp) : text;
}

// The whole value, and what its marks mean.
void TFormPrintObjectProperties::FillHint(TFlyer &hint, int row) const
{
    const TPrintProperty &property = GetShownProperty(row);
    // Trimming also removes the no-break spaces that GetValueText puts in for an empty value, so
    // such a row gets no hint.
    const QString value = GetValueText(property).trimmed();
    if (value.isEmpty())
        return;
    const std::pair<QString, QString> marks[] = {{u"[ ]"_s, u"!!Feld des Katalogs"_s},
                                                 {u"{ }"_s, u"!!Wird beim Drucken berechnet"_s},
                                                 {u"< >"_s, u"!!Wert der Steuerdatei"_s},
                                                 {u"' '"_s, u"!!Fester Text"_s}};
    int line = 0;
    const auto add = [&](const QString &caption, const QString &text) {
        hint.SetCell(0, line, HtmlEncodeText(caption, false, true));
        // The line moves on only with the second cell, so caption and text share a row.
        hint.SetCell(1, line++, HtmlEncodeText(text, false, true));
    };
    add(GetCellText(row, CaptionColumn), value);
    for (const auto &[mark, meaning] : marks) {
        // Looks for both ends of the mark anywhere in the value: "[ ]" needs a [ and a ]. For
        // fixed text both ends are the same quote, so one is enough.
        if (value.contains(mark.front()) && value.contains(mark.back()))
            add(mark, TranslateText(meaning));
    }
    const QString ruleMarks[] = {u"!!Baugruppe nicht drucken"_s,
                                 u"!!Baugruppe in Inhaltsverzeichnis trotzdem anzeigen"_s,
                                 u"!!Bei gültigen Unterbaugruppen im Inhaltsverzeichnis anzeigen"_s,
                                 u"!!Nummerierung beginnt bei Unterbaugruppen"_s, u"!!Unterbaugruppen nicht drucken"_s};
    const auto *rules = dynamic_cast<const TPrintPropertyModuleFilterList *>(&property);
    for (size_t i = 0; rules && !rules->Filters.empty() && i < std::size(ruleMarks); ++i) {
        // Draws the five places of a rule with one of them set: for i = 1 the result is " |x| | |
        // ".
        QStringList places(std::size(ruleMarks), u" "_s);
        places[qsizetype(i)] = u"x"_s;
        add(places.join(u'|'), TranslateText(ruleMarks[i]));
    }
    if (property.GetLanguageCount() > 0)
        add(u"(1), (2)"_s, TranslateText(u"!!Erste und zweite Sprache des Drucks"_s));
}

void TFormPrintObjectProperties::EditValue(int row)
{
    const QModelIndex cell = m_list->model()->index(row, ValueColumn);
    TPrintProperty &property = GetShownProperty(row);
    // The cell editor opened here delivers its text later through OnEdit to TakeText, so there is
    // nothing to take over yet.
    if (property.EditKind != TPrintProperty::ByDialog) {
        m_list->edit(cell);
        return;
    }
    // The dialog gets the lower left corner of the cell, in screen coordinates.
    const QPoint place = m_list->visualRect(cell).bottomLeft();
    Change(property, [&] { return property.DoEdit(m_list->viewport()->mapToGlobal(place)); });
}

QWidget *TFormPrintObjectProperties::NewEditor(QWidget *parent, int row)
{
    const TPrintProperty &property = GetShownProperty(row);
    if (property.EditKind != TPrintProperty::ByChoice)
        return new NumberCellEdit(parent, property.EditKind == TPrintProperty::ByLength);
    auto *choices = new QComboBox(parent);
    choices->addItems(property.FillChoices());
    // Queued, because ending the edit at once could remove the box while it is still sending this
    // signal.
    connect(choices, &QComboBox::activated, m_list, Guarded([this] { m_list->EndEditing(); }), Qt::QueuedConnection);
    // The list can drop down only after the grid has placed and shown the box, thus after this
    // method has returned.
    QMetaObject::invokeMethod(choices, &QComboBox::showPopup, Qt::QueuedConnection);
    return choices;
}

void TFormPrintObjectProperties::TakeText(int row, const QString &text)
{
    TPrintProperty &property = GetShownProperty(row);
    // Leaving the cell without a change must not write anything. This also covers the text for
    // differing values, which would otherwise be taken for input.
    if (text == GetValueText(property))
        return;
    Change(property, [&] {
        if (property.EditKind == TPrintProperty::ByChoice) {
            // A text that is not among the choices gives -1; the function then returns false and
            // Change stops.
            const qsizetype choice = property.FillChoices().indexOf(text);
            if (choice >= 0)
                property.SetChoice(int(choice));
            return choice >= 0;
        }
        bool isNumber = false;
        // Read with the grid's locale. A length is converted from its unit and rounded to a whole
        // internal one; other numbers lose their fraction, so 7.9 gives 7. In both cases -3
        // becomes 0, and text that is no number changes nothing.
        const double value = m_list->locale().toDouble(text, &isNumber);
        if (isNumber && property.EditKind == TPrintProperty::ByLength)
            property.SetIntValue(int(RoundCommercial(ToInternalUnit(property.GetMassSystem(), std::max(0.0, value)))));
        else if (isNumber)
            property.SetIntValue(std::max(0, int(value)));
        return isNumber;
    });
}

// Objects below that still had the old value, and the other objects, take the new one.
void TFormPrintObjectProperties::Change(TPrintProperty &property, const std::function<bool()> &change)
{
    // Must be copied before the change, since the children are compared with the old value.
    const std::unique_ptr<TPrintProperty> before = property.CreateCopy();
    if (!change())
        return;
    property.PropagateToChildren(*before);
    for (const TPrintConfigBaseObject *object : m_objects) {
        TPrintProperty &other = *object->FindProperty(property.Name);
        if (&other == &property)
            continue;
        // Each object needs its own old value. If A had 5 and B had 7 and A is set to 9, children
        // of A with 5 and children of B with 7 both become 9, while those that differ from their
        // parent keep theirs.
        const std::unique_ptr<TPrintProperty> otherBefore = other.CreateCopy();
        other.Assign(property);
        other.PropagateToChildren(*otherBefore);
    }
    m_list->Refresh();
    // Comes last, when all objects have the new value and no property is used here any more.
    if (OnPropertyChanged)
        OnPropertyChanged();
}

TCVFloatSpinEdit::TCVFloatSpinEdit(QWidget *parent) : QDoubleSpinBox(parent)
{
    setGroupSeparatorShown(false);
    // The option is set on a copy of the locale, which then replaces the box's own. Without group
    // separators, a point or comma can be read as the decimal sign.
    setLocale([](QLocale locale) {
        locale.setNumberOptions(locale.numberOptions() | QLocale::OmitGroupSeparator);
        return locale;
    }(locale()));
}

QValidator::State TCVFloatSpinEdit::validate(QString &input, int &pos) const
{
    // Either sign becomes the decimal one before Qt checks the input, so 1,5 and 1.5 mean the same
    // in each locale, and 1.234 is not a thousand.
    for (const QChar sign : u".,"_s)
        input.replace(sign, locale().decimalPoint());
    return QDoubleSpinBox::validate(input, pos);
}

void TCVFloatSpinEdit::SetDecimal(int decimals)
{
    // A negative number leaves the decimals as they are.
    if (decimals >= 0)
        setDecimals(decimals);
}

PrintLengthEdit::PrintLengthEdit(quint8 massSystem, const Range &range, QWidget *parent)
    : TCVFloatSpinEdit(parent), m_massSystem(massSystem), m_largeStep(range.largeStep)
{
    constexpr int decimals = 4;
    SetDecimal(decimals);
    // The range and the steps are in the displayed unit, whereas SetLength and GetLength use the
    // internal one.
    setRange(range.smallest, range.largest);
    setSingleStep(range.step);
    setSuffix(u' ' + GetUnitName(massSystem));
}

void PrintLengthEdit::SetLength(double length)
{
    m_length = length;
    SetValue(ToDisplayUnit(m_massSystem, length));
    // Taken after SetValue, when the box has rounded to four decimals and applied its range.
    m_shown = value();
}

double PrintLengthEdit::GetLength() const
{
    // While the box still shows what SetLength put there, the exact length goes back. A value of
    // 0.003937 is shown as 0.0039, and converting that would shift the length each time a dialog
    // is confirmed.
    return value() == m_shown ? m_length : ToInternalUnit(m_massSystem, value());
}

void PrintLengthEdit::stepBy(int steps)
{
    constexpr int qtLargeStep = 10;
    // Qt asks for ten steps on Page Up and Page Down, which here means one large step. The sign
    // comes from steps: with a large step of 5, -10 lowers the value by 5, and setValue keeps it
    // in range.
    if (std::abs(steps) == qtLargeStep)
        setValue(value() + std::copysign(m_largeStep, steps));
    else
        TCVFloatSpinEdit::stepBy(steps);
}

#include "moc_property_list.cpp"
