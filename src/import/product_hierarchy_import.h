#pragma once

#include "import/import_order.h"

#include <unordered_map>

namespace Settings
{
// What the author chose last, in the variant that was chosen last.
inline const QString productImportKey = u"Plugin\\SerialStart\\General\\Import\\ProductHierarchy"_s;
inline const Setting<QString> productImportVariant{productImportKey + u"\\SelectedConfig"_s};
inline const ImportKeys productFiles{.files = productImportKey + u"\\NavFileNames"_s,
                                     .format = productImportKey + u"\\NavFelderAscii"_s,
                                     .mapping = productImportKey + u"\\NavFelder"_s};
inline const ImportKeys productTextFiles{.files = productImportKey + u"\\NavTxtFileNames"_s,
                                         .format = productImportKey + u"\\NavTxtFelderAscii"_s,
                                         .mapping = productImportKey + u"\\NavTxtFelder"_s};
} // namespace Settings

// Makes the customer's products (tables U_PRODUCTS and U_PRODTEXT) anew from files. Those of the hierarchy have a row
// for each model, with its assembly and the keys of its levels from the top; those of the texts have the texts and
// pictures of the keys.
class ProductHierarchyImport
{
public:
    // What the columns can fill besides the fields of the tables.
    static std::vector<AnzRec> HierarchyFields();
    static std::vector<AnzRec> TextFields();

    // What is given must live as long.
    ProductHierarchyImport(ImportRun &run, const ImportTable &hierarchy, const ImportTable &texts);

    // Within the run's transaction. False when it has to be undone.
    bool Execute();

private:
    struct Node {
        QString id;
        QString parentId;
        int lastSort = 0;   // of the nodes below it
        QStringList module; // its assembly; empty for a node above the models
        bool isStored = false;
    };

    bool ImportModel(int row, const QStringList &cells);
    bool CheckLevels(int row, const QStringList &levels, const TVakRecord &record);
    Node &EnsureNode(const QString &path, const Node &parent);
    void StoreNode(Node &parent, Node &node, const QString &key, TVakRecord record);
    bool ImportText(int row, const QStringList &cells);
    bool HasLanguage(const QString &language);
    void StoreTextRow(const QString &key, TVakRecord &record);
    // Rows that the database refuses are all logged; then the run fails.
    void Try(const QString &problem, const std::function<void()> &import);

    ImportRun &m_run;
    TVakDbs &m_database;
    const ImportTable &m_hierarchy;
    const ImportTable &m_texts;
    const MappedTable m_modelFields;
    const MappedTable m_textFields;
    const MappedTable m_fieldsByKey; // of the products, in the files of texts
    QList<int> m_levelColumns;
    Node m_root{u"0"_s};
    std::unordered_map<QString, Node> m_nodes; // by the keys on their way, each followed by a tab
    QMultiHash<QString, const Node *> m_nodesOfKey;
    QSet<QString> m_textKeys;
    QHash<QString, bool> m_languages; // whether the catalogue has them
    bool m_hasTexts = false;          // that somebody sees
    QStringList m_warnings;
    bool m_isSound = true;
};

struct ProductImportOrder : ImportOrder {
    void Check(TVakDbs &database, QStringList &problems) const override;
    bool Import(ImportRun &run) const override;

    ImportTable hierarchy;
    ImportTable texts;
    QString variant; // that the settings come from, for the log

protected:
    std::vector<const ImportTable *> GetTables() const override { return {&hierarchy, &texts}; }
};
ProductImportOrder LoadProductImportOrder(TVakConfig &config);
