#pragma once

#include "media/updates/update_selection.h"
#include "ui/vak_form.h"

class DataGrid;
class QCheckBox;
class QLabel;
class QPushButton;
class QStackedWidget;
class TCVButtonPanel;
class TCVProgressBar;
class TCVRunLog;
class TCVTitle;
class UpdateStatusTree;

// Shows the updates that are published for a catalogue, lets the user choose among them, and installs them. It works on
// the configuration and database of its owner, or on those that it is given.
class TFormUpdateManagerNew : public TVakForm, public RunReport
{
    Q_OBJECT

public:
    explicit TFormUpdateManagerNew(QObject *owner);
    ~TFormUpdateManagerNew() override;

    // In place of the configured connection. Can name environment variables as %NAME%.
    QString OfflineFolder;
    // Where the authoring program keeps the course of a run; a viewer has its own place.
    QString LogFileName;
    // Nobody is there: no questions, and errors for the log of the job (see UnattendedRun).
    bool Batch = false;
    // Whether the chosen updates can be started has changed.
    std::function<void()> OnCanStartChanged;

    void CheckForUpdates();
    void ClearUpdateList();
    void RefreshSelection();
    bool CanStart() const;
    // Returns when the updates are installed or the run has ended otherwise.
    void Start();
    void Stop(); // asks the user, unless only the list is being fetched
    // Installs all that the catalogue lacks. False when there are none, or when one of them was not installed.
    bool InstallAll();

    // The catalogue has other data now and must be read again.
    bool IsReloadNeeded() const { return m_isReloadNeeded; }
    // The user wants changes marked that were not before, or the other way round.
    bool IsMarksChanged() const { return m_isMarksChanged; }

    void EmbedInto(QWidget *parent) override;

protected:
    void showEvent(QShowEvent *event) override;
    void reject() override;
    void ShowPosition(const QString &text, qint64 position, qint64 max) override;
    void ShowMessage(const QString &text, TMessageLogType type, bool highlight) override;

private:
    QWidget *NewUpdatesBox();
    QWidget *NewStatusBox();
    void InitImporter();
    UpdateListState FetchUpdateList();
    bool LoadUpdateList();
    bool FillUpdateList();
    void SearchOffline();
    bool IsUpdateAllowed();
    void CheckRights();
    void RestartAsAdministrator();
    bool RestartAsUser();
    void CloseProgram();
    void ConfigureDownload();
    void ShowRunning(bool isRunning);
    bool TakeOverInstalled();
    void RunUpdates();
    QString GetLogFile() const;
    void Abort(const QString &text, bool withBox = true);
    void Tell(const QString &text, TMessageLogType type = mlNormal);
    void AddLine(const QString &line, TMessageLogType type);
    void SaveUpdateMarks();

    TCVTitle *const m_title;
    QCheckBox *const m_updateMarks;
    DataGrid *const m_grid;
    QStackedWidget *const m_status;
    TCVRunLog *const m_messages;
    UpdateStatusTree *const m_tree;
    QWidget *const m_progress;
    QLabel *const m_step;
    TCVProgressBar *const m_current;
    TCVProgressBar *const m_overall;
    TCVButtonPanel *const m_buttons;

    std::unique_ptr<TVakStandardUpdateImporter> m_importer;
    std::unique_ptr<UpdateSelection> m_selection;
    std::vector<int> m_shownRows; // of the selection, as the grid shows them
    bool m_showsSizes = false;
    bool m_wasShown = false;
    QElapsedTimer m_fetching;        // valid while the list is
    bool m_closesAfterwards = false; // the user did not want to wait for the list
    bool m_isRunning = false;
    bool m_isBuildingIndex = false;
    bool m_isReloadNeeded = false;
    bool m_isMarksChanged = false;
};

struct UpdateCheckResult {
    bool reload = false;       // the catalogue has other data now
    bool marksChanged = false; // what marks them was switched on or off
};
// Lets the user install updates of the catalogue that is open.
UpdateCheckResult CheckUpdatesAtStart(QObject *owner);

// Brings the catalogue of a project file up to date with the updates in a folder, without questions. False when it
// lacks none of them, or when one was not installed.
bool RunBatchUpdate(QObject *owner, const QString &updateFolder, const QString &projectFile, const QString &logFile);
