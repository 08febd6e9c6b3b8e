#pragma once

#include "db/db_base.h"

// The database object that knows the catalogue's tables. The rows of an assembly in KATALOG are its parts list; the row
// that names the assembly itself is its header.
//
// Reading operations return false, or leave their results empty, where there is no row.
class TVakDbs : public TVakDbsBase
{
    Q_OBJECT

public:
    // Free running numbers, of at least five digits. Raises CVException when the field has no number left.
    QString GetNextKatalogLfdNr(const VersionedKey &assembly);
    QString GetNextKapitelLfdNr(const QString &language, const VersionedKey &node);
    QString GetNextNotizLfdNr(const QString &language, const QString &type, const VersionedKey &owner,
                              const QString &documentVersion, const QString &row);
    QString GetNextStruktLfdNr(const VersionedKey &node);
    QString GetNextFreeNumber(const QString &table, const QString &field, const QStringList &keyValues,
                              const QStringList &keyFields);

    // Assemblies and parts lists
    bool BaugruppeExists(const VersionedKey &assembly);
    bool ReadBaugruppenKopf(TVakRecord &record, const VersionedKey &assembly);
    static bool IsBaugruppenKopf(const TVakRecord &record);
    QString GetBaugruppenEbene(const VersionedKey &assembly);
    // Returns the number of rows; level is that of the assembly.
    int ReadStuecklisteRecords(QString &level, TVakRecords &records, bool applyFilter, bool keepHeader,
                               const VersionedKey &assembly);
    void ReadVerwendungen(const VersionedKey &material, TVakRecords &records);
    void ReadKatalogRowsOfMaterial(const VersionedKey &assembly, TVakRecords &records, const VersionedKey &material);
    QString GetMaterialText(const VersionedKey &material, const QString &language, bool fallback);
    bool MaterialPassesFilter(const TVakRecord &katalogRecord);

    // The values of one parts-list row, one for each column. What is not given is read.
    struct PartsListRow {
        VersionedKey assembly;
        QString lfdNr;
        QString sheet;
        const TVakRecord *katalog = nullptr;
        const TVakRecord *material = nullptr;
    };
    QStringList FillStuecklistenZeile(const TStuecklistenFelder &columns, const PartsListRow &row,
                                      const QString &defaultText);
    // Multi-language columns give their texts instead of the text numbers.
    QStringList FillStuecklistenZeileTexts(const TStuecklistenFelder &columns, const PartsListRow &row,
                                           const QString &defaultText, const QString &language, bool fallback);
    // One title for each language; none when there is no such assembly or its level has no description.
    QStringList GetAssemblyTitles(const VersionedKey &assembly, const QStringList &languages,
                                  const TVakRecord *material = nullptr, const TVakRecord *header = nullptr);

    // Prices, in the active currency and country unless they are given
    QString GetKatalogPrice(const VersionedKey &assembly, const QString &lfdNr);
    bool ReadPriceRecord(TVakRecord &record, const VersionedKey &material, const QString &country,
                         const QString &currency);
    void ReadPriceRecords(TVakRecords &records, const VersionedKey &material, const QString &country,
                          const QString &currency);
    QString GetEPartsPrice(const VersionedKey &schema, const VersionedKey &part);
    bool ReadEOrderPriceRecord(TVakRecord &record, const QString &orderNumber, const QString &country,
                               const QString &currency);

    // Pictures
    bool ReadPoolImage(const VersionedKey &image, const QString &language, const QString &usage, QIODevice &stream);
    bool ReadPoolImageToFile(const VersionedKey &image, const QString &fileName, const QString &language,
                             const QString &usage);
    // Makes the row when there is none. False, with a warning, for a file that is missing or too large for the
    // database; then all stays as it was.
    bool WritePoolImageFromFile(const VersionedKey &image, QStringList *warnings, const QString &fileName,
                                const QString &usage, const QString &language);
    bool ReadIconToFile(const QString &iconName, const QString &fileName, bool forPrint);

    // Documents and chapters
    bool ReadDokuRecord(TVakRecord &record, const QString &language, const VersionedKey &document);
    void GetDokuFile(const QString &language, const VersionedKey &document, QString &fullPath, QString &storedFile);
    // A stored document name as a full path; web addresses stay as they are.
    QString ExpandDokuFileName(const QString &storedFile);
    bool ReadKapitelRecord(TVakRecord &record, const QString &language, const VersionedKey &node, const QString &row);
    bool ReadKapitelRecordByReference(TVakRecord &record, const QString &language, const VersionedKey &node);
    QString GetKapitelText(const QString &language, const VersionedKey &node, const QString &row);
    QString GetKapitelTextByReference(const QString &language, const VersionedKey &node);
    void ReadKapitelRowsOfNode(TVakRecords &records, const QString &language, const VersionedKey &node);
    void ReadKapitelRowsByReference(TVakRecords &records, const QString &language, const VersionedKey &node);
    void ReadKapitelRowsOfDocument(TVakRecords &records, const QString &language, const VersionedKey &document);

    // Orders. Without an order id all of the user, or of the table before the catalogue knew users.
    void ReadOrders(TVakRecords &records, bool headers, const QString &orderId, const QString &user);
    bool ReadOrderHeader(TVakRecord &record, const QString &user, const QString &orderId);

    // Enumerations. field is "TABLE.FIELD".
    QString GetFieldEnumName(const QString &field);
    QStringList GetEnumNames();
    QString GetEnumText(const QString &enumeration, const QString &token, const QString &language);

    bool IsAdsDatabase() { return GetDatabaseTyp() == "ADSTABLE"_L1; }

protected:
    using TVakDbsBase::TVakDbsBase;

private:
    TVakRecord MakePoolKey(const VersionedKey &image, const QString &language, const QString &usage);
    bool HasVersion(double version) { return GetConfig().GetDataBaseVersion() >= version; }
};
