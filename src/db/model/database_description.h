#pragma once

#include "db/model/type_config.h"

// The tables, fields and indexes of the catalogue's database as they are configured. The configuration builds the
// description and hands it out shared; references into it hold as long as nothing is added or removed.
//
// Table names are compared exactly. A field name with letters from a to z is turned into upper case first, unless an
// operation says otherwise.

enum DbFieldType : quint8 {
    dtString = 0,
    dtMemo = 1,
    dtBlob = 2,
    dtBoolean = 3,
    dtInteger = 4,
    dtFloat = 5,
    dtPrice = 6,
    dtDate = 7,
    dtEnum = 8,
    dtPicture = 9,
    dtPath = 10,
    dtEnumSet = 11
};

// Translated; also for codes that are no field type.
QString GetFieldTypeName(int type);
std::unique_ptr<TTypeConfig> NewTypeConfig(quint8 type);

// Fields of one length type have one length, which is configured or taken from the fields.
enum DbLengthType : quint8 {
    ltUserDefined = 0, // each field has its own
    ltMatNr = 1,
    ltTextLang = 2,
    ltTextKurz = 3,
    ltInteger = 4,
    ltFileName = 5,
    ltVersion = 6,
    ltSprkrzl = 7,
    ltLfdnr = 8,
    ltBool = 9,
    ltGUID = 10,
    ltEDocuID = 11
};
constexpr int LengthTypeCount = 12;
// The attributes that hold the configured lengths.
extern const std::array<QString, LengthTypeCount> LengthTypeAttributes;

enum DbFieldFlag : quint8 {
    dffBuiltIn = 0x01,
    dffFixedSize = 0x02, // size and length type cannot be configured
    dffFixedType = 0x04,
    dffSystem = 0x08 // not offered where people choose fields
};

enum DbTableFlag : quint8 { dtfBuiltIn = 0x01, dtfUseInFilter = 0x08 };

class TVakDataBaseField
{
public:
    TVakDataBaseField();
    explicit TVakDataBaseField(const QString &name) : TVakDataBaseField() { SetName(name); }
    TVakDataBaseField(const TVakDataBaseField &source);
    TVakDataBaseField(TVakDataBaseField &&) noexcept = default;
    TVakDataBaseField &operator=(const TVakDataBaseField &source);
    TVakDataBaseField &operator=(TVakDataBaseField &&) noexcept = default;

    const QString &GetName() const { return m_name; }
    // Stored in upper case; the alias becomes the same.
    void SetName(const QString &name);
    const QString &GetAlias() const { return m_alias; }
    void SetAlias(const QString &alias) { m_alias = alias.trimmed(); }
    int GetSize() const { return m_size; }
    // In characters. A price field keeps its decimals and gets the rest as digits before them.
    void SetSize(int size);
    // Of what is entered; 0: any length. The size of a memo is none.
    int GetMaxLength() const { return m_type == dtMemo ? 0 : m_size; }
    quint8 GetFieldType() const { return m_type; }
    // Another type gets new type settings.
    void SetFieldType(quint8 type);
    // Of the class that belongs to the type.
    TTypeConfig &GetTypeConfig() { return *m_typeConfig; }
    const TTypeConfig &GetTypeConfig() const { return *m_typeConfig; }
    void Assign(const TVakDataBaseField &source) { *this = source; }

    // The caption; the field name when there is none. An empty language is the current one.
    QString GetDisplayText(const QString &language) const;
    // A caption that the language lacks comes from another one.
    QString GetDisplayText(const QString &language, const QStringList &fallbackLanguages) const;
    void FillDisplayTexts(TVakMultiSprache &caption, const QStringList &languages,
                          const QStringList &fallbackLanguages) const;
    bool SameDefinition(const TVakDataBaseField &other, bool ignoreCaptionKey) const;
    bool IsBoolean() const { return m_type == dtBoolean; }
    bool IsInteger() const { return m_type == dtInteger; }
    bool IsUserField() const { return !(flags & dffBuiltIn); }

    QString captionKey; // marked; empty when Bezeichnung holds the caption
    TVakMultiSprache Bezeichnung;
    quint8 flags = 0x10; // DbFieldFlag; the bit of new fields says nothing
    quint8 LaengenTyp = ltUserDefined;
    bool MehrSprachig = false; // the value is a text number into the table SPRACHE

private:
    QString m_name;
    QString m_alias;
    std::unique_ptr<TTypeConfig> m_typeConfig;
    int m_size = 50;
    quint8 m_type = dtString;
};

class TVakDataBaseTable;

class TVakDataBaseIndex
{
public:
    void Assign(const TVakDataBaseIndex &source) { *this = source; }
    void SetFields(const QStringList &fields) { Fields = fields; }
    // The same names in the same order, whatever the flags.
    bool SameFields(const TVakDataBaseIndex &other) const { return Fields == other.Fields; }
    // The index must be one of the table's own.
    bool IsPrimaryIndexOf(const TVakDataBaseTable &table) const;

    QStringList Fields;
    bool Unique = false;
    bool Uppercase = false;
    // Only looked for where the back end says so; the primary keys of old system tables are.
    bool optional = false;
};

struct TVakDataBaseTableUserOptions {
    bool UseInUpdate = true;
    bool AllwaysCopy = true;
    bool UseInFilter = false;
};

class TVakDataBaseTable
{
public:
    explicit TVakDataBaseTable(const QString &name = {}) : name(name) {}

    void Assign(const TVakDataBaseTable &source) { *this = source; }
    int FieldCount() const { return int(fields.size()); }
    TVakDataBaseField &GetField(int index) { return fields.at(index); }
    const TVakDataBaseField &GetField(int index) const { return fields.at(index); }
    // By the exact name; null when there is none.
    TVakDataBaseField *FindField(const QString &field);
    const TVakDataBaseField *FindField(const QString &field) const;
    bool HasField(const QString &field) const { return FindField(field); }
    bool HasMultiLanguageField() const;

    // The built-in indexes first, then those of the user.
    int IndexCount() const { return int(indexes.size() + userIndexes.size()); }
    const TVakDataBaseIndex &GetIndex(int position) const;
    // The first unique one; null when there is none.
    const TVakDataBaseIndex *GetPrimaryIndex() const;
    // Whether an index begins with these fields; with exact it has no others and the same flags.
    bool HasIndex(const QStringList &wantedFields, bool unique, bool optional, bool uppercase, bool exact) const;

    // Fields and the fields of the indexes, in order.
    bool SameDefinition(const TVakDataBaseTable *other, bool ignoreCaptionKeys) const;
    bool IsUserTable() const { return !(flags & dtfBuiltIn); }
    // The translated caption, or the name.
    QString GetDisplayText() const;
    void SetAlias(const QString &text) { m_alias = text.trimmed(); }
    QString GetAliasOrName() const { return m_alias.isEmpty() ? name : m_alias; }

    QString name;
    QString captionKey; // marked; may be empty
    quint8 flags = 0;
    TVakDataBaseTableUserOptions userOptions; // stored for the user's own tables only
    std::vector<TVakDataBaseField> fields;
    std::vector<TVakDataBaseIndex> indexes;
    std::vector<TVakDataBaseIndex> userIndexes;

private:
    QString m_alias;
};

class TVakDataBaseDescription
{
public:
    TVakDataBaseDescription() { m_lengths.fill(-1); }

    void Clear() { *this = {}; }
    void Assign(const TVakDataBaseDescription &source) { *this = source; }

    // These raise CVException when the table of a field or index is not described.
    TVakDataBaseTable &AddTable(const QString &name, const QString &captionKey, quint8 flags);
    TVakDataBaseField &AddField(const QString &table, const QString &field, const QString &captionKey, int size,
                                quint8 type, quint8 flags, quint8 lengthType, bool multiLanguage);
    void AddIndex(const QString &table, const QStringList &fields, bool unique, bool uppercase, bool optional = false);

    int TableCount() const { return int(m_tables.size()); }
    TVakDataBaseTable &GetTable(int index) { return m_tables.at(index); }
    const TVakDataBaseTable &GetTable(int index) const { return m_tables.at(index); }
    void DeleteTable(int index);
    int IndexOfTable(const QString &name) const;
    // Null when there is none.
    TVakDataBaseTable *FindTable(const QString &name);
    const TVakDataBaseTable *FindTable(const QString &name) const;
    bool HasTable(const QString &name) const { return IndexOfTable(name) >= 0; }
    auto begin() const { return m_tables.begin(); }
    auto end() const { return m_tables.end(); }

    // Null when there is none.
    const TVakDataBaseField *FindField(const QString &table, const QString &field) const;
    const TVakDataBaseField *FindFieldExact(const QString &table, const QString &field) const;
    const TVakDataBaseField *FindFieldByFullName(const QString &tableAndField) const;

    bool IsMultiLanguageField(const QString &table, const QString &field) const;
    bool IsIntegerField(const QString &table, const QString &field) const;
    bool IsEnumField(const QString &table, const QString &field) const;
    // Whether the field holds a language code that is part of a document's or chapter's key.
    bool IsLanguageField(const QString &table, const QString &field) const;
    bool HasBlobField(const QString &table) const;
    int CountLongTextFields(const QString &table) const;
    // Empty for an unknown table and one without a unique index.
    QStringList GetPrimaryKeyFields(const QString &table) const;

    // The configured length; else the largest of the fields; else the built-in one.
    int GetTypeLength(quint8 lengthType) const;
    void SetTypeLength(quint8 lengthType, int length);
    void ApplyTypeLength(quint8 lengthType, int length);
    // Gives all fields their final lengths; called once the description is complete.
    void NormalizeLengths();
    // Of the numbers and the texts in the table SPRACHE.
    int GetTextNrLength() const;
    int GetBenennungLength() const;

private:
    TVakDataBaseTable &RequireTable(const QString &name);

    std::vector<TVakDataBaseTable> m_tables;
    std::array<int, LengthTypeCount> m_lengths; // -1: not configured
};

// Keeps a description alive for its reader while the configuration builds a new one.
using TRefVakDataBaseDescription = std::shared_ptr<const TVakDataBaseDescription>;

// The characters that cannot be typed into a field.
QString GetFieldForbiddenChars(const QString &table, const QString &field);
