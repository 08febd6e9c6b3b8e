/*
 * Brings settings of a catalogue into the user's file without losing what the user has changed
 * there. ReadValues turns a branch into a map of paths and texts, and WriteValue puts one entry of
 * it back; prices, addresses and download settings pass through this form. For prices and
 * addresses three states are compared: what the catalogue had last time, which is kept in the
 * user's file, what it has now, and what the user has. CopyChanges loads the former state, takes
 * over the differences and then saves the new state, while RememberCatalogue records the state and
 * settles the chosen receiver.
 */
#include "config/user_settings.h"

#include "config/config_file.h"
#include "config/config_native.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "db/model/order_addresses.h"

#include "base/wide_text.h"

#include <QCryptographicHash>

namespace
{
using UserSettings::downloadKey;
// In the user's file: which settings the catalogue had when they were compared last.
const QString knownValuesKey = u"USER\\Update\\KnownValues"_s;
// What a maker named, in whose place the address for orders stands; the same when nobody has chosen another.
const QString knownReceiverKey = knownValuesKey + u"\\Receiver"_s;
const QString namedReceiversKey = knownValuesKey + u"\\Named"_s; // below it one for each medium
// Below it a key for all that a maker has named for updates.
const QString ofMediaKey = u"USER\\Update\\OfMedia"_s;

const QString pricesKey = u"USER\\Preis"_s;
const QString countriesKey = pricesKey + u"\\LandCodes"_s;
const QString addressesKey = u"USER\\BestellAdressen"_s;
const QString receiversKey = addressesKey + u"\\Empfänger"_s;
// Followed by the number of a column: the address that orders take when nobody chooses another one.
const QString defaultReceiverKey = u"USER\\Bestellung\\EMPFAENGER"_s;
const QString defaultSenderKey = u"USER\\Bestellung\\ABSENDER"_s;

// Texts with their types by path; the name of an attribute follows behind "@". What is empty counts as missing: forms
// write all fields.
using Values = QMap<QString, QString>;

template <typename Config>
Values ReadValues(Config &config, const QString &key)
{
    Values values;
    // The empty path in front stands for the key itself, whose attributes thus get paths such as
    // "@TaxRate".
    for (const QString &path : QStringList(QString()) + config.ReadSubKeysRecursive(key)) {
        const QString full = path.isEmpty() ? key : key + u'\\' + path;
        int type = 0;
        QString value;
        // The type goes in front of the text: type 1 with "abc" gives "1abc". WriteValue takes
        // back one character, so a type must have a single digit.
        if (config.ReadRawData(full, type, value) && !value.isEmpty())
            values[path] = QString::number(type) + value;
        for (const QString &attribute : config.ReadAttributeList(full)) {
            // Attributes come as "Name|value". The first bar separates, so the value may contain
            // others; one with nothing behind the bar is left out.
            const qsizetype separator = attribute.indexOf(u'|');
            if (separator + 1 < attribute.size())
                values[path + u'@' + attribute.left(separator)] = attribute.mid(separator + 1);
        }
    }
    return values;
}

template <typename Config>
void WriteValue(Config &config, const QString &key, const QString &path, const QString &value)
{
    // Without "@" this is -1, and left(-1) returns the whole path, which then names an element.
    const qsizetype separator = path.indexOf(u'@');
    const QString element = path.left(separator);
    const QString full = element.isEmpty() ? key : key + u'\\' + element;
    // An empty value stands for a missing one. An attribute is written empty, which ReadValues
    // skips, and an element is deleted.
    if (separator >= 0)
        config.WriteAttribute(full, path.mid(separator + 1), value);
    else if (value.isEmpty())
        config.DeleteKey(full);
    else
        config.WriteRawData(full, value.left(1).toInt(), value.mid(1));
}

// Lists with a count, and entries that are named by their places.
QStringList EntryKeys(TVakConfigXMLFast &config, const QString &list, const QString &prefix)
{
    QStringList keys;
    // A count of 2 with the prefix "ADRESS" gives the keys ADRESS0 and ADRESS1 below the list.
    for (int i = 0; i < config.ReadIntegerAttribute(list, u"Count"_s, 0); ++i)
        keys << list + u'\\' + prefix + QString::number(i);
    return keys;
}

QString AddEntry(TVakConfigXMLFast &config, const QString &list, const QString &prefix)
{
    const int count = config.ReadIntegerAttribute(list, u"Count"_s, 0);
    const QString key = list + u'\\' + prefix + QString::number(count);
    // Places count from 0, so the old count is the next free one. Something may still lie there
    // from a longer list and would mix with the new entry.
    config.DeleteKey(key);
    config.WriteAttribute(list, u"Count"_s, QString::number(count + 1));
    return key;
}

// Prices

// By the codes of the countries. An entry for a further currency of a country has that behind a semicolon.
QMap<QString, QString> KeysOfCountries(TVakConfigXMLFast &config)
{
    QMap<QString, QString> keys;
    for (const QString &key : EntryKeys(config, countriesKey, u"Item"_s)) {
        const QString country = config.ReadAttribute(key, u"Land"_s);
        // The first entry of a country gets the plain code, later ones the currency too: DE with
        // EUR and then DE with USD become "DE" and "DE;USD".
        const bool isFurther = keys.contains(country);
        keys[isFurther ? country + u';' + config.ReadAttribute(key, u"Wkz"_s) : country] = key;
    }
    return keys;
}

// All but what the user chooses. Those of an entry for a country begin with its name and a colon.
Values ReadPrices(TVakConfigXMLFast &config)
{
    Values values = ReadValues(config, pricesKey);
    // Entries for countries are named by their places, which can differ between two files. They
    // are dropped here and added below by country, so that a mere change of order is no
    // difference.
    values.removeIf([](const auto &value) {
        return value.key().startsWith("LandCodes"_L1) || value.key() == "aktlkz"_L1 || value.key() == "aktwkz"_L1;
    });
    for (const auto &[country, key] : KeysOfCountries(config).asKeyValueRange()) {
        Values entry = ReadValues(config, key);
        if (!entry.contains(u"@HasTaxRate"_s) && entry.value(u"@TaxRate"_s) == "0"_L1)
            entry.remove(u"@TaxRate"_s); // else it would be that of a user who has entered 0
        // The tax rate of the entry for DE, for example, gets the path "DE:@TaxRate", which
        // WritePrice takes apart again.
        for (const auto &[path, value] : entry.asKeyValueRange())
            values[country + u':' + path] = value;
    }
    return values;
}

void WritePrice(TVakConfigXMLFast &config, const QString &path, const QString &value)
{
    const qsizetype separator = path.indexOf(u':');
    if (separator < 0)
        return WriteValue(config, pricesKey, path, value);
    const QString entry = path.left(separator);
    // Looked up at each call, so that an entry added for one path is found again for the next path
    // of the same country.
    QString key = KeysOfCountries(config).value(entry);
    if (key.isEmpty()) {
        key = AddEntry(config, countriesKey, u"Item"_s);
        // "CH;USD" is split into the country CH and the currency USD; for "CH" alone the currency
        // is empty until its own path is written.
        config.WriteAttribute(key, u"Land"_s, entry.section(u';', 0, 0));
        config.WriteAttribute(key, u"Wkz"_s, entry.section(u';', 1));
    }
    WriteValue(config, key, path.mid(separator + 1), value);
}

void TakeOverPrices(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user, const Values &known, const Values &wanted)
{
    const Values present = ReadPrices(user);
    const QMap<QString, QString> countries = KeysOfCountries(catalogue);
    // Both sets are needed: a path that is only in the former state was dropped by the catalogue,
    // and its empty wanted value removes it from the user's file.
    QStringList paths = known.keys() + wanted.keys();
    paths.removeDuplicates();
    for (const QString &path : std::as_const(paths)) {
        const QString former = known.value(path);
        // A country that the catalogue no longer has may be the one that the user has chosen.
        const bool isGone = path.contains(u':') && !countries.contains(path.section(u':', 0, 0));
        // Taken over only where the catalogue has changed and the user has not. If it went from 5
        // to 6, a user with 5 gets 6, and one with 7 keeps 7. Without a former state, only values
        // that the user lacks are filled in.
        if (wanted.value(path) != former && present.value(path) == former && !isGone)
            WritePrice(user, path, wanted.value(path));
    }
}

// Addresses. Whoever changes a part of one has another address.

QString JoinValues(const Values &values)
{
    // The map is sorted by path, so two addresses with the same fields give the same text whatever
    // their order in the file.
    QStringList lines;
    for (const auto &[path, value] : values.asKeyValueRange())
        lines << path + u'=' + value;
    return lines.join(u'|');
}

// The same text that ReadNumbered returns when all columns are empty: with three columns it would
// be "||". The two must stay alike, since they are compared.
const QString noAddress = QString(AdressColumnCount - 1, u'|');

QString GetCompany(const QString &address)
{
    // Empty columns keep their bars in ReadNumbered, so the company is the first part even if
    // others are missing.
    return address.section(u'|', 0, 0);
}

template <typename Config>
QString ReadNumbered(Config &config, const QString &key)
{
    QStringList columns;
    for (int number = 1; number <= AdressColumnCount; ++number)
        columns << config.ReadString(key + QString::number(number));
    return columns.join(u'|');
}

void CopyNumbered(TVakConfigXMLFast &source, TVakConfigXMLFast &target, const QString &key)
{
    // Empty columns are written too, so that nothing of the former address remains among the new
    // ones.
    for (int number = 1; number <= AdressColumnCount; ++number)
        target.WriteString(key + QString::number(number), source.ReadString(key + QString::number(number)));
}

QStringList ReadAddresses(TVakConfigXMLFast &config, const QString &list)
{
    QStringList addresses;
    for (const QString &key : EntryKeys(config, list, u"ADRESS"_s))
        addresses << JoinValues(ReadValues(config, key));
    return addresses;
}

void CopyEntry(TVakConfigXMLFast &source, const QString &sourceKey, TVakConfigXMLFast &target, const QString &key)
{
    // Fields that the new address does not have would otherwise stay from the old one.
    target.DeleteKey(key);
    for (const auto &[path, value] : ReadValues(source, sourceKey).asKeyValueRange())
        WriteValue(target, key, path, value);
}

void TakeOverReceivers(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user, const QStringList &known)
{
    const QStringList sources = EntryKeys(catalogue, receiversKey, u"ADRESS"_s);
    const QStringList wanted = ReadAddresses(catalogue, receiversKey);
    // Runs over what the catalogue has now, so an address that it has dropped stays with the user.
    for (qsizetype i = 0; i < wanted.size(); ++i) {
        // Read again in each round, because the round before may have added or replaced an entry.
        const QStringList present = ReadAddresses(user, receiversKey);
        // One that was known last time is not added again, even if the user has deleted it since.
        if (known.contains(wanted[i]) || present.contains(wanted[i]))
            continue;
        // Tells a new address from a changed one by its place. From A, B to A, C the B is gone, so
        // C replaces it in the user's list. From A, B to C, A, B the A at the place of C is still
        // wanted, so C is added at the end.
        const bool isAdditional = i >= known.size() || wanted.contains(known[i]);
        const qsizetype former = isAdditional ? -1 : present.indexOf(known[i]);
        if (former < 0 && !isAdditional)
            continue; // the user has changed or deleted it
        const QString key =
            former < 0 ? AddEntry(user, receiversKey, u"ADRESS"_s) : EntryKeys(user, receiversKey, u"ADRESS"_s)[former];
        CopyEntry(catalogue, sources[i], user, key);
    }
}

QString ReadNamedReceiver(IVakConfigNat &config)
{
    const WithoutUserFile asNamed(config);
    return ReadNumbered(config, defaultReceiverKey);
}

// What a medium named when it was opened last. Its next edition has the same key.
QString GetNamedReceiverKey(TVakConfigXMLFast &catalogue)
{
    // Made of the identifier and the first column, the company, so a maker who only moves to
    // another street keeps the key.
    const QString medium = catalogue.ReadString(Settings::catalogueIdentifier.key) + u'\n' +
                           catalogue.ReadString(defaultReceiverKey + u'1');
    return namedReceiversKey + u"\\M"_s + QString::number(TextChecksum(medium), 16);
}

// Whom the user has chosen stays when a medium names the same, or another one. When its maker moves, the choice goes
// along.
void TakeOverReceiver(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user)
{
    const QString named = ReadNumbered(catalogue, defaultReceiverKey);
    const QString present = ReadNumbered(user, defaultReceiverKey);
    // The first time what the user has is what a maker named, if it is the same.
    const QString replaced = user.ReadString(knownReceiverKey, present == named ? named : noAddress);
    const QString namedKey = GetNamedReceiverKey(catalogue);
    // The user has chosen nobody else: the address is still the one that a maker named.
    const bool isOfMaker = present == replaced;
    // The user's address is what this medium named last time, even if it was chosen by hand. Two
    // empty addresses do not count as such a choice.
    const bool hasMoved = present == user.ReadString(namedKey) && present != noAddress;
    // Must come after hasMoved, which needs the former text of this key.
    user.WriteString(namedKey, named);
    if (isOfMaker || hasMoved)
        CopyNumbered(catalogue, user, defaultReceiverKey);
    // After a mere move the known receiver stays as it was, so that the address still counts as
    // the user's choice and not as a maker's.
    if (isOfMaker)
        user.WriteString(knownReceiverKey, named);
}

// All else that is compared, in one text for each value.
struct Known {
    Values prices;
    QStringList receivers;

    static Known Of(TVakConfigXMLFast &config)
    {
        return {.prices = ReadPrices(config), .receivers = ReadAddresses(config, receiversKey)};
    }
    static Known Load(TVakConfigXMLFast &user)
    {
        Known known;
        known.receivers = user.ReadStringList(knownValuesKey + u"\\Receivers"_s);
        // Split at the first "=", so a value may contain more of them, but a path may not.
        for (const QString &line : user.ReadStringList(knownValuesKey + u"\\Prices"_s))
            known.prices[line.section(u'=', 0, 0)] = line.section(u'=', 1);
        return known;
    }
    void Save(TVakConfigXMLFast &user) const
    {
        user.WriteStringList(knownValuesKey + u"\\Receivers"_s, receivers);
        QStringList lines;
        for (const auto &[path, value] : prices.asKeyValueRange())
            lines << path + u'=' + value;
        user.WriteStringList(knownValuesKey + u"\\Prices"_s, lines);
    }
};

bool IsProxy(const QString &path)
{
    return path.contains("Proxy"_L1, Qt::CaseInsensitive);
}

template <typename Config>
Values ReadDownload(Config &config)
{
    Values values = ReadValues(config, downloadKey);
    // Proxies thus enter neither the digest nor the copy in GetDownloadKey, and media that differ
    // only in them share a key.
    values.removeIf([](const auto &value) { return IsProxy(value.key()); });
    return values;
}

// Of a path below USER\Update.
bool IsTrust(const QString &path)
{
    // The beginnings cover everything below them: "Known" the values compared last, "OfMedia" the
    // keys that GetDownloadKey makes.
    return IsProxy(path) || path.startsWith("TrustedCertificates"_L1) || path.startsWith("DestUpdateReportFolder"_L1) ||
           path.startsWith("Known"_L1) || path.startsWith("OfMedia"_L1);
}

} // namespace

void UserSettings::CopySerialNumberFilters(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user)
{
    // The catalogue's list of criteria gives the number, while the states are read and written
    // below the user's key, from Filter0 on.
    const int count = catalogue.ReadIntegerAttribute(Settings::filterKey, u"Count"_s, 0);
    for (int i = 0; i < count; ++i) {
        const QString filter = Settings::filterStateKey + u"\\Filter%1\\"_s.arg(i);
        const auto copyList = [&](const QString &name) {
            user.WriteStringList(filter + name, catalogue.ReadStringList(filter + name));
        };
        const bool hidden = catalogue.ReadBool(filter + u"FilterHidden"_s, false);
        user.WriteBool(filter + u"FilterHidden"_s, hidden);
        // Whether a filter is active and its value come from the catalogue only if it is hidden.
        // For a visible one the user's own choice stays, and only the two lists below are renewed.
        if (hidden) {
            user.WriteBool(filter + u"FilterAktiv"_s, catalogue.ReadBool(filter + u"FilterAktiv"_s, false));
            copyList(u"FilterValue"_s);
        }
        copyList(u"FilterPreValues"_s);
        copyList(u"FilterLookupValues"_s);
    }
}

void UserSettings::CopyDownload(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user)
{
    // Read before CopyFrom writes to the same branch, as the user's proxies are put back from
    // here.
    Values own = ReadValues(user, downloadKey);
    user.CopyFrom(catalogue, downloadKey);
    // Removes the proxies that came along with the copy, before the user's own are written at the
    // end.
    for (const QString &path : catalogue.ReadSubKeysRecursive(downloadKey)) {
        if (IsProxy(path))
            user.DeleteKey(downloadKey + u'\\' + path);
    }
    own.removeIf([](const auto &value) { return !IsProxy(value.key()); });
    for (const auto &[path, value] : own.asKeyValueRange())
        WriteValue(user, downloadKey, path, value);
}

void UserSettings::KeepTrust(TVakConfigXMLFast &user, const std::function<void()> &takeOver)
{
    const QString key = u"USER\\Update"_s;
    // Kept in memory while takeOver runs, which may change anything below this key.
    Values own = ReadValues(user, key);
    own.removeIf([](const auto &value) { return !IsTrust(value.key()); });
    takeOver();
    // Listed after takeOver, so that keys it has brought along are found and deleted too. Only
    // then are the former values written back, so they do not mix with new ones.
    for (const QString &path : user.ReadSubKeysRecursive(key)) {
        if (IsTrust(path))
            user.DeleteKey(key + u'\\' + path);
    }
    for (const auto &[path, value] : own.asKeyValueRange())
        WriteValue(user, key, path, value);
}

void UserSettings::DeleteTrust(IVakConfigNat &config)
{
    const QString key = u"USER\\Update"_s;
    for (const QString &path : config.ReadSubKeysRecursive(key)) {
        if (IsTrust(path))
            config.DeleteKey(key + u'\\' + path);
    }
}

QString UserSettings::GetDownloadKey(IVakConfigNat &config)
{
    const QString userFile = config.GetFileNameForKey(u"USER"_s);
    // Without a separate file for the user there is nothing to keep apart, and the settings are
    // used where they lie.
    if (userFile.isEmpty() || userFile == config.GetMainConfigFile())
        return downloadKey;
    Values settings;
    {
        // Its block ends before KeyExists and WriteValue, which have to work with the user's file
        // again.
        const WithoutUserFile asNamed(config);
        settings = ReadDownload(config);
    }
    const QByteArray digest = QCryptographicHash::hash(JoinValues(settings).toUtf8(), QCryptographicHash::Sha256);
    // The name follows from the content: equal settings lead to the same key, changed ones to a
    // new key. The first 32 hex digits are half of the SHA-256 digest.
    const QString key = ofMediaKey + u"\\M"_s + QString::fromLatin1(digest.toHex().left(32));
    // A key that exists is not written again, so changes made below it stay.
    if (config.KeyExists(key))
        return key;
    for (const auto &[path, value] : settings.asKeyValueRange())
        WriteValue(config, key, path, value);
    return key;
}

bool UserSettings::HasOwnReceiver(IVakConfigNat &config)
{
    const QString present = ReadNumbered(config, defaultReceiverKey);
    const QString replaced = config.ReadString(knownReceiverKey, noAddress);
    const bool isCorrection = GetCompany(present) == GetCompany(replaced);
    // Another company is always the user's own choice. A changed address of the same company
    // counts only while the medium names that company: with "X|Old" replaced by "X|New" the result
    // is true for a medium of X and false for one of Y.
    return present != replaced && (!isCorrection || GetCompany(ReadNamedReceiver(config)) == GetCompany(replaced));
}

void UserSettings::RememberReceiver(IVakConfigNat &config)
{
    // From now on an address equal to the one the medium names does not count as the user's own.
    config.WriteString(knownReceiverKey, ReadNamedReceiver(config));
}

void UserSettings::CopyChanges(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user)
{
    const Known wanted = Known::Of(catalogue);
    // Before the first time, what the user has counts as his own.
    const Known known = Known::Load(user);
    TakeOverPrices(catalogue, user, known.prices, wanted.prices);
    TakeOverReceiver(catalogue, user);
    if (user.KeyExists(knownValuesKey))
        TakeOverReceivers(catalogue, user, known.receivers);
    // Saved last: if a step before raises an exception, the former prices and addresses stay
    // recorded and the next call compares with them again.
    wanted.Save(user);
}

void UserSettings::RememberCatalogue(TVakConfigXMLFast &catalogue, TVakConfigXMLFast &user)
{
    // Without this key TakeOverReceiver follows its rule for the first time: an empty address is
    // filled in, one equal to the catalogue's counts as the maker's, and a different one stays as
    // the user's choice.
    user.DeleteKey(knownReceiverKey);
    TakeOverReceiver(catalogue, user);
    Known::Of(catalogue).Save(user);
}

bool UserSettings::IsPartOfEntry(const QString &path)
{
    // Paths are relative to USER. Those that end without a number match each place or column, such
    // as "Bestellung\EMPFAENGER3".
    static const QStringList entries = {u"Preis\\LandCodes\\"_s, u"BestellAdressen\\Empfänger\\ADRESS"_s,
                                        u"BestellAdressen\\Absender\\ADRESS"_s, u"Bestellung\\EMPFAENGER"_s};
    return std::ranges::any_of(entries, [&](const QString &entry) { return path.startsWith(entry); });
}
