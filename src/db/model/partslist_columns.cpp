/*
 * Implements ordered sets of list columns, the matrix options that belong to a set, and the levels
 * of a parts list description. A set owns its columns, and its matrix options may own a further
 * set for the product dialog, so copying either one copies the other in depth. The index searches
 * share one loop, and the methods that return a column build on them. A description looks up
 * levels by key and falls back to the default level, then to the first.
 */
#include "db/model/partslist_columns.h"

#include "base/general_routines.h"
#include "base/translation.h"

QString GetCharCaseName(EditCharCase charCase)
{
    // Indexed by EditCharCase; value() gives an empty text for a number outside the list.
    static const QStringList names = {u"!!Groß/Klein"_s, u"!!Groß"_s, u"!!Klein"_s};
    return TranslateWideText(names.value(charCase));
}

void TStuecklistenFeld::Assign(const TStuecklistenFeld &source)
{
    // A copy of its own, because SetName overwrites m_name and should not get a reference to a
    // name that changes meanwhile; source may be this very object.
    const QString name = source.m_name;
    *this = source;
    SetName(name); // which a derived column may do in its own way
}

void TStuecklistenFeld::StoreName(const QString &name)
{
    m_name = name;
    // The parts are stored beside the full name, so a new name has to pass through here. Setting
    // m_name alone would leave GetTableName and GetFieldName with the old parts.
    SplitAtFirstChar(name, u'.', m_tableName, m_fieldName);
}

// The special members are defined here because the header declares this class while
// TStuecklistenFelder is still incomplete, and destroying the unique_ptr needs the complete type.
TStuecklistenFelderMatrixOptionen::TStuecklistenFelderMatrixOptionen() = default;
TStuecklistenFelderMatrixOptionen::TStuecklistenFelderMatrixOptionen(TStuecklistenFelderMatrixOptionen &&) noexcept =
    default;
TStuecklistenFelderMatrixOptionen &
TStuecklistenFelderMatrixOptionen::operator=(TStuecklistenFelderMatrixOptionen &&) noexcept = default;
TStuecklistenFelderMatrixOptionen::~TStuecklistenFelderMatrixOptionen() = default;

// Written by hand because a unique_ptr cannot be copied: the product dialog's columns are
// duplicated, and a disabled source gives a disabled copy. A new member of the class must be added
// to this list, or copies silently get its default.
TStuecklistenFelderMatrixOptionen::TStuecklistenFelderMatrixOptionen(const TStuecklistenFelderMatrixOptionen &source)
    : Width(source.Width), Height(source.Height), headingText(source.headingText), headingFields(source.headingFields)
{
    if (source.m_productDialog)
        m_productDialog = std::make_unique<TStuecklistenFelder>(*source.m_productDialog);
}

TStuecklistenFelderMatrixOptionen &
TStuecklistenFelderMatrixOptionen::operator=(const TStuecklistenFelderMatrixOptionen &source)
{
    // The temporary is a finished copy before the move assignment replaces anything, so assigning
    // an object to itself works, and an exception while copying leaves the target unchanged. As
    // the temporary is an rvalue, this calls the move operator and not itself again.
    return *this = TStuecklistenFelderMatrixOptionen(source);
}

void TStuecklistenFelderMatrixOptionen::Reset()
{
    *this = TStuecklistenFelderMatrixOptionen();
}

void TStuecklistenFelderMatrixOptionen::SetEnabled(bool enabled)
{
    // Enabling options that are already enabled keeps their present columns; a new empty set is
    // made only where there was none.
    if (!enabled)
        m_productDialog.reset();
    else if (!m_productDialog)
        m_productDialog = std::make_unique<TStuecklistenFelder>();
}

TStuecklistenFelder &TStuecklistenFelder::operator=(const TStuecklistenFelder &source)
{
    Assign(source);
    return *this;
}

void TStuecklistenFelder::Clear()
{
    m_felder.clear();
    matrix.Reset();
    KeyFeld.clear();
    KeyFeld3D.clear();
}

void TStuecklistenFelder::Assign(const TStuecklistenFelder &source)
{
    // Without this test, clearing m_felder would empty the source before its columns are copied.
    if (&source == this)
        return;
    m_felder.clear();
    for (const auto &feld : source.m_felder)
        m_felder.push_back(std::make_unique<TStuecklistenFeld>(*feld));
    // Copies the product dialog's columns too, which leads back into this method for the inner set
    // and ends at options that are disabled.
    matrix = source.matrix;
    KeyFeld = source.KeyFeld;
    KeyFeld3D = source.KeyFeld3D;
}

void TStuecklistenFelder::AddFeld(std::unique_ptr<TStuecklistenFeld> feld)
{
    m_felder.push_back(std::move(feld));
}

void TStuecklistenFelder::InsertFeld(int index, std::unique_ptr<TStuecklistenFeld> feld)
{
    m_felder.insert(m_felder.begin() + index, std::move(feld));
}

void TStuecklistenFelder::DeleteFeldByName(const QString &name)
{
    std::erase_if(m_felder, [&](const auto &feld) { return feld->GetName() == name; });
}

void TStuecklistenFelder::DeleteFeld(int index)
{
    m_felder.erase(m_felder.begin() + index);
}

void TStuecklistenFelder::DeleteFelderNamed(const QStringList &names)
{
    // Runs backwards, so a deletion shifts only columns that were already checked. Each one goes
    // through the virtual DeleteFeld, so a derived class that overrides it takes part.
    for (int i = Count() - 1; i >= 0; --i)
        if (names.contains(GetFeld(i).GetName()))
            DeleteFeld(i);
}

void TStuecklistenFelder::ExchangeFelder(int i, int j)
{
    if (i >= 0 && i < Count() && j >= 0 && j < Count())
        std::swap(m_felder[i], m_felder[j]);
}

void TStuecklistenFelder::AddMissingFelder(const TStuecklistenFelder &other)
{
    // The search includes the columns appended so far, so a name that occurs twice in other is
    // added once. Passing the set itself adds nothing, as each name is found.
    for (const auto &feld : other.m_felder)
        if (IndexOfFeld(feld->GetName()) < 0)
            AddFeld(std::make_unique<TStuecklistenFeld>(*feld));
}

template <typename Condition>
int TStuecklistenFelder::Find(int start, Condition condition) const
{
    // A negative start means the beginning. To continue after a hit, pass its index plus 1.
    for (int i = std::max(start, 0); i < Count(); ++i)
        if (condition(*m_felder[i]))
            return i;
    return -1;
}

int TStuecklistenFelder::IndexOfFeld(const QString &name, bool usageOnly) const
{
    return Find(0, [&](const TStuecklistenFeld &feld) {
        return feld.GetName() == name && (feld.Verwendungsfeld || !usageOnly);
    });
}

TStuecklistenFeld *TStuecklistenFelder::FindFeld(const QString &name, bool usageOnly) const
{
    const int index = IndexOfFeld(name, usageOnly);
    return index < 0 ? nullptr : m_felder[index].get();
}

int TStuecklistenFelder::IndexOfFeldByParts(const QString &table, const QString &field, bool usageOnly) const
{
    return IndexOfFeld(JoinTableField(table, field), usageOnly);
}

TStuecklistenFeld *TStuecklistenFelder::FindFeldByParts(const QString &table, const QString &field,
                                                        bool usageOnly) const
{
    return FindFeld(JoinTableField(table, field), usageOnly);
}

int TStuecklistenFelder::IndexOfFieldName(const QString &field, int start) const
{
    return Find(start, [&](const TStuecklistenFeld &feld) { return feld.GetFieldName() == field; });
}

int TStuecklistenFelder::IndexOfTableField(const QString &table, const QString &field, int start) const
{
    return Find(start, [&](const TStuecklistenFeld &feld) {
        // Compares the stored parts and not the joined name as IndexOfFeldByParts does; it can
        // continue from a start index but does not look at Verwendungsfeld.
        return feld.GetTableName() == table && feld.GetFieldName() == field;
    });
}

int TStuecklistenFelder::IndexOfTableFieldSprache(const QString &table, const QString &field, const QString &language,
                                                  int start) const
{
    return Find(start, [&](const TStuecklistenFeld &feld) {
        return feld.GetTableName() == table && feld.GetFieldName() == field && feld.Sprache == language;
    });
}

int TStuecklistenFelder::VisibleCount() const
{
    return int(std::count_if(m_felder.begin(), m_felder.end(), [](const auto &feld) { return feld->Visible; }));
}

TStuecklistenFeld *TStuecklistenFelder::GetVisibleFeld(int n) const
{
    // Because of the &&, n is counted down only at visible columns. For visible, hidden, visible
    // and n = 1, the first column lowers n to 0, the second is passed over and the third matches,
    // giving index 2.
    const int index = Find(0, [&](const TStuecklistenFeld &feld) { return feld.Visible && n-- == 0; });
    return index < 0 ? nullptr : m_felder[index].get();
}

TEbenenDaten &TStuecklistenDescription::AddEbene(const TEbenenDaten &ebene)
{
    // May reallocate the vector, which also invalidates level pointers obtained earlier from
    // FindEbene, GetDefaultEbene or GetEbene.
    m_ebenen.push_back(ebene);
    return m_ebenen.back();
}

const TEbenenDaten *TStuecklistenDescription::FindEbene(const QString &key) const
{
    // Searched from the back, so a level added later hides an earlier one with the same key.
    const auto ebene =
        std::find_if(m_ebenen.rbegin(), m_ebenen.rend(), [&](const auto &ebene) { return ebene.levelKey == key; });
    return ebene == m_ebenen.rend() ? nullptr : &*ebene;
}

const TEbenenDaten *TStuecklistenDescription::GetDefaultEbene() const
{
    const TEbenenDaten *ebene = FindEbene(defaultLevelKey);
    // Reads as (found or no levels) ? ebene : first level, so front() is never called on an empty
    // vector. A default key that matches no level also ends at the first one.
    return ebene || m_ebenen.empty() ? ebene : &m_ebenen.front();
}

const TEbenenDaten *TStuecklistenDescription::GetEbene(const QString &key) const
{
    const TEbenenDaten *ebene = FindEbene(key);
    return ebene ? ebene : GetDefaultEbene();
}
