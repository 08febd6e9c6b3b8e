#pragma once

#include "db/update_mode.h"
#include "media/copy/catalogue_copy.h"

class TPluginApiWrapper;

// What a run copies from, into what, and how. All objects must live as long as the run.
struct CopySettings {
    TVakDbs &source;
    IVakDbCopy &target;
    // The catalogue that the receivers of an update have. With it only what differs from it is copied.
    TVakDbs *reference = nullptr;
    TPluginApiWrapper *wrapper = nullptr;
    // Whose record filter the rows must pass: that of the source, of the reference (umOrgDB) or none.
    UpdateMode filter = umNormal;
    QString variant = {};  // of the source's configuration
    QString password = {}; // for documents and the full-text index; empty: they stay readable

    bool allLanguages = false; // also those that the catalogue does not use
    bool allMaterials = false; // also parts that no assembly contains
    bool documents = true;
    bool prices = false;
    bool documentFiles = true; // else their records alone
    // The files of each language get a folder of their own beside that of the target: "T_DE\Doku" for "T".
    bool documentsByLanguage = false;
    bool copyFullText = false;   // the index entries of the copied documents
    bool updateFullText = false; // index what is newer than its entry
    bool data = true;            // else the target stays empty

    // Which languages the receivers have is said there.
    TVakConfig &GetLanguageConfig() const { return (reference ? *reference : source).GetConfig(); }
};

// For what belongs to the line above, in the messages of a run.
QString Indented(const QString &text);

// What a run has done so far.
struct CopyCounts {
    int records = 0;
    int deletions = 0; // that an update tells
    int drawings = 0;
    int documents = 0;
    int schematics = 0;

    QString GetSummary() const;
};

// The core of a run, shared by all that copy a part of the catalogue: it moves rows, with their texts and blobs, from
// the source into the target, and in an update compares them with the reference. Rows that the reference has as they
// are stay out, rows that only the reference has are sent as deleted.
class RecordCopier
{
public:
    RecordCopier(const CopySettings &settings, RunReport &report);

    const CopySettings &GetSettings() const { return m_settings; }
    TVakDbs &GetSource() const { return m_settings.source; }
    IVakDbCopy &GetTarget() const { return m_settings.target; }
    RunReport &GetReport() const { return m_report; }
    const QStringList &GetTextLanguages() const { return m_languages; }
    bool IsUpdate() const { return m_settings.reference; }
    bool IsCancelled() const { return m_report.Cancelled(); }

    // For the parts and assemblies that the customer's code asks for: copy them with all that belongs to them.
    std::function<void(const VersionedKey &part)> OnCopyMaterial;
    std::function<void(const VersionedKey &assembly)> OnCopyAssembly;

    bool PassesFilter(const QString &table, const TVakRecord &record) const;
    // Older catalogues lack some. Whatever is done with a table that is not there does nothing.
    bool HasField(const QString &table, const QString &field) const { return m_description->FindField(table, field); }
    TVakRecords ReadAll(const QString &table, const QStringList &keyFields, const QStringList &keyValues);
    // Only reads the texts of a row.
    void ReadTexts(const QString &table, const TVakRecord &record);
    // Those that pass the filter.
    TVakRecords ReadRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues);

    // These copy rows of the source with their texts and blobs. They do not look whether the target has them already:
    // who can come to the same rows twice remembers where it was.
    //
    // All rows with these key values that pass the filter; returns them. In an update the reference's rows with the
    // same key values that are not there any more are sent as deleted.
    TVakRecords CopyRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues);
    // The same for rows that were read with these key values, and perhaps chosen from. Returns how many were written.
    int CopyRecordList(const QString &table, const TVakRecords &records, const QStringList &keyFields,
                       const QStringList &keyValues);
    // Without compare the row is written also when the reference has it as it is.
    void CopyRecord(const QString &table, const TVakRecord &record, bool compare = true);
    void CopyTable(const QString &table);
    // In an update: whoever has a row with this key loses it.
    void DeleteRecord(const QString &table, TVakRecord key);

    // In an update: sends what the source has no more as deleted; with filteredIsGone also what fails the filter there.
    // Rows are the same that agree in the first of these keys that they have, or else in the primary key.
    void CompareTable(const QString &table, bool filteredIsGone, const QList<QStringList> &keys = {});

    CopyCounts counts;
    // To be called for each row that was looked at: shows how far the run is.
    void CountRow();

private:
    struct TableInfo {
        const TVakDataBaseTable *table = nullptr; // null when it is not described
        QStringList keyFields;
        QStringList blobFields;
        QStringList textFields; // multi-language ones
    };

    // A table of few rows, which is read once: most of its keys are asked for in vain.
    struct SmallTable {
        explicit SmallTable(TVakDbs &source, const QString &table);

        bool isSmall = false;
        TVakRecords rows;
        std::map<QStringList, QMultiHash<QStringList, int>> places; // by the key fields, then by their values
    };

    const TableInfo &GetTableInfo(const QString &table);
    QStringList GetRowId(const TableInfo &info, const TVakRecord &record) const;
    void Write(const TableInfo &info, const TVakRecord &record);
    void WriteBlobs(const TableInfo &info, const TVakRecord &record);
    void CopyTexts(const TableInfo &info, const TVakRecord &record);
    void CopyPluginRecords(const QStringList &tables, const TVakRecords &records);
    void SendDeletion(const TableInfo &info, const TVakRecord &reference);

    // Without blobs and what is not described, truth values written alike.
    TVakRecord Comparable(const TableInfo &info, const TVakRecord &record) const;
    // False outside of updates.
    bool IsSameAsReference(const TableInfo &info, const TVakRecord &record);
    // reference is the row with the same key, or null.
    bool IsSame(const TableInfo &info, const TVakRecord &record, const TVakRecord *reference);
    bool IsGone(const QString &table, const QStringList &keyFields, const TVakRecord &reference, bool filteredIsGone);
    QString GetProgressText();

    const CopySettings m_settings;
    RunReport &m_report;
    const TRefVakDataBaseDescription m_description;
    const QStringList m_languages; // of the texts
    std::map<QString, TableInfo> m_tables;
    std::map<QString, SmallTable> m_smallTables;
    QHash<QString, QSet<QString>> m_texts; // the numbers that were copied, by field
    QStringList m_dependentTables;         // after whose rows the customer's code may want others
    QStringList m_wholeTables;             // likewise, after all of them
    QSet<QStringList> m_pluginRows;        // that it was told of or has asked for
    QSet<QStringList> m_sent;              // what an update has of rows; a new one can have the key of one that is gone

    int m_rowsRead = 0;
    int m_rowsMeasured = 0;
    double m_rowsPerMinute = 0;
    QElapsedTimer m_measured;
};
