#pragma once

#include "base/translation.h"
#include "print/print_object.h"

#include <QPoint>

// One setting of a print object: its value, its stored form, and how the list of properties shows and edits it. A
// changed value is handed down the tree: each property of the same name that still has the old value takes the new one.
class TPrintProperty
{
public:
    virtual ~TPrintProperty();

    QString Name;    // also the key, below that of the object
    QString Caption; // marked
    bool Visible = true;
    bool Stored = true;

    // How the list edits it.
    enum Editing : quint8 {
        ByDialog = 0,     // DoEdit
        ByChoice = 1,     // FillChoices, SetChoice
        ByLength = 2,     // SetIntValue, in tenths of a millimetre
        ByWholeNumber = 3 // SetIntValue
    };
    Editing EditKind = ByDialog;

    virtual QString GetClassName() const = 0;
    TPrintConfigBaseObject *GetOwner() const { return m_owner; } // null for a copy
    virtual void SetOwner(TPrintConfigBaseObject *owner) { m_owner = owner; }
    quint8 GetMassSystem() const { return m_owner ? m_owner->GetMassSystem() : quint8(msCentimetres); }

    // The other one is of the same class.
    virtual void Assign(const TPrintProperty &source) = 0;
    virtual bool IsEqual(const TPrintProperty &other) const = 0;
    virtual bool IsDefault() const { return false; } // then it is not stored
    virtual void LoadFromConfig(TVakConfig &config, const QString &key) = 0;
    virtual void SaveToConfig(TVakConfig &config, const QString &key) const = 0;
    virtual QString GetDisplayText() const = 0; // one line
    virtual void ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue) {}
    virtual QStringList FillChoices() const { return {}; }
    virtual void SetChoice(int index) {}
    virtual void SetIntValue(int value) {}
    virtual bool UsesField(const QString &field) const { return false; }
    virtual void ValidateFields(TVakConfig &config) {}
    virtual int GetLanguageCount() const { return 0; } // the highest number of a language of the run that it names
    virtual void ProcessFileReferences(const PrintFileCallback &callback) {}

    // Without an owner.
    std::unique_ptr<TPrintProperty> CreateCopy() const;
    // The nearest one of the same name and class above the owner.
    TPrintProperty *FindInheritedProperty() const;
    void PropagateToChildren(const TPrintProperty &oldValue) const;

    // Opens the editor that is registered for the class, at a point of the screen; true when the user confirmed it.
    // Without one it raises CVException.
    virtual bool DoEdit(QPoint screenPoint);

protected:
    virtual std::unique_ptr<TPrintProperty> NewOfSameClass() const = 0;
    // Called once, when the owner is known.
    virtual void TakeInheritedValue() {}

private:
    friend class TPrintConfigBaseObject;
    TPrintConfigBaseObject *m_owner = nullptr; // it owns the property, or the one that has this as a part
};

// Those that a kind of object has no use for.
void DisableProperties(std::initializer_list<TPrintProperty *> properties);

// A property that starts with the value of the one above.
class InheritedPrintProperty : public TPrintProperty
{
public:
    bool IsDefault() const override;

protected:
    void TakeInheritedValue() override;
};

// Gives a property class its name and its copies: class TPrintPropertyX : public PrintPropertyOf<TPrintPropertyX>.
// Other bases than TPrintProperty come second.
template <typename Class, typename Base = TPrintProperty>
class PrintPropertyOf : public Base
{
protected:
    std::unique_ptr<TPrintProperty> NewOfSameClass() const override { return std::make_unique<Class>(); }
    static const Class &Same(const TPrintProperty &property) { return static_cast<const Class &>(property); }
};

// A property whose value is several members. Class::Values ties them.
template <typename Class, typename Base = TPrintProperty>
class PrintMembersProperty : public PrintPropertyOf<Class, Base>
{
public:
    void Assign(const TPrintProperty &source) override
    {
        Class::Values(static_cast<Class &>(*this)) = Class::Values(this->Same(source));
    }
    bool IsEqual(const TPrintProperty &other) const override
    {
        return Class::Values(this->Same(*this)) == Class::Values(this->Same(other));
    }
};

// A property that counts only when it is active, with the value of its base.
template <typename Class, typename Base>
class PrintActiveProperty : public PrintPropertyOf<Class, Base>
{
public:
    bool IsActive = false;

    void Assign(const TPrintProperty &source) override
    {
        Base::Assign(source);
        IsActive = this->Same(source).IsActive;
    }
    bool IsEqual(const TPrintProperty &other) const override
    {
        return Base::IsEqual(other) && IsActive == this->Same(other).IsActive;
    }
    bool IsDefault() const override { return !IsActive; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override
    {
        IsActive = config.ReadBool(key + "\\IsActive"_L1, false);
        Base::LoadFromConfig(config, key + "\\Value"_L1);
    }
    void SaveToConfig(TVakConfig &config, const QString &key) const override
    {
        config.WriteBool(key + "\\IsActive"_L1, IsActive);
        Base::SaveToConfig(config, key + "\\Value"_L1);
    }
    QString GetDisplayText() const override
    {
        return IsActive ? Base::GetDisplayText() : TranslateText(u"!!Nicht aktiv"_s);
    }
};

// The dialogs of the properties and the forms of the objects, by class name. The forms register theirs.
using PrintPropertyEditor = std::function<bool(TPrintProperty &property, QPoint screenPoint)>;
void RegisterPropertyEditor(const QString &className, PrintPropertyEditor editor);

// Lengths: shown in the unit of the measuring system with at most four decimals, held in tenths of a millimetre.
double ToDisplayUnit(quint8 massSystem, double length);
double ToInternalUnit(quint8 massSystem, double value);
QString GetUnitName(quint8 massSystem);

// Several numbers in one stored text, separated by ";", with "," as the decimal sign whatever the user's is.
// What is no number ends the list.
QList<double> SplitStoredNumbers(const QString &text);

// Where a page object lies and how large it is.
struct TPrintPosition {
    enum : quint8 { Free = 0, AtTop = 1, AtBottom = 2, AtLeft = 3, AtRight = 4 };

    double X = 0; // from the corner of the container
    double Y = 0;
    double Width = 1000;
    double Height = 100;
    double MaxHeight = 2000;
    double MinHeight = 0;
    quint8 Align = Free;
    bool AutoHeightAllowed = false; // the kind of object can have it; no part of the value
    bool AutoHeight = false;        // as high as its content, between the two limits

    QRectF GetRect() const { return {X, Y, Width, Height}; }
    bool Equals(const TPrintPosition &other) const;
};

// How far the printed area is moved: on back pages, which are left ones with even numbers, and on front pages.
struct TPrintOffset {
    double BackX = 0;
    double BackY = 0;
    double FrontX = 0;
    double FrontY = 0;

    bool operator==(const TPrintOffset &) const = default;
};

struct TPrintFrame {
    enum : quint8 { NoFrame = 0, FullFrame = 1, OwnSides = 2 };
    struct Side {
        bool Visible = false;
        int Width = 0;

        bool operator==(const Side &) const = default;
    };

    quint8 Style = NoFrame;
    Side Left;
    Side Top;
    Side Right;
    Side Bottom;
    int PenWidth = 0;

    void SetFrameStyle(quint8 style);
    void SetPenWidth(int width);
    void ApplyStyle(); // before it is stored
    bool Equals(const TPrintFrame &other) const;
};

// A paper size. The codes are stored.
class TPageSizeValue
{
public:
    enum : quint8 { Custom = 0, A4 = 1, Letter = 2, A3 = 3, Ledger = 4, PrinterDefault = 5, A2 = 6, A1 = 7, A0 = 8 };

    quint8 GetPageType() const { return m_type; }
    void SetPageType(quint8 code);
    double GetHeight() const; // upright
    double GetWidth() const;
    void SetHeight(double height) { m_height = height; }
    void SetWidth(double width) { m_width = width; }
    bool operator==(const TPageSizeValue &) const = default;

private:
    quint8 m_type = A4;
    double m_height = 2970;
    double m_width = 2100;
};

// Names of page markers that decide whether a page is printed; empty: no condition.
struct TPageDataFlowValue {
    QString DoNotPrintCondition;
    QString DoOnlyPrintCondition;

    bool operator==(const TPageDataFlowValue &) const = default;
};

// Marked texts by code.
extern const QStringList PrintPlacementNames; // of a text in its box, row by row
extern const QStringList PrintRotationNames;
extern const QStringList PrintCounterStyleNames;
extern const QStringList PrintFontStyleNames;
extern const QStringList PrintPageSizeNames;

// Tables of the customer's code are written in brackets.
inline bool IsBracketedName(const QString &text)
{
    return text.startsWith(u'[');
}
