/*
 * Shows modal windows in which the user looks for a part, an assembly, a drawing or a document by
 * number or name, and hands back the chosen key. Each window goes through one table with three
 * fields, in the fixed order number, version, name. Names held as plain text are compared in that
 * table. Names in several languages are found in two steps: the table of texts is searched first,
 * the numbers of fitting texts gather in m_newTexts, and further selects then fetch the rows that
 * use them.
 */
#include "host/authoring/key_search.h"

#include "host/authoring/record_editor.h"

#include "db/parts_list_rows.h"
#include "ui/data_grid.h"
#include "ui/search_grid.h"

namespace
{
const QString conjunction = u"and"_s;
const QString upper = u"upper"_s;
const QString textField = u"S_BENENN"_s;

// By number, and by the name of what has it.
class KeySearch : public TFormSimpleSelectSearchGrid
{
public:
    // The fields are number, version and name.
    KeySearch(TVakForm &owner, const QString &title, const QString &table, const QStringList &fields)
        : TFormSimpleSelectSearchGrid(&owner), m_fields(fields)
    {
        SetTitle(title);
        SetSearchedTable(*this, table, fields);
        SetSearchLabel(u"!!Nummer oder Benennung"_s);
        ResizeToText(90, 30);
    }

    bool Choose(VersionedKey &key)
    {
        if (!ShowModal())
            return false;
        // Column 1 is the version, as the columns follow the order of the fields. The key is
        // written only here, after the window was confirmed.
        key = {GetSelectedValue(), GetCellValue(1, Grid->GetSelectedRow())};
        return true;
    }

protected:
    void AddFurtherSearches(const QString &text, std::vector<Search> &searches) override
    {
        const QString &name = m_fields[2];
        // Such a field holds the number of a text, not the text itself, so comparing it with what
        // was typed would find nothing of use.
        if (GetConfig().GetDataBaseDescription()->IsMultiLanguageField(TableName, name)) {
            AddTextSearches(TableName, name, text, searches);
            return;
        }
        // The field that the window searches anyway is left out. With D_TITEL as SearchField, for
        // instance, the loop adds only D_NR.
        for (const QString &field : {m_fields[0], name}) {
            if (field != SearchField)
                searches.push_back(SearchPlainField(field, text + u'*'));
        }
        if (text.size() >= MinPartLength)
            searches.push_back(SearchPlainField(name, u'*' + text + u'*'));
    }
    // The names are texts of that field. Those that begin with what was typed are found by an index, which holds the
    // texts of all fields; for those that contain it all names are read.
    void AddTextSearches(const QString &table, const QString &field, const QString &text, std::vector<Search> &searches)
    {
        m_textField = {table, field};
        m_textsFound.clear();
        const QString name = table + u'.' + field;
        const QString languageField = u"S_SPRACH"_s;
        // Both searches below are copies of this one and share takeFound. The exchange empties the
        // list, so a text found by either is turned into rows once.
        Search search{.takeFound = [this] { return SearchNamed(std::exchange(m_newTexts, {})); }};
        search.select.SetMainTable(TextTable);
        search.select.fields.AddFields(TextTable, {u"S_FELD"_s, u"S_TEXTNR"_s, languageField, textField});

        Search beginning = search;
        beginning.takeRow = [this](const TVakRecord &row) { TakeText(row); };
        beginning.select.where.AddFunctionCompare({}, upper, TextTable, textField, u"like"_s, upper, text + u'*');
        beginning.select.orderBy.AddOrderField(TextTable, textField, omAscending);
        searches.push_back(beginning);
        if (text.size() < MinPartLength)
            return;

        Search containing = search;
        // Here the database does not compare the text: the names in the wanted languages are read
        // in large pages, and the mask is applied to each row as it arrives.
        containing.pageSize = 2000;
        containing.takeRow = [this, mask = u'*' + text + u'*'](const TVakRecord &row) {
            if (MatchesWildcard(row.Value(textField), mask, 1, true))
                TakeText(row);
        };
        // Compared as they are, H2 would not read the texts in the order of their index.
        TSqlCondition languages;
        for (const QString &language : QStringList(GetDataBaseLanguage()) + GetConfig().GetLanguagesFallback())
            languages.AddFunctionCompare(u"or"_s, upper, TextTable, languageField, u"="_s, upper, language);
        containing.select.where.AddValueCompare({}, TextTable, u"S_FELD"_s, u"="_s, name);
        containing.select.where.AddCondition(conjunction, languages);
        containing.select.orderBy.AddOrderField(TextTable, u"S_FELD"_s, omAscending);
        containing.select.orderBy.AddOrderField(TextTable, u"S_TEXTNR"_s, omAscending);
        searches.push_back(containing);
    }
    // For names in another table.
    virtual void JoinNames(TSqlSelect &select) {}

private:
    static constexpr int MinPartLength = 2;

    void TakeText(const TVakRecord &row)
    {
        const QString &number = row.Value(u"S_TEXTNR"_s);
        const QString field = m_textField.table + u'.' + m_textField.field;
        if (row.Value(u"S_FELD"_s) != field || m_textsFound.contains(number))
            return;
        // In another language the row may show something else.
        const QString text = row.Value(textField).trimmed();
        // A hit in the shown language counts at once. One in another language counts only if the
        // text looked up for the shown language is the same; otherwise the user might see a name
        // that does not fit the input.
        if (text.isEmpty() || (row.Value(u"S_SPRACH"_s) != GetDataBaseLanguage() &&
                               GetDbs().GetLanguageText(field, GetDataBaseLanguage(), number, true) != text))
            return;
        // Only accepted texts are noted, so a number refused in one language can still be taken by
        // its row in another.
        m_textsFound.insert(number);
        m_newTexts << number;
    }
    // The rows that have these names.
    std::vector<Search> SearchNamed(const QStringList &texts)
    {
        // So many names go into one condition: 250 texts give three selects, with 100, 100 and 50
        // of them.
        constexpr int textsAtOnce = 100;
        QStringList fields = m_fields + GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(TableName);
        fields.removeDuplicates();
        std::vector<Search> searches;
        for (qsizetype i = 0; i < texts.size(); i += textsAtOnce) {
            TSqlSelect &select = searches.emplace_back().select;
            select.SetMainTable(TableName);
            select.fields.AddFields(TableName, fields);
            JoinNames(select);
            TSqlCondition names;
            for (const QString &text : texts.mid(i, textsAtOnce))
                names.AddValueCompare(u"or"_s, m_textField.table, m_textField.field, u"="_s, text);
            select.where.AddCondition({}, names);
            select.orderBy.AddOrderField(TableName, m_fields[0], omAscending);
        }
        return searches;
    }
    Search SearchPlainField(const QString &field, const QString &mask) const
    {
        Search search;
        search.select.SetMainTable(TableName);
        search.select.where.AddFunctionCompare({}, upper, TableName, field, u"like"_s, upper, mask);
        search.select.orderBy.AddOrderField(TableName, field, omAscending);
        return search;
    }

    TSqlField m_textField;
    QSet<QString> m_textsFound; // their numbers
    QStringList m_newTexts;     // whose rows are still to be read
    const QStringList m_fields;
};

// Only their headers, with the names of their parts.
class AssemblySearch : public KeySearch
{
public:
    explicit AssemblySearch(TVakForm &owner)
        : KeySearch(owner, u"!!Baugruppe"_s, RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_MATNR"_s})
    {
        // Called here and not in KeySearch: while the constructor of a base class runs, the
        // overrides below do not take effect yet.
        StartSearch(); // all, until something is typed
    }

protected:
    void AddFurtherSearches(const QString &text, std::vector<Search> &searches) override
    {
        // K_MATNR holds the number of a part, whose name stands in the part table. So the texts
        // searched are those of M_TEXTNR there, and JoinNames brings that table into the selects
        // for the rows.
        AddTextSearches(PartTable, u"M_TEXTNR"_s, text, searches);
    }
    void JoinNames(TSqlSelect &select) override
    {
        TSqlCondition on;
        // Number and version together name one part; joined by the number alone, a header could
        // come up once for each version of it.
        on.AddFieldCompare({}, RowTable, u"K_MATNR"_s, u"="_s, PartTable, PartNumber);
        on.AddFieldCompare(conjunction, RowTable, u"K_MVER"_s, u"="_s, PartTable, u"M_VER"_s);
        TSqlJoin join;
        join.SetJoin(TSqlJoin::Inner, RowTable, PartTable, PartTable, on);
        select.joins.Add(join);
    }
    // A header opens itself. Asked this way round, H2 first looks for the number in its index, and reads few rows.
    void AddSearchConditions(TSqlCondition &condition) override
    {
        // Collects how a row can open something else, by number or by version, and negates the
        // whole. A row of A version 1 that opens A version 1 stays; one that opens B, or A version
        // 2, drops out.
        TSqlCondition opensOther;
        opensOther.AddFieldCompare({}, TableName, u"K_VARI"_s, u"<>"_s, TableName, u"K_SACH"_s);
        opensOther.AddFieldCompare(u"or"_s, TableName, u"K_VER"_s, u"<>"_s, TableName, u"K_SVER"_s);
        opensOther.ToggleNot();
        condition.AddCondition(conjunction, opensOther);
    }
    QString FormatCellText(const QString &field, const QString &value) override
    {
        const QString name =
            field == "K_MATNR"_L1 ? GetDbs().GetMaterialText({value}, GetDataBaseLanguage(), true) : QString();
        return KeySearch::FormatCellText(field, name.isEmpty() ? value : name);
    }
};

class PartSearch : public KeySearch
{
public:
    explicit PartSearch(TVakForm &owner, const QString &title = u"!!Material"_s)
        : KeySearch(owner, title, PartTable, {PartNumber, u"M_VER"_s, u"M_TEXTNR"_s})
    {
    }
};

class DocumentSearch : public KeySearch
{
public:
    DocumentSearch(TVakForm &owner, const QString &language)
        : KeySearch(owner, u"!!Dokument"_s, u"DOKU"_s, {u"D_NR"_s, u"D_VER"_s, u"D_TITEL"_s})
    {
        // Replaces the number that the base constructor has set. Like the filter, it must be there
        // before StartSearch, which already lists documents.
        SearchField = u"D_TITEL"_s;
        SetSearchLabel(u"!!Nummer oder Titel"_s);
        SetFixedFilter(u"D_SPRACH"_s, language);
        StartSearch();
    }
};
} // namespace

void SetSearchedTable(TFormSimpleSelectSearchGrid &search, const QString &table, const QStringList &fields)
{
    search.TableName = table;
    search.SearchField = fields.first();
    TStuecklistenFelder all;
    FillStuecklistenFelderFromTable(all, table, search.GetConfig());
    TStuecklistenFelder columns;
    // Each name must be a field of the table, for the result is used without a test for null. The
    // field is copied, because the full list ends with this function.
    for (const QString &field : fields)
        columns.AddFeld(std::make_unique<TStuecklistenFeld>(*all.FindFeldByParts(table, field)));
    search.SetColumns(columns);
}

bool ChoosePart(TVakForm &owner, VersionedKey &part, const QString &title)
{
    return PartSearch(owner, title).Choose(part);
}

bool ChooseOrMakePart(TVakForm &owner, VersionedKey &part)
{
    PartSearch search(owner);
    // The handler makes a part from the typed text. The new text is read back from the key, which
    // CreateMaterial may have filled differently.
    search.SetNewEntryHandler([&search](const QString &text, QString &newText) {
        VersionedKey key{text};
        if (!CreateMaterial(search, key))
            return false;
        newText = key.number;
        return true;
    });
    return search.Choose(part);
}

bool ChooseAssembly(TVakForm &owner, VersionedKey &assembly)
{
    return AssemblySearch(owner).Choose(assembly);
}

bool ChooseDrawing(TVakForm &owner, VersionedKey &drawing, const QString &title)
{
    return KeySearch(owner, title, u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s, u"PE_BEM"_s}).Choose(drawing);
}

bool ChooseDocument(TVakForm &owner, const QString &language, VersionedKey &document)
{
    return DocumentSearch(owner, language).Choose(document);
}
