#include "config/config_facade.h"

#include "base/translation.h"
#include "config/config_tree.h"
#include "config/program_settings.h"

namespace
{
const QString tablesKey = u"DATABASE\\TABLES"_s;

// Tables of former versions that live on as the user's; their primary keys stand nowhere else.
struct TOldSystemTables {
    QString table;
    QString keyFields; // separated by ","
};
const TOldSystemTables oldSystemTables[] = {
    {u"SUCHIND"_s, u"K_VARI,K_VER,K_LFDNR"_s},
    {u"INFO"_s, u"I_VARI,I_VER,I_LFDNR"_s},
    {u"ZUSATZ"_s, u"Z_VARI,Z_VER"_s},
    {u"BAUGRUPPEN"_s, u"B_VARI_TOP,B_VER_TOP,B_VARI,B_VER,B_SESSION"_s},
    {u"VOLLTEXT"_s, u"V_KEY"_s},
    {u"S_CHAIN"_s,
     u"SC_VARI,SC_VER,SC_MATNR,SC_MVER,SC_ST_SOURCE,SC_ST_SOURCE_VER,SC_BACKFLAG,SC_ST_DEST,SC_ST_DEST_VER"_s},
    {u"S_SET"_s, u"ST_ST_NR,ST_VER,ST_LFDNR"_s},
    {u"S_ITEMS"_s, u"SI_ST_NR,SI_ST_VER,SI_LFDNR,SI_MATNR,SI_MVER,SI_ST_LFDNR,SI_MLFDNR"_s},
};

QString FieldKey(const QString &table, const QString &field)
{
    return tablesKey + u'\\' + table + u"\\Felder\\"_s + field;
}

void EnsureStampField(TVakDataBaseTable &table)
{
    TVakDataBaseField *stamp = table.FindField(u"T_STAMP"_s);
    if (!stamp) {
        stamp = &table.fields.emplace_back(u"T_STAMP"_s);
        stamp->SetSize(8);
        stamp->captionKey = u"!!Zeitstempel-Feld"_s;
    }
    stamp->flags = dffBuiltIn | dffFixedSize | dffFixedType | dffSystem;
}

// Quotations, customers and their addresses are the business of who enters them. Catalogues store for these tables that
// they go along with media and updates, though nobody has chosen that.
bool HoldsOrders(const TVakDataBaseTable &table)
{
    static const std::pair<QString, QString> tables[] = {{u"ORDERTAB"_s, u"O_DISPID"_s},
                                                         {u"ORDERITEM"_s, u"OI_OID"_s},
                                                         {u"USERTAB"_s, u"U_CUSTNO"_s},
                                                         {u"ADDRESS"_s, u"A_UID"_s}};
    return std::ranges::any_of(
        tables, [&](const auto &known) { return table.name == known.first && table.HasField(known.second); });
}

void AddOldPrimaryKeys(TVakDataBaseDescription &description)
{
    for (const auto &[name, keyFields] : oldSystemTables) {
        const TVakDataBaseTable *table = description.FindTable(name);
        if (!table || !table->IsUserTable() || table->GetPrimaryIndex())
            continue;
        QStringList fields = keyFields.split(u',');
        fields.removeIf([&](const QString &field) { return !table->HasField(field); });
        if (!fields.isEmpty())
            description.AddIndex(name, fields, true, false, true);
    }
}
} // namespace

TRefVakDataBaseDescription TVakConfig::GetDataBaseDescription()
{
    CheckChangeId();
    const double version = GetDataBaseVersion();
    if (!m_description || m_descriptionVersion != version || m_descriptionAge.hasExpired(MaxCacheAgeMs)) {
        auto description = std::make_shared<TVakDataBaseDescription>();
        FillDataBaseDescription(*description, version);
        m_description = std::move(description);
        m_descriptionVersion = version;
        m_descriptionAge.start();
    }
    return m_description;
}

void TVakConfig::AssignDataBaseDescription(TVakDataBaseDescription &target)
{
    target = *GetDataBaseDescription();
}

void TVakConfig::FillDataBaseDescription(TVakDataBaseDescription &description, double version)
{
    description.Clear();
    for (quint8 type = 0; type < LengthTypeCount; ++type) {
        const int length = ReadIntegerAttribute(tablesKey, LengthTypeAttributes[type], -1);
        if (length > 0)
            description.SetTypeLength(type, length);
    }
    FillDefaultDataBaseDescription(description, version != 0 ? version : GetDataBaseVersion());

    constexpr quint8 userTableFlags = 6;
    for (const QString &name : ReadSubKeys(tablesKey)) {
        if (!description.HasTable(name))
            description.AddTable(name, {}, userTableFlags);
    }
    for (int i = 0; i < description.TableCount(); ++i)
        ReadTableDescription(description.GetTable(i));
    AddOldPrimaryKeys(description);
    description.NormalizeLengths();
}

void TVakConfig::ReadTableDescription(TVakDataBaseTable &table)
{
    const QString tableKey = tablesKey + u'\\' + table.name;
    for (const QString &name : ReadSubKeys(tableKey + u"\\Felder"_s)) {
        TVakDataBaseField field(name);
        if (!table.HasField(field.GetName()))
            table.fields.push_back(std::move(field));
    }
    for (TVakDataBaseField &field : table.fields)
        ReadFieldSettings(FieldKey(table.name, field.GetName()), field, field.flags);

    for (const QString &name : ReadSubKeys(tableKey + u"\\UserIndexe"_s)) {
        const QString key = tableKey + u"\\UserIndexe\\"_s + name;
        const TVakDataBaseIndex index{ReadStringList(key + u"\\Fields"_s), ReadBool(key + u"\\Unique"_s, false),
                                      ReadBool(key + u"\\Uppercase"_s, false)};
        if (!index.Fields.isEmpty())
            table.userIndexes.push_back(index);
    }

    if (!table.IsUserTable())
        return;
    EnsureStampField(table);
    const QString options = tableKey + u"\\UserOptions\\"_s;
    table.userOptions = {ReadBool(options + "UseInUpdate"_L1, true), ReadBool(options + "AllwaysCopy"_L1, true),
                         ReadBool(options + "UseInFilter"_L1, false)};
    if (HoldsOrders(table))
        table.userOptions.UseInUpdate = table.userOptions.AllwaysCopy = false;
    if (table.userOptions.UseInFilter)
        table.flags |= dtfUseInFilter;
}

// What the flags call fixed stays as it is.
void TVakConfig::ReadFieldSettings(const QString &key, TVakDataBaseField &field, quint8 flags)
{
    if (!(flags & dffFixedSize)) {
        field.SetSize(ReadInteger(key + u"\\Size"_s, field.GetSize()));
        field.LaengenTyp = ReadInteger(key + u"\\LaengenTyp"_s, field.LaengenTyp);
    }
    if (!(flags & dffFixedType))
        field.SetFieldType(ReadInteger(key + u"\\Typ"_s, field.GetFieldType()));
    ReadTypeConfiguration(key, field);
    field.MehrSprachig = ReadBool(key + u"\\MehrSprachig"_s, field.MehrSprachig);
    ReadMultiSprache(key + u"\\Bezeichnung"_s, field.Bezeichnung);
}

void TVakConfig::WriteDataBaseDescription(const TVakDataBaseDescription &source)
{
    TVakDataBaseDescription description = source;
    description.NormalizeLengths();
    // The old keys go before the new ones are written, so a name that cannot be stored must be found now.
    for (const TVakDataBaseTable &table : description) {
        CheckConfigName(table.name);
        for (const TVakDataBaseField &field : table.fields)
            CheckConfigName(field.GetName());
    }

    ConfigCache bracket(*this);
    NotifyChanged();
    for (quint8 type = 0; type < LengthTypeCount; ++type)
        WriteIntegerAttribute(tablesKey, LengthTypeAttributes[type], description.GetTypeLength(type));
    DeleteSubKeys(tablesKey);
    for (const TVakDataBaseTable &table : description)
        WriteTableDescription(table);
    bracket.Finish();
}

void TVakConfig::WriteTableDescription(const TVakDataBaseTable &table)
{
    for (const TVakDataBaseField &field : table.fields) {
        const QString key = FieldKey(table.name, field.GetName());
        WriteInteger(key + u"\\Size"_s, field.GetSize());
        WriteInteger(key + u"\\LaengenTyp"_s, field.LaengenTyp);
        WriteInteger(key + u"\\Typ"_s, field.GetFieldType());
        WriteTypeConfiguration(key, field);
        WriteMultiSprache(key + u"\\Bezeichnung"_s, field.Bezeichnung);
        WriteBool(key + u"\\MehrSprachig"_s, field.MehrSprachig);
    }
    const QString tableKey = tablesKey + u'\\' + table.name;
    int number = 0;
    for (const TVakDataBaseIndex &index : table.userIndexes) {
        const QString key = tableKey + u"\\UserIndexe\\Index"_s + QString::number(number++);
        WriteStringList(key + u"\\Fields"_s, index.Fields);
        WriteBool(key + u"\\Unique"_s, index.Unique);
        WriteBool(key + u"\\Uppercase"_s, index.Uppercase);
    }
    if (!table.IsUserTable())
        return;
    const QString options = tableKey + u"\\UserOptions\\"_s;
    WriteBool(options + "UseInUpdate"_L1, table.userOptions.UseInUpdate);
    WriteBool(options + "AllwaysCopy"_L1, table.userOptions.AllwaysCopy);
    WriteBool(options + "UseInFilter"_L1, table.userOptions.UseInFilter);
}

void TVakConfig::ReadTypeConfiguration(const QString &fieldKey, TVakDataBaseField &field)
{
    const QString root = fieldKey + u"\\TypeConfiguration"_s;
    const QString key = root + u'\\';
    TTypeConfig *config = &field.GetTypeConfig();
    if (auto *boolean = dynamic_cast<TBooleanTypeConfig *>(config)) {
        boolean->visualVariant = ReadInteger(key + "BoolVisVariant"_L1, 0);
    } else if (auto *price = dynamic_cast<TPriceTypeConfig *>(config)) {
        price->useDefaultCurrency = ReadBool(key + "PriceUseDefCurr"_L1, true);
        price->landCode = ReadString(key + "PriceLandCode"_L1, Read(Settings::priceCountry));
        price->useSystemSettings = ReadBool(key + "PriceUseOsSettings"_L1, true);
        price->integerWidth = ReadInteger(key + "PricePreDecCount"_L1, 8);
        price->decimals = ReadInteger(key + "PriceDecCount"_L1, 2);
        price->decimalSeparator = ReadString(key + "PriceDecChar"_L1, u","_s);
        price->showCurrency = ReadBool(key + "PriceShowCurrSymbol"_L1, false);
        price->alignment = ReadInteger(key + "PriceAlignment"_L1, 2);
        price->bold = ReadBool(key + "PriceFontBold"_L1, false);
        price->showAlternativeText = ReadBool(key + "PriceShowAltText"_L1, false);
    } else if (auto *picture = dynamic_cast<TPictureTypeConfig *>(config)) {
        picture->pictures.Clear();
        picture->useConfiguredOrder = ReadBool(key + "UseConfigOrder"_L1, false);
        for (const QString &name : ReadSubKeys(root)) {
            if (name.contains("Pic"_L1))
                picture->AddPicture(ReadString(key + name), ReadIntegerAttribute(key + name, u"OrderPosition"_s, -1));
        }
    } else if (auto *enumeration = dynamic_cast<TEnumTypeConfig *>(config)) {
        enumeration->listBox = ReadBool(key + "EnumListBox"_L1, false);
    } else if (auto *set = dynamic_cast<TSoEnumTypeConfig *>(config)) {
        set->SetSeparator(ReadAttribute(key + "SoEnumSeparator"_L1, u"Value"_s));
        set->SetLineBreak(ReadBoolAttribute(key + "SoEnumSeparator"_L1, u"IsLineBreak"_s, false));
        set->listBox = ReadBool(key + "SoEnumListBox"_L1, false);
    } else if (auto *date = dynamic_cast<TDateTypeConfig *>(config)) {
        ReadDateConfiguration(*date);
    } else if (auto *format = dynamic_cast<TFormatStringTypeConfig *>(config)) {
        format->Clear();
        format->storedFormat = ReadString(key + "FormatStringDB"_L1);
        format->storedValueExpression = ReadString(key + "FormatStringDBRegex"_L1);
        ReadMultiSprache(key + "FormatStringVisualMultiSprach"_L1, format->visualFormat);
        // Between bars, so that blanks at the ends survive.
        QString chars = ReadString(key + "CharsToRemoveAtVisToDBConversion"_L1, u"||"_s);
        if (chars.startsWith(u'|'))
            chars.remove(0, 1);
        if (chars.endsWith(u'|'))
            chars.chop(1);
        format->SetCharsToRemove(chars);
        const QString formats = key + "FormatStringsRegEx"_L1;
        for (const QString &name : ReadSubKeys(formats)) {
            TVakMultiSprache visual;
            ReadMultiSprache(formats + u'\\' + name + u"\\FormatVis"_s, visual);
            format->AddFormat(ReadString(formats + u'\\' + name + u"\\FormatInDB"_s), visual);
        }
    }
}

void TVakConfig::WriteTypeConfiguration(const QString &fieldKey, const TVakDataBaseField &field)
{
    const QString root = fieldKey + u"\\TypeConfiguration"_s;
    const QString key = root + u'\\';
    DeleteKey(root);
    const TTypeConfig *config = &field.GetTypeConfig();
    if (const auto *boolean = dynamic_cast<const TBooleanTypeConfig *>(config)) {
        WriteInteger(key + "BoolVisVariant"_L1, boolean->visualVariant);
    } else if (const auto *price = dynamic_cast<const TPriceTypeConfig *>(config)) {
        WriteBool(key + "PriceUseDefCurr"_L1, price->useDefaultCurrency);
        WriteString(key + "PriceLandCode"_L1, price->landCode);
        WriteBool(key + "PriceUseOsSettings"_L1, price->useSystemSettings);
        WriteInteger(key + "PricePreDecCount"_L1, price->integerWidth);
        WriteInteger(key + "PriceDecCount"_L1, price->decimals);
        WriteString(key + "PriceDecChar"_L1, price->decimalSeparator);
        WriteBool(key + "PriceShowCurrSymbol"_L1, price->showCurrency);
        WriteInteger(key + "PriceAlignment"_L1, price->alignment);
        WriteBool(key + "PriceFontBold"_L1, price->bold);
        WriteBool(key + "PriceShowAltText"_L1, price->showAlternativeText);
    } else if (const auto *picture = dynamic_cast<const TPictureTypeConfig *>(config)) {
        WriteBool(key + "UseConfigOrder"_L1, picture->useConfiguredOrder);
        for (int i = 0; picture->useConfiguredOrder && i < picture->pictures.Count(); ++i) {
            const TPicConfig &entry = *picture->pictures.GetItem(i);
            if (entry.position == -1)
                continue;
            const QString entryKey = key + "Pic"_L1 + QString::number(i);
            WriteString(entryKey, entry.name);
            WriteIntegerAttribute(entryKey, u"OrderPosition"_s, entry.position);
        }
    } else if (const auto *enumeration = dynamic_cast<const TEnumTypeConfig *>(config)) {
        WriteBool(key + "EnumListBox"_L1, enumeration->listBox);
    } else if (const auto *set = dynamic_cast<const TSoEnumTypeConfig *>(config)) {
        const QString separator = key + "SoEnumSeparator"_L1;
        WriteString(separator, {});
        WriteAttribute(separator, u"Value"_s, set->GetSeparator(true, false));
        WriteBoolAttribute(separator, u"IsLineBreak"_s, set->GetLineBreak());
        WriteBool(key + "SoEnumListBox"_L1, set->listBox);
    } else if (const auto *format = dynamic_cast<const TFormatStringTypeConfig *>(config)) {
        if (!format->HasSettings())
            return;
        WriteString(key + "FormatStringDB"_L1, format->storedFormat);
        WriteString(key + "FormatStringDBRegex"_L1, format->storedValueExpression);
        WriteMultiSprache(key + "FormatStringVisualMultiSprach"_L1, format->visualFormat);
        WriteString(key + "CharsToRemoveAtVisToDBConversion"_L1, u'|' + format->charsToRemove + u'|');
        for (int i = 0; i < format->FormatCount(); ++i) {
            const QString formatKey = key + "FormatStringsRegEx\\Format"_L1 + QString::number(i);
            WriteString(formatKey + u"\\FormatInDB"_s, format->GetFormatInDb(i));
            WriteMultiSprache(formatKey + u"\\FormatVis"_s, *format->GetFormatVis(i));
        }
    }
}

bool TVakConfig::ReadFieldDescription(const QString &table, const QString &fieldName, TVakDataBaseField &field)
{
    const QString key = FieldKey(table, fieldName);
    if (!KeyExists(key))
        return false;
    field.SetName(fieldName);
    ReadFieldSettings(key, field, 0);
    return true;
}

QString TVakConfig::GetFieldDisplayName(const QString &table, const QString &fieldName, const QString &language,
                                        const TVakDataBaseDescription *description)
{
    const auto shared = description ? nullptr : GetDataBaseDescription();
    const TVakDataBaseField *field = (description ? description : shared.get())->FindField(table, fieldName);
    if (!field)
        return fieldName;
    const QString text =
        field->GetDisplayText(language.isEmpty() ? GetViewerLanguage() : language, GetLanguagesFallback());
    return text.isEmpty() ? fieldName : text;
}

QString TVakConfig::GetTableDisplayName(const QString &table, const QString &language,
                                        const TVakDataBaseDescription *description)
{
    const auto shared = description ? nullptr : GetDataBaseDescription();
    const TVakDataBaseTable *found = (description ? description : shared.get())->FindTable(table);
    if (!found)
        return {};
    return found->captionKey.isEmpty() ? found->name : TranslateWideText(found->captionKey, language);
}

int TVakConfig::GetFieldMaxNumber(const QString &table, const QString &fieldName)
{
    const auto description = GetDataBaseDescription();
    const TVakDataBaseField *field = description->FindField(table, fieldName);
    if (!field)
        return 99999;
    bool fits = false;
    const int number = QString(std::max(field->GetSize(), 0), u'9').toInt(&fits);
    return fits ? number : std::numeric_limits<int>::max();
}

bool TVakConfig::IsUserDataTable(const QString &table)
{
    static const QStringList always = {u"BESTELL"_s, u"NOTIZ"_s, u"BEST_H"_s, u"PREISE"_s};
    if (always.contains(table))
        return true;
    if (table == "SBDETAIL"_L1 || table == "SBADR"_L1)
        return GetDataBaseVersion() >= 4.9;
    return table == "USERSETTINGS"_L1 && GetDataBaseVersion() >= 5.9;
}

bool TVakConfig::HasGlobalPriceSettings()
{
    return GetDataBaseVersion() >= 3.8 && Read(Settings::pricesEnabled);
}

bool TVakConfig::ChangeGlobalPriceConfig(bool removeGlobalKeys, bool writeBack)
{
    if (!KeyExists(Settings::samePriceFormat.key) || !HasGlobalPriceSettings())
        return false;
    try {
        auto description = std::make_shared<TVakDataBaseDescription>(*GetDataBaseDescription());
        if (Read(Settings::samePriceFormat)) {
            const bool showCurrency = Read(Settings::showCurrency);
            const bool showAlternativeText = Read(Settings::showTextForNoPrice);
            for (int i = 0; i < description->TableCount(); ++i) {
                for (TVakDataBaseField &field : description->GetTable(i).fields) {
                    if (auto *price = dynamic_cast<TPriceTypeConfig *>(&field.GetTypeConfig())) {
                        price->showCurrency = showCurrency;
                        price->showAlternativeText = showAlternativeText;
                    }
                }
            }
            m_description = description;
            ++m_cacheGeneration;
        }
        if (removeGlobalKeys)
            RemoveGlobalPriceConfig();
        if (writeBack)
            WriteDataBaseDescription(*description);
    } catch (const std::exception &e) {
        qWarning("The price settings could not be changed: %s", qUtf8Printable(GetExceptionTextW(e)));
        throw CVException(u"Fehler beim Ändern der Preiskonfiguration (ChangeGlobalPriceConfig)."_s);
    }
    return true;
}

void TVakConfig::RemoveGlobalPriceConfig()
{
    if ((KeyExists(Settings::samePriceFormat.key) || KeyExists(Settings::showCurrency.key)) && HasGlobalPriceSettings())
        DeleteKey(Settings::samePriceFormat.key);
}

bool TVakConfig::GetShowCurrencySymbol()
{
    if (KeyExists(Settings::showCurrency.key))
        return Read(Settings::showCurrency);
    const auto price = ReadPriceConfiguration();
    return price && price->showCurrency;
}

bool TVakConfig::GetShowAltPriceText()
{
    if (KeyExists(Settings::showTextForNoPrice.key))
        return Read(Settings::showTextForNoPrice);
    const auto price = ReadPriceConfiguration();
    return price && price->showAlternativeText;
}

// Nothing when the catalogue's prices are not configured.
std::optional<TPriceTypeConfig> TVakConfig::ReadPriceConfiguration()
{
    TVakDataBaseField field;
    if (!ReadFieldDescription(u"PREISE"_s, u"P_PREIS"_s, field))
        return {};
    const auto *price = dynamic_cast<const TPriceTypeConfig *>(&field.GetTypeConfig());
    return price ? std::optional(*price) : std::nullopt;
}
