/*
 * Holds what the database back ends share: how texts are encoded for storage and for LIKE
 * patterns, what is known of the columns, and checks of field lengths before tables are created.
 * Column data flows from ReadTableFieldInfos through a correction by the database description into
 * a cache for each table, from which GetFieldInfo and TableHasLongFields answer. A back end that
 * changes its tables has to call ForgetFieldInfos, or the cache goes on giving the former columns.
 */
#include "db/backend_base.h"

#include "base/translation.h"
#include "base/wide_text.h"
#include "config/config_facade.h"
#include "db/model/record.h"

namespace
{
// Indexed by TCVPersistStringType, and a position found here is cast back to it, so both orders
// must agree.
const QString persistStringTypeNames[] = {u"pstString"_s, u"pstUTF8String"_s, u"pstWideString"_s};

bool IsLongType(quint8 fieldType)
{
    return fieldType == dtMemo || fieldType == dtBlob;
}
} // namespace

QString CVPersistStringTypeToString(TCVPersistStringType type)
{
    if (type > pstWideString)
        throw CVException(u"CVPersistStringTypeToString: unknown Type"_s);
    return persistStringTypeNames[type];
}

TCVPersistStringType StringToCVPersistStringType(const QString &name)
{
    if (name.isEmpty())
        return pstString;
    const auto found = std::find(std::begin(persistStringTypeNames), std::end(persistStringTypeNames), name);
    if (found == std::end(persistStringTypeNames))
        throw CVException(u"StringToCVPersistStringType: unknown Type"_s);
    return TCVPersistStringType(found - persistStringTypeNames);
}

const TFieldInfo *FindFieldInfo(const TMapStrToFieldInfo *infos, const QString &field)
{
    if (!infos)
        return nullptr;
    // The map's keys are upper case, hence the conversion. The pointer returned leads into the map
    // and lasts only as long as the map is unchanged.
    const auto info = infos->constFind(UpperCaseFieldName(field));
    return info == infos->cend() ? nullptr : &*info;
}

TVakConfig &TVakDbsDataBase::GetConfig() const
{
    if (!m_config)
        throw CVException(TranslateWideText(u"!!TVakDbsDataBase wurde kein Konfigurationsobjekt zugewiesen"_s));
    return *m_config;
}

QString TVakDbsDataBase::GetDbTableName(const QString &name) const
{
    return LowerCaseText(name);
}

QString TVakDbsDataBase::GetDbFieldName(const QString &name) const
{
    return LowerCaseText(name);
}

QString TVakDbsDataBase::EncodeStringValue(const QString &text) const
{
    if (text.isEmpty())
        return m_blanksForEmpty ? u" "_s : text;
    switch (m_persistStringType) {
    case pstString:
        // The way there and back replaces characters that the ANSI code page lacks, so the text is
        // already what the database can hold.
        return AnsiToText(TextToAnsi(text));
    case pstUTF8String:
        // For example "ä" is two bytes in UTF-8 and becomes the two characters "Ã¤";
        // DecodeStringValue joins them again.
        return Cp1252ToText(TextToUtf8(text)); // one character for each byte
    case pstWideString:
        break;
    }
    return text;
}

QString TVakDbsDataBase::DecodeStringValue(const QString &stored) const
{
    // Undoes the blank that EncodeStringValue writes for an empty text.
    if (m_blanksForEmpty && stored == u' ')
        return {};
    return m_persistStringType == pstUTF8String ? Utf8ToText(TextToCp1252(stored)) : stored;
}

QString TVakDbsDataBase::EncodeLikeValue(const QString &text) const
{
    QString pattern = text;
    // Backslashes come first, since the later replacements add some that must not be doubled. "*"
    // and "?" are replaced only after encoding, so that their wildcards stay unescaped: "5%_*"
    // becomes "5\%\_*" and then "5\%\_%".
    pattern.replace(u'\\', u"\\\\"_s).replace(u'%', u"\\%"_s).replace(u'_', u"\\_"_s);
    return EncodeStringValue(pattern).replace(u'*', u'%').replace(u'?', u'_');
}

QString TVakDbsDataBase::GetLikeEscapeClause(const QString &sqlOperator) const
{
    // Needed because EncodeLikeValue escapes with a backslash, which standard SQL does not take
    // for an escape character unless told so. The operator must be in lower case.
    return sqlOperator == "like"_L1 ? u" ESCAPE '\\'"_s : QString();
}

bool TVakDbsDataBase::GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length,
                                   bool &caseInsensitive, bool)
{
    const TFieldInfo *info = FindFieldInfo(GetFieldInfos(table), field);
    if (!info)
        return false;
    fieldType = info->fieldType;
    length = info->length;
    caseInsensitive = info->caseInsensitive;
    return true;
}

const TMapStrToFieldInfo *TVakDbsDataBase::GetFieldInfos(const QString &table)
{
    // The pointer leads into m_fieldInfos, so a call for another table may make it invalid.
    // Callers should use it at once.
    if (const auto known = m_fieldInfos.constFind(table); known != m_fieldInfos.cend())
        return &*known;
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return nullptr;
    // An empty result is not cached, so a table that is created later is found by the next call.
    TMapStrToFieldInfo infos = ReadTableFieldInfos(table);
    if (infos.isEmpty())
        return nullptr;
    for (const TVakDataBaseField &field : described->fields) {
        const auto info = infos.find(field.GetName());
        if (info == infos.end())
            continue;
        const quint8 type = field.GetFieldType();
        // The database shows a boolean as a string of length 1, and pictures and enumeration sets
        // as memos. Only in these cases does the description replace type and length; otherwise
        // the database's own data stands.
        if ((info->fieldType == dtString && info->length == 1 && type == dtBoolean) ||
            (info->fieldType == dtMemo && (type == dtPicture || type == dtEnumSet))) {
            info->fieldType = type;
            info->length = field.GetSize();
        }
    }
    return &*m_fieldInfos.insert(table, infos);
}

bool TVakDbsDataBase::TableHasLongFields(const QString &table)
{
    // The corrected type counts here: a memo described as dtPicture or dtEnumSet is not long.
    const TMapStrToFieldInfo *infos = GetFieldInfos(table);
    return infos &&
           std::any_of(infos->begin(), infos->end(), [](const TFieldInfo &info) { return IsLongType(info.fieldType); });
}

void TVakDbsDataBase::CheckVariableRowLength(const TVakDataBaseTable &table, int limit, QStringList *messages) const
{
    int sum = 0;
    for (const TVakDataBaseField &field : table.fields)
        sum += IsLongType(field.GetFieldType()) ? 0 : field.GetSize();
    // UTF-16 takes two bytes for a character: fields of 100 and 300 characters need 800 bytes,
    // which is what the limit is compared with.
    if (m_persistStringType == pstWideString)
        sum *= 2;
    if (messages && limit < sum)
        *messages << table.name + u": "_s +
                         WideFormatText(TranslateWideText(u"!!Summe variable Feldlängen, übersteigt %d Bytes (%d)"_s),
                                        {limit, sum});
}

void TVakDbsDataBase::CheckFieldLengths(const TVakDataBaseTable &table, int maxFieldLength, int shownRowLimit,
                                        int rowLimit, QStringList *messages) const
{
    if (!messages)
        return;
    int sum = 0;
    for (const TVakDataBaseField &field : table.fields) {
        // Long values count neither against the field limit nor towards the row.
        if (IsLongType(field.GetFieldType()))
            continue;
        sum += field.GetSize();
        if (field.GetSize() > maxFieldLength)
            *messages << GetConfig().GetTableDisplayName(table.name) + u'.' +
                             GetConfig().GetFieldDisplayName(table.name, field.GetName()) + u": "_s +
                             WideFormatText(TranslateWideText(
                                                u"!!Definierte Feldlänge %d übersteigt maximal zulässige Länge %d"_s),
                                            {field.GetSize(), maxFieldLength});
    }
    // The sum is compared with rowLimit, but the message names shownRowLimit, so the two may
    // differ. A rowLimit of 0 turns the row check off.
    if (rowLimit > 0 && rowLimit < sum)
        *messages << WideFormatText(
            TranslateWideText(
                u"!!Die maximale Länge einer Datenbankzeile von %d wird für die Tabelle %s überschritten"_s),
            {shownRowLimit, table.name});
}

QString MakeUniqueFieldName(const QStringList &taken, const QString &name)
{
    const QString upper = UpperCaseFieldName(name);
    // Compared without regard to case, as the names taken need not be in upper case.
    const auto isTaken = [&](const QString &candidate) { return taken.contains(candidate, Qt::CaseInsensitive); };
    if (!isTaken(upper))
        return upper;
    for (int number = 1;; ++number) {
        const QString candidate = upper + u'_' + QString::number(number);
        if (!isTaken(candidate))
            return candidate;
    }
}
