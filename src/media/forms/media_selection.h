#pragma once

#include "media/cd/media_order.h"

#include <QStackedWidget>

class TFormDlgExportStartOpt;
class TVakForm;

// A way in which authors choose what a medium or an update contains. The catalogue on it also starts there.
class TMakeCDSelection
{
public:
    TMakeCDSelection(const QString &caption, TVakForm &panel) : Caption(caption), Panel(panel) {}
    virtual ~TMakeCDSelection() = default;

    const QString Caption; // marked
    TVakForm &Panel;       // in which it is done

    virtual bool IsAvailable() { return true; }
    // Whether the catalogue was set up to start this way.
    virtual bool IsPreferred(TVakConfig &config) = 0;
    // False when nothing is chosen, or what does not exist; the message says so.
    virtual bool Validate(QString &message) = 0;
    virtual void ApplyTo(MediaOrder &order) = 0;

    // In the configuration's current variant.
    virtual void LoadSettings(TVakConfig &config) = 0;
    virtual void SaveSettings(bool isCurrent) = 0;
    // After the record filter has changed.
    virtual void RefreshSelection() {}
};

// The page of a wizard on which this is done: by places in the parts catalogue, the documentation and the circuit
// diagrams, or by nodes of the navigation structure. The start options, on a page before it, offer these ways, and the
// page shows the panel of the chosen one.
class TMakeCDSelections : public QStackedWidget
{
    Q_OBJECT

public:
    // The form owns the panels.
    TMakeCDSelections(TVakForm &owner, TFormDlgExportStartOpt &options);

    TMakeCDSelection &GetCurrent() const;
    // Catalogues for tablets cannot start with the navigation structure.
    void AllowStructure(bool allow);
    // In the configuration's current variant. The way that it was set up for is then chosen. A medium's configuration
    // tells what the medium has.
    void LoadSettings(TVakConfig &config);
    void SaveSettings();
    void RefreshSelection();

private:
    void Add(std::unique_ptr<TMakeCDSelection> selection);

    TFormDlgExportStartOpt &m_options;
    bool m_allowsStructure = true;
    std::vector<std::unique_ptr<TMakeCDSelection>> m_selections;
};
