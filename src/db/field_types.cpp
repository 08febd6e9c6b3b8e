/*
 * Turns stored field values into text, HTML and pictures by finding the type of a field and
 * handing the value to the matching data type object. SetConfig builds these objects and SetDbs
 * gives them the database; Init does both. CheckSettings rebuilds the table of field types when
 * the generation of the configuration has changed, and PrepareField calls it before looking a
 * field up there. The settings pointers in that table hold only until the next rebuild. Screen
 * pictures pass through a cache in front of GetValuePng, which the same rebuild empties.
 */
#include "db/field_types.h"

#include "base/general_routines.h"
#include "base/string_lists.h"
#include "config/config_facade.h"
#include "db/db_base.h"
#include "db/icon_container.h"
#include "imaging/draw_tools.h"

#include <QCache>

namespace
{
// Limit for the summed costs in the picture cache. A cost of 1 stands for 256 pixels, which is one
// kilobyte at four bytes a pixel.
constexpr int KeptPictureKilobytes = 16 * 1024;

// Holds everything that decides how a cached picture looks, so the same value at two heights takes
// two entries.
struct PictureKey {
    QString table;
    QString field;
    QString value;
    int height;
    bool icon;

    bool operator==(const PictureKey &) const = default;
};

// QCache needs this for its keys. It may use only fields that operator== compares, or equal keys
// could get different hashes.
size_t qHash(const PictureKey &key, size_t seed = 0)
{
    return qHashMulti(seed, key.table, key.field, key.value, key.height, key.icon);
}

// Only settings that change how values are shown count.
FieldType TypeOfField(const TVakDataBaseField &field)
{
    const quint8 type = field.GetFieldType();
    const TTypeConfig &config = field.GetTypeConfig();
    const auto *format = dynamic_cast<const TFormatStringTypeConfig *>(&config);
    // A format string counts as plain when it has no settings; with other settings classes the
    // type number decides. The null config that follows lets GetValueDisplayText return the stored
    // value at once.
    const bool plain = format
                           ? !format->HasSettings()
                           : type == dtMemo || type == dtBlob || type == dtInteger || type == dtFloat || type == dtPath;
    return {type, plain ? nullptr : &config};
}
} // namespace

// One of each data type, and what was made of the settings.
struct TVisObject::Types {
    explicit Types(TVakConfig &config)
        : price(config), picture(config), enumeration(config, enums), setOfEnum(config, enums)
    {
    }

    // Types without a case of their own, such as dtMemo, get the plain object, and so do
    // enumerations while hasEnums is false.
    TDataType &Of(quint8 type)
    {
        switch (type) {
        case dtString:
            return formatString;
        case dtBoolean:
            return boolean;
        case dtPrice:
            return price;
        case dtDate:
            return date;
        case dtPicture:
            return picture;
        case dtEnum:
        case dtEnumSet:
            if (hasEnums)
                return type == dtEnum ? enumeration : setOfEnum;
            break;
        }
        return plain;
    }

    TDataType plain;
    TDataTypeFormatString formatString;
    TDataTypeBoolean boolean;
    TDataTypePrice price;
    TDataTypeDate date;
    TDataTypePicture picture;
    // Must stay above the two enumeration objects: members are built in the order of their
    // declaration, and both constructors receive this pointer.
    const std::shared_ptr<TEnums> enums = std::make_shared<TEnums>();
    TDataTypeEnum enumeration;
    TDataTypeSetOfEnum setOfEnum;

    TRefVakDataBaseDescription description; // keeps the settings of the fields
    QHash<QString, QHash<QString, FieldType>> fields;
    bool hasEnums = false;
    // -1 means that nothing was read yet; Reload sets it again to force a rebuild.
    int settingsGeneration = -1;
    QCache<PictureKey, TPicture> pictures{KeptPictureKilobytes};
};

TVisObject::TVisObject() = default;

// Defined where Types is complete, because the unique_ptr in the class cannot delete an incomplete
// type.
TVisObject::~TVisObject() = default;

void TVisObject::Init(TVakConfig *config, TVakDbsBase *dbs)
{
    m_dbs = dbs; // the former one may be gone
    SetConfig(config);
    if (dbs && dbs->GetConnected())
        Reload();
}

void TVisObject::SetConfig(TVakConfig *config)
{
    m_config = config;
    // New objects start without description, field table and cached pictures, so nothing of the
    // former configuration survives. They do not know the database yet, which is why SetDbs
    // follows.
    m_types = config ? std::make_unique<Types>(*config) : nullptr;
    SetDbs(m_dbs);
}

void TVisObject::SetDbs(TVakDbsBase *dbs)
{
    m_dbs = dbs;
    // Without a configuration the pointer is only remembered; SetConfig passes it on later.
    if (!m_types)
        return;
    m_types->picture.SetDbs(dbs);
    m_types->enumeration.SetDbs(dbs);
    m_types->setOfEnum.SetDbs(dbs);
}

void TVisObject::Reload()
{
    if (!m_types)
        return;
    // Only marks the field table as outdated. The next CheckSettings rebuilds it and empties the
    // picture cache.
    m_types->settingsGeneration = -1;
    m_types->picture.Reload();
    m_types->enums->Clear();
    InstallDefaultIcons(*m_config);
}

// Needs m_types and m_config, so callers test for them first. While the generation is unchanged it
// costs one comparison.
void TVisObject::CheckSettings()
{
    Types &types = *m_types;
    if (types.settingsGeneration == m_config->CacheGeneration())
        return;
    types.description = m_config->GetDataBaseDescription(); // may notice a change
    // Read after the description, since fetching that can raise the number. The other way round an
    // old number would be kept and the next call would rebuild everything again.
    types.settingsGeneration = m_config->CacheGeneration();
    types.hasEnums = m_config->GetDataBaseVersion() >= 4.0;
    types.formatString.Reload();
    types.pictures.clear();
    // The old entries point to settings of the former description, which the assignment above may
    // have released, so they must go before the next look-up.
    types.fields.clear();
    for (const TVakDataBaseTable &table : *types.description) {
        auto &fields = types.fields[table.name];
        for (const TVakDataBaseField &field : table.fields)
            fields.insert(field.GetName(), TypeOfField(field));
    }
}

FieldType TVisObject::PrepareField(const QString &table, const QString &field,
                                   const TVakDataBaseDescription *description)
{
    // A description from the caller is searched directly, without the table. The settings pointer
    // in the result then depends on that description, not on the one kept in m_types.
    if (description) {
        const TVakDataBaseField *found = description->FindField(table, field);
        return found ? TypeOfField(*found) : FieldType();
    }
    if (!m_types)
        return {};
    CheckSettings();
    const auto fields = m_types->fields.constFind(table);
    if (fields == m_types->fields.cend())
        return {};
    const auto found = fields->constFind(field);
    // The spelling as given is tried first, which spares the conversion in the usual case. A field
    // found under neither spelling becomes a dtString without settings. Table names are matched
    // only as written.
    return found != fields->cend() ? *found : fields->value(UpperCaseFieldName(field));
}

QString TVisObject::WithDecimalSign(const QString &table, const QString &field, const QString &value)
{
    // With a comma as the sign of the default locale, "1.5" becomes "1,5".
    return GetFieldType(table, field) == dtFloat ? QString(value).replace(u'.', QLocale().decimalPoint()) : value;
}

QString TVisObject::GetValueDisplayText(const QString &table, const QString &field, const QString &value,
                                        const QString &language)
{
    if (!IsReady())
        return {};
    const FieldType type = PrepareField(table, field);
    if (!type.config)
        return value;
    // Without enumerations Of would hand the value to the plain object; the text is left empty
    // instead.
    if ((type.type == dtEnum || type.type == dtEnumSet) && !m_types->hasEnums)
        return {};
    return m_types->Of(type.type).FieldValueToText({table, field, value, language, type.config});
}

QString TVisObject::GetHtml(const QString &table, const QString &field, const QString &value, const QString &language,
                            bool enclose, const TVakDataBaseDescription *description)
{
    if (!IsReady())
        return {};
    const FieldType type = PrepareField(table, field, description);
    // There is no short cut for a null config as in GetValueDisplayText: plain values go through
    // their object too. With a description from the caller, type and settings come from it, but
    // the object is still one of m_types.
    return m_types->Of(type.type).FieldValueToHtml({table, field, value, language, type.config}, enclose);
}

QString TVisObject::GetPrintText(const QString &table, const QString &field, const QString &value,
                                 const QString &language)
{
    if (!IsReady())
        return value;
    const FieldType type = PrepareField(table, field);
    return m_types->Of(type.type).FieldValueToPrintText({table, field, value, language, type.config});
}

QString TVisObject::EditTextToFieldValue(const QString &table, const QString &field, const QString &text,
                                         const QString &language)
{
    if (!IsReady())
        return {};
    const FieldType type = PrepareField(table, field);
    // Only dtString has a conversion back to the stored form; what was typed for other types is
    // returned unchanged.
    return type.type == dtString
               ? m_types->formatString.EditTextToFieldValue({table, field, text, language, type.config})
               : text;
}

TRefEnumValue TVisObject::GetEnumValue(const QString &name)
{
    if (!IsReady())
        return nullptr;
    // No field is looked up on this path, so the settings are checked directly; hasEnums is
    // current only after that.
    CheckSettings();
    return m_types->hasEnums ? m_types->enumeration.GetEnumValueByName(name) : nullptr;
}

QString TVisObject::GetEnumTokenText(const QString &name, const QString &token, const QString &language,
                                     const QString &defaultText)
{
    if (!IsReady())
        return {};
    CheckSettings();
    return m_types->hasEnums ? m_types->enumeration.GetTokenText(name, token, language, defaultText) : QString();
}

void TVisObject::ListEnumTokens(const QStringList &names, QStringList &tokens, QStringList &texts,
                                const QString &language, bool useFallback)
{
    if (IsReady())
        m_types->enumeration.ListTokens(names, tokens, texts, language, useFallback);
}

bool TVisObject::DrawEnumIcon(const QString &name, const QString &token, bool backwards, QRect &rect, QPainter &canvas)
{
    // The name of the enumeration stands in place of the field and the token in place of the
    // value; GetValuePng recognises EnumTable. This way icons, 16 pixels high, share the picture
    // cache.
    const TPicture picture = GetValuePicture(EnumTable, name, token, 16);
    if (picture.IsEmpty())
        return false;
    DrawPictureAndAdvance(canvas, rect, picture, backwards);
    return true;
}

TPicture TVisObject::GetValuePicture(const QString &table, const QString &field, const QString &value, int height,
                                     bool icon)
{
    if (!IsReady())
        return {};
    const FieldType type = PrepareField(table, field);
    // Boolean pictures bypass the cache, and height and icon have no effect on them.
    if (type.type == dtBoolean)
        return TDataTypeBoolean::GetBoolPicture({.value = value, .config = type.config});
    const PictureKey key{table, field, value, height, icon};
    // PrepareField has already run CheckSettings, so pictures made under former settings are gone
    // by now.
    if (const TPicture *known = m_types->pictures.object(key))
        return *known;
    TCVPng png;
    QSize size;
    // A failure is not remembered: a value without a picture is searched for again on every call.
    if (!GetValuePng(png, size, table, field, value, {.height = height, .icon = icon}))
        return {};
    const TPicture picture(png);
    // A picture of 64 by 64 pixels costs 1 + 4096 / 256 = 17; the 1 makes tiny pictures count as
    // well. The cache owns the copy and deletes it at once when its cost exceeds the limit, so the
    // local picture is returned.
    m_types->pictures.insert(key, new TPicture(picture), 1 + size.width() * size.height() / 256);
    return picture;
}

TPicture TVisObject::GetCodedValuePicture(const QString &reference, int height, bool icon)
{
    QString table;
    QString field;
    QString value;
    // "A,B,C" asks for value C of field B in table A. A text that does not split into two or three
    // parts is taken whole as the name of a picture.
    return SplitCodedValue(reference, table, field, value) ? GetValuePicture(table, field, value, height, icon)
                                                           : GetNamedPicture(reference, height, icon);
}

bool TVisObject::GetValuePng(TCVPng &png, QSize &size, const QString &table, const QString &field, const QString &value,
                             const PictureRequest &request)
{
    png.Clear();
    size = {};
    if (!IsReady())
        return false;
    const FieldType type = PrepareField(table, field);
    const FieldValue v{table, field, value, {}, type.config};
    // The order decides: the described type comes first, then the table name EnumTable, and only
    // what is left is treated as the name of a picture.
    if (type.type == dtBoolean) {
        png = PngPicture(TDataTypeBoolean::GetBoolPicture(v).ToImage());
    } else if (type.type == dtEnum || type.type == dtEnumSet) {
        if (m_types->hasEnums)
            m_types->enumeration.GetTokenPng(png, v, request);
    } else if (const TRefEnumValue enumeration = table == EnumTable ? GetEnumValue(field) : nullptr) {
        enumeration->GetTokenPng(png, enumeration->IndexOfToken(value), request);
    } else {
        // Returns directly because GetPicturePng reports the size itself; the assignment below
        // would replace it with the pixel count, which is larger for a finer print picture.
        return m_types->picture.GetPicturePng(png, size, value, request);
    }
    size = {png.Width(), png.Height()};
    return png.HasImage();
}

bool TVisObject::GetCodedValueImage(const QString &codedText, TCVPng &png, QSize &size, bool existsOnly)
{
    png.Clear();
    size = {};
    const QString reference = HexToWideText(codedText);
    if (reference.isEmpty())
        return false;
    const PictureRequest request{.print = true, .existsOnly = existsOnly};
    QString table;
    QString field;
    QString value;
    // When table and field are both empty, no field is meant, and the whole reference, commas
    // included, is passed on as the value.
    return SplitCodedValue(reference, table, field, value) && !(table.isEmpty() && field.isEmpty())
               ? GetValuePng(png, size, table, field, value, request)
               : GetValuePng(png, size, {}, {}, reference, request);
}

void TVisObject::GetValuePngs(TCVPngs &pngs, const QString &table, const QString &field, const QString &value,
                              int height, bool icon)
{
    pngs.Clear();
    if (!IsReady())
        return;
    const FieldType type = PrepareField(table, field);
    const FieldValue v{table, field, value, {}, type.config};
    const PictureRequest request{.height = height, .icon = icon};
    // Sets go to setOfEnum, whereas GetValuePng asks the enumeration object for both types.
    if ((type.type == dtEnum || type.type == dtEnumSet) && m_types->hasEnums)
        (type.type == dtEnum ? m_types->enumeration : m_types->setOfEnum).AddTokenPngs(pngs, v, request);
    else
        m_types->picture.GetPicturePngs(pngs, v, request);
}

void TVisObject::GetQualifiedValuePngs(TCVPngs &pngs, const QString &fullFieldName, const QString &value, int height,
                                       bool icon)
{
    QString table;
    QString field;
    SplitAtFirstChar(fullFieldName, u'.', table, field);
    GetValuePngs(pngs, table, field, value, height, icon);
}

int GetDescribedFieldType(const TVakDataBaseDescription &description, const QString &table, const QString &field)
{
    const TVakDataBaseField *found = description.FindField(table, field);
    // Type numbers are unsigned, so -1 cannot be mistaken for one.
    return found ? found->GetFieldType() : -1;
}

bool SplitCodedValue(const QString &text, QString &table, QString &field, QString &value)
{
    const QStringList parts = SplitText(text, u","_s);
    // On false none of the outputs has been touched, so callers can go on with the whole text.
    // "T,F,a,b" has four parts and is refused.
    if (parts.size() != 2 && parts.size() != 3)
        return false;
    table = parts[0];
    field = parts[1];
    if (parts.size() == 3)
        value = parts[2];
    return true;
}
