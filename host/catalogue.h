#pragma once

#include "db/field_types.h"
#include "dbbackends/native_database.h"
#include "ui/vak_form.h"

class TVakFilterTyp;

// The catalogue that the program has open: its settings and its database. The objects stay the same from one catalogue
// to the next, so that the library can keep them.
class Catalogue : public QObject
{
    Q_OBJECT

public:
    explicit Catalogue(bool authoring);
    ~Catalogue() override;

    TVakConfig &Config() { return m_config; }
    TVakDbs &Database() { return m_database; }
    TVisObject &Values() { return m_values; }
    // Owner for forms that are to work on the catalogue.
    TVakForm &FormOwner() { return m_formOwner; }

    bool IsOpen() { return m_database.GetConnected(); }
    // Raises CVException when the file is no catalogue or its database is empty; then the former one is open again.
    void Open(const QString &projectFile);
    // The same one, with the same login, after its project file was changed.
    void Reopen();
    // The same for a project whose database has no tables yet: they are made, and then filled. Raises CVException, too,
    // when there are some: they may be another catalogue's.
    void Create(const QString &projectFile, const std::function<void()> &fill);
    void Close();

    // For the program, the texts of the database and the documents, as far as the catalogue has the language.
    void SetLanguage(const QString &code);
    // Reads the user's record filter again after its settings have changed.
    void ReloadFilter();
    // Takes back what the user has restricted the catalogue to; what the catalogue itself hides stays hidden.
    void ShowEverything();
    // What the user has restricted the catalogue to, such as "Serial number: 345"; empty for nothing.
    QString DescribeFilter(bool withSerialNumber = true);
    QString GetSerialNumber(); // of the machine that is shown; empty for any

Q_SIGNALS:
    void Changed();     // another one is open, or none
    void Reconnected(); // it is the same, but its database was closed meanwhile and may hold something else
    void FilterChanged();
    void LanguageChanged();

private:
    void OpenFiles(const QString &chosenFile);
    void KeepOwnLanguages();
    void ChooseFirstLanguages();
    void LogIn();
    bool AskForOtherServer();
    bool CreateTables();
    void OpenUserSettings(const QString &projectFile);
    void UpdateUserSettings();
    void KeepFilterInMemory();
    void SaveFilterForNextStart();
    QString DescribeCriterion(const TVakFilterTyp &criterion);

    TVakConfigExe m_config;
    TVakDbsExe m_database;
    TVisObject m_values;
    TVakForm m_formOwner;
    bool m_reloadingFilter = false;
    bool m_keepsLogin = false;
    bool m_ready = false;            // completely open
    QStringList m_savedFilter;       // the state that this window has saved last
    std::function<void()> m_fillNew; // while a new one is made
    bool m_toldUnsaved = false;
    bool m_hasUserFile = false; // else the user's settings are only kept in memory
};
