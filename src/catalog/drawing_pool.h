#pragma once

#include "base/text_table.h"
#include "db/catalogue_db.h"
#include "db/data_record.h"
#include "db/sequence_list.h"

#include <QRect>

// The drawings of the catalogue lie in a pool; assemblies name them on their sheets. From database version 3.6 on a
// drawing (POOLENTRY) has a file for each language and usage (POOL); before, it is one file. The hotspots of a file lie
// in LINKS.

// What the folders that know drawings offer. They fill it at start; links has the columns of THotSpotLinksArray.
struct DrawingServices {
    // False when the file cannot be read.
    std::function<bool(TVakDbs &database, const QString &fileName, T2DStringArray &links)> readHotspots;
    // Puts a file into the row of POOL that is there. False when it was refused; the messages tell why.
    std::function<bool(TVakDbs &database, const QString &fileName, const VersionedKey &image, const QString &language,
                       const QString &usage, QStringList &messages)>
        importFile;
};
DrawingServices &GetDrawingServices();

// A file of a drawing.
struct DrawingFileKey {
    VersionedKey image;
    QString language = {}; // these two only from version 3.6 on
    QString usage = {};

    bool operator==(const DrawingFileKey &) const = default;
};

// A place on a drawing that leads to a part.
class THotSpot : public TVakDatenSatz
{
public:
    THotSpot() : TVakDatenSatz(u"LINKS"_s) {}

    int GetLfdNr() const { return GetRecord().ValueOrEmpty(u"L_LFDNR"_s).toInt(); }
    void SetLfdNr(int number);
    void SetDrawing(const DrawingFileKey &key);
    void SetPlace(const QRect &place); // in the units of THotSpotLinksArray
    bool IsReferenced(TVakDbsBase &) const override { return false; }
    bool IsValidKeyValue(const QString &, const QString &) const override { return true; }

protected:
    void UpdateReferences(TVakDbsBase &) override {}
    void DeleteReferences(TVakDbsBase &) override {}
};

// The hotspots of one file, read when they are first asked for. They are saved as a whole.
class THotSpotListe
{
public:
    void SetKeys(TVakDbs &database, const DrawingFileKey &key);
    int Count();
    THotSpot &GetHotSpot(int index);
    void Add(const THotSpot &hotspot);
    void Remove(int index);
    bool IsModified() const { return m_modified || std::ranges::any_of(m_hotspots, &THotSpot::IsModified); }
    // In memory; Save moves the rows.
    void SetDrawing(const DrawingFileKey &key);
    // The rows have moved with their file.
    void TakeOverMovedKey(const DrawingFileKey &key);
    // Replaces the list by what a file shows; the rows stay until Save.
    bool BuildFromDrawing(const QString &fileName);
    void MakeEmpty();
    // Before saving what was changed: goes on from the stored ones. Returns, for people, what others have changed to
    // something else; there theirs counts, unless keepMine is set.
    QStringList MergeOthersChanges(bool keepMine);
    // Of what was changed, for nothing leads to a hotspot without text. Those that the catalogue has so stay.
    void RemoveBlank(QStringList &warnings);
    void Save(QStringList *warnings);
    void DeleteFromDatabase();

private:
    void Load();
    void Renumber();

    TVakDbs *m_database = nullptr;
    DrawingFileKey m_key;
    DrawingFileKey m_storedKey;
    bool m_loaded = true;
    bool m_modified = false;
    std::vector<THotSpot> m_hotspots;
    std::vector<THotSpot> m_loadedHotspots;
};

class TPoolZeichnung : public TVakDatenSatz
{
public:
    TPoolZeichnung() : TVakDatenSatz(u"POOL"_s) {}

    DrawingFileKey GetKey() const;
    void SetImage(const VersionedKey &image);
    THotSpotListe &GetHotSpots() { return m_hotspots; }
    // Stores a file and its hotspots in place of the old ones; without a name only the hotspots go. False, and nothing
    // changed, when the file is missing or refused. The messages are for people, also after a success.
    bool ImportFile(TVakDbs &database, const QString &fileName, QStringList &messages);

    void Clear() override;
    void InitEmpty(TVakDbsBase &database) override;
    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    bool IsModified() const override { return TVakDatenSatz::IsModified() || m_hotspots.IsModified(); }
    QStringList MergeOthersChanges(TVakDbsBase &database, bool keepMine = false) override;
    void Insert(TVakDbsBase &database, QStringList *warnings) override;
    void Update(TVakDbsBase &database, QStringList *warnings) override;
    bool IsReferenced(TVakDbsBase &database) const override;
    bool IsValidKeyValue(const QString &field, const QString &value) const override;

protected:
    void UpdateReferences(TVakDbsBase &database) override;
    void DeleteReferences(TVakDbsBase &database) override;
    bool IsValidLanguageCode(TVakDbsBase &database, const QString &code) const override;

private:
    bool HasLanguageAndUsage() const { return IsKeyField(u"P_SPRACH"_s) && IsKeyField(u"P_USAGE"_s); }

    THotSpotListe m_hotspots;
};

// A drawing with all its files, which are read when they are first asked for.
class TPoolEntry : public TVakDatenSatz
{
public:
    TPoolEntry() : TVakDatenSatz(u"POOLENTRY"_s) {}

    VersionedKey GetKey() const { return GetRecord().GetKey(u"PE_IMAGES"_s, u"PE_VER"_s); }
    VersionedKey GetSavedKey() const { return GetOriginalRecord().GetKey(u"PE_IMAGES"_s, u"PE_VER"_s); }
    std::vector<TPoolZeichnung> &GetDrawings();
    bool IsUsedByAssembly(TVakDbsBase &database) const;

    void Clear() override;
    void InitEmpty(TVakDbsBase &database) override;
    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    void Insert(TVakDbsBase &database, QStringList *warnings) override;
    void Update(TVakDbsBase &database, QStringList *warnings) override;
    void Delete(TVakDbsBase &database) override;
    bool IsReferenced(TVakDbsBase &database) const override;
    bool IsValidKeyValue(const QString &, const QString &) const override { return true; }

protected:
    void UpdateReferences(TVakDbsBase &database) override;
    // Sheets of assemblies that no longer exist go along.
    void DeleteReferences(TVakDbsBase &database) override;

private:
    TVakDbsBase *m_database = nullptr;
    std::optional<std::vector<TPoolZeichnung>> m_drawings;
};
