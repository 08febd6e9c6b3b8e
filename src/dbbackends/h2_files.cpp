#include "dbbackends/h2_files.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/wide_text.h"

QString GetFreeName(const QString &folder, const QString &database)
{
    for (int number = 1;; ++number) {
        const QString file = u"%1\\%2_%3.mv.db"_s.arg(folder, database, QString::number(number));
        if (!IsExistingFile(file))
            return file;
    }
}

void RenameDatabase(const QString &folder, const QString &database, const QString &newName)
{
    const QString file = folder + u'\\' + database + u".mv.db"_s, newFile = folder + u'\\' + newName + u".mv.db"_s;
    QStringList parts = ListFilesInDirectory(folder, database + u".mv.db*"_s);
    std::ranges::sort(parts, std::greater());
    for (const QString &part : std::as_const(parts)) {
        if (!UniRenameFile(part, newFile + part.mid(file.size())))
            throw EFCreateError(newFile);
    }
}

void PutAside(const QString &folder, const QString &database)
{
    RenameDatabase(folder, database, UniExtractFileName(GetFreeName(folder, database)).chopped(6));
}

bool HasTable(SqlSession &session, const QString &table)
{
    return !session
                .Select(u"select 1 from INFORMATION_SCHEMA.TABLES where TABLE_SCHEMA = 'PUBLIC' and TABLE_NAME = ?"_s,
                        {UpperCaseText(table)})
                ->IsEof();
}

static QString Quoted(const QString &text)
{
    return u'\'' + QString(text).replace(u'\'', u"''"_s) + u'\'';
}

void LinkTable(SqlSession &session, const QString &name, const QString &table, const QString &url,
               const QString &password)
{
    session.Execute(u"CREATE LOCAL TEMPORARY LINKED TABLE %1('org.h2.Driver', %2, %3, %4, %5) READONLY --hide--"_s.arg(
        name, Quoted(url), Quoted(H2UserName), Quoted(password), Quoted(table)));
}
