#pragma once

#include "db/record_filter.h"
#include "ui/vak_form.h"

class QScrollArea;
class TCVFilterPanel;

// The display filter: which of the catalogue's criteria restrict what is shown, and by which values. Nothing counts
// before OK or Übernehmen; then the choice is kept in the user's settings and everybody learns of it. Criteria that the
// program has locked are shown but stay as they are.
class TFormSetViewerFilter : public TVakForm
{
    Q_OBJECT

public:
    // Reads and writes the given configuration, which need not be that of the owner's catalogue.
    TFormSetViewerFilter(QObject *owner, TVakConfig &config);

private:
    void Reload();
    void AddPanels(const QStringList &names, const QStringList &locked);
    // False when an entry is refused.
    bool Apply();

    TVakFilter m_filter;
    QScrollArea *const m_scrollBox;
    std::vector<TCVFilterPanel *> m_panels;
};

// What forms call as TVakForm::EditViewerFilter.
void InstallViewerFilterDialog();
