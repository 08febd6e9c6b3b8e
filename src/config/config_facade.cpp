/*
 * Directs settings to a configuration variant and keeps the cached descriptions in step with the
 * store. Reads use the variant only where its key is marked valid, while writes set that mark
 * themselves. Code that already holds a full variant path must go to the store directly or clear
 * the variant first, or the path would be mapped twice. ResetCaches drops the descriptions, either
 * after a change made here or when CheckChangeId finds a new change id.
 */
#include "config/config_facade.h"

#include "config/config_store.h"
#include "config/config_tree.h"

namespace
{
const QString validAttribute = u"Valid"_s;

QString VariantKey(const QString &variant, const QString &key)
{
    return u"Variants\\"_s + variant + u'\\' + key;
}
} // namespace

TVakConfig::TVakConfig(std::unique_ptr<IVakConfigNat> store, QObject *owner) : QObject(owner), m_store(std::move(store))
{
    // Every start of the program switches time stamps in log files on. Logs without them are no reason not to start.
    try {
        SetTimeStampLogFile(true);
    } catch (const std::exception &e) {
        qWarning("Time stamps in log files could not be switched on: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

TVakConfigExe::TVakConfigExe(QObject *owner) : TVakConfig(std::make_unique<TVakConfigNat>(), owner)
{
    SetPelmarIstRunning(false);
}

void TVakConfig::CopyFrom(IVakConfigNat &source, const QString &key)
{
    // The key reaches the store unmapped, so WriteVariant does not redirect the copy.
    ConfigCache bracket(*this);
    Store().CopyFrom(source, key);
    bracket.Finish();
}

bool TVakConfig::SetMainConfigFile(const QString &fileName, bool raiseOnError)
{
    // Also after a failure: the old file is no longer bound.
    m_localDataBaseFolder.clear();
    const bool opened = Store().SetMainConfigFile(fileName, raiseOnError);
    NotifyChanged();
    return opened;
}

QStringList TVakConfig::GetVariants()
{
    return ReadSubKeys(u"Variants"_s);
}

void TVakConfig::AddVariant(const QString &name)
{
    CheckConfigName(name);
    const QString key = u"Variants\\"_s + name;
    if (KeyExists(key))
        return;
    // Writing the list of variants would delete those that another program adds at this moment.
    ConfigCache bracket(*this);
    // The attribute only brings the key into being and is removed again at once.
    WriteAttribute(key, u"New"_s, u"1"_s);
    DeleteAttribute(key, u"New"_s);
    bracket.Finish();
}

void TVakConfig::DeleteVariant(const QString &name)
{
    DeleteKey(u"Variants\\"_s + name);
}

QString TVakConfig::MapReadKey(const QString &key)
{
    // With variant A, the key X\Y becomes Variants\A\X\Y if that is valid there, else it stays
    // X\Y.
    return IsVariantKeyValid(key, ReadVariant) ? VariantKey(ReadVariant, key) : key;
}

QString TVakConfig::MapWriteKey(const QString &key)
{
    if (WriteVariant.isEmpty())
        return key;
    // Mapping for a write can itself write to the store. Without the mark, later reads would pass
    // over the new value and take the common one.
    if (!IsVariantKeyValid(key, WriteVariant))
        MarkVariantKeyValid(key, WriteVariant);
    return VariantKey(WriteVariant, key);
}

void TVakConfig::MarkVariantKeyValid(const QString &key, const QString &variant)
{
    // Goes to the store directly, because the facade's own WriteAttribute would call MapWriteKey
    // and come back here.
    Store().WriteAttribute(VariantKey(variant, key), validAttribute, u"true"_s);
}

bool TVakConfig::IsVariantKeyValid(const QString &key, const QString &variant)
{
    return !variant.isEmpty() && Store().HasAttributeOnPath(VariantKey(variant, key), validAttribute, u"true"_s);
}

void TVakConfig::PruneVariantKeys(const QString &key)
{
    const QScopedValueRollback noRead(ReadVariant, QString());
    const QScopedValueRollback noWrite(WriteVariant, QString());
    const auto prune = [this](const auto &self, const QString &branch) -> void {
        // A marked branch stays whole, including children without a mark of their own.
        if (Store().ReadAttribute(branch, validAttribute) == "true"_L1)
            return;
        for (const QString &child : Store().ReadSubKeys(branch))
            self(self, branch + u'\\' + child);
        // The children are read again because the recursion may have deleted some. If one of two
        // children is valid, the other goes and the parent stays.
        if (Store().ReadSubKeys(branch).isEmpty())
            Store().DeleteKey(branch);
    };
    prune(prune, key);
}

QStringList TVakConfig::ReadStringListAllVariants(const QString &key)
{
    QStringList result = ReadStringList(key);
    // Read before the loop changes ReadVariant, since GetVariants also maps its key.
    const QStringList variants = GetVariants();
    const QScopedValueRollback restore(ReadVariant);
    for (const QString &variant : variants) {
        ReadVariant = variant;
        // A variant without a valid key yields the common list here, so common entries can join
        // the result too. From a, b and then b, c comes a, b, c.
        for (const QString &entry : ReadStringList(key)) {
            if (!result.contains(entry))
                result << entry;
        }
    }
    return result;
}

void TVakConfig::DeleteKeyInAllVariants(const QString &key)
{
    const QStringList variants = GetVariants();
    // The keys below are already full variant paths, which an active WriteVariant would prefix
    // again. The common key is not deleted.
    const QScopedValueRollback noWrite(WriteVariant, QString());
    for (const QString &variant : variants)
        DeleteKey(VariantKey(variant, key));
}

void TVakConfig::ResetCaches(bool notify)
{
    ++m_cacheGeneration;
    m_description.reset();
    m_partsLists = {};
    if (notify)
        Store().NotifyChanged();
    // Comes after the notification, so that CheckChangeId does not take a change id set by it for
    // someone else's change.
    Store().SetChangeId(Store().GetCurrentChangeId());
}

void TVakConfig::CheckChangeId()
{
    // The change is already known to the store, so only the caches are dropped and no new
    // notification is sent.
    if (Store().GetChangeId() != Store().GetCurrentChangeId())
        ResetCaches(false);
}

bool TVakConfig::IsSubtreeEqual(const QString &keyA, const QString &keyB)
{
    // Equal starting values keep two keys from differing by chance where no type is read.
    int typeA = -1;
    int typeB = -1;
    QString valueA;
    QString valueB;
    ReadRawData(keyA, typeA, valueA);
    ReadRawData(keyB, typeB, valueB);
    if (typeA != typeB || valueA != valueB)
        return false;

    // Sorting makes the order of attributes and subkeys irrelevant: A, B equals B, A.
    const auto sorted = [](QStringList list) {
        list.sort();
        return list;
    };
    if (sorted(ReadAttributeList(keyA)) != sorted(ReadAttributeList(keyB)))
        return false;
    const QStringList children = sorted(ReadSubKeys(keyA));
    // The names are compared first, so the recursion only meets children that both sides have.
    return children == sorted(ReadSubKeys(keyB)) && std::ranges::all_of(children, [&](const QString &child) {
               return IsSubtreeEqual(keyA + u'\\' + child, keyB + u'\\' + child);
           });
}
