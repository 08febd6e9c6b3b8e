#pragma once

#include "db/model/multi_language_text.h"

#include <QObject>

// The criteria of the serial-number filter as data. Names in German are those of the configuration.

enum FilterKind : quint8 {
    fkNumeric = 0,
    fkText = 1,
    fkDate = 2,
    fkBoolean = 3,
    fkEnumField = 4,
    fkEnumSetField = 5,
    fkDateField = 6,
    fkBooleanField = 7
};
constexpr int FilterKindCount = 8;

enum FilterItemType : quint8 { fitSingleValues = 0, fitRange = 1 };

// Translated.
QString GetFilterKindName(int kind);
QString GetFilterItemTypeName(int type);
// Bit n for each field type n (DbFieldType) that the kind applies to; an unknown kind counts as fkNumeric.
quint16 GetFilterKindFieldTypes(int kind);

// What a criterion tests: a field with single values, or two fields with the limits of a range.
struct TVakFilterItem {
    QString Name;
    TVakMultiSprache FilterText;
    QString Tabelle;
    QString Von; // the field, or that of the lower limit
    QString Bis; // the field of the upper limit
    quint8 Art = fkNumeric;
    quint8 Typ = fitSingleValues;
};

class TVakFilteritems
{
public:
    void Add(const TVakFilterItem &item) { m_items.push_back(item); }
    void Clear() { m_items.clear(); }
    int Count() const { return int(m_items.size()); }
    const TVakFilterItem &GetItem(int index) const { return m_items.at(index); }
    void CopyItemsOfTable(TVakFilteritems &target, const QString &table) const;
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

private:
    std::vector<TVakFilterItem> m_items;
};

// A criterion with its selected, preset and formerly used values. The operations add no value twice.
class TVakFilterTyp
{
public:
    // Numbers and dates are tested; every text is valid for the other kinds.
    bool IsValidValue(const QString &text) const;
    void AddValue(const QString &text); // ignores invalid values
    void AddValues(const QStringList &texts);
    void AddDefaultValue(const QString &text); // without a test
    void AddDefaultValues(const QStringList &texts);
    // Ignores preset values and what is no real value.
    void AddHistoryValue(const QString &text);
    int ValueCount() const { return int(FilterValue.size()); }
    int DefaultValueCount() const { return int(FilterPreValues.size()); }
    bool HasDefaultValues() const { return !FilterPreValues.isEmpty(); }
    // Only for criteria that offer their values.
    void ResetToFirstDefault();
    void RemoveInvalidValues(QStringList &list) const;
    // The name in brackets when there is no caption.
    QString GetCaption(const QString &language) const;
    // One that the language lacks comes from another one.
    QString GetCaption(const QString &language, const QStringList &fallbackLanguages) const;

    QString Filtername;
    TVakMultiSprache FilterText;
    TVakFilteritems Filteritems;
    QStringList FilterValue;
    QStringList FilterPreValues;
    QStringList FilterLookupValues;
    int FilterLogic = 0; // 0 include, 1 exclude
    quint8 Art = fkNumeric;
    bool FilterAktiv = false;
    bool FilterHidden = false;
    bool FilterCombo = false;       // the values are offered as a fixed list
    bool FilterComboLookup = false; // the values are offered in an editable list
};

// False for the empty text and for what controls show for no value and for several.
bool IsRealFilterValue(const QString &text);
// Whether the values of this kind of criterion are dates, "yyyymmdd".
bool IsDateFilterKind(int kind);
// Whether people may filter by the value. Unlike the test of stored values it refuses negative numbers, which would let
// every row pass, and dates that do not exist.
bool IsSelectableFilterValue(int kind, const QString &value);

// Ties a filter's name to a control; it goes with the control.
class TFilterNamenObject : public QObject
{
    Q_OBJECT

public:
    TFilterNamenObject(QObject *control, const QString &filterName) : QObject(control), filterName(filterName) {}

    const QString filterName;
};

void AttachFilterName(QObject *control, const QString &name);
// The name attached last, or empty.
QString GetAttachedFilterName(const QObject *component);
