#pragma once

#include "hostlink/host_api.h"
#include "ui/start_page.h"

class QTabWidget;

// The viewer's start dialog: pages on which the user finds a machine, its documents or a part. Starting from one tells
// the host where to go and makes the user's choice the record filter, so that the catalogue shows only what is valid.
class TFormMultiPageStart : public TVakForm
{
    Q_OBJECT

public:
    using TVakForm::TVakForm;

    std::function<void()> OnStart;       // the host is to open the start node
    std::function<void()> OnStartModule; // the page leaves opening its module to the host

    // Repeated for the pages when the language or the database has changed.
    void SetStartParameters(const QString &parameter1, const QString &parameter2);
    void ResendStartParameters() { SetStartParameters(m_parameter1, m_parameter2); }

    int PageCount() const { return int(m_pages.size()); }
    TFormDetailStartFormBase &GetPage(int index) const { return *m_pages.at(index); }
    TFormDetailStartFormBase &CurrentPage() const;
    VersionedKey GetStartNode() const { return CurrentPage().GetSelectedNode(); }
    VersionedKey GetStartModule() const { return CurrentPage().GetSelectedModule(); }
    // The one that is shown becomes active, or none.
    void ActivatePages(bool active);
    void ReleasePages();

    void DatabaseChanged() override;
    void LanguageChanged() override;

protected:
    void CreatePageControl(QLayout &layout);
    // The form owns the page. The caption is marked.
    void AddPage(TFormDetailStartFormBase *page, const QString &caption, const QString &configKey = {});
    virtual void PagesChanged() = 0; // what is selected, or which page is shown

private:
    void PageStart();
    void StoreFilterFromPage();

    QTabWidget *m_pageControl = nullptr;
    std::vector<TFormDetailStartFormBase *> m_pages;
    QString m_parameter1;
    QString m_parameter2;
    QStringList m_missingFields; // that the user was told of
};

using StartFormClass = TFormMultiPageStart *(*)(QObject *owner);

// Shows the start dialog in the window that the host gives, or hides it. It is made at the first call, belongs to the
// main window and keeps the parameters that it got then. Its starts go to the host's StartCatalogue.
void ShowStartDialog(TVakForm &mainWindow, StartFormClass formClass, const THostStartDialogRecord &request);
