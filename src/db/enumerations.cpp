/*
 * Reads enumerations from the database on demand, caches them and turns field values into text,
 * HTML, print text or pictures. A conversion finds the field's enumeration and in it the entry of
 * the token; the lookup tries the cache, then the recorded misses, and only then the database. For
 * a set, the value is split, each token goes through the code for a single one, and the results
 * are joined. The data types share one TEnums object, which may be emptied just before an
 * enumeration is read, so a pointer to an entry must not be kept across another lookup.
 */
#include "db/enumerations.h"

#include "base/general_routines.h"
#include "base/html_snippets.h"
#include "base/paths.h"
#include "db/catalogue_db.h"
#include "db/model/enum_set.h"
#include "imaging/mixed_text.h"

#include <QBuffer>

namespace
{
// What S_FELD must hold in the text table for a row to be the text of an enumeration token.
const QString textField = u"ENUM.E_TEXT"_s;

// How an entry is shown, made of its picture and its text in the form that is wanted.
template <typename Icon>
QString ComposeIconText(const TEnumEntry &entry, Icon icon, const QString &text, bool html)
{
    // The icon comes as a function so that it is made only if it is shown; FieldValueToImageHtml
    // relies on this, since its function also records the picture.
    if (entry.IsIconOnly())
        return icon();
    // Here showIcon is not "1". With "2" but no picture loaded, the text stands alone.
    if (!entry.HasIconAndText())
        return text;
    return html ? icon() + "<ind width=\"2\">"_L1 + text + "</ind>"_L1 : icon() + u' ' + text;
}

// What the function makes of each token of a set. Empty results are left out when asked for.
template <typename Function>
QString JoinTokens(const FieldValue &v, bool html, bool skipEmpty, Function form)
{
    const auto *config = v.ConfigOf<TSoEnumTypeConfig>();
    // Without a configuration of the field the tokens are separated by a comma and a blank.
    const QString separator = config ? config->GetSeparator(false, html) : u", "_s;
    const QStringList tokens = SplitSoeValues(v.value);
    // The copy keeps table, field and language; only the value changes from token to token.
    FieldValue token = v;
    QString result;
    for (qsizetype i = 0; i < tokens.size(); ++i) {
        token.value = tokens[i];
        const QString text = form(token);
        if (text.isEmpty() && skipEmpty)
            continue;
        if (i > 0)
            result += separator;
        result += text;
    }
    return result;
}
} // namespace

// Points into the vector of entries, so a later AddEntry can make the result invalid.
const TEnumEntry *TEnumValue::FindEntry(const QString &token) const
{
    const int index = IndexOfToken(token);
    return index < 0 ? nullptr : &m_entries[index];
}

qint64 TEnumValue::PictureSize() const
{
    // The start value is a qint64 so that the sum is formed in 64 bits.
    return std::accumulate(m_entries.begin(), m_entries.end(), qint64(0),
                           [](qint64 sum, const TEnumEntry &entry) { return sum + entry.icon.Size(); });
}

void TEnumValue::GetTokenPng(TCVPng &png, int index, const PictureRequest &request)
{
    png.Clear();
    // IndexOfToken gives -1 for an unknown token, which ends here with the picture left cleared.
    if (index < 0 || index >= EntryCount())
        return;
    TEnumEntry &entry = m_entries[index];
    entry.icon.GetPicture(png, {.height = request.height, .icon = request.icon});
    if (entry.IsIconOnly())
        png.Texts = entry.texts;
}

void TEnumValue::AddEntry(TEnumEntry entry)
{
    // EntryCount() is the index the entry is about to get, so this must come before push_back; the
    // token must also be read before the entry is moved. If a token comes twice, both entries are
    // in the list but the index keeps pointing to the first.
    if (!HasToken(entry.token))
        m_indexes.insert(entry.token, EntryCount());
    m_entries.push_back(std::move(entry));
}

void TEnums::Clear()
{
    m_fields.clear();
    m_values.clear();
    // Forgetting the misses too lets failed names and fields be tried again.
    missing.Clear();
}

void TEnums::Trim()
{
    // Summing m_values is enough: the field map only refers to enumerations that were put there as
    // well.
    const qint64 size =
        std::accumulate(m_values.cbegin(), m_values.cend(), qint64(0),
                        [](qint64 sum, const TRefEnumValue &value) { return sum + value->PictureSize(); });
    if (size > MaxCachedPictureBytes)
        Clear();
}

TRefEnumValue TEnums::GetValueOfField(const QString &table, const QString &field) const
{
    // constFind does not create an inner map for a table that was never asked for.
    const auto fields = m_fields.constFind(table);
    return fields == m_fields.cend() ? nullptr : fields->value(field);
}

void TEnums::DeleteValue(const QString &name)
{
    m_values.remove(name);
    // The field map holds its own references, so without this a field would go on getting the old
    // enumeration.
    m_fields.clear(); // they are looked up again
}

void TDataTypeEnum::SetDbs(TVakDbsBase *dbs)
{
    // Becomes null for a database of another class; IsConnected is then false and nothing is read.
    m_dbs = qobject_cast<TVakDbs *>(dbs);
}

bool TDataTypeEnum::IsConnected() const
{
    // The pointer is tested first, as the other calls need it. The code that reads through m_dbs
    // checks this beforehand.
    return m_dbs && m_dbs->GetConnected() && m_config.GetDataBaseVersion() >= 4.0;
}

TRefEnumValue TDataTypeEnum::GetEnumValueByName(const QString &name)
{
    if (TRefEnumValue known = m_enums->GetValue(name))
        return known;
    // Being unconnected is not recorded as a miss, so the same name can still be read once there
    // is a connection.
    if (name.isEmpty() || m_enums->missing.Contains(name) || !IsConnected())
        return nullptr;
    // Must come before the new enumeration is added, or it could be dropped along with the others.
    m_enums->Trim();
    const auto value = std::make_shared<TEnumValue>(name);
    try {
        // Filled before it enters the cache, so that an exception halfway leaves no incomplete
        // enumeration there.
        LoadEnumValue(*value);
    } catch (const std::exception &e) {
        qWarning("Enumeration %s: %s", qUtf8Printable(name), qUtf8Printable(GetExceptionTextW(e)));
        m_enums->missing.Add(name);
        return nullptr;
    }
    m_enums->AddValue(value);
    return value;
}

TRefEnumValue TDataTypeEnum::GetEnumValueOfField(const QString &table, const QString &field)
{
    if (TRefEnumValue known = m_enums->GetValueOfField(table, field))
        return known;
    // Misses of fields are kept under table and field joined, in the same list as the names of
    // enumerations.
    const QString fullName = JoinTableField(table, field);
    if (m_enums->missing.Contains(fullName) || !IsConnected())
        return nullptr;
    TRefEnumValue value;
    try {
        value = GetEnumValueByName(m_dbs->GetFieldEnumName(fullName));
    } catch (const std::exception &e) {
        // The exception goes no further: value stays null, the field is recorded as a miss below,
        // and its values are shown as they are.
        qWarning("Enumeration of %s: %s", qUtf8Printable(fullName), qUtf8Printable(GetExceptionTextW(e)));
    }
    if (value)
        m_enums->AddField(table, field, value);
    else
        m_enums->missing.Add(fullName);
    return value;
}

const TEnumEntry *TDataTypeEnum::FindEntry(const QString &name, const QString &token)
{
    // The local reference ends with the method; the entry lives on because the cache holds the
    // enumeration too.
    const TRefEnumValue value = GetEnumValueByName(name);
    return value ? value->FindEntry(token) : nullptr;
}

const TEnumEntry *TDataTypeEnum::FindEntryOfField(const FieldValue &v)
{
    const TRefEnumValue value = GetEnumValueOfField(v.table, v.field);
    return value ? value->FindEntry(v.value) : nullptr;
}

void TDataTypeEnum::LoadEnumValue(TEnumValue &value)
{
    TVakRecords rows;
    SelectEnumRecords(rows, *m_dbs, value.GetName(), {});
    // The loop below needs the rows of a token next to each other. Sorting by token also fixes the
    // order of the entries.
    rows.SortByFieldKinds({u"E_TOKEN"_s, u"S_SPRACH"_s}, {feBinary, feBinary});
    for (int i = 0; i < rows.Count();) {
        TEnumEntry entry{.token = rows.GetRecord(i).Value(u"E_TOKEN"_s),
                         .showIcon = rows.GetRecord(i).Value(u"E_SHOWICON"_s)};
        // Takes all rows of one token and moves i on. Rows (A, de), (A, en), (B, de) give entry A
        // with two texts and entry B with one. The first row always matches, since the token was
        // taken from it, so the outer loop cannot stand still.
        for (; i < rows.Count() && rows.GetRecord(i).Value(u"E_TOKEN"_s) == entry.token; ++i) {
            // A token without any text still has one row from the outer join, with an empty
            // language; it becomes an entry without texts.
            if (const QString &language = rows.GetRecord(i).Value(u"S_SPRACH"_s); !language.isEmpty())
                entry.texts.SetText(language, rows.GetRecord(i).Value(u"S_BENENN"_s));
        }
        if (!entry.showIcon.isEmpty() && entry.showIcon != "0"_L1)
            LoadTokenIcon(value.GetName(), entry);
        value.AddEntry(std::move(entry));
    }
}

void TDataTypeEnum::LoadTokenIcon(const QString &name, TEnumEntry &entry)
{
    QBuffer data;
    data.open(QIODevice::ReadWrite);
    entry.icon.limitIconWidth = true;
    // If nothing can be read the icon stays without a picture, and a token with showIcon "2" is
    // then shown by its text only.
    if (ReadIconData(name, entry.token, data))
        entry.icon.SetPicture(data.data());
}

bool TDataTypeEnum::ReadIconData(const QString &name, const QString &token, QIODevice &stream)
{
    return IsConnected() &&
           m_dbs->ReadBlob(EnumTable, {u"E_NAME"_s, u"E_TOKEN"_s}, {name, token}, u"E_ICONDATA"_s, stream);
}

bool TDataTypeEnum::ExportIconData(const QString &name, const QString &token, const QString &fileName)
{
    return IsConnected() &&
           m_dbs->ExportBlobToFile(EnumTable, {u"E_NAME"_s, u"E_TOKEN"_s}, {name, token}, u"E_ICONDATA"_s, fileName);
}

void TDataTypeEnum::GetTokenPng(TCVPng &png, const FieldValue &v, const PictureRequest &request)
{
    png.Clear();
    if (const TRefEnumValue value = GetEnumValueOfField(v.table, v.field))
        value->GetTokenPng(png, value->IndexOfToken(v.value), request);
}

void TDataTypeEnum::AddTokenPngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request)
{
    TCVPng png;
    GetTokenPng(png, v, request);
    // Tokens without a picture add nothing, so the list can be shorter than the set of tokens.
    if (png.HasImage())
        pngs.Add(png);
}

QString TDataTypeEnum::TokenIconHtml(const QString &name, const QString &token, bool always)
{
    const TEnumEntry *entry = FindEntry(name, token);
    if (!entry || !(always || entry->showIcon == "1"_L1 || entry->showIcon == "2"_L1))
        return EncloseInHtml({});
    return EncloseInHtml(ImageTag(EnumTable + u',' + name + u',' + token));
}

QString TDataTypeEnum::GetTokenText(const QString &name, const QString &token, const QString &language,
                                    const QString &defaultText)
{
    const TEnumEntry *entry = FindEntry(name, token);
    // The default is for an unknown token only, not for a known one that lacks a text in this
    // language.
    return entry ? entry->texts.GetText(language) : defaultText;
}

// always: in English, German or French too, though no languages are configured to stand in for others.
QString TDataTypeEnum::TextWithFallback(const TEnumEntry &entry, const QString &language, bool always)
{
    const QString text = entry.texts.GetText(language);
    if (!text.isEmpty())
        return text;
    const QStringList fallback = m_config.GetLanguagesFallback();
    // With always false and no languages configured, the result is the empty text, and the caller
    // decides what to show instead.
    return always || !fallback.isEmpty() ? entry.texts.GetTextWithFallback(language, fallback) : text;
}

void TDataTypeEnum::ListTokens(const QStringList &names, QStringList &tokens, QStringList &texts,
                               const QString &language, bool useFallback)
{
    for (const QString &name : names) {
        const TRefEnumValue value = GetEnumValueByName(name);
        // An enumeration that cannot be read is passed over. Both lists grow together, so a token
        // and its text have the same index.
        for (int i = 0; value && i < value->EntryCount(); ++i) {
            const TEnumEntry &entry = value->GetEntry(i);
            tokens << entry.token;
            texts << (useFallback ? TextWithFallback(entry, language, false) : entry.texts.GetText(language));
        }
    }
}

void TDataTypeEnum::FindTokensByText(QStringList &tokens, const QString &name, const QString &mask,
                                     const QString &language)
{
    const TRefEnumValue value = GetEnumValueByName(name);
    for (int i = 0; value && i < value->EntryCount(); ++i) {
        if (MatchesWildcard(value->GetEntry(i).texts.GetText(language), mask, 1, false))
            tokens << value->GetEntry(i).token;
    }
}

QString TDataTypeEnum::FieldValueToText(const FieldValue &v)
{
    const TEnumEntry *entry = FindEntryOfField(v);
    if (!entry)
        return v.value;
    // An icon cannot be given as plain text, so a token shown by its icon alone yields an empty
    // string, not its value.
    return entry->IsIconOnly() ? QString() : TrimText(entry->texts.GetText(v.language));
}

QString TDataTypeEnum::FieldValueToHtml(const FieldValue &v, bool enclose)
{
    const TEnumEntry *entry = FindEntryOfField(v);
    if (!entry)
        return EncodedHtml(v.value, enclose);
    const QString text = TextWithFallback(*entry, v.language, false);
    // A token without a usable text is shown by its value. The parts are encoded one by one, as
    // encoding the whole would spoil the image tag.
    const QString html = ComposeIconText(
        *entry, [&] { return ImageTag(v.PictureReference()); }, EncodedHtml(text.isEmpty() ? v.value : text, false),
        true);
    return EncloseInHtml(html, enclose);
}

QString TDataTypeEnum::FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures)
{
    // Cleared before the early return too, so that nothing of an earlier call is left when the
    // value has no entry.
    pictures.names.clear();
    pictures.files.clear();
    const TEnumEntry *entry = FindEntryOfField(v);
    if (!entry)
        return EncodedHtml(v.value, enclose);
    // Runs only when the icon is shown, and adds to both lists at once, so names[i] belongs to
    // files[i]. Table T, field F and value X give a file "T,F,X." plus the extension; with the
    // folder "pics/" the tag refers to "pics/T,F,X." plus the extension, while the list holds the
    // name without the folder.
    const auto icon = [&] {
        const QString token = QString::fromLatin1(EncodeFileNameForHtml(v.value));
        const QString file = v.table + u',' + v.field + u',' + token + u'.' + entry->icon.FileExtension();
        pictures.names << v.PictureReference();
        pictures.files << file;
        return ImageTag(pictures.folder.isEmpty() ? file : StripTrailingDelimiters(pictures.folder) + u'/' + file);
    };
    const QString text = entry->texts.GetText(v.language);
    return EncloseInHtml(ComposeIconText(*entry, icon, EncodedHtml(text.isEmpty() ? v.value : text, false), true),
                         enclose);
}

QString TDataTypeEnum::FieldValueToPrintText(const FieldValue &v)
{
    const TEnumEntry *entry = FindEntryOfField(v);
    if (!entry)
        return TDataType::FieldValueToPrintText(v);
    return ComposeIconText(
        *entry, [&] { return MakeCodedValue(v.PictureReference()); },
        EscapeMixedStringText(TextWithFallback(*entry, v.language, true)), false);
}

void TDataTypeSetOfEnum::AddTokenPngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request)
{
    FieldValue token = v;
    for (const QString &value : SplitSoeValues(v.value)) {
        token.value = value;
        // Naming the base class is essential: a plain call would be virtual and end up in this
        // method again without end.
        TDataTypeEnum::AddTokenPngs(pngs, token, request);
    }
}

QString TDataTypeSetOfEnum::FieldValueToText(const FieldValue &v)
{
    // Empty results are kept, so a token shown by its icon alone still takes its place: of three
    // tokens with such a one in the middle, the default separator makes "a, , c".
    return JoinTokens(v, false, false,
                      [this](const FieldValue &token) { return TDataTypeEnum::FieldValueToText(token); });
}

QString TDataTypeSetOfEnum::FieldValueToHtml(const FieldValue &v, bool enclose)
{
    // The tokens are made without enclosing, and the joined result is enclosed once.
    return EncloseInHtml(
        JoinTokens(v, true, true,
                   [this](const FieldValue &token) { return TDataTypeEnum::FieldValueToHtml(token, false); }),
        enclose);
}

QString TDataTypeSetOfEnum::FieldValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures)
{
    // Each call for a token clears the lists in pictures, so they are gathered here. The folder is
    // copied because this object replaces pictures at the end.
    HtmlPictures all{.folder = pictures.folder};
    const QString html = JoinTokens(v, true, true, [&](const FieldValue &token) {
        const QString text = TDataTypeEnum::FieldValueToImageHtml(token, false, pictures);
        all.names += pictures.names;
        all.files += pictures.files;
        return text;
    });
    pictures = all;
    return EncloseInHtml(html, enclose);
}

QString TDataTypeSetOfEnum::FieldValueToPrintText(const FieldValue &v)
{
    return JoinTokens(v, false, true,
                      [this](const FieldValue &token) { return TDataTypeEnum::FieldValueToPrintText(token); });
}

void SelectEnumRecords(TVakRecords &records, TVakDbsBase &database, const QString &name, const QString &language)
{
    TSqlSelect select;
    select.SetMainTable(EnumTable);
    select.fields.AddField(EnumTable, u"E_TOKEN"_s);
    select.fields.AddField(TextTable, u"S_BENENN"_s);
    TSqlCondition on;
    // These conditions belong to the join. In the where clause, those on the text table would drop
    // the tokens that have no text.
    on.AddFieldCompare({}, TextTable, u"S_TEXTNR"_s, u"="_s, EnumTable, u"E_TEXT"_s);
    on.AddValueCompare(u"and"_s, TextTable, u"S_FELD"_s, u"="_s, textField);
    if (language.isEmpty()) {
        select.fields.AddField(TextTable, u"S_SPRACH"_s);
        select.fields.AddField(EnumTable, u"E_SHOWICON"_s);
    } else {
        // Limits the join to one language, so S_SPRACH need not be selected.
        on.AddValueCompare(u"and"_s, TextTable, u"S_SPRACH"_s, u"="_s, language);
    }
    TSqlJoin join;
    join.SetJoin(TSqlJoin::LeftOuter, EnumTable, TextTable, TextTable, on);
    select.joins.Add(join);
    select.where.AddValueCompare({}, EnumTable, u"E_NAME"_s, u"="_s, name);
    const OpenQuery query(database, database.CreateAbfrageSql(select));
    database.FetchAllRecords(query, records);
}

void SelectEnumRecordsSorted(TVakRecords &records, TVakDbsBase &database, const QString &name, bool sorted,
                             const QString &language)
{
    SelectEnumRecords(records, database, name, language);
    if (sorted)
        records.SortByFieldKinds({u"S_BENENN"_s, u"E_TOKEN"_s}, {feAutomatic, feAutomatic});
}
