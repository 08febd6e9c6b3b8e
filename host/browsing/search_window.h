#pragma once

#include "ui/vak_form.h"

class QPushButton;
class QTabWidget;
class TextSearchForm;
class TFormSearchPart;
class TFormSimpleSelectSearchGrid;

// The viewer's search. Authors choose its tabs and their titles; this program has contents for parts, documents and
// circuit diagrams. It keeps what was found for the next time that it is shown.
class SearchWindow : public TVakForm
{
public:
    // Those with contents, by their names in search/search_pages.h.
    static const QStringList PageIds;

    // Parts that are found can be ordered.
    SearchWindow(QObject *owner, std::function<void(const TVakRecords &parts)> order);
    ~SearchWindow() override;

    // Documents are searched below this node of the structure. Returns what leads to the result that the user has
    // chosen, as the library sends it to the main window; nothing when he has closed the window.
    QList<QStringList> ChooseResult(const VersionedKey &start);
    // Before it is shown, after the catalogue was changed.
    void SearchAgain();

private:
    // Null for those without contents.
    TVakForm *MakePage(const QString &pageId);
    TVakForm *MakePartSearch();
    TVakForm *MakeDocumentSearch();
    TVakForm *MakeSchematicSearch();
    void PreparePage(QWidget *page); // null for none
    void Choose(const QList<QStringList> &commands);

    QTabWidget *const m_pages;
    TFormSearchPart *m_parts = nullptr;
    TextSearchForm *m_documents = nullptr;
    TFormSimpleSelectSearchGrid *m_schematics = nullptr;
    QHash<QWidget *, QPushButton *> m_beginButtons; // by page
    QList<QStringList> m_commands;
};
