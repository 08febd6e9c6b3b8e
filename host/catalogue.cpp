/*
 * Opens, switches and closes a catalogue, and tells forms and other listeners about it. Open
 * closes the former one and has OpenFiles go through settings, login, tables, values and filter in
 * that order; if a step raises, it returns to the former project. The steps share m_config and
 * m_database, which stay the same objects throughout. A viewer gets a settings file of the user
 * and a filter kept in memory, while an author works on the project file with languages of his
 * own.
 */
#include "host/catalogue.h"

#include "documents/doc_server.h"
#include "drawings/viewer_kinds.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/host_services.h"
#include "base/installation_keys.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/config_file.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "config/user_settings.h"
#include "db/database_setup.h"
#include "db/record_filter.h"
#include "media/cd/medium_folder.h"
#include "media/updates/update_list.h"
#include "serialstart/filter_values.h"
#include "serialstart/machine_search.h"
#include "ui/guarded.h"

// All that users choose in it.
static QStringList GetFilterState(const TVakFilter &filter)
{
    QStringList state;
    for (int i = 0; i < filter.Count(); ++i) {
        const TVakFilterTyp &criterion = filter.GetFilterTyp(i);
        // Each criterion adds four entries, its three lists joined by tabs and its active flag, so
        // two states can be compared entry by entry.
        for (const QStringList &values :
             {criterion.FilterValue, criterion.FilterPreValues, criterion.FilterLookupValues})
            state << values.join(u'\t');
        state << QString::number(criterion.FilterAktiv);
    }
    return state;
}

Catalogue::Catalogue(bool authoring)
{
    // Every form on the catalogue learns what happened; others follow the signals.
    const auto tellForms = [this](auto call) {
        return [this, call] {
            m_formOwner.ForEachOwnedForm([&](TVakForm &form) {
                call(form);
                return true;
            });
        };
    };
    // To a form, a database that was closed meanwhile is like another one: what it has read may no
    // longer hold.
    for (const auto signal : {&Catalogue::Changed, &Catalogue::Reconnected})
        connect(this, signal, this, tellForms([](TVakForm &form) { form.DatabaseChanged(); }));
    connect(this, &Catalogue::FilterChanged, this, tellForms([](TVakForm &form) { form.FilterChanged(&form); }));
    connect(this, &Catalogue::LanguageChanged, this, tellForms([](TVakForm &form) { form.LanguageChanged(); }));

    m_config.SetPelmarIstRunning(authoring);
    m_database.SetConfig(&m_config);
    m_database.OnFilterChanged = [this](TVakDbsBase &) { ReloadFilter(); };
    // While a catalogue is being opened or closed m_ready is false, so the connecting and
    // disconnecting done here is not taken for a reconnection. The values are reloaded before the
    // signal, so that listeners find the new ones.
    m_database.SetOnChangeDataBase([this](IVakDbsNat &) {
        if (!m_ready || !IsOpen())
            return;
        AppLoop::Post(this, [this] {
            m_values.Reload();
            Q_EMIT Reconnected();
        });
    });
    m_formOwner.SetConfig(&m_config);
    m_formOwner.SetDbs(&m_database);
    m_formOwner.SetVisObject(&m_values);
    AppLoop::AddIdleHandler(&m_formOwner, [this] {
        bool more = false;
        m_formOwner.ForEachOwnedForm([&more](TVakForm &form) {
            // No short cut here: each form visited gets its idle call, even when an earlier one
            // has already asked for more.
            more |= form.ApplicationIdle();
            return true;
        });
        return more;
    });
}

Catalogue::~Catalogue()
{
    // An exception that left the destructor would end the program, so it is only logged.
    try {
        Close();
    } catch (const std::exception &e) {
        qWarning("The catalogue was not closed in order: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void Catalogue::Open(const QString &projectFile)
{
    // Has to be read before Close, after which IsOpen is false. It stays empty when nothing was
    // open, and then there is nothing to go back to.
    const QString previous = IsOpen() ? m_config.GetMainConfigFile() : QString();
    Close();
    try {
        OpenFiles(projectFile);
    } catch (const std::exception &e) {
        const QString reason = GetExceptionTextW(e);
        // This also keeps the way back from repeating itself: the inner Open finds nothing
        // connected, so its own previous is empty and a second failure ends there. The caller gets
        // the exception even when the former catalogue is open again.
        m_database.SetConnected(false);
        m_fillNew = {}; // the former one has its tables
        if (!previous.isEmpty())
            Guarded([&] { Open(previous); })(); // with a message of its own
        throw CVException(TranslateText(u"!!Der Katalog lässt sich nicht öffnen:"_s) + u' ' +
                          PathMap::ToNative(projectFile) + u"\r\n\r\n"_s + reason);
    }
    // From here on reconnections are announced. On a switch listeners hear Changed twice, first
    // from Close with nothing open and then for the new catalogue.
    m_ready = true;
    Q_EMIT Changed();
}

void Catalogue::Reopen()
{
    // Holds for the whole opening, including the return to the former state after a failure, and
    // is taken back when an exception passes, too.
    const QScopedValueRollback sameLogin(m_keepsLogin, true);
    // A copy, since Open takes a reference and changes the configuration from which the path
    // comes.
    Open(QString(m_config.GetMainConfigFile()));
}

void Catalogue::Create(const QString &projectFile, const std::function<void()> &fill)
{
    // LogIn, OpenFiles and CreateTables run inside Open, so the function is handed to them through
    // the member. It is taken back on every way out.
    const QScopedValueRollback whileOpening(m_fillNew, fill);
    Open(projectFile);
}

void Catalogue::OpenFiles(const QString &chosenFile)
{
    // The catalogue lies around the file itself, not around a link to it, as on a desktop.
    const QFileInfo chosen(PathMap::ToNative(chosenFile));
    const QString projectFile = chosen.isSymLink() ? PathMap::FromNative(chosen.canonicalFilePath()) : chosenFile;
    if (!IsExistingFile(projectFile))
        throw CVException(TranslateText(u"!!Es gibt keine solche Datei."_s));
    const QString folder = UniExtractFileDir(projectFile);
    CheckMediumIsComplete(folder);
    m_config.SetMainConfigFile(projectFile, true);
    InstallationKeys::SetCatalogueFolder(PathMap::ToNative(folder));
    SetLastingFolder(PathMap::ToNative(folder));
    // What users of the viewer choose is not the catalogue's.
    if (m_config.GetPelmarIstRunning()) {
        KeepOwnLanguages();
    } else {
        OpenUserSettings(projectFile);
        // This program does not mark what updates have changed, so nobody is asked.
        m_config.SetFileForKey(userChoosesUpdateMarks.key, {}, true);
        m_config.Write(userChoosesUpdateMarks, false);
    }
    // The settings have to be in place by now, since the database works with m_config.
    LogIn();
    // This table tells whether the database holds a catalogue. If it is there, a plain opening
    // goes on and Create is refused; if it is missing, CreateTables decides, which makes the
    // tables for Create without a question.
    const bool hasTables = m_database.TableExists(u"KATALOG"_s);
    if (hasTables && m_fillNew)
        throw CVException(TranslateText(u"!!In dieser Datenbank liegt schon ein Katalog."_s));
    if (!hasTables && !CreateTables())
        throw CVException(TranslateText(u"!!Die Datenbank des Katalogs fehlt oder ist leer."_s));
    LoadViewerVersions(m_config);
    ServeDocumentFolder(m_config.GetPdfPath(), m_config.GetPelmarIstRunning() ? QString() : folder);
    m_values.Init(&m_config, &m_database);
    m_database.GetFilter().LoadFromConfig(m_config, nullptr);
    // Only after the filter is loaded: this cuts its key off from the user's file, from which the
    // state of the last start has just come.
    if (!m_config.GetPelmarIstRunning())
        KeepFilterInMemory();
}

// Where they cannot be stored, as on a full disk, they are those of the catalogue until the program ends.
void Catalogue::OpenUserSettings(const QString &projectFile)
{
    m_hasUserFile = true;
    try {
        m_config.SetFileForKey(u"USER"_s, m_config.MakeUserCfg(projectFile), true);
    } catch (const std::exception &e) {
        m_hasUserFile = false;
        m_config.SetFileForKey(u"USER"_s, {}, true);
        // A second configuration reads the project file directly, so that its user settings can be
        // copied into m_config as a start.
        TVakConfigExe project;
        project.SetMainConfigFile(projectFile, true);
        CopyConfigSubtree(project, u"USER"_s, m_config, u"USER"_s);
        UserSettings::DeleteTrust(m_config);
        AppLoop::Post(this, [reason = GetExceptionTextW(e)] {
            MessageDialog(TranslateText(u"!!Ihre Einstellungen zu diesem Katalog gelten nur, bis das Programm endet. "
                                        "Sie lassen sich nicht speichern:"_s) +
                              u"\r\n\r\n"_s + reason,
                          mtWarning, {mbOK});
        });
    }
    // Settings kept only in memory are as new as a fresh file, so both get their first languages
    // here. An existing file keeps what it has.
    if (!m_hasUserFile || m_config.IsNewUserCfg())
        ChooseFirstLanguages();
    if (m_hasUserFile)
        UpdateUserSettings();
}

// All windows of a user share his settings, but each shows a machine of its own. The stored filter is for the next
// start.
void Catalogue::KeepFilterInMemory()
{
    // The order matters: first the key loses its file, then the state is written, which therefore
    // leaves the user's file alone. The snapshot is what SaveFilterForNextStart compares with, so
    // nothing is stored until the filter really changes.
    m_config.SetFileForKey(Settings::filterStateKey, {}, true);
    m_database.GetFilter().SaveStateToConfig(m_config);
    m_savedFilter = GetFilterState(m_database.GetFilter());
}

// Looking at a machine needs no room on the disk, so one message is enough.
void Catalogue::SaveFilterForNextStart()
{
    const QStringList state = GetFilterState(m_database.GetFilter());
    // The snapshot is replaced even without a user file or when the writing below fails, so the
    // same state is not tried again before the filter has changed.
    if (std::exchange(m_savedFilter, state) == state || !m_hasUserFile) // another window may have saved its own since
        return;
    try {
        // The user's file is opened separately, because in m_config the filter's key no longer
        // leads to it.
        TVakConfigExe user;
        user.SetMainConfigFile(m_config.GetFileNameForKey(u"USER"_s), true);
        ConfigCache cache(user);
        CopyConfigSubtree(m_config, Settings::filterStateKey, user, Settings::filterStateKey);
        cache.Finish();
    } catch (const std::exception &e) {
        if (std::exchange(m_toldUnsaved, true))
            return;
        AppLoop::Post(this, [reason = GetExceptionTextW(e)] {
            MessageDialog(TranslateText(u"!!Die Auswahl der Maschine gilt nur, bis das Programm endet. Sie lässt sich "
                                        "nicht speichern:"_s) +
                              u"\r\n\r\n"_s + reason,
                          mtWarning, {mbOK});
        });
    }
}

// In the project file they would be those of all other authors, too.
void Catalogue::KeepOwnLanguages()
{
    const QString folder = m_config.GetCatalogUserDirectory();
    UniForceDirectories(folder);
    const QString ownFile = folder + u'\\' + UserFolder::authorFile;
    for (const auto &language : {Settings::databaseLanguage, Settings::documentLanguage}) {
        // Read before the key is led to the author's own file, since afterwards the project's
        // value would be out of reach.
        const QString shared = m_config.Read(language);
        try {
            PutAsideWhenDamaged(ownFile);
            m_config.SetFileForKey(language.key, ownFile, true);
            // The project's language is only the start. Once the author's file has the key, later
            // changes in the project do not touch it.
            if (!m_config.KeyExists(language.key))
                m_config.Write(language, shared);
        } catch (const std::exception &e) { // as on a full disk
            qWarning("The author's language is that of the project: %s", qUtf8Printable(GetExceptionTextW(e)));
            // Only this key goes back to the project; the loop still tries the other language.
            m_config.SetFileDisabled(language.key, true);
        }
    }
}

// Nobody has chosen any for this user, and those in the project are its author's.
void Catalogue::ChooseFirstLanguages()
{
    if (!m_config.ReadString(u"INSTALL\\INSTVIEWERSPRACHE"_s).isEmpty())
        return;
    // A locale such as "de_AT" becomes "DE". It is validated separately for program, database and
    // documents, as a catalogue may not have the same languages for all three.
    const QString system = UpperCaseText(QLocale().name().left(2));
    m_config.Write(Settings::viewerLanguage, m_config.ValidateLanguage(TVakConfig::lkViewer, system));
    m_config.Write(Settings::databaseLanguage, m_config.ValidateLanguage(TVakConfig::lkDataBase, system));
    m_config.Write(Settings::documentLanguage, m_config.ValidateLanguage(TVakConfig::lkDoku, system));
}

// Returns only with a connection and raises CVException otherwise. A viewer has one try; an author
// can go round again as long as AskForOtherServer lets the settings be changed.
void Catalogue::LogIn()
{
    // The login to another catalogue's server is none of this one's business.
    if (!m_keepsLogin) {
        m_database.SetUser({});
        m_database.SetPassWord({});
        m_database.ForceLoginDlg();
    }
    const bool isViewer = !m_config.GetPelmarIstRunning();
    const bool usesStored = isViewer || !GetDatabaseDialogs().login; // nobody is there to ask in a job
    for (;;) {
        // Set anew in each round: this text stands for a try that ends without a connection and
        // without an exception, as when the dialog is cancelled.
        QString problem = TranslateText(u"!!Die Anmeldung an der Datenbank wurde abgebrochen."_s);
        try {
            m_database.SetConnectedEx(true, false, usesStored);
        } catch (const std::exception &e) { // where there is no login to ask for
            problem = GetExceptionTextW(e);
        }
        if (m_database.GetConnected())
            return;
        if (isViewer || !AskForOtherServer())
            throw CVException(problem);
    }
}

// Its address can only be corrected from here when the server has moved.
bool Catalogue::AskForOtherServer()
{
    // Without a server there is no address to correct, and without the dialog nobody could correct
    // it.
    if (!IsOnDatabaseServer(m_config) || !GetDatabaseDialogs().configure)
        return false;
    if (AskYesNo(TranslateText(u"!!Es besteht keine Verbindung zur Datenbank. Sollen ihre Einstellungen geändert "
                               "werden, weil der Server jetzt anders heißt?"_s)) != mbYes)
        return false;
    m_database.Configure();
    // Means only that another try is worth it. What was changed in the dialog is not looked at,
    // since the next login shows whether it helped.
    return true;
}

// A server gives an author an empty database. Where a database of files is missing, something is wrong.
bool Catalogue::CreateTables()
{
    const auto ask = [] {
        return AskYesNo(TranslateText(
                   u"!!Hier gibt es keine Datenbank des Katalogs. Soll eine leere angelegt werden?"_s)) == mbYes;
    };
    // The question comes last, so it is put only to an author on a database server. Create has
    // already decided and skips all these conditions.
    if (!m_fillNew && (!m_config.GetPelmarIstRunning() || !IsOnDatabaseServer(m_config) || !ask()))
        return false;
    QStringList warnings;
    const WaitCursor cursor;
    const bool isCreated = m_database.CreateDatabase(false, &warnings);
    // Runs only on tables that were just made. An exception from it goes up to Open, which
    // disconnects.
    if (isCreated && m_fillNew)
        m_fillNew();
    if (!warnings.isEmpty())
        ShowMessageWithList(TranslateText(u"!!Die Tabellen sind angelegt."_s), warnings);
    return isCreated;
}

// What the catalogue adds to the user's settings can wait for the next start, as when the disk is full.
void Catalogue::UpdateUserSettings()
{
    try {
        m_config.CompareAndUpdateUserCfg(m_config.GetMainConfigFile());
    } catch (const std::exception &e) {
        qWarning("The user's settings stay as they were: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void Catalogue::Close()
{
    // Cleared before disconnecting, so that the database's own notice is not passed on as a
    // reconnection. Closing twice does no harm: the second call ends below without a signal.
    m_ready = false;
    if (!IsOpen())
        return;
    m_database.SetConnected(false);
    Q_EMIT Changed();
}

void Catalogue::SetLanguage(const QString &code)
{
    // All three are set before the one signal, so that no form reads a mixture of old and new
    // languages.
    m_config.SetViewerLanguage(code);
    m_config.Write(Settings::databaseLanguage, code);
    m_config.Write(Settings::documentLanguage, code);
    Q_EMIT LanguageChanged();
}

void Catalogue::ReloadFilter()
{
    // Loading leads back here through OnFilterChanged, and without the flag that would go round
    // without end. It is also up while FilterChanged is emitted and is lowered when loading
    // raises.
    if (std::exchange(m_reloadingFilter, true)) // loading tells of changes, too
        return;
    const auto done = qScopeGuard([this] { m_reloadingFilter = false; });
    m_database.GetFilter().LoadFromConfig(m_config, nullptr);
    if (!m_config.GetPelmarIstRunning())
        SaveFilterForNextStart();
    Q_EMIT FilterChanged();
}

void Catalogue::ShowEverything()
{
    // This changes the settings only; the reload brings them into the filter and tells the
    // listeners.
    m_database.GetFilter().StoreUserState(&m_config, false, false);
    ReloadFilter();
}

QString Catalogue::DescribeCriterion(const TVakFilterTyp &criterion)
{
    const QString caption = criterion.GetCaption(m_config.GetViewerLanguage(), m_config.GetLanguagesFallback());
    if (criterion.Art == fkBoolean) // only switched on and off
        return caption;
    // Three values at most, so that the text stays short: five serial numbers from 345 on read
    // "345, 346, 347, ...".
    QStringList values = criterion.FilterValue.mid(0, 3);
    if (criterion.Art == fkBooleanField) {
        for (QString &value : values)
            value = TranslateText(TextToBool(value) ? u"!!Ja"_s : u"!!Nein"_s);
    } else if (IsDateFilterKind(criterion.Art)) {
        const FilterValueTexts texts(m_config, m_config.GetViewerLanguage(), criterion.Art);
        for (QString &value : values)
            value = texts.ToDisplayValue(value);
    } else if (criterion.Filteritems.Count() > 0) {
        // The first item names the table and column by which stored values are turned into the
        // texts that users know.
        const TVakFilterItem &item = criterion.Filteritems.GetItem(0);
        for (QString &value : values)
            value = m_values.GetValueDisplayText(item.Tabelle, item.Von, value, m_config.GetDataBaseLanguage());
    }
    if (values.size() < criterion.ValueCount())
        values << u"..."_s;
    return caption + ": "_L1 + values.join(", "_L1);
}

QString Catalogue::DescribeFilter(bool withSerialNumber)
{
    if (!IsOpen())
        return {};
    const TVakFilter &filter = m_database.GetFilter();
    const QStringList locked = HostServices::Current().GetHostValueList(u"LockedFilter"_s);
    QStringList criteria;
    for (int i = 0; i < filter.Count(); ++i) {
        const TVakFilterTyp &criterion = filter.GetFilterTyp(i);
        // What is hidden or locked by the host is not the user's choice, so it is left out even
        // where it restricts what is shown.
        const bool isChoice = !criterion.FilterHidden && !locked.contains(criterion.Filtername);
        if (isChoice && criterion.FilterAktiv && !criterion.FilterValue.isEmpty() &&
            (withSerialNumber || !IsSerialNumber(criterion)))
            criteria << DescribeCriterion(criterion);
    }
    return criteria.join(u"   "_s);
}

// The first active serial number criterion decides, and only its first value counts. If it has
// none, or no catalogue is open, the result is empty.
QString Catalogue::GetSerialNumber()
{
    const TVakFilter &filter = m_database.GetFilter();
    for (int i = 0; IsOpen() && i < filter.Count(); ++i) {
        const TVakFilterTyp &criterion = filter.GetFilterTyp(i);
        if (criterion.FilterAktiv && IsSerialNumber(criterion))
            return criterion.FilterValue.value(0);
    }
    return {};
}

#include "moc_catalogue.cpp"
