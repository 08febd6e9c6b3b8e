/*
 * Holds the print settings made of one value or a small struct, each of which can copy, compare,
 * load, save and show itself. PrintValueProperty supplies copying and comparing for a Value that
 * has operator==, so a class built on it adds just what is special to its type. The choice classes
 * share one property that stores an index and differ in their static lists and the names for the
 * indexes. Loading and saving work on the config and the key that the caller passes. Where there
 * is a DefaultValue, the owner has to set it before loading, since it decides what a key without a
 * value yields.
 */
#pragma once

#include "db/model/multi_language_text.h"
#include "print/print_property.h"

// The settings of print objects that are a single value, or a few with a stored form of their own.

// A property whose value is one object with "==".
template <typename Class, typename T, typename Base = TPrintProperty>
class PrintValueProperty : public PrintPropertyOf<Class, Base>
{
public:
    // Value-initialized, so a bool starts as false, a number as 0 and a struct with the defaults
    // of its members.
    T Value = {};

    // Copies Value alone; what the owner has set up on the target, such as EditKind, stays as it
    // is. A subclass with more to copy has to override this.
    void Assign(const TPrintProperty &source) override { Value = this->Same(source).Value; }
    bool IsEqual(const TPrintProperty &other) const override { return Value == this->Same(other).Value; }
};

class TPrintPropertyString : public PrintValueProperty<TPrintPropertyString, QString>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyString"_s; }
    // There is no DefaultValue for texts: the empty text is the default, whatever the owner puts
    // in Value at first.
    bool IsDefault() const override { return Value.isEmpty(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override { Value = config.ReadString(key); }
    void SaveToConfig(TVakConfig &config, const QString &key) const override { config.WriteString(key, Value); }
    QString GetDisplayText() const override { return Value; }
};

class TPrintPropertyBool : public PrintValueProperty<TPrintPropertyBool, bool>
{
public:
    TPrintPropertyBool() { EditKind = ByChoice; }
    // Serves twice, as the fallback in LoadFromConfig and as the measure in IsDefault. With true
    // here, a Value of false is a change from the default. It has to be set together with Value,
    // or a fresh property would not count as default.
    bool DefaultValue = false; // set by the object that owns the property

    QString GetClassName() const override { return u"TPrintPropertyBool"_s; }
    void Assign(const TPrintProperty &source) override;
    // Compares with the owner's default and not with false, so the same Value can be default in
    // one object and a change in another.
    bool IsDefault() const override { return Value == DefaultValue; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override { Value = config.ReadBool(key, DefaultValue); }
    void SaveToConfig(TVakConfig &config, const QString &key) const override { config.WriteBool(key, Value); }
    QString GetDisplayText() const override;
    QStringList FillChoices() const override;
    void SetChoice(int index) override;
};

// Follows the object above.
class TPrintPropertyBoolWithParent : public PrintPropertyOf<TPrintPropertyBoolWithParent, TPrintPropertyBool>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyBoolWithParent"_s; }
    void ApplyParentChange(const TPrintProperty &newValue, const TPrintProperty &oldValue) override;

protected:
    void TakeInheritedValue() override;
};

class TPrintPropertyInteger : public PrintValueProperty<TPrintPropertyInteger, int>
{
public:
    TPrintPropertyInteger() { EditKind = ByWholeNumber; }
    // Follows the same rule as in the Bool property. The width of a table cell, for example, sets
    // both this and Value to 500, so an untouched cell still counts as default.
    int DefaultValue = 0;

    QString GetClassName() const override { return u"TPrintPropertyInteger"_s; }
    void Assign(const TPrintProperty &source) override;
    bool IsDefault() const override { return Value == DefaultValue; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override
    {
        Value = config.ReadInteger(key, DefaultValue);
    }
    void SaveToConfig(TVakConfig &config, const QString &key) const override { config.WriteInteger(key, Value); }
    QString GetDisplayText() const override { return QString::number(Value); }
    // Takes the number without any limits, so a range has to be kept by the caller.
    void SetIntValue(int value) override { Value = value; }
};

// A length in tenths of a millimetre.
class TPrintPropertyDimension : public PrintPropertyOf<TPrintPropertyDimension, TPrintPropertyInteger>
{
public:
    // Runs after the constructor of the Integer base and so replaces its ByWholeNumber. The stored
    // number stays a plain integer: 500 means 50 mm.
    TPrintPropertyDimension() { EditKind = ByLength; }
    QString GetClassName() const override { return u"TPrintPropertyDimension"_s; }
    QString GetDisplayText() const override;
};

// One of fixed choices, by its index.
class PrintChoiceProperty : public TPrintProperty
{
public:
    // The value is picked from the texts of FillChoices, and the index of the pick comes back
    // through SetChoice.
    PrintChoiceProperty() { EditKind = ByChoice; }
    // Index into GetChoices, starting at 0. Being a quint8 it can tell at most 256 choices apart.
    quint8 Value = 0;

    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    // The first entry of a list is its default, so the order of the texts carries meaning and a
    // new choice must not be put in front.
    bool IsDefault() const override { return Value == 0; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    // Stores the index and not the text. Texts can be reworded freely, but moving or removing an
    // entry gives another meaning to the configurations already saved.
    void SaveToConfig(TVakConfig &config, const QString &key) const override { config.WriteInteger(key, Value); }
    QString GetDisplayText() const override;
    QStringList FillChoices() const override;
    // The cast keeps the low eight bits, so the caller must pass a real index: -1, often used for
    // "nothing selected", would become 255.
    void SetChoice(int index) override { Value = quint8(index); }

protected:
    // Returns a reference, so the list has to outlive the call; the static lists of the subclasses
    // do.
    virtual const QStringList &GetChoices() const = 0; // marked
};

// With the choices in Class::Choices.
template <typename Class>
class PrintChoicesOf : public PrintPropertyOf<Class, PrintChoiceProperty>
{
protected:
    // Class is still incomplete where it names this template as its base, but this body is
    // compiled later and can then reach Choices. The list has to be public and static in Class.
    const QStringList &GetChoices() const override { return Class::Choices; }
};

class TPrintPropertyMassSystem : public PrintChoicesOf<TPrintPropertyMassSystem>
{
public:
    static const QStringList Choices;
    QString GetClassName() const override { return u"TPrintPropertyMassSystem"_s; }
    // Replaces the rule that index 0 is the default: here the first choice counts as a setting
    // like the others.
    bool IsDefault() const override { return false; }
};

// On which side of a sheet something is printed.
class TPrintPropertySatz : public PrintChoicesOf<TPrintPropertySatz>
{
public:
    static const QStringList Choices;
    // The names are positions in Choices and also the stored numbers, so enum and list have to be
    // kept in the same order. BothSides is 0 and thereby the default.
    enum { BothSides, BackPages, FrontPages };
    QString GetClassName() const override { return u"TPrintPropertySatz"_s; }
};

// An older form of TPrintPropertyAutoPageSize.
class TPrintPropertyAutoA3Old : public PrintChoicesOf<TPrintPropertyAutoA3Old>
{
public:
    static const QStringList Choices;
    QString GetClassName() const override { return u"TPrintPropertyAutoA3Old"_s; }
};

class TPrintPropertyStkPageType : public PrintChoicesOf<TPrintPropertyStkPageType>
{
public:
    static const QStringList Choices;
    // Runs from 0 to 5 in step with Choices; a further page type belongs at the end of both, so
    // that stored numbers keep their meaning.
    enum { NormalPage, DrawingPage, PartsListPage, StartPage, EndPage, DrawingAndPartsListPage };
    QString GetClassName() const override { return u"TPrintPropertyStkPageType"_s; }
};

class TPrintPropertyBandDataControl : public PrintChoicesOf<TPrintPropertyBandDataControl>
{
public:
    static const QStringList Choices;
    // Always is 0, so a band without a setting of its own does not depend on data.
    enum { Always, WithData, AtListStart, AtListEnd };
    QString GetClassName() const override { return u"TPrintPropertyBandDataControl"_s; }
};

class TPrintPropertyPageAtEnd : public PrintChoicesOf<TPrintPropertyPageAtEnd>
{
public:
    static const QStringList Choices;
    QString GetClassName() const override { return u"TPrintPropertyPageAtEnd"_s; }
};

class TPrintPropertyPageNotPrintAsEndPage : public PrintChoicesOf<TPrintPropertyPageNotPrintAsEndPage>
{
public:
    static const QStringList Choices;
    // Normal is 0 and so the default; the other two each rule out one side of the sheet.
    enum { Normal, NotAsBackPage, NotAsFrontPage };
    QString GetClassName() const override { return u"TPrintPropertyPageNotPrintAsEndPage"_s; }
};

class TPrintPropertyGalleryDirection : public PrintChoicesOf<TPrintPropertyGalleryDirection>
{
public:
    static const QStringList Choices;
    enum { LeftToRight, TopToBottom };
    QString GetClassName() const override { return u"TPrintPropertyGalleryDirection"_s; }
};

struct PrintColor {
    bool Transparent = true;
    // Kept even while Transparent is true, so the two members are independent of each other.
    TColor Color = 0xFFFFFF;

    // PrintValueProperty::IsEqual uses this. A new member takes part in the comparison without
    // further work, but loading, saving and IsDefault have to be extended by hand.
    bool operator==(const PrintColor &) const = default;
};

class TPrintPropertyColor : public PrintValueProperty<TPrintPropertyColor, PrintColor>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyColor"_s; }
    // Looks at the flag alone. A transparent value with another Color counts as default, although
    // IsEqual tells it apart from a fresh one.
    bool IsDefault() const override { return Value.Transparent; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// Of every second row, when it is active.
class TPrintPropertyColorSecondRow : public PrintActiveProperty<TPrintPropertyColorSecondRow, TPrintPropertyColor>
{
public:
    // Returns a reference, so the caller can switch the color on or off as well as ask. While it
    // is off, a table cell falls back to its normal background.
    bool &Active() { return IsActive; }
    QString GetClassName() const override { return u"TPrintPropertyColorSecondRow"_s; }
};

// Characters that lead from a text to the edge of its box.
struct PrintFillChars {
    bool Active = false;
    double Spacing = 15;
    QString FillText = u"."_s;

    bool operator==(const PrintFillChars &) const = default;
};

class TPrintPropertyFillChar : public PrintValueProperty<TPrintPropertyFillChar, PrintFillChars>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyFillChar"_s; }
    // Spacing and FillText do not matter here: an inactive setting with a spacing of 20 is still
    // the default, though it does not equal one with 15.
    bool IsDefault() const override { return !Value.Active; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// Pages that fill a brochure up to a multiple of four.
struct PrintBrochurePages {
    bool Active = false;
    int PagesFollows = 0;

    bool operator==(const PrintBrochurePages &) const = default;
};

class TPrintPropertyBroschuerendruck : public PrintValueProperty<TPrintPropertyBroschuerendruck, PrintBrochurePages>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyBroschuerendruck"_s; }
    // As with the fill characters, PagesFollows is left out, and a number kept in an inactive
    // setting does not make it a change.
    bool IsDefault() const override { return !Value.Active; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

struct PrintPageCounter {
    bool Restart = false;
    int StartNumber = 1;
    quint8 NumberStyle = 0;

    bool operator==(const PrintPageCounter &) const = default;
};

// Does not define IsDefault, unlike its neighbours, so the answer of the base applies even while
// Restart is false.
class TPrintPropertyPageCounter : public PrintValueProperty<TPrintPropertyPageCounter, PrintPageCounter>
{
public:
    QString GetClassName() const override { return u"TPrintPropertyPageCounter"_s; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};

// A printer with its settings, as the settings file that printing takes.
struct PrintSetup {
    QString PrinterName;
    QString DeviceModeB64;

    // The device settings are compared as text, so two that mean the same but are written
    // differently count as different.
    bool operator==(const PrintSetup &) const = default;
};

class TPrintPropertySetup : public PrintValueProperty<TPrintPropertySetup, PrintSetup>
{
public:
    QString GetClassName() const override { return u"TPrintPropertySetup"_s; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    // Shows the printer alone. Two setups for the same printer look alike here even if their
    // device settings differ and IsEqual returns false.
    QString GetDisplayText() const override { return Value.PrinterName; }
};

// Where a picture comes from.
class TPrintPropertyGraphic : public PrintPropertyOf<TPrintPropertyGraphic>
{
public:
    enum : quint8 { FromFile = 0, FromControlFile = 1, FromMainAssembly = 2, FromPlugin = 3 };

    // Decides how FileName is to be read: as a file, or as the name of what supplies it.
    quint8 SourceType = FromFile;
    QString FileName;       // or the name of the value or field that gives it
    TVakMultiSprache Files; // one for each language
    int UserLanguage = 0;   // 0: one file for all languages; n: that of the run's n-th language
    QString FileFilter;     // for the dialog, set by the object that owns the property
    // May be empty. Calling an empty std::function throws, so it has to be tested before the call.
    std::function<void(TPrintPropertyGraphic &property)> OnChange; // by the dialog

    bool IsSingleFile() const { return UserLanguage == 0; }

    // The index serves as a count: a picture for the 2nd language needs a run with at least 2
    // languages, and 0 needs none.
    int GetLanguageCount() const override { return UserLanguage; }
    QString GetClassName() const override { return u"TPrintPropertyGraphic"_s; }
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
    void ProcessFileReferences(const PrintFileCallback &callback) override;
};

// By how many right angles a text is turned.
class TPrintPropertyFlagOption : public PrintValueProperty<TPrintPropertyFlagOption, quint8>
{
public:
    QString GetFlagText() const; // "[ROT 900]"; empty for an upright text

    QString GetClassName() const override { return u"TPrintPropertyFlagOption"_s; }
    // Value counts right angles, so 0 is the upright text, for which GetFlagText adds nothing.
    bool IsDefault() const override { return Value == 0; }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};
