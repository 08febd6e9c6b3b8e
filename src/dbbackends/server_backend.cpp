/*
 * Keeps one connection to a catalogue on a database server and replaces it once the server has
 * dropped it. Connect tries logins until one opens a session. After that, statements get their
 * session from Session(), which closes a stale one and lets OpenAgain make another with the
 * remembered login. m_connected means that a login has succeeded, and it stays true while
 * m_session is empty, so the two must not be taken for one another. Both ways of opening end in
 * OpenWithLogin, which stores session and login together.
 */
#include "dbbackends/server_backend.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/login_infos.h"
#include "dbbackends/native_database.h"

namespace
{
QString LoginFailure(const QString &reason)
{
    return TranslateWideText(u"!!Datenbankanmeldung fehlgeschlagen"_s) + u"\r\n("_s + reason.trimmed() + u')';
}
} // namespace

// Returns its own argument, so the result must not be kept longer than a temporary that was passed
// in. An empty text passes. "srv;x" throws because of the semicolon, and so does a line break,
// because it sorts below the blank.
const QString &CheckedAddressPart(const QString &text)
{
    constexpr auto forbidden = "/\\?&;#=@\"'"_L1;
    if (std::any_of(text.begin(), text.end(), [&](QChar ch) { return forbidden.contains(ch) || ch < u' '; }))
        throw CVException(TranslateWideText(u"!!Ungültiger Name:"_s) + u' ' + text);
    return text;
}

TVakDbsDataBaseServer::~TVakDbsDataBaseServer()
{
    // The session is a member of this class and goes before the queries of the base class, so they
    // are detached from it here, while it still exists.
    Disconnect();
}

void TVakDbsDataBaseServer::Connect(DbLogin &login)
{
    ReadSettings();
    ForgetFieldInfos();
    bool usesSystemLogin = UsesSystemLogin();
    m_usesStoredLogin =
        login.useStored && ReadLoginInfos(GetConfig(), GetDatabaseType(), login.user, login.password, usesSystemLogin);
    // A stored login is first tried without a question. If it fails, the handler below turns the
    // question on again.
    if (m_usesStoredLogin)
        login.ask = false;
    const auto &askLogin = GetDatabaseDialogs().login;
    // Ends with a session, with an exception, or with a plain return when the user cancels or
    // login.silent is set. After a return the caller has to look at IsConnected.
    while (!m_connected) {
        const Address address = GetAddress();
        const bool asked = login.ask && !usesSystemLogin && askLogin;
        if (asked && !askLogin(GetDatabaseType(), address.server, address.database, login.user, login.password))
            return;
        try {
            OpenWithLogin(login);
            m_connected = true;
        } catch (const ECVJNIException &e) {
            if (login.silent)
                return;
            // Without a question the next pass would try the same login again, and the loop would
            // not end.
            if (!askLogin || usesSystemLogin)
                throw CVException(LoginFailure(Explain(e)));
            // That a login kept from earlier no longer fits is seen from the question for another.
            if (asked || e.ErrorCode != GetErrorCodes().loginRefused)
                ShowInfoMessage(LoginFailure(Explain(e)));
            // Only a refused password is emptied. After another failure, such as a server that
            // does not answer, the question comes with the same login filled in.
            if (e.ErrorCode == GetErrorCodes().loginRefused)
                login.password.clear();
            // What is entered from now on is not the stored login, so OpenAgain must not read that
            // one over it.
            login.ask = true;
            m_usesStoredLogin = false;
        }
    }
}

void TVakDbsDataBaseServer::OpenWithLogin(const DbLogin &login)
{
    const WaitCursor cursor;
    auto session = OpenSession(login.user, login.password);
    // Works on the session passed in, because Session() still throws at this point. If the
    // preparation fails, the new connection is dropped and the members keep their old values.
    PrepareSession(*session);
    m_session = std::move(session);
    m_user = login.user;
    m_password = login.password;
    m_lastUse.start();
}

std::unique_ptr<SqlSession> TVakDbsDataBaseServer::OpenSession(const QString &user, const QString &password)
{
    return std::make_unique<TJDBCConnection>(GetAddress().url, user, password);
}

// The first matching code decides, and a code that is not listed gives the driver's own message.
// The text about reading only names m_user, the user of the last session that was opened.
QString TVakDbsDataBaseServer::Explain(const ECVJNIException &e) const
{
    const Address address = GetAddress();
    const ErrorCodes &codes = GetErrorCodes();
    if (e.ErrorCode == codes.loginRefused)
        return TranslateWideText(u"!!Benutzer oder Passwort sind falsch"_s);
    if (e.ErrorCode == codes.unknownDatabase)
        return TranslateWideText(u"!!Auf dem Server gibt es keine solche Datenbank:"_s) + u' ' + address.database;
    if (codes.writingRefused.contains(e.ErrorCode))
        return TranslateWideText(u"!!Dieser Benutzer darf in der Datenbank nur lesen:"_s) + u' ' + m_user;
    if (codes.tooManyUsers.contains(e.ErrorCode))
        return TranslateWideText(u"!!Am Server der Datenbank sind schon so viele angemeldet, wie er zulässt. Bitte "
                                 "versuchen Sie es später noch einmal:"_s) +
               u' ' + address.server;
    if (e.ErrorCode == codes.noAnswer)
        return TranslateWideText(u"!!Der Server der Datenbank antwortet nicht:"_s) + u' ' +
               (address.server.isEmpty() ? address.database : address.server);
    return e.Message();
}

// The reference holds only until the next call, which may close this session and open another.
SqlSession &TVakDbsDataBaseServer::Session()
{
    if (!m_connected)
        throw CVException(TranslateWideText(u"!!Es besteht keine Verbindung zur Datenbank"_s));
    if (m_session && !IsStillOpen(*m_session, m_lastUse))
        CloseSession();
    if (!m_session)
        OpenAgain();
    m_lastUse.start();
    return *m_session;
}

void TVakDbsDataBaseServer::OpenAgain()
{
    if (m_isOpening) // a window is painted while the program waits
        throw CVException(TranslateWideText(u"!!Datenbank ist belegt"_s));
    // Taken back on exceptions too, otherwise one failed attempt would block all later ones.
    const QScopedValueRollback opening(m_isOpening, true);
    const auto &askLogin = GetDatabaseDialogs().login;
    const Address address = GetAddress();
    DbLogin login = GetLogin();
    bool usesSystemLogin = false;
    if (m_usesStoredLogin) // its password can have been changed, there and on the server
        ReadLoginInfos(GetConfig(), GetDatabaseType(), login.user, login.password, usesSystemLogin);
    // After a failed pass login.ask is true. A later success then counts as a login typed in, no
    // longer the stored one, and a later refusal is shown to the user.
    for (; !m_session; login.ask = true) {
        try {
            OpenWithLogin(login);
            m_usesStoredLogin = m_usesStoredLogin && !login.ask;
        } catch (const ECVJNIException &e) {
            // Only a refused login is worth a question. Other failures end this statement, but
            // m_connected stays true, so the next statement tries to connect again.
            if (e.ErrorCode != GetErrorCodes().loginRefused || !askLogin || UsesSystemLogin())
                throw CVException(Explain(e));
            if (login.ask) // what was entered just now
                ShowInfoMessage(LoginFailure(Explain(e)));
            login.password.clear();
            if (!askLogin(GetDatabaseType(), address.server, address.database, login.user, login.password))
                throw CVException(Explain(e));
        }
    }
}

void TVakDbsDataBaseServer::CloseSession()
{
    // Must come before the reset: the queries are found by the address of the session, which a
    // later session could get again.
    if (m_session)
        DetachQueries(*m_session);
    m_session.reset();
}

void TVakDbsDataBaseServer::Disconnect()
{
    CloseSession();
    m_connected = false;
}

QStringList TVakDbsDataBaseServer::GetCacheQueries()
{
    return m_session ? m_session->GetCachedStatements() : QStringList();
}

void TVakDbsDataBaseServer::LeaveLevel(int level, bool commit)
{
    // A session enters a level only with the first write in it. If level 2 is left without a
    // write, the session is still at 1 and has nothing to end.
    if (!m_session || m_session->GetLevel() < level)
        return;
    try {
        m_session->LeaveLevel(level, commit);
    } catch (const std::exception &) {
        const bool isOpen = m_session->IsOpen(false);
        if (commit && level == 1 && !isOpen) // the server may have done it before
            throw CVException(TranslateWideText(
                u"!!Die Verbindung zur Datenbank ist beim Speichern abgebrochen. Bitte sehen Sie nach, ob die letzten "
                "Änderungen gespeichert sind, bevor Sie sie noch einmal speichern."_s));
        if (commit || isOpen)
            throw; // otherwise the server has undone it already
    }
}

void TVakDbsDataBaseServer::RunWrite(SqlSession &session, const std::function<void()> &write)
{
    try {
        TVakDbsDataBaseSQL::RunWrite(session, write);
    } catch (const ECVJNIException &e) {
        if (GetErrorCodes().writingRefused.contains(e.ErrorCode))
            throw CVException(Explain(e));
        throw;
    }
}

QString TVakDbsDataBaseServer::GetAllColumns(const QString &table)
{
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    const TMapStrToFieldInfo *infos = described ? GetFieldInfos(table) : nullptr;
    // infos is also null when the description lacks the table, so described can be used below this
    // point.
    if (!infos ||
        std::none_of(infos->begin(), infos->end(), [](const TFieldInfo &info) { return info.fieldType == dtBlob; }))
        return u"*"_s;
    QStringList columns;
    for (const TVakDataBaseField &field : described->fields) {
        const TFieldInfo *info = FindFieldInfo(infos, field.GetName());
        const QString name = GetDbFieldName(field.GetName());
        // A described field that the table does not have is left out, since naming it would make
        // the statement fail. With a blob Photo the list reads: ID,'(BLOB)' as Photo.
        if (info)
            columns << (info->fieldType == dtBlob ? u"'(BLOB)' as "_s + name : name);
    }
    return columns.join(u',');
}
