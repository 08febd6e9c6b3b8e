#include "dbbackends/server_backend.h"

#include "base/app_loop.h"
#include "base/shared_file.h"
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

const QString &CheckedAddressPart(const QString &text)
{
    constexpr auto forbidden = "/\\?&;#=@\"'"_L1;
    if (std::any_of(text.begin(), text.end(), [&](QChar ch) { return forbidden.contains(ch) || ch < u' '; }))
        throw CVException(TranslateWideText(u"!!Ungültiger Name:"_s) + u' ' + text);
    return text;
}

TVakDbsDataBaseServer::~TVakDbsDataBaseServer()
{
    Disconnect();
}

void TVakDbsDataBaseServer::Connect(DbLogin &login)
{
    ReadSettings();
    ForgetFieldInfos();
    bool usesSystemLogin = UsesSystemLogin();
    if (login.useStored && ReadLoginInfos(GetConfig(), GetDatabaseType(), login.user, login.password, usesSystemLogin))
        login.ask = false;
    const auto &askLogin = GetDatabaseDialogs().login;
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
            if (!askLogin || usesSystemLogin)
                throw CVException(LoginFailure(Explain(e)));
            // That a login kept from earlier no longer fits is seen from the question for another.
            if (asked || e.ErrorCode != GetErrorCodes().loginRefused)
                ShowInfoMessage(LoginFailure(Explain(e)));
            login.ask = true;
        }
    }
}

void TVakDbsDataBaseServer::OpenWithLogin(const DbLogin &login)
{
    const WaitCursor cursor;
    auto session = OpenSession(login.user, login.password);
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

QString TVakDbsDataBaseServer::Explain(const ECVJNIException &e) const
{
    const Address address = GetAddress();
    const ErrorCodes &codes = GetErrorCodes();
    if (e.ErrorCode == codes.loginRefused)
        return TranslateWideText(u"!!Benutzer oder Passwort sind falsch"_s);
    if (e.ErrorCode == codes.unknownDatabase)
        return TranslateWideText(u"!!Auf dem Server gibt es keine solche Datenbank:"_s) + u' ' + address.database;
    if (e.ErrorCode == codes.noAnswer)
        return TranslateWideText(u"!!Der Server der Datenbank antwortet nicht:"_s) + u' ' +
               (address.server.isEmpty() ? address.database : address.server);
    return e.Message();
}

SqlSession &TVakDbsDataBaseServer::Session()
{
    constexpr int surelyOpenMs = 1000;
    if (!m_connected)
        throw CVException(TranslateWideText(u"!!Es besteht keine Verbindung zur Datenbank"_s));
    if (m_session && !m_session->IsOpen(m_lastUse.hasExpired(surelyOpenMs))) {
        if (m_session->GetLevel() > 0)
            throw CVException(
                TranslateWideText(u"!!Die Verbindung zur Datenbank war unterbrochen. Was zuletzt geändert wurde, ist "
                                  "nicht gespeichert."_s));
        CloseSession();
    }
    if (!m_session) {
        try {
            OpenWithLogin({.user = m_user, .password = m_password});
        } catch (const ECVJNIException &e) {
            throw CVException(Explain(e));
        }
    }
    m_lastUse.start();
    return *m_session;
}

void TVakDbsDataBaseServer::CloseSession()
{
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
    if (!m_session || m_session->GetLevel() < level)
        return;
    try {
        m_session->LeaveLevel(level, commit);
    } catch (const std::exception &) {
        if (commit || m_session->IsOpen(false))
            throw; // otherwise the server has undone it already
    }
}

void TVakDbsDataBaseServer::RunWrite(const std::function<void()> &write)
{
    const auto attempt = [&] {
        const bool isFirst = m_session->GetLevel() == 0;
        try {
            write();
            return true;
        } catch (const ECVJNIException &e) {
            const Conflict conflict = FindConflict(e.ErrorCode);
            if (conflict == Conflict::None)
                throw;
            if (conflict == Conflict::Undone)
                BeginAgain(isFirst);
        }
        AppLoop::ProcessMessages();
        return false;
    };
    const auto message = [this] {
        const QStringList writers = FindWriters();
        return TranslateWideText(u"!!Die Datenbank wird von einem anderen Benutzer exklusiv gesperrt!"_s) + u"\r\n"_s +
               TranslateWideText(u"!!Es wird gewartet, bis die Sperre wieder aufgehoben wird."_s) +
               (writers.isEmpty()
                    ? QString()
                    : u"\r\n\r\n"_s + TranslateWideText(u"!!Von folgenden Benutzern wird die Datenbank gesperrt:"_s) +
                          u"\r\n"_s + writers.join(u"\r\n"_s));
    };
    if (!RetryWhileLocked(attempt, TranslateWideText(u"!!Datenbank ist belegt"_s), message))
        throw CVException(message());
}

// The server has undone the transaction. What came before in it must not be missing from what is stored.
void TVakDbsDataBaseServer::BeginAgain(bool isFirstWrite)
{
    if (isFirstWrite) {
        LeaveLevel(1, false);
        return;
    }
    m_session->Close();
    throw CVException(
        TranslateWideText(u"!!Ein anderer Benutzer hat zur selben Zeit dieselben Daten geändert. Was zuletzt geändert "
                          "wurde, ist nicht gespeichert."_s));
}

QString TVakDbsDataBaseServer::GetAllColumns(const QString &table)
{
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    const TMapStrToFieldInfo *infos = described ? GetFieldInfos(table) : nullptr;
    if (!infos ||
        std::none_of(infos->begin(), infos->end(), [](const TFieldInfo &info) { return info.fieldType == dtBlob; }))
        return u"*"_s;
    QStringList columns;
    for (const TVakDataBaseField &field : described->fields) {
        const TFieldInfo *info = FindFieldInfo(infos, field.GetName());
        const QString name = GetDbFieldName(field.GetName());
        if (info)
            columns << (info->fieldType == dtBlob ? u"'(BLOB)' as "_s + name : name);
    }
    return columns.join(u',');
}
