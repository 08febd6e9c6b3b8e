#pragma once

#include "hostlink/host_link.h"
#include "ui/vak_form.h"

// The library's own main window, which is never shown. It owns all other forms, so that they find the shared objects
// through it, passes on to them what the host reports, and asks the host's window for what they want to show.
class TFormDllMainWindow : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormDllMainWindow(QObject *owner = nullptr);
    ~TFormDllMainWindow() override;

    // Those that the host is asked for; where it does not say, those of the configuration.
    QString GetDataBaseLanguage() const override;
    QString GetDokuLanguage() const override;

    // Fills gAppEvents. The authoring program offers neither orders nor texts.
    void InstallAppEvents(bool authoring);

    // What the host reports, for all forms.
    void HostDatabaseChanged();
    void HostFilterChanged();
    void HostLanguageChanged();
    bool QueryHostCanClose(bool force); // the newest form first; false as soon as one wants to stay open
    void HostEvent(int kind, const QString &name, const TVakRecord &record, const QList<QByteArray> &ansiLines,
                   const QStringList &lines);
    void RegisterHostWindow(const QString &name, QWidget *window);
    void MoveToMonitor(int index);

Q_SIGNALS:
    // For what is no form. These come after the forms were told.
    void DatabaseWasChanged();
    void FilterWasChanged();
    void HostWindowRegistered(const QString &name, QWidget *window);

protected:
    bool event(QEvent *event) override;

private:
    int m_monitor = -1;
};

// Null before the library is set up.
TFormDllMainWindow *GetDllMainWindow();

// What leads the host's window to the last assembly of the path and, when lfdNr is not empty, to that row in it.
QList<QStringList> CommandsToPlace(TVakDbs &database, const TNavigationPath &path, const QString &lfdNr);
