#pragma once

#include "config/config_facade.h"

// The columns of lists that mix several kinds of entries: baskets, orders and printed parts lists. Types are kept in
// the configuration and only read here.

enum TListKind : quint8 { lkMechanik = 0, lkEDocu = 1, lkKit = 2, lkVariant = 3 };
constexpr int ListKindCount = 4;
QString ListKindName(int kind);                  // as stored; empty for no kind
TListKind ListKindFromName(const QString &name); // lkMechanik for an unknown name

// How a column takes its value from a higher level of the assemblies.
struct TConfigDataFromHigherLevel {
    bool Enabled = false;
    quint8 Type = 1; // 1: the plain case, all others make the level part of the column's name
    int EbenenNo = 1;
    QString TypName;
    int LevelCorrection = 0;
    bool IsPath = false;
    QChar Delimiter = u';';

    QString GetLevelText() const;
    void LoadFromConfig(TVakConfig &config, const QString &key);
};

struct TStuecklistenFeldTyp {
    struct KindField {
        QString name; // "TABLE.FIELD"; empty where the column has none for the kind
        bool isMultiLanguage = false;
    };

    TVakMultiSprache Text; // the heading
    quint8 CharCase = 0;   // of what is typed: 0 as it is, 1 upper, 2 lower case
    std::array<KindField, ListKindCount> TypNamen;
    QString Sprache;
    bool StdBreite = true; // the width and the heading are those of the database field
    int Breite = 0;
    bool StdText = true;
    bool Verwendungsfeld = false; // the value comes from a higher level
    bool Visible = true;
    bool InLinksAnzeigen = false;
    bool InFlyerAnzeigen = false;
    bool InRelatedInfoAnzeigen = false;
    bool MussFeld = false;
    bool Editing = false;
    QString URLParamName;
    bool InExport = false;
    bool NoManEdit = false;
    bool Accumulation = false;
    QString ExportName;
    bool AddData = false;
    TConfigDataFromHigherLevel ExtendedBaugruppe;

    QString GetKindFieldName(int kind, bool withLevel) const;
    QString GetKindTable(int kind) const { return GetKindFieldName(kind, false).section(u'.', 0, 0); }
    QString GetKindField(int kind) const { return GetKindFieldName(kind, false).section(u'.', 1); }
    bool IsPriceField(int kind) const { return GetKindFieldName(kind, false) == "PREISE.P_PREIS"_L1; }
    bool IsQuantityField(int kind) const;
    QString GetKey() const;
    QString GetAllKindFieldNames() const; // joined with "|"
};

// What is shown beside entries of a kind.
struct TAddDataInfo {
    TListKind kind;
    TInfoHeader header;
};

struct TAddDataInfoList {
    int FontSize = 0;
    QString AddDataOCIName;
    std::vector<TAddDataInfo> infos; // at most one for each kind

    TAddDataInfo &AddKind(TListKind kind); // the one that is there, or a new one
    const TAddDataInfo *FindByKind(TListKind kind) const;
};

class TStuecklistenFelderTyp
{
public:
    std::vector<TStuecklistenFeldTyp> Columns;
    TAddDataInfoList AddDataInfos;

    // Without registerKinds only kinds that are registered already get their headings. With convertOld the key holds
    // columns of the older form, for the mechanical kind alone.
    void LoadFromConfig(TVakConfig &config, const QString &key, bool registerKinds, bool convertOld);
    // Widths, headings and languages from the database fields.
    void ApplyDataBaseDescription(TVakConfig &config);

    // These return -1 when there is no such column from start on.
    int IndexOfField(const QString &field, int kind, int start = 0) const;
    int IndexOfKindFieldName(const QString &name, int kind, int start = 0) const;
    int IndexOfPriceColumn() const;
    int IndexOfQuantityColumn() const;
    bool HasAddDataColumn() const { return std::ranges::any_of(Columns, &TStuecklistenFeldTyp::AddData); }
    void DeleteColumnsByField(const QString &field, int kind);
    void HidePriceColumns();
    // Copies of the columns of the other type that are missing here for one of the kinds.
    void AddMissingColumns(const TStuecklistenFelderTyp &other);
    // The column with the key, else the one that resembles it most; null when none does.
    const TStuecklistenFeldTyp *FindColumnByKey(const QString &key) const;

private:
    template <typename Condition>
    int Find(int start, Condition condition) const;
    void ConvertColumns(TVakConfig &config, const QString &key);
};

// Says of an older column whether it shows the usage of a part.
inline QString GetFeldNameWithLevelMark(const TStuecklistenFeld &column)
{
    return column.GetName() + (column.Verwendungsfeld ? QStringLiteral(".V") : QString());
}
// The shipping method of an order by its number; the value itself when it is none.
QString GetVersandartText(TVakConfig &config, const QString &value, const QString &language);
