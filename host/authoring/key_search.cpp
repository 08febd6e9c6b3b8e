#include "host/authoring/key_search.h"

#include "host/authoring/record_editor.h"

#include "db/parts_list_rows.h"
#include "ui/data_grid.h"
#include "ui/search_grid.h"

namespace
{
const QString conjunction = u"and"_s;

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
        key = {GetSelectedValue(), GetCellValue(1, Grid->GetSelectedRow())};
        return true;
    }

protected:
    void AddFurtherSearches(const QString &text, std::vector<TSqlSelect> &searches) override
    {
        for (const QString &field : {m_fields[0], m_fields[2]}) {
            if (field == SearchField)
                continue;
            if (GetConfig().GetDataBaseDescription()->IsMultiLanguageField(TableName, field))
                searches.push_back(SearchTexts(TableName, field, text));
            else
                searches.push_back(SearchPlainField(field, text));
        }
    }
    // The rows of the table with such a text, in the order of the texts' index.
    TSqlSelect SearchTexts(const QString &table, const QString &field, const QString &text) const
    {
        TSqlSelect search;
        search.SetMainTable(TextTable);
        search.fields.AddFields(TextTable, {u"S_TEXTNR"_s, u"S_SPRACH"_s, u"S_BENENN"_s});
        QStringList fields = m_fields + GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(TableName);
        fields.removeDuplicates();
        search.fields.AddFields(TableName, fields);
        TSqlCondition on;
        on.AddFieldCompare({}, table, field, u"="_s, TextTable, u"S_TEXTNR"_s);
        TSqlJoin join;
        join.SetJoin(TSqlJoin::Inner, TextTable, table, table, on);
        search.joins.Add(join);
        search.where.AddValueCompare({}, TextTable, u"S_FELD"_s, u"="_s, table + u'.' + field);
        AddText(search, TextTable, u"S_BENENN"_s, text);
        search.orderBy.AddOrderField(TextTable, u"S_FELD"_s, omAscending);
        search.orderBy.AddOrderField(TextTable, u"S_TEXTNR"_s, omAscending);
        return search;
    }
    // In another language the row would show something else.
    void AcceptRecord(const TVakRecord &record, bool &accept) override
    {
        const QString text = record.ValueOrEmpty(u"S_BENENN"_s);
        accept = text.isEmpty() || GetDbs().GetLanguageText(u"MAT.M_TEXTNR"_s, GetDataBaseLanguage(),
                                                            record.Value(u"S_TEXTNR"_s), true) == text;
    }

private:
    static void AddText(TSqlSelect &search, const QString &table, const QString &field, const QString &text)
    {
        search.where.AddFunctionCompare(conjunction, u"upper"_s, table, field, u"like"_s, u"upper"_s, text + u'*');
    }
    TSqlSelect SearchPlainField(const QString &field, const QString &text) const
    {
        TSqlSelect search;
        search.SetMainTable(TableName);
        AddText(search, TableName, field, text);
        search.orderBy.AddOrderField(TableName, field, omAscending);
        return search;
    }

    const QStringList m_fields;
};

// Only their headers, with the names of their parts.
class AssemblySearch : public KeySearch
{
public:
    explicit AssemblySearch(TVakForm &owner)
        : KeySearch(owner, u"!!Baugruppe"_s, RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_MATNR"_s})
    {
        StartSearch(); // all, until something is typed
    }

protected:
    void AddFurtherSearches(const QString &text, std::vector<TSqlSelect> &searches) override
    {
        TSqlSelect search = SearchTexts(PartTable, u"M_TEXTNR"_s, text);
        TSqlCondition on;
        on.AddFieldCompare({}, RowTable, u"K_MATNR"_s, u"="_s, PartTable, PartNumber);
        on.AddFieldCompare(conjunction, RowTable, u"K_MVER"_s, u"="_s, PartTable, u"M_VER"_s);
        TSqlJoin join;
        join.SetJoin(TSqlJoin::Inner, PartTable, RowTable, RowTable, on);
        search.joins.Add(join);
        searches.push_back(search);
    }
    void AddSearchConditions(TSqlCondition &condition) override
    {
        condition.AddFieldCompare(conjunction, TableName, u"K_VARI"_s, u"="_s, TableName, u"K_SACH"_s);
        condition.AddFieldCompare(conjunction, TableName, u"K_VER"_s, u"="_s, TableName, u"K_SVER"_s);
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
