/*
 * Maps order types, order addresses and their required fields to configuration keys and back.
 * Addresses have two forms: saved lists use a key per address with named fields, while default
 * addresses append a column number to a common key. Where no types or required fields are stored,
 * built-in ones are filled in. Required fields that still lie with the user's settings are read
 * from there until they are moved to the catalogue's part.
 */
#include "config/order_settings.h"

#include "base/number_date_text.h"
#include "config/config_facade.h"
#include "config/user_settings.h"

namespace
{
const QString TypesKey = u"DATABASE\\Bestellung\\BestellTypen"_s;

QString FieldKey(const QString &key, int field)
{
    return key + u'\\' + UpperCaseText(GetAdressFieldName(field));
}

QString AddressKey(const QString &key, int index)
{
    return key + "\\ADRESS"_L1 + QString::number(index);
}

QString DefaultAddressKey(AdressKind kind)
{
    // Ends without a separator, because the numbered functions append the column directly.
    return "USER\\Bestellung"_L1 + GetAdressKindConfigKey(kind);
}

QString RequiredFieldsKey(const QString &kindName)
{
    return "DATABASE\\Bestellung\\Pflichtfelder\\"_L1 + kindName;
}

QString UserRequiredFieldsKey(const QString &kindName)
{
    return "USER\\BestellAdressen\\"_L1 + kindName + "\\Pflichtfelder"_L1;
}

void AddDefaultTypes(TBestellTypen &typen, TVakConfig &config)
{
    // The position is also the number of the type: order 0, inquiry 1, quotation 2. Stored order
    // numbers rely on that sequence.
    const QString captions[] = {u"!!Bestellung"_s, u"!!Anfrage"_s, u"!!Angebot"_s};
    for (int nr = 0; nr < 3; ++nr) {
        TBestellTyp &typ = typen.items.emplace_back();
        typ.Nr = nr;
        typ.Checked = nr == 0;
        config.ReadMultiSprache(TypesKey + "\\Pos"_L1 + QString::number(nr), typ.Texte, captions[nr]);
    }

    // An older setting, which named the checked type by its place.
    const QString placeKey = u"DATABASE\\Bestellung\\BestellArt"_s;
    // A place beyond the list, such as 7, is ignored and kept. A negative one is deleted if the
    // configuration can be written.
    const int place = config.ReadInteger(placeKey, -1);
    if (place >= 0 && place < int(typen.items.size()))
        typen.items[place].Checked = true;
    else if (place < 0 && config.KeyExists(placeKey) && !config.IsReadOnly(false))
        config.DeleteKey(placeKey);
}
} // namespace

void LoadFromConfig(TBestellTypen &typen, TVakConfig &config)
{
    typen.items.clear();
    for (const QString &name : config.ReadSubKeys(TypesKey)) {
        const QString key = TypesKey + u'\\' + name;
        TBestellTyp &typ = typen.items.emplace_back();
        typ.Nr = config.ReadInteger(key + "\\Nr"_L1, 0);
        typ.Checked = config.ReadBool(key + "\\Checked"_L1, false);
        config.ReadMultiSprache(key + "\\Texte"_L1, typ.Texte);
    }
    // The defaults exist only in the list and are not stored here.
    if (typen.items.empty())
        AddDefaultTypes(typen, config);
}

QString GetBestellTypText(TVakConfig &config, const QString &numberText, const QString &language)
{
    // toInt gives 0 for text that is no number, and 0 is a real type among the defaults, so such
    // text would otherwise get its caption.
    if (!IsIntegerText(numberText))
        return {};
    TBestellTypen typen;
    LoadFromConfig(typen, config);
    const TBestellTyp *typ = typen.FindByNr(numberText.toInt());
    return typ ? typ->Texte.GetText(language) : QString();
}

void LoadFromConfig(TVakBestAdress &address, TVakConfig &config, const QString &key)
{
    address.kind = FindAdressKind(config.ReadAttribute(key, u"type"_s)).value_or(address.kind);
    for (int i = 0; i < AdressFieldCount; ++i)
        address.SetField(i, config.ReadString(FieldKey(key, i)));
}

void SaveToConfig(const TVakBestAdress &address, TVakConfig &config, const QString &key)
{
    config.WriteAttribute(key, u"type"_s, GetAdressKindName(address.kind));
    for (int i = 0; i < AdressFieldCount; ++i)
        config.WriteString(FieldKey(key, i), address.GetField(i));
}

void LoadFromConfigNumbered(TVakBestAdress &address, TVakConfig &config, AdressKind kind, const QString &key)
{
    address.kind = kind;
    // Columns count from 1, fields from 0, and AdressFieldOfColumn translates between them. Only
    // fields that have a column are loaded.
    for (int number = 1; number <= AdressColumnCount; ++number)
        address.SetField(AdressFieldOfColumn(number), config.ReadString(key + QString::number(number)));
}

void SaveToConfigNumbered(TVakBestAdress &address, TVakConfig &config, AdressKind kind, const QString &key)
{
    // Changes the caller's address as well, which is why it is not const here.
    address.kind = kind;
    for (int number = 1; number <= AdressColumnCount; ++number)
        config.WriteString(key + QString::number(number), address.GetField(AdressFieldOfColumn(number)));
}

TVakBestAdress ReadDefaultAddress(TVakConfig &config, AdressKind kind)
{
    // Declared outside the condition so that it lasts until the address has been read. A supplier
    // for whom the user has no receiver of his own is thus read without the user's file.
    std::optional<WithoutUserFile> asNamed;
    if (kind == akSupplier && !UserSettings::HasOwnReceiver(config))
        asNamed.emplace(config);
    TVakBestAdress address;
    LoadFromConfigNumbered(address, config, kind, DefaultAddressKey(kind));
    return address;
}

// Takes a copy, since saving sets the kind in it.
void WriteDefaultAddress(TVakBestAdress address, TVakConfig &config, AdressKind kind)
{
    ConfigCache cache(config);
    if (kind == akSupplier && !config.GetPelmarIstRunning()) {
        // Read by the same rules as for display, so the comparison is with the address that
        // applied so far.
        const TVakBestAdress present = ReadDefaultAddress(config, kind);
        if (present.SameAddress(address))
            return; // whoever saves without a change has not chosen this medium's maker
        // With a receiver of his own, a new street alone does not remember it again; a new name
        // does.
        if (!UserSettings::HasOwnReceiver(config) || present.GetField(afName) != address.GetField(afName))
            UserSettings::RememberReceiver(config);
    }
    SaveToConfigNumbered(address, config, kind, DefaultAddressKey(kind));
    cache.Finish();
}

void LoadFromConfig(TBestAdressRecords &list, TVakConfig &config, const QString &key)
{
    list.Clear();
    // Without the attribute the list stays empty, even if address keys exist.
    const int count = config.ReadIntegerAttribute(key, u"Count"_s, 0);
    for (int i = 0; i < count; ++i) {
        TVakBestAdress address;
        LoadFromConfig(address, config, AddressKey(key, i));
        list.Add(address);
    }
    // Filling the list here is not a change that needs saving.
    list.SetModified(false);
}

void SaveToConfig(TBestAdressRecords &list, TVakConfig &config, const QString &key)
{
    ConfigCache cache(config);
    // Loading trusts this number, but addresses beyond it would stay behind as keys. If five
    // become three, the last loop deletes ADRESS3 and ADRESS4 and stops at ADRESS5, the first that
    // is missing. This relies on the numbers having no gaps.
    config.WriteIntegerAttribute(key, u"Count"_s, list.Count());
    for (int i = 0; i < list.Count(); ++i)
        SaveToConfig(*list.GetItem(i), config, AddressKey(key, i));
    // Those that were deleted: other settings lie beside them.
    for (int i = list.Count(); config.KeyExists(AddressKey(key, i)); ++i)
        config.DeleteKey(AddressKey(key, i));
    cache.Finish();
    // Only after Finish, so that the list still counts as modified if writing raises an exception.
    list.SetModified(false);
}

void ReadRequiredFields(TBestAdressRecords &list, TVakConfig &config, const QString &kindName, const QString &baseKey)
{
    QString key = baseKey.isEmpty() ? RequiredFieldsKey(kindName) : baseKey + u'\\' + kindName;
    if (!config.KeyExists(key)) {
        const QString userKey = UserRequiredFieldsKey(kindName);
        // With a baseKey the user's older settings are not consulted; the built-in fields follow
        // at once. An unknown kind name gets those of akDeliver.
        if (!baseKey.isEmpty() || !config.KeyExists(userKey)) {
            list.required = DefaultRequiredAdressFields(FindAdressKind(kindName).value_or(akDeliver));
            return;
        }
        key = userKey;
    }
    // A stored set counts as a whole: a field missing in it is not required, whatever the built-in
    // set says.
    for (int i = 0; i < AdressFieldCount; ++i)
        list.required[i] = config.ReadBool(key + u'\\' + GetAdressFieldName(i), false);
}

// The key must already contain the kind, unlike the baseKey of ReadRequiredFields, which appends
// it.
void WriteRequiredFields(const TBestAdressRecords &list, TVakConfig &config, const QString &key)
{
    ConfigCache cache(config);
    for (int i = 0; i < AdressFieldCount; ++i)
        config.WriteBool(key + u'\\' + GetAdressFieldName(i), list.required[i]);
    cache.Finish();
}

void MoveRequiredFieldsToDatabase(TBestAdressRecords &list, TVakConfig &config, const QString &kindName)
{
    // Reads the catalogue's own fields first if there are any, so these win over the user's. With
    // nothing stored, the built-in fields are written and become fixed. The older key is deleted
    // last, as it may be the source.
    ReadRequiredFields(list, config, kindName);
    WriteRequiredFields(list, config, RequiredFieldsKey(kindName));
    config.DeleteKey(UserRequiredFieldsKey(kindName));
}

void EnsureOrderAddressRequiredFields(TVakConfig &config)
{
    for (const QString &kind : {u"Absender"_s, u"Empfänger"_s}) {
        // What the catalogue has is left alone, so calling this again changes nothing.
        if (config.KeyExists(u"DATABASE\\Bestellung\\Pflichtfelder\\"_s + kind))
            continue;
        TBestAdressRecords addresses;
        MoveRequiredFieldsToDatabase(addresses, config, kind);
    }
}
