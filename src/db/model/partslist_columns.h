#pragma once

#include "base/font_data.h"
#include "db/model/multi_language_text.h"
#include "db/model/navigation_path.h"

#include <memory>

// The configured columns of parts lists and other lists of catalogue rows. Names in German are those of the
// configuration.

enum EditCharCase : quint8 { ecNormal = 0, ecUpperCase = 1, ecLowerCase = 2 };
// Translated.
QString GetCharCaseName(EditCharCase charCase);

class TStuecklistenFeld
{
public:
    TStuecklistenFeld() = default;
    explicit TStuecklistenFeld(const QString &name) { StoreName(name); }
    TStuecklistenFeld(const TStuecklistenFeld &) = default;
    TStuecklistenFeld &operator=(const TStuecklistenFeld &) = default;
    virtual ~TStuecklistenFeld() = default;
    void Assign(const TStuecklistenFeld &source);

    // "TABLE.FIELD"
    const QString &GetName() const { return m_name; }
    virtual void SetName(const QString &name) { StoreName(name); }
    // Both are empty when the name has no ".".
    const QString &GetTableName() const { return m_tableName; }
    const QString &GetFieldName() const { return m_fieldName; }

    TVakMultiSprache Text; // the heading
    QString Sprache;       // the language that the column shows of a text in several
    QString URLParamName;
    QString ExportName;
    int Breite = 0;             // in characters
    bool StdBreite = true;      // the width follows the field's size
    bool StdText = true;        // the heading follows the field's caption
    bool multiLanguage = false; // as the database description says; not configured
    EditCharCase CharCase = ecNormal;
    bool Verwendungsfeld = false; // belongs to the usage of a part, not to the part
    bool Visible = true;
    bool InLinksAnzeigen = false;
    bool InFlyerAnzeigen = false;
    bool InRelatedInfoAnzeigen = false;
    bool MussFeld = false;
    bool Editing = false;
    bool ColumnFilterEnabled = false;
    bool SearchDisjunctive = false;
    bool InExport = false;
    bool NoManEdit = false;
    bool Accumulation = false;
    bool ExactSearch = false;
    bool OnlyTextIdAllowed = false;

private:
    void StoreName(const QString &name);

    QString m_name;
    QString m_tableName;
    QString m_fieldName;
};

class TStuecklistenFelder;

// How a column set is shown as a matrix.
class TStuecklistenFelderMatrixOptionen
{
public:
    TStuecklistenFelderMatrixOptionen();
    TStuecklistenFelderMatrixOptionen(const TStuecklistenFelderMatrixOptionen &source);
    TStuecklistenFelderMatrixOptionen(TStuecklistenFelderMatrixOptionen &&) noexcept;
    TStuecklistenFelderMatrixOptionen &operator=(const TStuecklistenFelderMatrixOptionen &source);
    TStuecklistenFelderMatrixOptionen &operator=(TStuecklistenFelderMatrixOptionen &&) noexcept;
    ~TStuecklistenFelderMatrixOptionen();
    void Assign(const TStuecklistenFelderMatrixOptionen &source) { *this = source; }
    void Reset();

    bool GetEnabled() const { return m_productDialog != nullptr; }
    // Enabling starts with no columns for the product dialog, disabling drops them.
    void SetEnabled(bool enabled);
    // Null while disabled.
    TStuecklistenFelder *GetProductDialog() const { return m_productDialog.get(); }

    int Width = 3;
    int Height = 15;
    TVakMultiSprache headingText;
    QStringList headingFields;

private:
    std::unique_ptr<TStuecklistenFelder> m_productDialog;
};

// Columns in order. usageOnly restricts a search to columns with Verwendungsfeld. Copies hold plain TStuecklistenFeld
// columns, whatever the class of the source's.
class TStuecklistenFelder
{
public:
    TStuecklistenFelder() = default;
    TStuecklistenFelder(const TStuecklistenFelder &source) { Assign(source); }
    TStuecklistenFelder(TStuecklistenFelder &&) noexcept = default;
    TStuecklistenFelder &operator=(const TStuecklistenFelder &source);
    TStuecklistenFelder &operator=(TStuecklistenFelder &&) noexcept = default;
    virtual ~TStuecklistenFelder() = default;
    void Clear();
    // Columns, matrix options and key fields.
    void Assign(const TStuecklistenFelder &source);

    virtual void AddFeld(std::unique_ptr<TStuecklistenFeld> feld);
    virtual void InsertFeld(int index, std::unique_ptr<TStuecklistenFeld> feld);
    // Every column of that name.
    virtual void DeleteFeldByName(const QString &name);
    virtual void DeleteFeld(int index);
    void DeleteFelderNamed(const QStringList &names);
    // Ignores equal indexes and those outside the set.
    void ExchangeFelder(int i, int j);
    // Appends copies of the columns whose names are not here.
    void AddMissingFelder(const TStuecklistenFelder &other);

    int Count() const { return int(m_felder.size()); }
    TStuecklistenFeld &GetFeld(int index) const { return *m_felder.at(index); }
    // These return -1 or null when there is no such column.
    int IndexOfFeld(const QString &name, bool usageOnly = false) const;
    TStuecklistenFeld *FindFeld(const QString &name, bool usageOnly = false) const;
    int IndexOfFeldByParts(const QString &table, const QString &field, bool usageOnly = false) const;
    TStuecklistenFeld *FindFeldByParts(const QString &table, const QString &field, bool usageOnly = false) const;
    int IndexOfFieldName(const QString &field, int start = 0) const;
    int IndexOfTableField(const QString &table, const QString &field, int start = 0) const;
    int IndexOfTableFieldSprache(const QString &table, const QString &field, const QString &language,
                                 int start = 0) const;
    int VisibleCount() const;
    TStuecklistenFeld *GetVisibleFeld(int n) const;

    TStuecklistenFelderMatrixOptionen matrix;
    QString KeyFeld; // "TABLE.FIELD"
    QString KeyFeld3D;

private:
    template <typename Condition>
    int Find(int start, Condition condition) const;

    std::vector<std::unique_ptr<TStuecklistenFeld>> m_felder;
};

// A type of parts list ("level"): its columns, headings and hotspots.
class TEbenenDaten : public TStuecklistenFelder
{
public:
    void Assign(const TEbenenDaten &source) { *this = source; }

    QString levelKey;
    TVakMultiSprache Text;
    QString SortFeld;
    QString BlattIndexFeld; // holds the sheet of the drawing
    std::array<TColor, 4> LinkColor = {0x00FFFF, 0x8080FF, 0x00FF00, 0x8080FF};
    std::array<TLinkStyle, 4> LinkForm = {lsFull, lsFull, lsFull, lsFull};
    TVakMultiSprache UeberschriftText;
    QStringList UeberschriftFelder;
    TVakMultiSprache UeberschriftText2;
    QStringList UeberschriftFelder2;
    QString Icon; // a file name
    bool Transparent = false;
};

class TStuecklistenDescription
{
public:
    void Clear() { *this = {}; }
    void Assign(const TStuecklistenDescription &source) { *this = source; }
    // Valid until the next level is added.
    TEbenenDaten &AddEbene(const TEbenenDaten &ebene);
    int Count() const { return int(m_ebenen.size()); }
    const TEbenenDaten &GetEbeneByIndex(int index) const { return m_ebenen.at(index); }
    // The last level with that key, or null.
    const TEbenenDaten *FindEbene(const QString &key) const;
    // The first level when no default is configured; null only without levels.
    const TEbenenDaten *GetDefaultEbene() const;
    // The default level for an unknown key.
    const TEbenenDaten *GetEbene(const QString &key) const;

    QString defaultLevelKey;

private:
    std::vector<TEbenenDaten> m_ebenen;
};

// Keeps a description alive for its reader while the configuration builds a new one.
using TRefStuecklistenDescription = std::shared_ptr<const TStuecklistenDescription>;

// By the name of the configuration variant.
using TStuecklistenDescriptionCache = std::map<QString, TRefStuecklistenDescription>;

// A named column set of an edit mask.
class TStuecklistenFelderEdit : public TStuecklistenFelder
{
public:
    QString itemKey;
};

struct TStuecklistenFelderEditListe {
    std::vector<TStuecklistenFelderEdit> items;
    QString defaultItemKey;
};
