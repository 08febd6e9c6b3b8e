/*
 * Keeps an XML configuration file in memory as a tree and in step with the copy on disk. The read
 * methods go through CheckReload, which compares the file's stamp with that of the loaded state
 * and parses the file again when they differ. The write methods pack their work into a function on
 * the tree and hand it to Apply, which passes it to ChangeFile at once or, inside a bracket, runs
 * it on the tree and keeps it until the outermost EndCache. ChangeFile takes the lock, loads a
 * newer state if there is one, runs the functions on it and saves. Values are stored as text
 * behind a type letter.
 */
#include "config/config_file.h"

#include "base/damaged_file.h"
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/config_native.h"
#include "config/language_table.h"

#include <filesystem>

namespace
{
constexpr int CheckIntervalMs = 1000;
// Also reread without a sign of change: times of files on network drives cannot be relied on.
constexpr int MaxFailedChecks = 5;
// A file of exactly this size still gets no backup, as Save asks for more.
constexpr qint64 SmallestBackedUpFile = 500;

// The position of a letter is the type number of ReadRawData and WriteRawData: 0 text, 1 integer,
// 2 truth value, 3 list. The order must stay, as callers pass these numbers.
constexpr char16_t TypeLetters[] = u"sibl";

QString EncodeListItem(QString item)
{
    // The "#" has to go first: "a|b" becomes "a#007Cb", while in the other order the new "#" would
    // be encoded again, to "a#0023007Cb".
    return item.replace(u'#', u"#0023"_s).replace(u'|', u"#007C"_s);
}

// "#" and four hexadecimal digits stand for a character.
QString DecodeListItem(QStringView item)
{
    QString text;
    for (qsizetype i = 0; i < item.size(); ++i) {
        bool valid = false;
        // Four more characters must follow: in "#007C" the index 0 + 4 is still below the size 5.
        // A "#" without four hexadecimal digits behind it stays in the text as it is.
        if (item[i] == u'#' && i + 4 < item.size()) {
            const QStringView digits = item.sliced(i + 1, 4);
            // isxdigit is defined for the values of an unsigned char, so other characters are
            // sorted out before the call.
            valid = std::all_of(digits.begin(), digits.end(),
                                [](QChar ch) { return ch < u'\x80' && isxdigit(ch.unicode()); });
            if (valid)
                text += QChar(digits.toUShort(nullptr, 16));
        }
        if (valid)
            i += 4;
        else
            text += item[i];
    }
    return text;
}
} // namespace

std::function<void(const QStringList &)> ShowXmlErrors = [](const QStringList &errors) {
    UserInteraction::Current().ShowWithDetails(TranslateWideText(u"!!Fehlerinformation aus Konfigurationsdatei"_s) +
                                                   "\r\n"_L1 + errors.value(0),
                                               mtError, {.lines = errors});
};

bool IsWholeConfigFile(const QString &fileName)
{
    if (!IsExistingFile(fileName))
        return false;
    TCVKConnector tree;
    QStringList errors;
    return tree.LoadFromStream(*OpenFileForReading(fileName), errors, PathMap::ToNative(fileName));
}

void PutAsideWhenDamaged(const QString &fileName)
{
    const bool isEmpty = QueryFileSize(fileName) <= 0; // as a full disk leaves it: nothing to keep
    if (!isEmpty && !IsWholeConfigFile(fileName))
        PutDamagedFileAside(PathMap::ToNative(fileName),
                            u"!!Ihre Einstellungen zu diesem Katalog waren nicht lesbar und beginnen neu."_s);
}

TVakConfigXMLFast::TVakConfigXMLFast()
{
    m_accessLog.Prefix = u"AccessCVK"_s;
    m_accessLog.Directory = PathMap::FromNative(PathMap::DataFolder() + "/Log"_L1);
    m_accessLog.IsOptional = true;
}

TVakConfigXMLFast::~TVakConfigXMLFast()
{
    if (m_cacheDepth == 0)
        return;
    // One EndCache then closes however many brackets are still open and writes what they
    // collected. An exception must not leave a destructor, as it would end the program.
    m_cacheDepth = 1;
    try {
        EndCache();
    } catch (const std::exception &e) {
        qWarning("%s could not be saved: %s", qUtf8Printable(m_fileName), qUtf8Printable(GetExceptionTextW(e)));
    }
}

void TVakConfigXMLFast::AssignFile(const QString &fileName)
{
    // Nothing of the previous file may reach the new one: changes of an open bracket are dropped
    // unwritten, and with the depth at 0 a later EndCache does nothing. The count of foreign
    // states goes on, so it does not fall for those who compare it.
    m_fileName = fileName;
    m_tree.Reset();
    m_pending.clear();
    m_pendingChanged = false;
    m_stamp = {};
    m_cacheDepth = 0;
    m_lastLoad.invalidate();
    m_lastCheck.invalidate();
    if (FileStamp::Of(fileName).Exists())
        CheckAndLoad();
}

bool TVakConfigXMLFast::IsReadOnly() const
{
    return IsFileWriteProtected(m_fileName, true);
}

int TVakConfigXMLFast::ForeignStates()
{
    // Looks at the file first, so that asking for the number is enough to notice a change. Inside
    // a bracket the number stands still.
    CheckReload();
    return m_foreignStates;
}

void TVakConfigXMLFast::CheckAndLoad()
{
    if (m_fileName.isEmpty())
        return;
    const FileStamp stamp = FileStamp::Of(m_fileName);
    if (stamp.Exists()) {
        const auto file = FileOpenWithTimeOut(m_fileName, false, true);
        Parse(file->Device(), stamp);
        // Parsing replaced the tree, so the changes of an open bracket are made again; otherwise
        // reads inside it would lose them.
        for (const Change &change : m_pending)
            change(m_tree);
        m_failedChecks = 0;
    } else {
        ++m_failedChecks;
        // A file that was never loaded is created with its version alone. Once there was a state,
        // a missing file leaves the tree as it is, so the settings stay readable while, for
        // example, a drive is away.
        if (!m_lastLoad.isValid()) {
            m_tree.Reset();
            m_tree.WriteAttribute({}, u"Version"_s, u"1.1"_s);
            // No changes, but "applied", which makes ChangeFile save the new tree. If another
            // program has created the file in the meantime, that one is loaded instead and nothing
            // is written.
            ChangeFile({}, true);
        }
    }
    // Also after a failed check, so CheckReload tries a missing file again only when
    // MaxConfigAgeMs has passed. BeginCache compares the stamps itself and can come sooner.
    m_lastLoad.start();
    // Reached by the fifth missing file without a load or save in between. Counting starts again,
    // so the message does not come back with the very next check.
    if (m_failedChecks >= MaxFailedChecks) {
        m_failedChecks = 0;
        const QString message = TranslateWideText(u"!!Katalogprojekt nicht lesbar! Anwendung wird beendet"_s);
        ShowErrorBox(message);
        UserInteraction::Current().RequestClose(message);
    }
}

// The stamp was taken before reading: should the file change meanwhile, it is read once more, and no change is missed.
void TVakConfigXMLFast::Parse(QIODevice &device, const FileStamp &stamp)
{
    QStringList errors;
    if (!m_tree.LoadFromStream(device, errors, PathMap::ToNative(m_fileName))) {
        // The details appear once for a damaged state, however often it is read; the exception
        // comes every time. As m_stamp keeps its old value, a repaired file is noticed.
        if (std::exchange(m_shownDamage, stamp) != stamp)
            ShowXmlErrors(errors);
        throw CVException(TranslateWideText(u"!!Fehler in Datei:"_s) + u' ' + UniExtractFileName(m_fileName));
    }
    // Save sets m_stamp itself, so own writes do not count here, nor does rereading an unchanged
    // file because of its age.
    if (std::exchange(m_stamp, stamp) != stamp)
        ++m_foreignStates;
}

void TVakConfigXMLFast::CheckReload()
{
    // Inside a bracket the tree must not change between two reads. Outside, reads within a second
    // of the last check are answered from memory without touching the disk.
    if (m_fileName.isEmpty() || m_cacheDepth > 0 || (m_lastCheck.isValid() && !m_lastCheck.hasExpired(CheckIntervalMs)))
        return;
    const FileStamp stamp = FileStamp::Of(m_fileName);
    if ((stamp.Exists() && stamp != m_stamp) || !m_lastLoad.isValid() || m_lastLoad.hasExpired(MaxConfigAgeMs))
        CheckAndLoad();
    // Not reached when loading throws, so the next read tries again at once.
    m_lastCheck.start();
}

void TVakConfigXMLFast::Apply(Change change)
{
    // The change runs on the tree right away, so later reads in the bracket see it, and is kept
    // for a second run should the file turn out to be newer.
    if (m_cacheDepth > 0) {
        // Also what changes nothing here: it may on a newer state, where all that belongs together must arrive.
        m_pendingChanged |= change(m_tree);
        m_pending.push_back(std::move(change));
        return;
    }
    // Without this the change would start from an empty tree, and a new file would lack its
    // version.
    if (!m_lastLoad.isValid())
        CheckAndLoad();
    ChangeFile({std::move(change)}, false);
}

// applied: the tree has the changes already. When the file is no longer the one that they were made on, they are made
// again on the new one.
void TVakConfigXMLFast::ChangeFile(const std::vector<Change> &changes, bool applied)
{
    if (m_fileName.isEmpty()) {
        for (size_t i = 0; i < changes.size() && !applied; ++i)
            changes[i](m_tree);
        return;
    }
    // Changes to a write-protected file are dropped. Those already in the tree are undone by
    // loading the file again, so that reads do not show what was never saved.
    if (FileStamp::Of(m_fileName).Exists() && IsReadOnly()) {
        if (applied)
            CheckAndLoad();
        return;
    }
    const auto lock = LockWithTimeOut(m_fileName, FileLock::Exclusive, true, &m_accessLog);
    try {
        // Taken under the lock, which is held to the end of the method: comparing, reading,
        // changing and saving form one step for all who use the lock.
        const FileStamp stamp = FileStamp::Of(m_fileName);
        if (stamp.Exists() && stamp != m_stamp) {
            Parse(*OpenFileForReading(m_fileName), stamp);
            applied = false;
        }
        // Changes applied before count as a reason to save. After a reload they are gone from the
        // tree, and what they do to the new state decides.
        bool changed = applied;
        if (!applied) {
            // The operator |= runs every change; with || those after the first success would be
            // skipped.
            for (const Change &change : changes)
                changed |= change(m_tree);
        }
        if (changed)
            Save();
    } catch (...) {
        // What is not in the file must not be read from the tree.
        m_stamp = {};
        // The empty stamp makes the next check load an existing file again, and without a last
        // check it does not wait for the interval.
        m_lastCheck.invalidate();
        throw;
    }
}

// The file is about to be replaced as a whole, so the backup can take over its content instead of copying it. No backup
// is no reason not to save.
void TVakConfigXMLFast::KeepBackup() const
{
    // Resolves symbolic links, so that the backup holds the content and not another link to the
    // place that is about to be replaced.
    const std::filesystem::path file = QFileInfo(PathMap::ToNative(m_fileName)).canonicalFilePath().toStdString();
    const std::filesystem::path backup = PathMap::ToNative(ReplaceFileExtension(m_fileName, u".~cvk"_s)).toStdString();
    std::error_code error;
    // A hard link cannot be created over an existing name. Where the file system knows no hard
    // links, the copy below takes over; errors go to the code instead of being thrown.
    std::filesystem::remove(backup, error);
    std::filesystem::create_hard_link(file, backup, error);
    if (error)
        std::filesystem::copy_file(file, backup, error);
}

// Some delete what they write anew, and end with what was there before.
static bool FileHolds(const QString &fileName, const QByteArray &content)
{
    // The size comes first, so a file of another length need not be read.
    return FileStamp::Of(fileName).size == content.size() && OpenFileForReading(fileName)->readAll() == content;
}

void TVakConfigXMLFast::Save()
{
    const QByteArray content = m_tree.ToByteArray();
    // Leaving an equal file alone also leaves its stamp, so other programs see no reason to load
    // it again.
    if (FileHolds(m_fileName, content))
        return;
    if (UpperCaseText(UniExtractFileExt(m_fileName)) == ".CVK"_L1 &&
        FileStamp::Of(m_fileName).size > SmallestBackedUpFile)
        KeepBackup();
    ReplaceAtomically(m_fileName, content);
    // Without the new stamp the next check would take the own write for a foreign one.
    m_stamp = FileStamp::Of(m_fileName);
    m_lastLoad.start();
    m_failedChecks = 0;
}

void TVakConfigXMLFast::BeginCache()
{
    // Checks without regard to the interval, because CheckReload rests until the bracket closes.
    // If loading throws, the depth is not raised and there is nothing to close.
    if (m_cacheDepth == 0 && (!m_lastLoad.isValid() || FileStamp::Of(m_fileName) != m_stamp))
        CheckAndLoad();
    ++m_cacheDepth;
}

void TVakConfigXMLFast::EndCache()
{
    if (m_cacheDepth == 0 || --m_cacheDepth > 0)
        return;
    // Emptied before writing: a reload in ChangeFile would otherwise run the same changes on the
    // tree again. They are also gone when writing fails.
    const std::vector<Change> changes = std::exchange(m_pending, {});
    if (std::exchange(m_pendingChanged, false))
        ChangeFile(changes, true);
}

// The text of the element with its type letter.
QString TVakConfigXMLFast::RawValue(const QString &key)
{
    CheckReload();
    return TrimConfigText(m_tree.ReadText(key)).toString();
}

QString TVakConfigXMLFast::ReadString(const QString &key, const QString &defaultValue)
{
    const QString raw = RawValue(key);
    // A value of another type gives the default, "i5" for instance. A lone "s" is an existing
    // empty text and does not.
    return raw.startsWith(u's') ? raw.mid(1) : defaultValue;
}

int TVakConfigXMLFast::ReadInteger(const QString &key, int defaultValue)
{
    const QString raw = RawValue(key);
    const QStringView digits = QStringView(raw).mid(1);
    return raw.startsWith(u'i') && IsIntegerText(digits) ? digits.toInt() : defaultValue;
}

bool TVakConfigXMLFast::ReadBool(const QString &key, bool defaultValue)
{
    const QString raw = RawValue(key);
    // Whatever follows the "b", anything but exactly "False" is true, even "bfalse".
    return raw.startsWith(u'b') ? raw != "bFalse"_L1 : defaultValue;
}

QStringList TVakConfigXMLFast::ReadStringList(const QString &key)
{
    const QString raw = RawValue(key);
    QStringList list;
    // A lone "l" is the empty list, while "ls" holds one empty item.
    if (!raw.startsWith(u'l') || raw.size() == 1)
        return list;
    for (const QStringView item : QStringView(raw).sliced(1).split(u'|'))
        list.append(DecodeListItem(item.mid(1)));
    // A closing separator adds no item: "lsa|sb|" gives "a" and "b". WriteStringList does not
    // produce it, as its items begin with a letter.
    if (raw.endsWith(u'|'))
        list.removeLast();
    return list;
}

bool TVakConfigXMLFast::ReadRawData(const QString &key, int &type, QString &value)
{
    const QString raw = RawValue(key);
    if (raw.isEmpty())
        return false;
    // Set even when the letter is unknown and the result is false; type then keeps what the caller
    // had in it.
    value = raw.mid(1);
    const qsizetype letter = QStringView(TypeLetters).indexOf(raw[0]);
    if (letter < 0)
        return false;
    type = int(letter);
    return true;
}

void TVakConfigXMLFast::WriteRawData(const QString &key, int type, const QString &value)
{
    // Index 4 would be the terminating null of TypeLetters. A list has to arrive here already
    // encoded and joined.
    if (type < 0 || type > 3)
        throw CVException(u"Unbekannter Typ in TVakConfigXMLFast.WriteRawData"_s);
    Apply([key, text = TypeLetters[type] + value](TCVKConnector &tree) { return tree.WriteText(key, text); });
}

void TVakConfigXMLFast::WriteString(const QString &key, const QString &value)
{
    WriteRawData(key, 0, value);
}

void TVakConfigXMLFast::WriteInteger(const QString &key, int value)
{
    WriteRawData(key, 1, QString::number(value));
}

void TVakConfigXMLFast::WriteBool(const QString &key, bool value)
{
    WriteRawData(key, 2, value ? u"True"_s : u"False"_s);
}

void TVakConfigXMLFast::WriteStringList(const QString &key, const QStringList &list)
{
    QStringList items;
    for (const QString &item : list)
        items.append(u's' + EncodeListItem(item));
    WriteRawData(key, 3, items.join(u'|'));
}

QString TVakConfigXMLFast::ReadAttribute(const QString &key, const QString &name)
{
    CheckReload();
    return m_tree.ReadAttribute(key, name);
}

void TVakConfigXMLFast::WriteAttribute(const QString &key, const QString &name, const QString &value)
{
    // Captures copies, since in a bracket the change runs again after the caller's arguments may
    // be gone.
    Apply([=](TCVKConnector &tree) { return tree.WriteAttribute(key, name, value); });
}

int TVakConfigXMLFast::ReadIntegerAttribute(const QString &key, const QString &name, int defaultValue)
{
    const QString value = ReadAttribute(key, name);
    return IsIntegerText(value) ? value.toInt() : defaultValue;
}

bool TVakConfigXMLFast::ReadBoolAttribute(const QString &key, const QString &name, bool defaultValue)
{
    const QString value = ReadAttribute(key, name);
    return value.isEmpty() ? defaultValue : TextToBool(value);
}

double TVakConfigXMLFast::ReadVersion()
{
    const QString version = ReadAttribute({}, u"Version"_s);
    // A file that names no version counts as 1.0; files created here start with 1.1.
    return version.isEmpty() ? 1.0 : TextToFloatDot(version);
}

void TVakConfigXMLFast::WriteVersion(double value)
{
    WriteAttribute({}, u"Version"_s, FloatToTextDot(value));
}

void TVakConfigXMLFast::WriteProgVersion(const QString &version)
{
    WriteAttribute({}, u"ProgVersion"_s, version);
}

int TVakConfigXMLFast::ReadRectCount(const QString &key)
{
    return ReadIntegerAttribute(ChildKey(key, u"Rect"_s), u"Count"_s, -1);
}

QList<QRect> TVakConfigXMLFast::ReadRects(const QString &key)
{
    QList<QRect> rects;
    // "Count" holds the last index, not the number: 1 means TRect0 and TRect1. A missing one gives
    // -1, and the loop does not run.
    const int last = ReadRectCount(key);
    for (int i = 0; i <= last; ++i) {
        const QString rectKey = ChildKey(key, u"Rect\\TRect"_s + QString::number(i));
        const int left = ReadIntegerAttribute(rectKey, u"Left"_s, 0);
        const int top = ReadIntegerAttribute(rectKey, u"Top"_s, 0);
        rects.append(QRect(left, top, ReadIntegerAttribute(rectKey, u"Right"_s, 0) - left,
                           ReadIntegerAttribute(rectKey, u"Bottom"_s, 0) - top));
    }
    return rects;
}

void TVakConfigXMLFast::WriteRects(const QString &key, const QList<QRect> &rects)
{
    // One single change, so that old and new rectangles cannot mix when it is repeated on a newer
    // file. Deleting first removes the surplus of a longer list.
    Apply([rectKey = ChildKey(key, u"Rect"_s), rects](TCVKConnector &tree) {
        tree.DeleteNode(rectKey);
        // Also creates the node that the loop then looks up. An empty list leaves -1.
        tree.WriteAttribute(rectKey, u"Count"_s, QString::number(rects.size() - 1));
        for (qsizetype i = 0; i < rects.size(); ++i) {
            TCVKNodeElement &node = tree.FindNode(rectKey)->AddChildNamed(u"TRect"_s + QString::number(i));
            node.SetAttribute(u"Top"_s, QString::number(rects[i].y()));
            node.SetAttribute(u"Left"_s, QString::number(rects[i].x()));
            // QRect::right() would be one less: x 10 and width 100 are stored as 110, and
            // ReadRects subtracts 10 again.
            node.SetAttribute(u"Right"_s, QString::number(rects[i].x() + rects[i].width()));
            node.SetAttribute(u"Bottom"_s, QString::number(rects[i].y() + rects[i].height()));
        }
        // Reported as a change even if the rectangles are the same; Save compares the content with
        // the file.
        return true;
    });
}

bool TVakConfigXMLFast::KeyExists(const QString &key)
{
    CheckReload();
    return m_tree.NodeExists(key);
}

QStringList TVakConfigXMLFast::ReadSubKeys(const QString &key)
{
    CheckReload();
    return m_tree.GetChildNames(key);
}

QStringList TVakConfigXMLFast::ReadSubKeysRecursive(const QString &key)
{
    CheckReload();
    QStringList paths;
    // The paths start below key, and a parent stands before its children. A missing key gives an
    // empty list.
    const std::function<void(const TCVKNodeElement &, const QString &)> visit = [&](const TCVKNodeElement &node,
                                                                                    const QString &path) {
        for (const auto &child : node.Children()) {
            const QString childPath = ChildKey(path, child->Name());
            paths.append(childPath);
            visit(*child, childPath);
        }
    };
    if (const TCVKNodeElement *node = m_tree.FindNode(key))
        visit(*node, {});
    return paths;
}

QStringList TVakConfigXMLFast::ReadAttributeList(const QString &key)
{
    CheckReload();
    QStringList lines;
    if (const TCVKNodeElement *node = m_tree.FindNode(key)) {
        for (const auto &[name, value] : node->Attributes())
            lines.append(name + u'|' + value);
    }
    return lines;
}

bool TVakConfigXMLFast::HasAttributeOnPath(const QString &key, const QString &name, const QString &value)
{
    CheckReload();
    return m_tree.HasAttributeOnPath(key, name, value);
}

void TVakConfigXMLFast::DeleteKey(const QString &key)
{
    Apply([key](TCVKConnector &tree) { return tree.DeleteNode(key); });
}

void TVakConfigXMLFast::DeleteAttribute(const QString &key, const QString &name)
{
    Apply([=](TCVKConnector &tree) { return tree.DeleteAttribute(key, name); });
}

void TVakConfigXMLFast::DeleteValue(const QString &key)
{
    Apply([key](TCVKConnector &tree) { return tree.ClearText(key); });
}

void TVakConfigXMLFast::WriteSubKeys(const QString &key, const QStringList &names)
{
    // Checked before Apply, so a name that is refused by an exception leaves the tree untouched.
    for (const QString &name : names)
        CheckConfigName(name);
    Apply([key, names](TCVKConnector &tree) {
        bool changed = false;
        // An empty list does not create the key; it merely removes the children of an existing
        // one.
        TCVKNodeElement *node = names.isEmpty() ? tree.FindNode(key) : &tree.FindOrCreateNode(key, changed);
        if (!node)
            return false;
        for (const QString &name : names) {
            // Children already there keep their content, and a name given twice is added once.
            if (!node->FindChild(name)) {
                node->AddChildNamed(name);
                changed = true;
            }
        }
        const QSet<QString> kept(names.begin(), names.end());
        // KeepChildren must stand on the left: behind a true "changed" it would be skipped, and
        // the surplus children would remain.
        return node->KeepChildren([&](const QString &name) { return kept.contains(name); }) || changed;
    });
}

void TVakConfigXMLFast::CopyFrom(TVakConfigXMLFast &source, const QString &key)
{
    source.CheckReload();
    const TCVKNodeElement *node = source.m_tree.FindNode(key);
    // The clone holds the source as it is now, whatever happens to it before the change runs
    // again. It is shared because std::function needs something that can be copied.
    Apply([key, copy = std::shared_ptr(node ? node->Clone() : nullptr)](TCVKConnector &tree) {
        bool changed = false;
        // If the source lacks the key, nothing is created and an existing target loses its
        // children.
        TCVKNodeElement *target = copy ? &tree.FindOrCreateNode(key, changed) : tree.FindNode(key);
        if (!target)
            return false;
        target->KeepChildren([](const QString &) { return false; });
        if (copy)
            target->Merge(*copy);
        return true;
    });
}

QStringList TVakConfigXMLFast::ExtractTexte(const QStringList &languages)
{
    QStringList lines;
    const QStringList codes = languages.isEmpty() ? BuiltInLanguageCodes() : languages;
    const std::function<void(const QString &)> visit = [&](const QString &key) {
        // A node marked "ML" holds one text with a child for each language; the search ends there
        // and goes deeper everywhere else.
        if (m_tree.ReadAttribute(key, u"CVSP"_s) != "ML"_L1) {
            for (const QString &child : m_tree.GetChildNames(key))
                visit(ChildKey(key, child));
            return;
        }
        if (m_tree.ReadAttribute(key, u"GUID"_s).isEmpty())
            WriteAttribute(key, u"GUID"_s, NewGuidText());
        // In the bracket a new GUID is already in the tree, so it can be read back here.
        const QString id = m_tree.ReadAttribute(key, u"GUID"_s);
        for (const QString &code : codes)
            lines.append(key + u':' + id + u'\t' + code + u'\t' + ReadString(ChildKey(key, code)));
    };
    // Brings the tree up to date and holds it still during the walk, which reads m_tree directly,
    // and saves all new GUIDs together.
    ConfigCache cache(*this);
    visit({});
    cache.Finish();
    return lines;
}
