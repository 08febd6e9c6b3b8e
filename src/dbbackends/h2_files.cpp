/*
 * Handles an H2 database as a group of files, the main one and those whose names go on from its
 * name, and helps sessions to look at tables and link them. Renaming and copying go through the
 * same list of parts and keep what follows the main name. No lock is taken here, so callers must
 * hold other programs off the files.
 */
#include "dbbackends/h2_files.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/wide_text.h"

QString FindShareProblem(const QString &folder)
{
    if (!IsOnShareOfFileManager(folder))
        return {};
    return TranslateWideText(u"!!Der Dateimanager hat diese Freigabe so geöffnet, dass Dateien dort nur neu angelegt "
                             "werden können. Arbeiten Sie auf der Festplatte, und kopieren Sie das Ergebnis dorthin, "
                             "oder lassen Sie die Freigabe vom Administrator einbinden."_s);
}

QString GetFreeName(const QString &folder, const QString &database)
{
    for (int number = 1;; ++number) {
        const QString file = u"%1\\%2_%3.mv.db"_s.arg(folder, database, QString::number(number));
        if (!PathExists(file))
            return file;
    }
}

static QStringList ListParts(const QString &file)
{
    return ListFilesInDirectory(UniExtractFileDir(file), UniExtractFileName(file) + u'*');
}

void RenameDatabase(const QString &file, const QString &newFile)
{
    QStringList parts = ListParts(file);
    // A name sorts before the longer ones that begin with it, so the descending order puts the
    // main file at the end.
    std::ranges::sort(parts, std::greater());
    for (const QString &part : std::as_const(parts)) {
        if (!UniRenameFile(part, newFile + part.mid(file.size())))
            throw EFCreateError(newFile);
    }
}

void CopyDatabase(const QString &file, const QString &newFile)
{
    const QString folder = PathMap::FollowLinks(UniExtractFileDir(file));
    for (const QString &part : ListParts(file)) {
        const QString copy = newFile + part.mid(file.size());
        QFile from;
        OpenToRead(from, part, QIODevice::Unbuffered);
        // Asked of the opened file, since its name could lead elsewhere between a check and the
        // opening.
        if (!IsOpenIn(folder, from))
            throw EFOpenError(part, ELOOP);
        CopyAsNewFile(from, PathMap::ToNative(copy), copy, RunReport::None());
        TakeRights(copy, part);
    }
}

bool HasJustChanged(const QString &file)
{
    constexpr qint64 justNowMs = 3000;
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    return std::ranges::any_of(ListParts(file), [now](const QString &part) {
        // The stamp is in nanoseconds. A server's clock may run ahead, hence the absolute
        // distance: 2 s in the future counts as just changed, 5 s ago does not.
        return std::abs(now - FileStamp::Of(part).changed / 1'000'000) < justNowMs;
    });
}

bool HasTable(SqlSession &session, const QString &table)
{
    return !session
                .Select(u"select 1 from INFORMATION_SCHEMA.TABLES where TABLE_SCHEMA = 'PUBLIC' and TABLE_NAME = ?"_s,
                        {UpperCaseText(table)})
                ->IsEof();
}

ResultSet::Columns GetColumns(SqlSession &session, const QString &table)
{
    return session.Select(u"select * from %1 where 1=2"_s.arg(table))->GetColumns();
}

QString Quoted(const QString &text)
{
    return u'\'' + QString(text).replace(u'\'', u"''"_s) + u'\'';
}

void LinkTable(SqlSession &session, const QString &name, const QString &table, const QString &url,
               const QString &password, bool inMemory)
{
    // All five go into one call of arg, so a %1 within the address or password stays as it is.
    // With --hide-- H2 keeps the statement, and the password in it, out of its error messages.
    session.Execute((inMemory ? u"CREATE LINKED TABLE %1('org.h2.Driver', %2, %3, %4, %5) --hide--"_s
                              : u"CREATE LOCAL TEMPORARY LINKED TABLE %1('org.h2.Driver', %2, %3, %4, %5) READONLY "
                                "--hide--"_s)
                        .arg(name, Quoted(url), Quoted(H2UserName), Quoted(password), Quoted(table)));
}
