#pragma once

#include "base/exceptions.h"
#include "base/number_date_text.h"
#include "config/medium_identity.h"
#include "db/content_time.h"

class TVakConfig;
class TVakDbsBase;

namespace Settings
{
// Whether updates build on each other, so that none can be left out and only the last one can go without harm.
inline const Setting<bool> updatesFixed{u"PELMAR\\Update\\Fixed"_s, false};
// Whether lists tell the size of the archives.
inline const Setting<bool> updateSizes{u"PELMAR\\Update\\UpdateShowZipSize"_s, false};
// Packages of documents that were not on the server when they were to be installed.
inline const Setting<QStringList> missingPackages{u"PELMAR\\Update\\MissingPackages"_s};
} // namespace Settings

// The connections to the server with the updates: "Download" for users, "Upload" for authors.
inline const QString updateConnectionKey = u"USER\\Update"_s;
// Whether the user chooses if updated data are marked.
inline const Setting<bool> userChoosesUpdateMarks{u"PELMAR\\Update\\MitUpdateMarksCanUserChange"_s, true};
inline const Setting<bool> userUpdateMarks{updateConnectionKey + u"\\MitUpdateMarks"_s, false};

// What an update brings, as stored.
namespace UpdateTypes
{
inline const QString data = u"D"_s;
inline const QString prices = u"P"_s;
inline const QString sync = u"K"_s;
inline const QString program = u"A"_s;
inline const QString configuration = u"C"_s;
inline const QString documents = u"U"_s; // in the list of an importer only
} // namespace UpdateTypes

// One published update of a catalogue.
struct TVakUpdateItem {
    QString UpdNr;
    QString Katalogkennung; // of the catalogue it belongs to
    QString Zipdatei;       // in the folder of the list; empty: named by the type, see GetZipFileName
    TDateTime Datum = 0;
    QString Beschreibung;
    bool Verfuegbar = false; // for download
    QString Typ = UpdateTypes::data;
    QString Groesse; // see FormatZipSize
    // The rest of its row. Data: the languages of its packages with documents, their sizes, and the part of the
    // catalogue that the reference has. Prices: how the list is read. Program: "NeedAdmin=True" where only an
    // administrator can install it.
    QStringList ExtCols;
    QString ContentTime; // of what it brings, see there; empty in lists of former versions

    // That, or the end of the day.
    QString GetContentTime() const { return ContentTime.isEmpty() ? DateToCompactText(Datum) + u'~' : ContentTime; }
    // Gives the update its archive's default name when it has none. Only data, program and configuration updates have
    // one.
    QString GetZipFileName();
    // Of what differs from a reference. Price lists are complete.
    bool IsBuilt() const;
    qint64 GetSizeInBytes() const;

    bool operator==(const TVakUpdateItem &) const = default;
};
// In which a data update has packages with documents.
QStringList GetPackageLanguages(const TVakUpdateItem &update);

// The updates of a catalogue, as its author publishes them: the table "update.txt" in the folder of their archives.
class TVakUpdates
{
public:
    // Of the table and the archives. Can name environment variables as %NAME%.
    QString Folder;
    // With the values of these.
    QString GetFolder() const;
    // Knows the last number, whatever becomes of the folder. Null for readers.
    TVakDbsBase *Catalogue = nullptr;

    int Count() const { return int(m_items.size()); }
    // Stays at its address while it is in the list. Raises EListError for an index outside it.
    TVakUpdateItem &Items(int index) const;
    void Delete(int index);
    void Clear() { m_items.clear(); }
    // With the next number, of today and available. Media know the numbers in taken already.
    TVakUpdateItem &Add(const QStringList &taken = {});
    TVakUpdateItem &Insert(int index);
    // For an update that is built now: behind all that people can have it takes the next number, and the last place.
    // Its former row stays in the list as it is.
    void MakeNewest(int index, const QStringList &taken);
    // Whether nobody can have another one of its number.
    bool IsNumberNew(int index, const QStringList &taken = {}) const;
    // Gives it the next number, and the last place.
    void Renumber(int index, const QStringList &taken = {});
    // Whether it is available, and was built. Its archive can lie elsewhere now; only lists of former versions need it.
    bool CanBeInstalled(TVakUpdateItem &update) const;
    int IndexOfUpdNr(const QString &number) const; // -1 when there is none
    // Whether people can have installed it: the stored list has it as available.
    bool IsPublished(int index) const { return m_stored.value(Items(index).UpdNr).Verfuegbar; }
    // One more than the highest in the list, in taken and of all that were ever published.
    QString NextUpdNr(QStringList taken = {}) const;

    // False when the table is missing or has too few columns. Raises CVException when it cannot be read; the list then
    // keeps its former updates. A date that is none counts as the present time.
    bool Load();
    // The same for those who write the table again. One that is no list of updates must stay, so it raises CVException.
    void LoadToEdit();
    // Keeps what others have added or changed in the table since it was loaded. A new update whose number they have
    // given meanwhile comes behind theirs, with the next one. Raises CVException when the folder cannot be written; the
    // former table then still stands.
    void Save();
    // What Save keeps, as before a new update gets its number.
    void MergeOthersChanges();

    bool HasOstrelEntry() const;
    bool HasExtraColumns() const;
    // Of a file in the folder; -1 when there is none.
    qint64 GetZipFileSize(const QString &fileName) const;
    // "[20 KByte]"
    static QString FormatZipSize(qint64 bytes);
    static qint64 ParseZipSize(const QString &text);
    // Takes the sizes from the archives in the folder.
    void RefreshZipSizes();
    // Whether the sizes are kept up to date.
    void SetShowZipSize(bool value);
    void MarkAvailable(int index);

private:
    void RememberStored();

    std::vector<std::unique_ptr<TVakUpdateItem>> m_items;
    // The highest number that was ever available. Who has installed that update would never get another of its number.
    qint32 m_lastPublished = 0;
    QHash<QString, TVakUpdateItem> m_stored; // by number, as this object last read or wrote them
    bool m_showZipSize = false;
};

// Of the columns of the table, in the language or in that of the program.
QStringList GetUpdateListCaptions(const QString &language = {});

// Keeps the numbers of the imported updates, sorted by their value. Raises CVException when they cannot be stored.
void WriteUpdateList(TVakConfig &config, QStringList &numbers);
// Whether the viewer marks what the last update has changed. The user can choose it when the author allows that.
bool IsUpdateMarksEnabled(TVakConfig &config);

// Removes the files of these names, which are given in lower case, from a list of paths.
void RemoveListEntriesByFileName(QStringList &files, std::initializer_list<QString> names);
