/*
 * Rebuilds the two product tables from two sets of files within one import run. Execute empties
 * the tables and reads the hierarchy rows first, because they make the nodes of the tree in memory
 * and store them on the way. The text rows come second, since they find their products through the
 * nodes that were collected by key. Each row handler answers whether its row counts, while
 * m_isSound keeps in mind that a write was refused, so that reading goes on to the end of a table
 * and the import still fails. The order at the end checks the mappings and starts all this.
 */
#include "import/product_hierarchy_import.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "db/record_filter.h"

namespace
{
const QString productTable = u"U_PRODUCTS"_s;
const QString productTextTable = u"U_PRODTEXT"_s;
const QString levelField = u"SYS_EBENE"_s; // with the number of the level, from 1
constexpr int levelCount = 10;
const QString keyField = u"P_KEY"_s;
const QString moduleField = u"P_MODNO"_s;
const QString moduleVersionField = u"P_MODVER"_s;
const QString pictureField = u"P_PICTO"_s;
const QStringList nodeKey = {u"P_PARID"_s, u"P_KEYID"_s};

QString LevelCaption(int level)
{
    return TranslateWideText(u"!!Ebene"_s) + u' ' + QString::number(level);
}

// Up to the lowest one that has a column; -1 for those that have none.
QList<int> FindLevelColumns(const TExcelUmsetzListe &mapping)
{
    QList<int> columns;
    for (int level = 1; level <= levelCount; ++level)
        columns << mapping.FindColumn(levelField + QString::number(level));
    // Only missing levels at the end are dropped. With columns 0, 1 and 5 for levels 1, 2 and 4
    // the list is 0, 1, -1, 5, so that position plus one remains the level. The -1 yields an empty
    // cell in each row, which CheckLevels then refuses with the caption of level 3.
    while (!columns.isEmpty() && columns.last() < 0)
        columns.removeLast();
    return columns;
}

// The system fields of a row that are named as the fields of the table.
void FillSystemFields(const TExcelUmsetzListe &mapping, const QStringList &names, const QStringList &cells,
                      TVakRecord &record)
{
    for (const QString &name : names) {
        // A field without a column stays out of the record instead of being set to an empty value.
        if (const int column = mapping.FindColumn(name); column >= 0)
            record.SetValue(name, cells.value(column));
    }
}
} // namespace

// The names must be those that FindLevelColumns and FillSystemFields look up in the mapping, from
// SYS_EBENE1 to SYS_EBENE10.
std::vector<AnzRec> ProductHierarchyImport::HierarchyFields()
{
    std::vector<AnzRec> fields;
    for (int level = 1; level <= levelCount; ++level)
        fields.push_back({levelField + QString::number(level), LevelCaption(level)});
    fields.push_back({moduleField, u"!!Baugruppe"_s});
    fields.push_back({moduleVersionField, u"!!Baugruppe Version"_s});
    return fields;
}

std::vector<AnzRec> ProductHierarchyImport::TextFields()
{
    return {{keyField, u"!!Schlüssel"_s}, {LanguageColumn, u"!!Sprachkürzel"_s}, {pictureField, u"!!Grafik"_s}};
}

// The order in which the members are declared matters: m_database is set before the mapped tables,
// which take its configuration while they are built.
ProductHierarchyImport::ProductHierarchyImport(ImportRun &run, const ImportTable &hierarchy, const ImportTable &texts)
    : m_run(run), m_database(run.GetDbs()), m_hierarchy(hierarchy), m_texts(texts),
      m_modelFields(m_database.GetConfig(), hierarchy.mapping, productTable),
      m_textFields(m_database.GetConfig(), texts.mapping, productTextTable),
      m_fieldsByKey(m_database.GetConfig(), texts.mapping, productTable),
      m_levelColumns(FindLevelColumns(hierarchy.mapping))
{
}

bool ProductHierarchyImport::Execute()
{
    const QStringList tables = {productTable, productTextTable};
    if (!m_run.ClearTables(tables))
        return false;
    m_run.Message(TranslateWideText(u"!!Starte Erzeugung der Navigationsstruktur"_s), mlNormal, true);
    m_run.LogTablesAffected(tables);
    const RowCounts models =
        m_run.ReadRows(m_hierarchy, m_hierarchy.mapping.Count(),
                       [this](int row, const QStringList &cells) { return ImportModel(row, cells); });
    // After a refused write the texts are not even read, as the run has to be undone anyway.
    if (!m_isSound || m_run.Cancelled() || !m_run.RequireRows(models))
        return false;
    const RowCounts texts = m_run.ReadRows(
        m_texts, m_texts.mapping.Count(), [this](int row, const QStringList &cells) { return ImportText(row, cells); });
    if (m_run.Cancelled() || (texts.total > 0 && !m_run.RequireRows(texts))) // products need no texts
        return false;
    // Rows were read, but none was both for a key of the hierarchy and in a language of the
    // catalogue. That points to files that do not belong together, so success would leave products
    // without visible texts.
    if (texts.total > 0 && !m_hasTexts) {
        m_run.Refuse(TranslateWideText(u"!!Keiner der Texte gehört zu einem Produkt der Navigationsstruktur und ist in "
                                       "einer Sprache des Katalogs. Die Datenbank bleibt, wie sie ist."_s));
        return false;
    }
    if (m_isSound)
        m_run.Message(TranslateWideText(u"!!Navigationsstruktur fertig erstellt"_s), mlNormal, true);
    // Refused writes among the text rows show only here, because Try goes on after them.
    return m_isSound;
}

// Walks down the levels of a row and makes what is missing. The first row A, B, M1 makes the nodes
// 1, 2 and 3 below the parents 0, 1 and 2. A following row A, B, M2 finds A and B by their paths
// and adds only node 4 below 2, with the sort number 2.
bool ProductHierarchyImport::ImportModel(int row, const QStringList &cells)
{
    QStringList levels;
    for (const int column : m_levelColumns)
        levels << cells.value(column);
    TVakRecord record;
    m_modelFields.FillRecord(cells, record);
    FillSystemFields(m_hierarchy.mapping, {moduleField, moduleVersionField}, cells, record);
    if (m_run.IsBehindTable() && !m_database.BaugruppeExists(record.GetKey(moduleField, moduleVersionField)))
        return false; // a sum or a date
    if (!CheckLevels(row, levels, record))
        return false;
    Try(u"!!Fehler beim Import der Navigationsstruktur."_s, [&] {
        Node *parent = &m_root;
        QString path;
        for (const QString &key : std::as_const(levels)) {
            // The tab after each key keeps different ways apart: A, BC and AB, C would otherwise
            // both be ABC.
            path += key + u'\t';
            Node &node = EnsureNode(path, *parent);
            // Compares addresses, not texts, since the same key can occur at several levels of one
            // row, as in A, A.
            const bool isModel = &key == &levels.constLast();
            // Nodes above the model are stored once, with nothing but their key and place. The
            // model is stored for each of its rows, so that a later row replaces the fields of an
            // earlier one.
            if (isModel || !node.isStored)
                StoreNode(*parent, node, key, isModel ? record : TVakRecord());
            parent = &node;
        }
        // After the loop parent is the model's own node, no longer the one above it.
        m_modelFields.StoreMappedTexts(m_database, nodeKey, {parent->parentId, parent->id}, cells, m_warnings);
        const QStringList module = record.GetValues({moduleField, moduleVersionField}, false);
        // A new node has an empty list here, so only a repeated way can lead to the warning, and
        // only with another assembly.
        if (!parent->module.isEmpty() && parent->module != module)
            m_run.Message(WideFormatText(TranslateWideText(u"!!Zeile %d: %s hatte schon die Baugruppe %s. Die letzte "
                                                           "Zeile gilt."_s),
                                         {row, levels.join(" / "_L1), parent->module.join(u' ').trimmed()}),
                          mlWarning);
        parent->module = module;
    });
    return true;
}

// Runs before the first node of the row is made. A refused row therefore leaves neither nodes nor
// used up ids behind.
bool ProductHierarchyImport::CheckLevels(int row, const QStringList &levels, const TVakRecord &record)
{
    for (qsizetype i = 0; i < levels.size(); ++i) {
        if (levels.at(i).isEmpty()) {
            m_run.LogRowError(row, WideFormatText(TranslateWideText(u"!!%s wurde nicht zugeordnet oder ist leer"_s),
                                                  {LevelCaption(int(i) + 1)}));
            return false;
        }
        if (!m_run.CheckKeyFits(productTable, {keyField}, {levels.at(i)}, row))
            return false;
    }
    const QStringList module = {moduleField, moduleVersionField};
    // The last node that the row may need.
    const QString lastId = QString::number(m_nodes.size() + size_t(levels.size()));
    // The id is checked for the worst case, that all levels of the row are new: with 98 nodes and
    // 3 levels it is 101. As ids only grow, it is also the longest that the row can need.
    return m_run.CheckKeyFits(productTable, module, record.GetValues(module, false), row) &&
           m_run.CheckKeyFits(productTable, {u"P_KEYID"_s}, {lastId}, row);
}

// Finds the node of a path or makes it. The map never moves its elements when it grows, so
// references to nodes and the pointers in m_nodesOfKey stay valid as long as no node is removed.
ProductHierarchyImport::Node &ProductHierarchyImport::EnsureNode(const QString &path, const Node &parent)
{
    const auto [place, isNew] = m_nodes.try_emplace(path);
    if (isNew) {
        // The size already counts the new node, so ids start at 1 and 0 remains that of the root.
        place->second.id = QString::number(m_nodes.size());
        place->second.parentId = parent.id;
    }
    return place->second;
}

// Takes the record as a copy, because ImportModel still reads the assembly from its own one
// afterwards.
void ProductHierarchyImport::StoreNode(Node &parent, Node &node, const QString &key, TVakRecord record)
{
    record.SetValue(u"P_PARID"_s, node.parentId);
    record.SetValue(u"P_KEYID"_s, node.id);
    record.SetValue(keyField, key);
    // Counts on for updates too. Rows for M1, M2 and again M1 below one parent give M1 first 1 and
    // in the end 3, behind M2 with 2.
    record.SetValue(u"P_SORT"_s, IntToStr5(++parent.lastSort));
    if (node.isStored) {
        m_database.UpdateRecord(productTable, nodeKey, {node.parentId, node.id}, record, &m_warnings);
        return;
    }
    m_database.InsertRecord(productTable, record, &m_warnings);
    // Reached only when the insert has not thrown. Until then the next row with this node tries to
    // insert it again, and m_nodesOfKey gets each node just once.
    node.isStored = true;
    m_nodesOfKey.insert(key, &node);
}

bool ProductHierarchyImport::ImportText(int row, const QStringList &cells)
{
    TVakRecord record;
    m_textFields.FillRecord(cells, record);
    FillSystemFields(m_texts.mapping, {keyField, pictureField}, cells, record);
    const QString key = record.ValueOrEmpty(keyField);
    if (!m_run.CheckRequiredField(key, u"!!Schlüssel"_s, row) ||
        !m_run.CheckKeyFits(productTextTable, {keyField}, {key}, row) ||
        (m_textFields.NeedsLanguage(cells) && !m_run.CheckRequiredField({}, u"!!Sprachkürzel"_s, row)))
        return false;
    // Texts for keys without a product are stored as well. Only behind the table does this decide
    // whether the row counts.
    const bool isOfProduct = m_nodesOfKey.contains(key);
    if (m_run.IsBehindTable())
        return isOfProduct;
    // HasLanguage is asked only for keys of products, but for these also after the first hit,
    // because |= does not stop early. So unknown languages in later rows are still told.
    m_hasTexts |= isOfProduct && HasLanguage(cells.value(m_texts.mapping.FindColumn(LanguageColumn)));
    Try(u"!!Fehler beim Import der Navigationstexte."_s, [&] {
        StoreTextRow(key, record);
        m_textFields.StoreMappedTexts(m_database, {keyField}, {key}, cells, m_warnings);
        TVakRecord product;
        m_fieldsByKey.FillRecord(cells, product);
        // The key only served to find the products. Without it an empty record shows that the file
        // has no further columns for them.
        product.DeleteField(keyField);
        if (product.FieldCount() == 0)
            return;
        // The same key can stand at several places of the tree, and each of these products gets
        // the fields.
        for (const Node *node : m_nodesOfKey.values(key))
            m_database.UpdateRecordWithoutTexts(productTable, nodeKey, {node->parentId, node->id}, product,
                                                &m_warnings);
    });
    return true;
}

// Empty where columns or pictures need none. A code that nobody knows, such as "D", is told once.
bool ProductHierarchyImport::HasLanguage(const QString &language)
{
    if (language.isEmpty())
        return true;
    // The cache distinguishes case, though the comparison below does not: "de" and "DE" are looked
    // up separately, with the same result.
    const auto known = m_languages.constFind(language);
    if (known != m_languages.cend())
        return *known;
    TVakConfig &config = m_database.GetConfig();
    const bool isOfCatalogue = config.GetDataBaseLanguages().contains(language, Qt::CaseInsensitive);
    // A language that is known but not in the catalogue gives false without a message; only an
    // unknown one is worth a warning.
    if (!isOfCatalogue && !config.GetAllLanguages().contains(language, Qt::CaseInsensitive))
        m_run.Message(WideFormatText(TranslateWideText(u"!!Es gibt keine Sprache \"%s\"."_s), {language}), mlWarning);
    m_languages.insert(language, isOfCatalogue);
    return isOfCatalogue;
}

// The first row of a key inserts, each further one updates the same record.
void ProductHierarchyImport::StoreTextRow(const QString &key, TVakRecord &record)
{
    if (!m_textKeys.contains(key)) {
        m_database.InsertRecord(productTextTable, record, &m_warnings);
        m_textKeys << key;
        return;
    }
    // Files with a row for each language have pictures and the like only in one of them.
    for (const QString &name : QStringList(record.Names())) {
        // If the first row of M1 has a picture and the second, in another language, leaves that
        // cell empty, the field is dropped from the update and the picture stays.
        if (record.Value(name).isEmpty())
            record.DeleteField(name);
    }
    m_database.UpdateRecord(productTextTable, {keyField}, {key}, record, &m_warnings);
}

// Turns an exception into a logged error and lets the next row come. Whoever calls it must not
// take its return for success, which only m_isSound tells.
void ProductHierarchyImport::Try(const QString &problem, const std::function<void()> &import)
{
    try {
        import();
    } catch (const std::exception &e) {
        m_run.Message(TranslateWideText(problem) + u' ' + GetExceptionTextW(e), mlError);
        m_isSound = false;
    }
    // Also after a failure, so that warnings from before the exception reach the log.
    m_run.LogWarnings(m_warnings);
}

// The texts are looked at only when the mapping of the hierarchy has passed.
void ProductImportOrder::Check(TVakDbs &database, QStringList &problems) const
{
    ImportOrder::Check(database, problems);
    TVakConfig &config = database.GetConfig();
    if (CheckMapping(config, hierarchy.mapping, problems, {moduleField, levelField + u'1', levelField + u'2'},
                     u"!!Navigationsstruktur"_s))
        CheckMapping(config, texts.mapping, problems, {keyField}, u"!!Navigationstexte"_s);
}

bool ProductImportOrder::Import(ImportRun &run) const
{
    QString text = TranslateWideText(u"!!Importiere Navigationsstruktur"_s);
    if (!variant.isEmpty())
        text = WideFormatText(u"%s (%s: %s)"_s, {text, TranslateWideText(u"!!Variante"_s), variant});
    run.Message(text);
    // Rows that a filter hides must not be missing.
    run.GetDbs().GetFilter().StoreUserState(&run.GetDbs().GetConfig(), true, true);
    return ProductHierarchyImport(run, hierarchy, texts).Execute();
}

ProductImportOrder LoadProductImportOrder(TVakConfig &config)
{
    ProductImportOrder order;
    order.variant = config.Read(Settings::productImportVariant);
    // The settings below are read for this variant. The previous one is back in the configuration
    // when the function returns or throws.
    const QScopedValueRollback variant(config.ReadVariant, order.variant);
    order.hierarchy = LoadImportTable(config, Settings::productFiles, ProductHierarchyImport::HierarchyFields());
    order.texts = LoadImportTable(config, Settings::productTextFiles, ProductHierarchyImport::TextFields());
    for (ImportTable *table : {&order.hierarchy, &order.texts})
        table->trimLeft = true; // the setting is only for the preview
    return order;
}
