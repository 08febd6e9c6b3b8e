#pragma once

#include "db/model/navigation_path.h"

#include <QWidget>

class PluginLibrary;
class TCVAdvancedPanel;
class TVakConfig;

// What the library knows about the selected entry of a parts list, in panels beside the list. The catalogue says which
// of them are shown.
class RelatedPanels : public QWidget
{
public:
    explicit RelatedPanels(const PluginLibrary &library);

    void Show(const TRelInfoData &selected, TVakConfig &config);

private:
    struct Panel {
        qintptr handle; // the library owns it
        QString settingsKey;
        TCVAdvancedPanel *box;
    };

    void MakePanels();

    const PluginLibrary &m_library;
    std::vector<Panel> m_panels;
};
