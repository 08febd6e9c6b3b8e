#include "base/registry_store.h"

#include "base/damaged_file.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/wide_text.h"

// All keys of a root by their whole path in upper case, parents included, and their values by their name in upper case.
struct RegistryKeys {
    struct NamedValue {
        QString name;
        QVariant value;
    };
    struct Key {
        QString path;
        QMap<QString, NamedValue> values;
    };
    QMap<QString, Key> keys;

    const Key *Find(const QString &path) const
    {
        const auto key = keys.find(UpperCaseText(path));
        return key == keys.end() ? nullptr : &*key;
    }

    Key &FindOrNew(const QString &path)
    {
        const qsizetype parentEnd = path.lastIndexOf(u'\\');
        if (parentEnd > 0 && !Find(path))
            FindOrNew(path.left(parentEnd));
        Key &key = keys[UpperCaseText(path)];
        if (key.path.isEmpty())
            key.path = path;
        return key;
    }
};

namespace
{
QJsonValue ToJson(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QStringList:
        return QJsonArray::fromStringList(value.toStringList());
    case QMetaType::QByteArray:
        return QJsonObject{{"bytes", QString::fromLatin1(value.toByteArray().toHex())}};
    case QMetaType::Int:
    case QMetaType::UInt:
        return qint64(quint32(value.toLongLong()));
    default:
        return value.toString();
    }
}

QVariant FromJson(const QJsonValue &json)
{
    switch (json.type()) {
    case QJsonValue::Array:
        return json.toVariant().toStringList();
    case QJsonValue::Object:
        return QByteArray::fromHex(json["bytes"].toString().toLatin1());
    case QJsonValue::Double:
        return quint32(json.toInteger());
    default:
        return json.toString();
    }
}

// The file is one object with an object of values for the path of each key. Nothing for a damaged one.
std::optional<RegistryKeys> Load(const QString &fileName)
{
    RegistryKeys result;
    if (!QFile::exists(fileName))
        return result;
    const QJsonDocument document = QJsonDocument::fromJson(OpenFileForReading(fileName)->readAll());
    if (!document.isObject())
        return std::nullopt;
    const QJsonObject root = document.object();
    for (auto key = root.begin(); key != root.end(); ++key) {
        RegistryKeys::Key &entry = result.FindOrNew(key.key());
        const QJsonObject values = key->toObject();
        for (auto value = values.begin(); value != values.end(); ++value)
            entry.values[UpperCaseText(value.key())] = {value.key(), FromJson(*value)};
    }
    return result;
}

// Settings are asked for row by row and hardly ever change, so what was read last is kept.
RegistryKeys LoadToRead(const QString &fileName)
{
    static QMutex mutex;
    static QHash<QString, std::pair<FileStamp, RegistryKeys>> known;

    const FileStamp stamp = FileStamp::Of(fileName);
    const QMutexLocker lock(&mutex);
    const auto last = known.constFind(fileName);
    if (last != known.cend() && last->first == stamp)
        return last->second;
    RegistryKeys keys;
    try {
        keys = Load(fileName).value_or(RegistryKeys());
    } catch (const CVException &e) {
        qWarning("%s", e.what());
    }
    // The stamp of a file that was written just now may come again.
    constexpr qint64 settledNs = 1'000'000'000;
    if (QDateTime::currentMSecsSinceEpoch() * 1'000'000 - stamp.modified > settledNs)
        known[fileName] = {stamp, keys};
    return keys;
}

void Save(const RegistryKeys &keys, const QString &fileName)
{
    QJsonObject root;
    for (const RegistryKeys::Key &key : keys.keys) {
        QJsonObject values;
        for (const RegistryKeys::NamedValue &value : key.values)
            values[value.name] = ToJson(value.value);
        root[key.path] = values;
    }
    ReplaceAtomically(fileName, QJsonDocument(root).toJson());
}
} // namespace

RegistryStore::RegistryStore() : m_folder(PathMap::DataFolder() + u"/registry"_s) {}

RegistryStore &RegistryStore::Instance()
{
    static RegistryStore instance;
    return instance;
}

void RegistryStore::SetFolder(const QString &nativeFolder)
{
    Instance().m_folder = nativeFolder;
}

QString RegistryStore::FileName(Root root) const
{
    static constexpr const char *names[] = {"ClassesRoot",     "CurrentUser",   "LocalMachine", "Users",
                                            "PerformanceData", "CurrentConfig", "DynData"};
    return m_folder + u'/' + QLatin1String(names[root - ClassesRoot]) + u".json"_s;
}

bool RegistryStore::KeyExists(Root root, const QString &key) const
{
    return key.isEmpty() || LoadToRead(FileName(root)).Find(key);
}

std::optional<RegistryStore::Value> RegistryStore::Read(Root root, const QString &key, const QString &name) const
{
    const RegistryKeys keys = LoadToRead(FileName(root));
    if (const RegistryKeys::Key *found = keys.Find(key)) {
        const auto value = found->values.find(UpperCaseText(name));
        if (value != found->values.end())
            return value->value;
    }
    return std::nullopt;
}

QStringList RegistryStore::ValueNames(Root root, const QString &key) const
{
    QStringList names;
    const RegistryKeys keys = LoadToRead(FileName(root));
    if (const RegistryKeys::Key *found = keys.Find(key)) {
        for (const RegistryKeys::NamedValue &value : found->values)
            names << value.name;
    }
    return names;
}

QStringList RegistryStore::SubKeys(Root root, const QString &key) const
{
    QStringList names;
    const QString parent = key.isEmpty() ? key : key + u'\\';
    for (const RegistryKeys::Key &candidate : LoadToRead(FileName(root)).keys) {
        const bool isBelow = candidate.path.size() > parent.size() &&
                             SameTextNoCase(QStringView(candidate.path).left(parent.size()), parent);
        if (isBelow && candidate.path.indexOf(u'\\', parent.size()) < 0)
            names << candidate.path.mid(parent.size());
    }
    return names;
}

void RegistryStore::Change(Root root, const std::function<bool(RegistryKeys &)> &change)
{
    const QString fileName = FileName(root);
    QDir().mkpath(m_folder);
    const auto lock = LockWithTimeOut(fileName, FileLock::Exclusive, false);
    std::optional<RegistryKeys> keys = Load(fileName);
    if (!keys) {
        PutDamagedFileAside(fileName, u"!!Die Einstellungen des Programms waren nicht lesbar und beginnen neu."_s);
        keys.emplace();
    }
    if (change(*keys))
        Save(*keys, fileName);
}

void RegistryStore::CreateKey(Root root, const QString &key)
{
    Change(root, [&](RegistryKeys &keys) {
        const bool isNew = !keys.Find(key);
        keys.FindOrNew(key);
        return isNew;
    });
}

void RegistryStore::Write(Root root, const QString &key, const QString &name, const Value &value)
{
    Change(root, [&](RegistryKeys &keys) {
        RegistryKeys::NamedValue &entry = keys.FindOrNew(key).values[UpperCaseText(name)];
        const bool isNew = !entry.value.isValid();
        if (isNew)
            entry.name = name;
        return std::exchange(entry.value, value) != value || isNew;
    });
}

bool RegistryStore::DeleteValue(Root root, const QString &key, const QString &name)
{
    bool found = false;
    Change(root, [&](RegistryKeys &keys) {
        found = keys.Find(key) && keys.FindOrNew(key).values.remove(UpperCaseText(name)) > 0;
        return found;
    });
    return found;
}

bool RegistryStore::DeleteKey(Root root, const QString &key)
{
    bool found = false;
    Change(root, [&](RegistryKeys &keys) {
        const QString path = UpperCaseText(key);
        found = keys.keys.removeIf(
                    [&](const auto &entry) { return entry.key() == path || entry.key().startsWith(path + u'\\'); }) > 0;
        return found;
    });
    return found;
}
