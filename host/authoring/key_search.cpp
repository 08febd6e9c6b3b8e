#include "host/authoring/key_search.h"

#include "host/authoring/material_editor.h"

#include "db/parts_list_rows.h"
#include "ui/data_grid.h"
#include "ui/search_grid.h"

namespace
{
class KeySearch : public TFormSimpleSelectSearchGrid
{
public:
    // The first two fields are number and version.
    KeySearch(TVakForm &owner, const QString &title, const QString &table, const QStringList &fields)
        : TFormSimpleSelectSearchGrid(&owner)
    {
        SetTitle(title);
        SetSearchedTable(*this, table, fields);
    }

    bool Choose(VersionedKey &key)
    {
        if (!ShowModal())
            return false;
        key = {GetSelectedValue(), GetCellValue(1, Grid->GetSelectedRow())};
        return true;
    }
};

// Only their headers, with the names of their parts.
class AssemblySearch : public KeySearch
{
public:
    explicit AssemblySearch(TVakForm &owner)
        : KeySearch(owner, u"!!Baugruppe"_s, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_MATNR"_s})
    {
    }

protected:
    void AddSearchConditions(TSqlCondition &condition) override
    {
        condition.AddFieldCompare(u"and"_s, TableName, u"K_VARI"_s, u"="_s, TableName, u"K_SACH"_s);
        condition.AddFieldCompare(u"and"_s, TableName, u"K_VER"_s, u"="_s, TableName, u"K_SVER"_s);
    }
    QString FormatCellText(const QString &field, const QString &value) override
    {
        const QString name =
            field == "K_MATNR"_L1 ? GetDbs().GetMaterialText({value}, GetDataBaseLanguage(), true) : QString();
        return KeySearch::FormatCellText(field, name.isEmpty() ? value : name);
    }
};

class DocumentSearch : public KeySearch
{
public:
    DocumentSearch(TVakForm &owner, const QString &language)
        : KeySearch(owner, u"!!Dokument"_s, u"DOKU"_s, {u"D_NR"_s, u"D_VER"_s, u"D_TITEL"_s})
    {
        SearchField = u"D_TITEL"_s;
        SetSearchLabel(u"!!Titel"_s);
        SetFixedFilter(u"D_SPRACH"_s, language);
        ResizeToText(90, 25);
        StartSearch(); // all, until a title is typed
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

bool ChoosePart(TVakForm &owner, VersionedKey &part)
{
    KeySearch search(owner, u"!!Material"_s, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s, u"M_TEXTNR"_s});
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

bool ChooseDrawing(TVakForm &owner, VersionedKey &drawing)
{
    return KeySearch(owner, u"!!Zeichnung"_s, u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s, u"PE_BEM"_s})
        .Choose(drawing);
}

bool ChooseDocument(TVakForm &owner, const QString &language, VersionedKey &document)
{
    return DocumentSearch(owner, language).Choose(document);
}
