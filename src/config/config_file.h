#pragma once

#include "base/logs.h"
#include "base/shared_file.h"
#include "config/config_tree.h"

#include <QElapsedTimer>
#include <QRect>

#include <functional>

// Shows the errors of a damaged configuration file. The forms put their window here; without it the lines go through
// UserInteraction.
extern std::function<void(const QStringList &errors)> ShowXmlErrors;

// False for a missing file and for a damaged one, whose errors nobody sees.
bool IsWholeConfigFile(const QString &fileName);
// A damaged file with the user's settings would keep the catalogue from opening: it gets another name, and he reads
// where it lies.
void PutAsideWhenDamaged(const QString &fileName);

// After this time a file is read again also without a sign of change.
inline constexpr int MaxConfigAgeMs = 600 * 1000;

// One configuration file that several programs read and write at the same time. Every change is made under the file's
// lock on what is on the disk at that moment, so no program undoes another's changes; inside a cache bracket the
// changes are collected and made all together at its end. Used from the user-interface thread.
class TVakConfigXMLFast
{
public:
    TVakConfigXMLFast();
    ~TVakConfigXMLFast();

    // Loads the file when it exists; a missing one is created by the first read or write. Without a name the settings
    // are only kept in memory.
    void AssignFile(const QString &fileName);
    const QString &FileName() const { return m_fileName; }
    void CheckAndLoad();
    void RefreshDom() { CheckAndLoad(); }
    // Also when only its folder is: saving replaces the file.
    bool IsReadOnly() const;
    // Grows whenever the file was read in a state that this object did not write.
    int ForeignStates();
    void BeginCache();
    // Writes the file when the bracket was the outermost one and something changed. Without an open bracket: nothing.
    void EndCache();

    QString ReadString(const QString &key, const QString &defaultValue = {});
    int ReadInteger(const QString &key, int defaultValue);
    bool ReadBool(const QString &key, bool defaultValue);
    QStringList ReadStringList(const QString &key);
    bool ReadRawData(const QString &key, int &type, QString &value);
    void WriteString(const QString &key, const QString &value);
    void WriteInteger(const QString &key, int value);
    void WriteBool(const QString &key, bool value);
    void WriteStringList(const QString &key, const QStringList &list);
    void WriteRawData(const QString &key, int type, const QString &value);

    QString ReadAttribute(const QString &key, const QString &name);
    void WriteAttribute(const QString &key, const QString &name, const QString &value);
    int ReadIntegerAttribute(const QString &key, const QString &name, int defaultValue);
    bool ReadBoolAttribute(const QString &key, const QString &name, bool defaultValue);
    double ReadVersion();
    void WriteVersion(double value);
    void WriteProgVersion(const QString &version);

    // The right and bottom edges are left + width and top + height.
    QList<QRect> ReadRects(const QString &key);
    void WriteRects(const QString &key, const QList<QRect> &rects);
    // The index of the last rectangle; -1 for none.
    int ReadRectCount(const QString &key);

    bool KeyExists(const QString &key);
    QStringList ReadSubKeys(const QString &key);
    QStringList ReadSubKeysRecursive(const QString &key);
    QStringList ReadAttributeList(const QString &key);
    bool HasAttributeOnPath(const QString &key, const QString &name, const QString &value);
    void DeleteKey(const QString &key);
    void DeleteAttribute(const QString &key, const QString &name);
    void DeleteValue(const QString &key);
    void WriteSubKeys(const QString &key, const QStringList &names);
    // Makes the subtree at key equal to the one in source; a value and attributes of key itself stay when source has
    // none.
    void CopyFrom(TVakConfigXMLFast &source, const QString &key);
    // No languages: all that the program knows.
    QStringList ExtractTexte(const QStringList &languages);

private:
    // Changes the tree and returns whether it did. It may run again on a newer state of the file.
    using Change = std::function<bool(TCVKConnector &tree)>;

    void Parse(QIODevice &device, const FileStamp &stamp);
    void CheckReload();
    void Apply(Change change);
    void ChangeFile(const std::vector<Change> &changes, bool applied);
    void Save();
    void KeepBackup() const;
    QString RawValue(const QString &key);

    TCVKConnector m_tree;
    QString m_fileName;
    FileStamp m_stamp; // of the state that m_tree holds
    int m_foreignStates = 0;
    FileStamp m_shownDamage; // of the damaged state whose errors were shown
    QElapsedTimer m_lastLoad;
    QElapsedTimer m_lastCheck;
    int m_failedChecks = 0;
    int m_cacheDepth = 0;
    std::vector<Change> m_pending; // of the open bracket
    bool m_pendingChanged = false;
    TVakLog m_accessLog; // of waits for other programs
};
