/*
 * Holds what the print properties have in common: copying, the search for the same setting further
 * up the tree, and the table of editors by class name. Next to it stand the plain values that
 * properties carry, such as positions, frames and paper sizes, with the rules that compare them
 * and keep dependent members in step. A property reaches the tree through its owner; a copy has
 * none, so it finds nothing above and passes nothing down.
 */
#include "print/print_property.h"

#include "base/number_date_text.h"

#include <cmath>
#include <typeinfo>

const QStringList PrintPlacementNames = {u"!!Oben/Links"_s,  u"!!Oben/Mitte"_s,  u"!!Oben/Rechts"_s,
                                         u"!!Mitte/Links"_s, u"!!Mitte/Mitte"_s, u"!!Mitte/Rechts"_s,
                                         u"!!Unten/Links"_s, u"!!Unten/Mitte"_s, u"!!Unten/Rechts"_s};
const QStringList PrintRotationNames = {u"!!0 Grad"_s, u"!!90 Grad"_s, u"!!180 Grad"_s, u"!!270 Grad"_s};
const QStringList PrintCounterStyleNames = {u"!!Numerisch"_s, u"!!Alpha groß"_s, u"!!Alpha klein"_s,
                                            u"!!Römisch groß"_s, u"!!Römisch klein"_s};
const QStringList PrintFontStyleNames = {u"!!Fett"_s, u"!!Kursiv"_s, u"!!Unterstrichen"_s, u"!!Durchgestrichen"_s};
// The index is the stored code of TPageSizeValue, so new names can only go to the end.
const QStringList PrintPageSizeNames = {u"!!Benutzerdefiniert"_s, u"A4"_s, u"Letter"_s, u"A3"_s, u"Ledger"_s,
                                        u"!!Standardgröße"_s,     u"A2"_s, u"A1"_s,     u"A0"_s};

namespace
{
std::map<QString, PrintPropertyEditor> &PropertyEditors()
{
    // Created at the first call, so that registering works even while other static objects are
    // still being set up.
    static std::map<QString, PrintPropertyEditor> editors;
    return editors;
}

// Tenths of a millimetre in one inch or one centimetre.
double UnitFactor(quint8 massSystem)
{
    return massSystem == msInches ? 254 : 100;
}
} // namespace

void RegisterPropertyEditor(const QString &className, PrintPropertyEditor editor)
{
    PropertyEditors()[className] = std::move(editor);
}

void DisableProperties(std::initializer_list<TPrintProperty *> properties)
{
    for (TPrintProperty *property : properties)
        property->Visible = property->Stored = false;
}

TPrintProperty::~TPrintProperty() = default;

std::unique_ptr<TPrintProperty> TPrintProperty::CreateCopy() const
{
    std::unique_ptr<TPrintProperty> copy = NewOfSameClass();
    copy->Name = Name;
    copy->Caption = Caption;
    copy->EditKind = EditKind;
    copy->Visible = Visible;
    copy->Assign(*this);
    return copy;
}

TPrintProperty *TPrintProperty::FindInheritedProperty() const
{
    for (TPrintConfigBaseObject *above = m_owner ? m_owner->GetParent() : nullptr; above; above = above->GetParent()) {
        TPrintProperty *property = above->FindProperty(Name);
        // The class must match exactly, because the property classes cast the other one without a
        // check when they assign or compare. One of another class is passed over and the search
        // goes on upwards.
        if (property && typeid(*property) == typeid(*this))
            return property;
    }
    return nullptr;
}

bool InheritedPrintProperty::IsDefault() const
{
    // With nothing above, or with a different value there, it is no default and gets stored.
    const TPrintProperty *above = FindInheritedProperty();
    return above && IsEqual(*above);
}

void InheritedPrintProperty::TakeInheritedValue()
{
    if (const TPrintProperty *above = FindInheritedProperty())
        Assign(*above);
}

void TPrintProperty::PropagateToChildren(const TPrintProperty &oldValue) const
{
    for (int i = 0; m_owner && i < m_owner->GetChildCount(); ++i)
        m_owner->GetChild(i).PropagateProperty(*this, oldValue);
}

bool TPrintProperty::DoEdit(QPoint screenPoint)
{
    const auto editor = PropertyEditors().find(GetClassName());
    if (editor == PropertyEditors().end())
        throw CVException(u"Programmfehler: Für die Klasse "_s + GetClassName() +
                          u" wurde keine Funktion \"DoEdit\" erstellt"_s);
    return editor->second(*this, screenPoint);
}

double ToDisplayUnit(quint8 massSystem, double length)
{
    // A length of 1000 is shown as 3.937 inches; converted back, that gives 999.998, so a round
    // trip is not exact.
    return std::nearbyint(length / UnitFactor(massSystem) * 10'000) / 10'000;
}

double ToInternalUnit(quint8 massSystem, double value)
{
    return value * UnitFactor(massSystem);
}

QString GetUnitName(quint8 massSystem)
{
    return massSystem == msInches ? u"inch"_s : u"cm"_s;
}

QList<double> SplitStoredNumbers(const QString &text)
{
    QList<double> numbers;
    for (const QString &part : text.split(u';')) {
        double number = 0;
        if (!TryTextToFloatDot(part, number))
            break;
        numbers << number;
    }
    return numbers;
}

bool TPrintPosition::Equals(const TPrintPosition &other) const
{
    // QRectF compares with a small tolerance, the other members are compared exactly.
    return GetRect() == other.GetRect() && MaxHeight == other.MaxHeight && MinHeight == other.MinHeight &&
           Align == other.Align && AutoHeight == other.AutoHeight;
}

void TPrintFrame::SetFrameStyle(quint8 style)
{
    Style = style;
    // OwnSides leaves the visible sides as they are.
    if (style == NoFrame || style == FullFrame)
        Left.Visible = Top.Visible = Right.Visible = Bottom.Visible = style == FullFrame;
}

void TPrintFrame::SetPenWidth(int width)
{
    PenWidth = width;
    // With any other style the sides keep their own widths and only PenWidth changes.
    if (Style == FullFrame)
        Left.Width = Top.Width = Right.Width = Bottom.Width = width;
}

void TPrintFrame::ApplyStyle()
{
    // Style and PenWidth can also be set directly, so both steps are repeated to bring the sides
    // into line.
    SetFrameStyle(Style);
    SetPenWidth(PenWidth);
}

bool TPrintFrame::Equals(const TPrintFrame &other) const
{
    return Style == other.Style && Left == other.Left && Top == other.Top && Right == other.Right &&
           Bottom == other.Bottom;
}

static std::optional<QSizeF> FixedPageSize(quint8 code)
{
    switch (code) {
    case TPageSizeValue::A4:
    case TPageSizeValue::PrinterDefault:
        return QSizeF(2100, 2970);
    case TPageSizeValue::Letter:
        return QSizeF(2159, 2794);
    case TPageSizeValue::A3:
        return QSizeF(2970, 4200);
    case TPageSizeValue::Ledger:
        return QSizeF(2794, 4318);
    case TPageSizeValue::A2:
        return QSizeF(4200, 5940);
    case TPageSizeValue::A1:
        return QSizeF(5940, 8410);
    case TPageSizeValue::A0:
        return QSizeF(8410, 11890);
    }
    return std::nullopt;
}

void TPageSizeValue::SetPageType(quint8 code)
{
    m_type = code;
    // The new code must be in place before the getters are asked. They put the fixed measures into
    // the members, so a change from A3 to Custom starts with a width of 2970 and a height of 4200.
    m_height = GetHeight();
    m_width = GetWidth();
}

double TPageSizeValue::GetHeight() const
{
    // A value given by SetHeight counts only while the code has no fixed size.
    const std::optional<QSizeF> size = FixedPageSize(m_type);
    return size ? size->height() : m_height;
}

double TPageSizeValue::GetWidth() const
{
    const std::optional<QSizeF> size = FixedPageSize(m_type);
    return size ? size->width() : m_width;
}
