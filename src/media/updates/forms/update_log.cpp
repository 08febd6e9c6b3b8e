/*
 * Turns the tree of an update run into XML and back. Saving writes a section for the columns and
 * then nested Item nodes that mirror the tree; loading reads and checks the whole file before it
 * clears the tree. The number of an item's icon is kept in a data role beside the icon, because
 * the icon itself could not be turned back into a number for the file.
 */
#include "media/updates/forms/update_log.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/xml_node.h"
#include "config/dom_config_file.h"

#include <QHeaderView>

namespace
{
constexpr int imageRole = Qt::UserRole + 1;
constexpr int defaultWidth = 64;

// The first entry is also what SaveColumns writes when none of them fits.
const std::array<std::pair<QString, Qt::AlignmentFlag>, 3> alignments = {
    {{u"hsaLeft"_s, Qt::AlignLeft}, {u"hsaCenter"_s, Qt::AlignHCenter}, {u"hsaRight"_s, Qt::AlignRight}}};

void SaveColumns(const DataTree &tree, XmlNode &root)
{
    XmlNode &section = root.AddChild(u"HeaderSection"_s);
    const QTreeWidgetItem &header = *tree.headerItem();
    for (int column = 0; column < tree.columnCount(); ++column) {
        // textAlignment is a set of flags that can hold a vertical part as well, so each entry is
        // tested as a bit and not compared for equality.
        const auto alignment = std::ranges::find_if(
            alignments, [&](const auto &entry) { return header.textAlignment(column) & entry.second; });
        XmlNode &node = section.AddChild(u"Header"_s);
        node.SetAttribute(u"Text"_s, CleanXmlText(header.text(column)));
        node.SetAttribute(u"Width"_s, QString::number(tree.columnWidth(column)));
        node.SetAttribute(u"TextLayout"_s, u"tlCenter"_s);
        node.SetAttribute(u"Alignment"_s, alignment == alignments.end() ? alignments[0].first : alignment->first);
    }
}

void SaveItem(const QTreeWidgetItem &item, XmlNode &parent)
{
    XmlNode &node = parent.AddChild(u"Item"_s);
    // Column 0 is the caption, so the numbers lag by one: column 1 becomes SubItem0 and column 2
    // SubItem1. Empty texts are written too, because LoadItems stops at the first number that is
    // missing.
    for (int column = item.columnCount() - 1; column > 0; --column)
        node.SetAttribute(u"SubItem"_s + QString::number(column - 1), CleanXmlText(item.text(column)));
    node.SetAttribute(u"Caption"_s, CleanXmlText(item.text(0)));
    const QVariant image = item.data(0, imageRole);
    // An item that never got an image has no value in the role. toInt would make that 0, the
    // number of uiDone, so uiNone is written instead.
    node.SetAttribute(u"ImageIndex"_s, QString::number(image.isValid() ? image.toInt() : uiNone));
    for (int i = 0; i < item.childCount(); ++i)
        SaveItem(*item.child(i), node);
}

// Runs through all levels before anything is loaded. Nodes with other names, such as the header
// section, are passed over.
void CheckItems(const XmlNode &parent, const QString &fileName)
{
    for (const auto &node : parent.children) {
        if (node->name != "Item"_L1)
            continue;
        if (!node->HasAttribute(u"Caption"_s) || !node->HasAttribute(u"ImageIndex"_s))
            throw CVException(TranslateWideText(u"!!Fehler in Datei:"_s) + u' ' + UniExtractFileName(fileName));
        CheckItems(*node, fileName);
    }
}

void LoadColumns(DataTree &tree, const XmlNode &section)
{
    QList<TListViewColDesc> columns;
    for (const auto &node : section.children) {
        const auto alignment = std::ranges::find(alignments, node->Attribute(u"Alignment"_s),
                                                 [](const auto &entry) { return entry.first; });
        columns << TListViewColDesc{.caption = node->Attribute(u"Text"_s),
                                    .alignment = alignment == alignments.end() ? Qt::AlignLeft : alignment->second};
    }
    if (columns.isEmpty())
        return;
    tree.SetColumns(columns);
    for (int column = 0; column < columns.size(); ++column) {
        bool isNumber = false;
        // Each child gave one column above, so both share the index. A missing or unreadable width
        // becomes 64, where toInt alone would give 0.
        const int width = section.children[size_t(column)]->Attribute(u"Width"_s).toInt(&isNumber);
        tree.setColumnWidth(column, isNumber ? width : defaultWidth);
    }
}

void LoadItems(DataTree &tree, DataTreeItem *parent, const XmlNode &source)
{
    for (const auto &node : source.children) {
        if (node->name != "Item"_L1)
            continue;
        DataTreeItem *item = tree.Add(parent, node->Attribute(u"Caption"_s));
        bool isNumber = false;
        const int image = node->Attribute(u"ImageIndex"_s).toInt(&isNumber);
        SetUpdateLogImage(*item, isNumber ? UpdateLogImage(image) : uiNone);
        // Reverses the numbering of SaveItem: SubItem0 goes to column 1.
        for (int i = 0; node->HasAttribute(u"SubItem"_s + QString::number(i)); ++i)
            item->setText(i + 1, node->Attribute(u"SubItem"_s + QString::number(i)));
        LoadItems(tree, item, *node);
    }
}
} // namespace

void SetUpdateLogImage(DataTreeItem &item, UpdateLogImage image)
{
    // In the order of the enum from 0, so uiWarning = 2 takes the third name. uiNone and numbers
    // past the end clear the icon, yet the number itself is stored and so survives another saving.
    static const std::array<QString, 4> names = {u"ImgBoolTrue"_s, u"ImgLink"_s, u"ImgError"_s, u"ImgCloseBtn"_s};
    item.setData(0, imageRole, int(image));
    item.setIcon(0,
                 image >= 0 && size_t(image) < names.size() ? GetNamedPicture(names[size_t(image)]).Icon() : QIcon());
}

void SaveTreeToXml(const DataTree &tree, const QString &fileName)
{
    const WaitCursor cursor;
    XmlNode root(u"CORVANE"_s);
    root.SetAttribute(u"Version"_s, u"1.1"_s);
    SaveColumns(tree, root);
    for (int i = 0; i < tree.topLevelItemCount(); ++i)
        SaveItem(*tree.topLevelItem(i), root);
    // A bare file name has no folder part, and then there is nothing to make.
    if (const QString folder = UniExtractFileDir(fileName); !folder.isEmpty())
        UniForceDirectories(folder);
    root.WriteFile(fileName, {});
}

void LoadTreeFromXml(DataTree &tree, const QString &fileName)
{
    const WaitCursor cursor;
    const auto root = XmlNode::ReadFile(fileName);
    CheckItems(*root, fileName);
    const ViewUpdate update(&tree);
    tree.clear();
    if (const XmlNode *section = root->Child(u"HeaderSection"_s))
        LoadColumns(tree, *section);
    LoadItems(tree, nullptr, *root);
}

void OpenTreeXmlWithDialog(DataTree &tree)
{
    QString fileName;
    const FileRequest request = {.title = TranslateWideText(u"!!Öffnen"_s),
                                 .filter = TranslateWideText(u"!!XML-Datei (*.xml)|*.xml"_s),
                                 .defaultExt = u"xml"_s};
    if (UserInteraction::Current().ChooseFile(request, fileName))
        LoadTreeFromXml(tree, fileName);
}
