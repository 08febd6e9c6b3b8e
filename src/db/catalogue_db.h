#pragma once

#include "db/db_base.h"

// The database object that knows the catalogue's tables. An assembly is named by vari and ver; its rows in KATALOG are
// the parts list, and the row that names the assembly itself is its header.
//
// Reading operations return false, or leave their results empty, where there is no row.
class TVakDbs : public TVakDbsBase
{
    Q_OBJECT

public:
    // Free running numbers, of at least five digits. Raises CVException when the field has no number left.
    QString GetNextKatalogLfdNr(const QString &vari, const QString &ver);
    QString GetNextKapitelLfdNr(const QString &language, const QString &node, const QString &nodeVersion);
    QString GetNextNotizLfdNr(const QString &language, const QString &type, const QString &vari, const QString &ver,
                              const QString &documentVersion, const QString &row);
    QString GetNextStruktLfdNr(const QString &node, const QString &version);
    QString GetNextFreeNumber(const QString &table, const QString &field, const QStringList &keyValues,
                              const QStringList &keyFields);

    // Assemblies and parts lists
    bool BaugruppeExists(const QString &vari, const QString &ver);
    bool ReadBaugruppenKopf(TVakRecord &record, const QString &vari, const QString &ver);
    static bool IsBaugruppenKopf(const TVakRecord &record);
    QString GetBaugruppenEbene(const QString &vari, const QString &ver);
    // Returns the number of rows; level is that of the assembly.
    int ReadStuecklisteRecords(QString &level, TVakRecords &records, bool applyFilter, bool keepHeader,
                               const QString &vari, const QString &ver);
    void ReadVerwendungen(const QString &material, const QString &version, TVakRecords &records);
    void ReadKatalogRowsOfMaterial(const QString &vari, const QString &ver, TVakRecords &records,
                                   const QString &material, const QString &version);
    QString GetMaterialText(const QString &material, const QString &version, const QString &language, bool fallback);
    bool MaterialPassesFilter(const TVakRecord &katalogRecord);

    // The values of one parts-list row, one for each column. What is not given is read.
    struct PartsListRow {
        QString vari;
        QString ver;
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
    QStringList GetAssemblyTitles(const QString &vari, const QString &ver, const QStringList &languages,
                                  const TVakRecord *material = nullptr, const TVakRecord *header = nullptr);

    // Prices, in the active currency and country unless they are given
    QString GetKatalogPrice(const QString &vari, const QString &ver, const QString &lfdNr);
    bool ReadPriceRecord(TVakRecord &record, const QString &material, const QString &version, const QString &country,
                         const QString &currency);
    void ReadPriceRecords(TVakRecords &records, const QString &material, const QString &version, const QString &country,
                          const QString &currency);
    QString GetEPartsPrice(const QString &schema, const QString &schemaVersion, const QString &partNumber,
                           const QString &partVersion);
    bool ReadEOrderPriceRecord(TVakRecord &record, const QString &orderNumber, const QString &country,
                               const QString &currency);

    // Pictures
    bool ReadPoolImageToFile(const QString &name, const QString &version, const QString &fileName,
                             const QString &language, const QString &usage);
    void WritePoolImageFromFile(const QString &name, const QString &version, QStringList *warnings,
                                const QString &fileName, const QString &usage, const QString &language);
    bool ReadIconToFile(const QString &iconName, const QString &fileName, bool forPrint);

    // Documents and chapters
    bool ReadDokuRecord(TVakRecord &record, const QString &language, const QString &number, const QString &version);
    void GetDokuFile(const QString &language, const QString &number, const QString &version, QString &fullPath,
                     QString &storedFile);
    // A stored document name as a full path; web addresses stay as they are.
    QString ExpandDokuFileName(const QString &storedFile);
    bool ReadKapitelRecord(TVakRecord &record, const QString &language, const QString &node, const QString &nodeVersion,
                           const QString &row);
    bool ReadKapitelRecordByReference(TVakRecord &record, const QString &language, const QString &node,
                                      const QString &nodeVersion);
    QString GetKapitelText(const QString &language, const QString &node, const QString &nodeVersion,
                           const QString &row);
    QString GetKapitelTextByReference(const QString &language, const QString &node, const QString &nodeVersion);
    void ReadKapitelRowsOfNode(TVakRecords &records, const QString &language, const QString &node,
                               const QString &nodeVersion);
    void ReadKapitelRowsByReference(TVakRecords &records, const QString &language, const QString &node,
                                    const QString &nodeVersion);
    void ReadKapitelRowsOfDocument(TVakRecords &records, const QString &language, const QString &number,
                                   const QString &version);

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
    bool HasVersion(double version) { return GetConfig().GetDataBaseVersion() >= version; }
};
