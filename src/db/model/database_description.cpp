#include "db/model/database_description.h"

#include "base/general_routines.h"
#include "base/translation.h"
#include "db/model/logical_names.h"
#include "db/model/record.h"

namespace
{
const std::array<int, LengthTypeCount> BuiltInLengths = {50, 24, 50, 10, 10, 50, 5, 3, 5, 1, 38, 50};
} // namespace

const std::array<QString, LengthTypeCount> LengthTypeAttributes = {
    u"DefaultLenUserDefined"_s, u"DefaultLenMatNr"_s,       u"DefaultLenTextLang"_s, u"DefaultLenTextKurz"_s,
    u"DefaultLenIntegerLen"_s,  u"DefaultLenFileNameLen"_s, u"DefaultLenVerLen"_s,   u"DefaultLenSprkrzl"_s,
    u"DefaultLenLfdnr"_s,       u"DefaultLenBoolLen"_s,     u"DefaultLenGUID"_s,     u"DefaultLenEDocuID"_s};

QString GetFieldTypeName(int type)
{
    static const QStringList names = {u"!!String"_s,     u"!!Memo"_s,         u"!!Blob"_s,  u"!!Boolean"_s,
                                      u"!!Integer"_s,    u"!!Float"_s,        u"!!Preis"_s, u"!!Datum"_s,
                                      u"!!Aufzählung"_s, u"!!Zusatzgrafik"_s, u"!!Path"_s,  u"!!Aufzählungsliste"_s};
    return TranslateWideText(names.value(type, u"!!Unbekannt"_s));
}

std::unique_ptr<TTypeConfig> NewTypeConfig(quint8 type)
{
    switch (type) {
    case dtString:
        return std::make_unique<TFormatStringTypeConfig>();
    case dtBoolean:
        return std::make_unique<TBooleanTypeConfig>();
    case dtPrice:
        return std::make_unique<TPriceTypeConfig>();
    case dtDate:
        return std::make_unique<TDateTypeConfig>();
    case dtEnum:
        return std::make_unique<TEnumTypeConfig>();
    case dtPicture:
        return std::make_unique<TPictureTypeConfig>();
    case dtEnumSet:
        return std::make_unique<TSoEnumTypeConfig>();
    default:
        return std::make_unique<TTypeConfig>();
    }
}

TVakDataBaseField::TVakDataBaseField() : m_typeConfig(NewTypeConfig(dtString)) {}

TVakDataBaseField::TVakDataBaseField(const TVakDataBaseField &source)
    : captionKey(source.captionKey), Bezeichnung(source.Bezeichnung), flags(source.flags),
      LaengenTyp(source.LaengenTyp), MehrSprachig(source.MehrSprachig), m_name(source.m_name), m_alias(source.m_alias),
      m_typeConfig(NewTypeConfig(source.m_type)), m_size(source.m_size), m_type(source.m_type)
{
    m_typeConfig->Assign(*source.m_typeConfig);
}

TVakDataBaseField &TVakDataBaseField::operator=(const TVakDataBaseField &source)
{
    if (&source != this)
        *this = TVakDataBaseField(source);
    return *this;
}

void TVakDataBaseField::SetName(const QString &name)
{
    m_name = m_alias = UpperCaseFieldName(name);
}

void TVakDataBaseField::SetSize(int size)
{
    m_size = size;
    if (auto *price = dynamic_cast<TPriceTypeConfig *>(m_typeConfig.get()))
        price->integerWidth = size - price->decimals - 1;
}

void TVakDataBaseField::SetFieldType(quint8 type)
{
    if (type == m_type)
        return;
    m_type = type;
    m_typeConfig = NewTypeConfig(type);
}

QString TVakDataBaseField::GetDisplayText(const QString &language) const
{
    const QString text = captionKey.isEmpty() ? Bezeichnung.GetText(language) : TranslateWideText(captionKey, language);
    return text.isEmpty() ? m_name : text;
}

QString TVakDataBaseField::GetDisplayText(const QString &language, const QStringList &fallbackLanguages) const
{
    const QString text =
        captionKey.isEmpty() ? Bezeichnung.GetTextWithFallback(language, fallbackLanguages) : QString();
    return text.isEmpty() ? GetDisplayText(language) : text;
}

void TVakDataBaseField::FillDisplayTexts(TVakMultiSprache &caption, const QStringList &languages,
                                         const QStringList &fallbackLanguages) const
{
    caption.Clear();
    for (const QString &language : languages)
        caption.SetText(language, GetDisplayText(language, fallbackLanguages));
}

bool TVakDataBaseField::SameDefinition(const TVakDataBaseField &other, bool ignoreCaptionKey) const
{
    return m_name == other.m_name && m_size == other.m_size && flags == other.flags && m_type == other.m_type &&
           LaengenTyp == other.LaengenTyp && MehrSprachig == other.MehrSprachig &&
           (ignoreCaptionKey || captionKey == other.captionKey);
}

bool TVakDataBaseIndex::IsPrimaryIndexOf(const TVakDataBaseTable &table) const
{
    return table.GetPrimaryIndex() == this;
}

TVakDataBaseField *TVakDataBaseTable::FindField(const QString &field)
{
    return const_cast<TVakDataBaseField *>(std::as_const(*this).FindField(field));
}

const TVakDataBaseField *TVakDataBaseTable::FindField(const QString &field) const
{
    const auto found = std::find_if(fields.begin(), fields.end(), [&](const auto &f) { return f.GetName() == field; });
    return found == fields.end() ? nullptr : &*found;
}

bool TVakDataBaseTable::HasMultiLanguageField() const
{
    return std::any_of(fields.begin(), fields.end(), [](const auto &field) { return field.MehrSprachig; });
}

const TVakDataBaseIndex &TVakDataBaseTable::GetIndex(int position) const
{
    const int builtIn = int(indexes.size());
    return position < builtIn ? indexes.at(position) : userIndexes.at(position - builtIn);
}

const TVakDataBaseIndex *TVakDataBaseTable::GetPrimaryIndex() const
{
    for (int i = 0; i < IndexCount(); ++i)
        if (GetIndex(i).Unique)
            return &GetIndex(i);
    return nullptr;
}

bool TVakDataBaseTable::HasIndex(const QStringList &wantedFields, bool unique, bool optional, bool uppercase,
                                 bool exact) const
{
    for (int i = 0; i < IndexCount(); ++i) {
        const TVakDataBaseIndex &index = GetIndex(i);
        const bool fits = exact ? index.Fields == wantedFields && index.Unique == unique &&
                                      index.optional == optional && index.Uppercase == uppercase
                                : index.Fields.mid(0, wantedFields.size()) == wantedFields;
        if (fits)
            return true;
    }
    return false;
}

bool TVakDataBaseTable::SameDefinition(const TVakDataBaseTable *other, bool ignoreCaptionKeys) const
{
    if (!other || indexes.size() != other->indexes.size())
        return false;
    const auto sameFields = [](const TVakDataBaseIndex &a, const TVakDataBaseIndex &b) { return a.SameFields(b); };
    return std::equal(fields.begin(), fields.end(), other->fields.begin(), other->fields.end(),
                      [&](const auto &a, const auto &b) { return a.SameDefinition(b, ignoreCaptionKeys); }) &&
           std::equal(indexes.begin(), indexes.end(), other->indexes.begin(), other->indexes.end(), sameFields) &&
           std::equal(userIndexes.begin(), userIndexes.end(), other->userIndexes.begin(), other->userIndexes.end(),
                      sameFields);
}

QString TVakDataBaseTable::GetDisplayText() const
{
    return captionKey.isEmpty() ? name : TranslateWideText(captionKey);
}

TVakDataBaseTable &TVakDataBaseDescription::AddTable(const QString &name, const QString &captionKey, quint8 flags)
{
    TVakDataBaseTable &table = m_tables.emplace_back(name);
    table.captionKey = captionKey;
    table.flags = flags;
    table.userOptions.UseInFilter = flags & dtfUseInFilter;
    table.SetAlias(GetTableDisplayAlias(name));
    return table;
}

TVakDataBaseTable &TVakDataBaseDescription::RequireTable(const QString &name)
{
    TVakDataBaseTable *table = FindTable(name);
    if (!table)
        throw CVException(u"Table muß erstellt werden, noch nicht da"_s);
    return *table;
}

TVakDataBaseField &TVakDataBaseDescription::AddField(const QString &table, const QString &field,
                                                     const QString &captionKey, int size, quint8 type, quint8 flags,
                                                     quint8 lengthType, bool multiLanguage)
{
    TVakDataBaseField &added = RequireTable(table).fields.emplace_back(field);
    added.captionKey = captionKey;
    added.SetSize(size);
    added.SetFieldType(type);
    added.flags = flags;
    added.LaengenTyp = lengthType;
    added.MehrSprachig = multiLanguage;
    added.SetAlias(GetFieldDisplayAlias(table, field));
    return added;
}

void TVakDataBaseDescription::AddIndex(const QString &table, const QStringList &fields, bool unique, bool uppercase,
                                       bool optional)
{
    RequireTable(table).indexes.push_back({fields, unique, uppercase, optional});
}

void TVakDataBaseDescription::DeleteTable(int index)
{
    m_tables.erase(m_tables.begin() + index);
}

int TVakDataBaseDescription::IndexOfTable(const QString &name) const
{
    const auto table =
        std::find_if(m_tables.begin(), m_tables.end(), [&](const auto &table) { return table.name == name; });
    return table == m_tables.end() ? -1 : int(table - m_tables.begin());
}

TVakDataBaseTable *TVakDataBaseDescription::FindTable(const QString &name)
{
    return const_cast<TVakDataBaseTable *>(std::as_const(*this).FindTable(name));
}

const TVakDataBaseTable *TVakDataBaseDescription::FindTable(const QString &name) const
{
    const int index = IndexOfTable(name);
    return index < 0 ? nullptr : &m_tables[index];
}

const TVakDataBaseField *TVakDataBaseDescription::FindField(const QString &table, const QString &field) const
{
    return FindFieldExact(table, UpperCaseFieldName(field));
}

const TVakDataBaseField *TVakDataBaseDescription::FindFieldExact(const QString &table, const QString &field) const
{
    const TVakDataBaseTable *found = FindTable(table);
    return found ? found->FindField(field) : nullptr;
}

const TVakDataBaseField *TVakDataBaseDescription::FindFieldByFullName(const QString &tableAndField) const
{
    QString table, field;
    SplitAtFirstChar(tableAndField, u'.', table, field);
    return FindField(table, field);
}

bool TVakDataBaseDescription::IsMultiLanguageField(const QString &table, const QString &field) const
{
    const TVakDataBaseField *found = FindField(table, field);
    return found && found->MehrSprachig;
}

bool TVakDataBaseDescription::IsIntegerField(const QString &table, const QString &field) const
{
    const TVakDataBaseField *found = FindField(table, field);
    return found && found->IsInteger();
}

bool TVakDataBaseDescription::IsEnumField(const QString &table, const QString &field) const
{
    const TVakDataBaseField *found = FindField(table, field);
    return found && (found->GetFieldType() == dtEnum || found->GetFieldType() == dtEnumSet);
}

bool TVakDataBaseDescription::IsLanguageField(const QString &table, const QString &field) const
{
    static const QSet<QString> names = {u"D_SPRACH"_s,  u"K_SPRACH"_s,  u"K_DSPRACH"_s,
                                        u"K_VSPRACH"_s, u"D_VSPRACH"_s, u"D_DSPRACH"_s};
    return names.contains(field) && FindField(table, field);
}

bool TVakDataBaseDescription::HasBlobField(const QString &table) const
{
    const TVakDataBaseTable *found = FindTable(table);
    return found && std::any_of(found->fields.begin(), found->fields.end(),
                                [](const auto &field) { return field.GetFieldType() == dtBlob; });
}

int TVakDataBaseDescription::CountLongTextFields(const QString &table) const
{
    const TVakDataBaseTable *found = FindTable(table);
    return !found ? 0 : int(std::count_if(found->fields.begin(), found->fields.end(), [](const auto &field) {
        const quint8 type = field.GetFieldType();
        return type == dtMemo || type == dtPicture || type == dtEnumSet;
    }));
}

QStringList TVakDataBaseDescription::GetPrimaryKeyFields(const QString &table) const
{
    const TVakDataBaseTable *found = FindTable(table);
    const TVakDataBaseIndex *index = found ? found->GetPrimaryIndex() : nullptr;
    return index ? index->Fields : QStringList();
}

int TVakDataBaseDescription::GetTypeLength(quint8 lengthType) const
{
    int length = m_lengths.at(lengthType);
    if (length > 0)
        return length;
    length = 0;
    for (const TVakDataBaseTable &table : m_tables)
        for (const TVakDataBaseField &field : table.fields)
            if (field.LaengenTyp == lengthType && !field.MehrSprachig && !(field.flags & dffFixedSize))
                length = std::max(length, field.GetSize());
    return length > 0 ? length : BuiltInLengths[lengthType];
}

void TVakDataBaseDescription::SetTypeLength(quint8 lengthType, int length)
{
    m_lengths.at(lengthType) = length;
    ApplyTypeLength(lengthType, length);
}

void TVakDataBaseDescription::ApplyTypeLength(quint8 lengthType, int length)
{
    for (TVakDataBaseTable &table : m_tables)
        for (TVakDataBaseField &field : table.fields)
            if (field.LaengenTyp == lengthType && !field.MehrSprachig)
                field.SetSize(length);
}

void TVakDataBaseDescription::NormalizeLengths()
{
    for (TVakDataBaseTable &table : m_tables) {
        for (TVakDataBaseField &field : table.fields) {
            if (field.IsBoolean()) {
                field.LaengenTyp = ltBool;
                field.SetSize(1);
            }
        }
    }
    for (quint8 type = ltUserDefined + 1; type < LengthTypeCount; ++type)
        ApplyTypeLength(type, GetTypeLength(type));
    // Last, so that every text number fits also when its length has just changed.
    const int textNrLength = GetTextNrLength();
    for (TVakDataBaseTable &table : m_tables)
        for (TVakDataBaseField &field : table.fields)
            if (field.MehrSprachig)
                field.SetSize(textNrLength);
}

int TVakDataBaseDescription::GetTextNrLength() const
{
    const TVakDataBaseField *field = FindField(u"SPRACHE"_s, u"S_TEXTNR"_s);
    return field ? field->GetSize() : GetTypeLength(ltMatNr);
}

int TVakDataBaseDescription::GetBenennungLength() const
{
    const TVakDataBaseField *field = FindField(u"SPRACHE"_s, u"S_BENENN"_s);
    return field ? field->GetSize() : GetTypeLength(ltTextLang);
}

QString GetFieldForbiddenChars(const QString &table, const QString &field)
{
    // They separate the values of enumeration lists.
    return table == "ENUM"_L1 && field == "E_TOKEN"_L1 ? u";,"_s : QString();
}
