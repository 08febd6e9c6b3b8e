#pragma once

#include "print/print_data.h"
#include "print/print_property.h"

// Which sources the elements of a text may have, as bits.
enum PrintFieldKind : quint8 {
    fkDatabaseField = 0,
    fkFunction = 1,    // see PrintFieldFunctions
    fkControlFile = 2, // a value that the run's control file names
    fkFixedText = 3,
    fkFormatted = 4, // only offered by the editor: a format with a list of elements
    fkPartProperty = 5
};

// Takes a value not from the current record but from an assembly above it.
struct TPrintConfigDataFromHigherLevel {
    enum : quint8 { TopLevel = 0, InstallationPoint = 1, LevelsUp = 2, OfPartsListType = 3 };

    bool Active = false;
    quint8 LevelType = TopLevel;
    int LevelCount = 0; // for LevelsUp
    QString TypeName;   // for OfPartsListType
    int TypeCorrection = 0;

    bool operator==(const TPrintConfigDataFromHigherLevel &) const = default;
};

// One element of a data text, a filter or a list of fields: where a value comes from.
class TPrintPropertyTextDataField
{
public:
    quint8 Kind = fkDatabaseField;
    QString Value;               // the name of the field, function, value or property, or the fixed text
    TVakMultiSprache ValueMulti; // the fixed text by language, when UserLanguage is not 0
    int UserLanguage = 0;
    QString Language; // of a database field: a code, or the number of a language of the run
    TPrintConfigDataFromHigherLevel HigherLevel;
    // For the current record; the data object fills it.
    TPrintDatabaseTextValue DataValue;

    bool IsSingleLanguage() const { return UserLanguage == 0; }
    bool IsPageNumber() const;                      // or their count: final when all pages exist
    QString GetText(const QString &language) const; // a fixed text
    QString GetDisplayText(TVakConfig &config) const;
    bool IsEqual(const TPrintPropertyTextDataField &other) const;
    void LoadFromConfig(TVakConfig &config, const QString &key);
    void SaveToConfig(TVakConfig &config, const QString &key) const;
};

// Elements in a row, as several properties keep them.
class PrintFieldList
{
public:
    int GetFieldCount() const { return int(m_fields.size()); }
    TPrintPropertyTextDataField &GetField(int index) { return m_fields.at(index); }
    const TPrintPropertyTextDataField &GetField(int index) const { return m_fields.at(index); }
    void AddField(const TPrintPropertyTextDataField &field) { m_fields.push_back(field); }
    void DeleteField(int index) { m_fields.erase(m_fields.begin() + index); }
    void ExchangeFields(int i, int j) { std::swap(m_fields.at(i), m_fields.at(j)); }
    void ClearFields() { m_fields.clear(); }
    // For the data object to fill.
    std::vector<TPrintPropertyTextDataField *> GetFields();

    bool IsEqual(const PrintFieldList &other) const;
    bool UsesField(const QString &field) const;
    int GetLanguageCount() const;
    // Whether the database still has all fields. Those of the customer's code are not checked.
    bool AllFieldsExist(TVakConfig &config) const;
    QString GetDisplayText(TVakConfig &config) const;
    void LoadFields(TVakConfig &config, const QString &key); // from "\Fields"
    void SaveFields(TVakConfig &config, const QString &key) const;

private:
    std::vector<TPrintPropertyTextDataField> m_fields;
};

// What is printed: a format with the places "%1", "%2" ... and the elements that fill them.
class TPrintPropertyTextData : public PrintPropertyOf<TPrintPropertyTextData>
{
public:
    QStringList Tables; // offered by the editor, set by the owning object
    PrintFieldList Fields;
    QString FormatString;
    TVakMultiSprache FormatStringMulti;
    int UserLanguage = 0; // 0: FormatString; n: that of the run's n-th language; -1: that of the language asked for

    void Clear();
    bool IsSingleLanguage() const { return UserLanguage == 0; }
    bool IsFormatEmpty() const;
    virtual quint8 GetAllowedFieldKinds() const; // as bits
    // The text for the record whose values the elements have, as a text with pictures (see mixed_text.h). Without a
    // language list the language counts.
    QString GetText(const QStringList &languages, const QString &language) const;
    QString FormatText(const QStringList &values, const QStringList &languages, const QString &language) const;

    QString GetClassName() const override { return u"TPrintPropertyTextData"_s; }
    void Assign(const TPrintProperty &source) override;
    bool IsEqual(const TPrintProperty &other) const override;
    bool IsDefault() const override;
    bool UsesField(const QString &field) const override { return Fields.UsesField(field); }
    void ValidateFields(TVakConfig &config) override;
    int GetLanguageCount() const override { return std::max(UserLanguage, Fields.GetLanguageCount()); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetDisplayText() const override;
};
