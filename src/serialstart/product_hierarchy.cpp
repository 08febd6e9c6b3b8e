#include "serialstart/product_hierarchy.h"

#include "serialstart/product_filter.h"

#include "db/record_filter.h"

std::vector<TProductNode> ReadProducts(TVakDbs &database, const QString &parentId, const QString &language)
{
    TVakRecords rows;
    database.GetRecords(rows, u"U_PRODUCTS"_s, {u"P_PARID"_s}, {parentId});
    ApplyDisplayFilter(database, u"U_PRODUCTS"_s, rows);
    rows.SortByFields({u"P_SORT"_s});
    std::vector<TProductNode> products;
    for (const TVakRecord &row : rows) {
        TProductNode product{.P_KEYID = row.Value(u"P_KEYID"_s),
                             .P_KEY = row.Value(u"P_KEY"_s),
                             .module = row.GetKey(u"P_MODNO"_s, u"P_MODVER"_s)};
        TVakRecord texts;
        if (database.GetRecord(texts, u"U_PRODTEXT"_s, {u"P_KEY"_s}, {product.P_KEY})) {
            product.text =
                database.GetFieldLanguageText(u"U_PRODTEXT"_s, u"P_TEXT"_s, language, texts.Value(u"P_TEXT"_s), true);
            product.picture = texts.Value(u"P_PICTO"_s).section(u',', 0, 0);
        }
        if (product.text.isEmpty())
            product.text = product.P_KEY;
        products.push_back(std::move(product));
    }
    return products;
}

void ApplyProductFilters(TVakDbs &database, const QString &configKey, const TProductNode &product, TVakFilter &filter)
{
    TVakRecord row;
    if (!database.GetRecord(row, u"U_PRODUCTS"_s, {u"P_KEYID"_s, u"P_KEY"_s}, {product.P_KEYID, product.P_KEY}))
        return;
    TFilterConfigurationList list;
    list.LoadFromConfig(database.GetConfig(), configKey);
    list.ApplyRecord(filter, row);
}
