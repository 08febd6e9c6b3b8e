#pragma once

#include "media/updates/update_importer.h"

// Whether this user may write the catalogue, without the rights of an administrator.
bool CanInstallUpdates(TVakDbs &database);
// Whether updates can be chosen that the catalogue does not have. For the start of the program: it asks nothing and
// gives up after a few seconds. Nobody is told who could do nothing about it.
bool HasNewUpdates(TVakDbs &database);

// The updates that are offered for a catalogue, which of them the user has chosen, and whether these can be installed:
// a catalogue can demand that none is left out.
class UpdateSelection
{
public:
    struct Row {
        TVakUpdateItem update;
        bool isInstalled = false;
        bool canBeChosen = false; // has a box
        bool isFixed = false;     // the box cannot be changed
        bool isChosen = false;
    };

    // What is given must live as long.
    UpdateSelection(TVakStandardUpdateImporter &importer, TVakConfig &config);

    // Takes what applies to the catalogue from the importer's list. Updates that must be installed are chosen already.
    void Load();
    void Clear() { m_rows.clear(); }
    // After an update was installed, or has to come once more.
    void MarkInstalled();
    // None can be chosen any more, for the user may not install them.
    void Forbid();

    const std::vector<Row> &GetRows() const { return m_rows; }
    void Toggle(int row);
    // Chooses these alone, as far as that is possible.
    void Choose(const QStringList &numbers);
    void ChooseAll();
    QStringList GetChosenNumbers() const;
    // Whether a chosen update of the program replaces files that only the administrator may write.
    bool NeedsAdministrator() const;

    // Empty when the chosen updates can be installed now.
    QString FindOrderProblem() const;
    // Why there is nothing to install.
    QString GetNoUpdateMessage() const;

private:
    TVakStandardUpdateImporter &m_importer;
    TVakConfig &m_config;
    std::vector<Row> m_rows;
};
