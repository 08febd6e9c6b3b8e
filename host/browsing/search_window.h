#pragma once

#include "ui/vak_form.h"

class QPushButton;
class TFormSearchPart;

// The viewer's search. Authors choose its tabs and their titles; this program has contents for parts, documents and
// circuit diagrams.
class SearchWindow : public TVakForm
{
public:
    // Documents are searched below this node of the structure. Parts that are found can be ordered.
    SearchWindow(QObject *owner, const VersionedKey &start, std::function<void(const TVakRecords &parts)> order);
    ~SearchWindow() override;

    // What leads to the result that the user has chosen, as the library sends it to the main window.
    const QList<QStringList> &GetCommands() const { return m_commands; }

private:
    // Null for those without contents.
    TVakForm *MakePage(const QString &pageId);
    TVakForm *MakePartSearch();
    TVakForm *MakeDocumentSearch();
    TVakForm *MakeSchematicSearch();
    void PreparePage(QWidget *page); // null for none
    void Choose(const QList<QStringList> &commands);

    const VersionedKey m_start;
    TFormSearchPart *m_parts = nullptr;
    QHash<QWidget *, QPushButton *> m_beginButtons; // by page
    QList<QStringList> m_commands;
};
