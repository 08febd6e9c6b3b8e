#pragma once

#include "db/model/multi_language_text.h"

#include <memory>

// How the values of a field are shown and edited. The database description makes the settings that belong to a field's
// type; the configuration fills them.
class TTypeConfig
{
public:
    virtual ~TTypeConfig() = default;
    // Nothing happens when the other settings are of another class.
    virtual void Assign(const TTypeConfig &) {}
};

// What the classes below share: they copy all their settings from another of their class.
template <typename Config>
class TypeConfigOf : public TTypeConfig
{
public:
    void Assign(const TTypeConfig &other) override
    {
        if (const auto *same = dynamic_cast<const Config *>(&other))
            static_cast<Config &>(*this) = *same;
    }
};

struct TBooleanTypeConfig : TypeConfigOf<TBooleanTypeConfig> {
    int visualVariant = 0; // 0 tick or nothing, 1 check box, 2 full or empty point, 3 the reverse
};

struct TPriceTypeConfig : TypeConfigOf<TPriceTypeConfig> {
    bool useDefaultCurrency = true;
    QString landCode; // whose currency prices are shown in
    bool useSystemSettings = true;
    int integerWidth = 8;
    int decimals = 2;
    QString decimalSeparator = u","_s;
    bool showCurrency = true; // false when read from a configuration that says nothing
    quint8 alignment = 2;     // 0 left, 1 centre, 2 right
    bool bold = false;
    bool showAlternativeText = false; // in place of a price of zero
};

struct TPicConfig {
    QString name;
    int position = -1;
};

// The configured order of a picture list.
class TPicConfigs
{
public:
    // Valid until the next entry is added.
    TPicConfig &Add();
    int AddItem(const QString &name, int position);
    void Assign(const TPicConfigs &other) { *this = other; }
    void Clear() { m_items.clear(); }
    int Count() const { return int(m_items.size()); }
    // Null for an index outside the list.
    const TPicConfig *GetItem(int index) const;
    int IndexOfName(const QString &name) const;
    QString NameOfPosition(int position) const;
    int PositionOfName(const QString &name) const;
    // The names in configured order, those without a position last. False, and a result that is no use, when two names
    // share a position.
    bool SortNames(QStringList &result, const QStringList &names) const;

private:
    std::vector<TPicConfig> m_items;
};

struct TPictureTypeConfig : TypeConfigOf<TPictureTypeConfig> {
    void AddPicture(const QString &name, int position) { pictures.AddItem(name, position); }

    bool useConfiguredOrder = false;
    TPicConfigs pictures;
};

struct TEnumTypeConfig : TypeConfigOf<TEnumTypeConfig> {
    bool listBox = false; // in place of a drop-down box
};

// Values that are sets of enumeration values.
class TSoEnumTypeConfig : public TypeConfigOf<TSoEnumTypeConfig>
{
public:
    // What stands between two values; a line break has the form that the place of display needs.
    QString GetSeparator(bool singleLine, bool html) const;
    // Ignored while line breaks separate the values.
    void SetSeparator(const QString &separator);
    bool GetLineBreak() const { return m_lineBreak; }
    void SetLineBreak(bool lineBreak);

    bool listBox = false; // a check list in place of a drop-down box

private:
    QString m_separator = u", "_s;
    bool m_lineBreak = false;
};

// One for the whole catalogue. A format is made of d, M, y and text in double quotes, such as dd"."MM"."yyyy.
class TDateTypeConfig : public TypeConfigOf<TDateTypeConfig>
{
public:
    QString GetDateFormat(const QString &language) const;
    QString GetDateFormatText(const QString &language, bool removeQuotes) const;
    bool HasDay(const QString &language) const;
    bool HasMonth(const QString &language) const;
    bool HasYear(const QString &language) const;
    bool HasTwoDigitDay(const QString &language) const;
    bool HasTwoDigitMonth(const QString &language) const;
    bool HasFourDigitYear(const QString &language) const;
    bool HasLanguage(const QString &language) const { return formats.HasLanguage(language); }
    QString GetDateSeparator(const QString &language) const;
    // The format with texts in place of day, month and year, each only where the format has it.
    QString ReplaceDateParts(const QString &language, const QString &dayText, bool quotedSeparator,
                             const QString &separatorText, const QString &yearText, const QString &monthText) const;
    // The hint of a date edit.
    QString GetDateMaskText(const QString &language) const;
    // The input mask of a date edit: "9" for a digit, "\" before a character that stands for itself.
    QString GetEditMask(const QString &language) const;
    QString MaskTextWith(const QString &language, const QString &dayText, const QString &yearText,
                         const QString &monthText) const;
    // The format without separators, day and month with two letters.
    QString GetDigitOrder(const QString &language) const;
    int DayPos(const QString &language) const;
    int MonthPos(const QString &language) const;
    int YearPos(const QString &language) const;

    bool useSystemFormat = true;
    TVakMultiSprache formats;
};

// Texts whose stored form is checked and shown through regular expressions.
class TFormatStringTypeConfig : public TypeConfigOf<TFormatStringTypeConfig>
{
public:
    void AddFormat(const QString &expression, const TVakMultiSprache &visual);
    void Clear();
    int FormatCount() const { return int(m_formats.size()); }
    // Empty or null for an index outside the list.
    QString GetFormatInDb(int index) const;
    const TVakMultiSprache *GetFormatVis(int index) const;
    void SetCharsToRemove(const QString &text) { charsToRemove = text; }
    bool IsEmpty() const;
    bool HasSettings() const;

    QString storedFormat;          // not applied
    QString storedValueExpression; // which a stored value must match as a whole
    TVakMultiSprache visualFormat; // the template for values that match it
    QString charsToRemove;         // from an entered text before it is stored

private:
    struct Variant {
        QString expression;
        TVakMultiSprache visual;
    };
    std::vector<Variant> m_formats;
};
