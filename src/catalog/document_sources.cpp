#include "catalog/document_sources.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/text_files.h"
#include "db/edit_fields.h"

DocumentSources::DocumentSources(TVakDbs &database)
    : m_database(database), m_list(GetDocumentPoolPath(database) + u"\\.sources"_s)
{
    if (!IsExistingFile(m_list))
        return;
    for (const QString &line : ReadTextLines(m_list)) // the last one counts
        m_sources.insert(UpperCaseText(line.section(u'\t', 0, 0)), line.section(u'\t', 1));
}

QString DocumentSources::Find(const QString &file) const
{
    if (const QString source = m_sources.value(UpperCaseText(file)); !source.isEmpty())
        return source;
    const QString folder = FindFolder(file);
    return folder.isEmpty() ? m_database.ExpandDokuFileName(file) : folder + file.sliced(file.indexOf(u'\\'));
}

bool DocumentSources::IsOfFolder(const QString &file) const
{
    return !FindFolder(file).isEmpty();
}

// From which the folder of the pool came that has the file.
QString DocumentSources::FindFolder(const QString &file) const
{
    const qsizetype end = file.indexOf(u'\\');
    return end < 0 ? QString() : m_sources.value(UpperCaseText(file.first(end)));
}

// Lines are only added, so several authors can do that at once. Without its line a file is taken for another one next
// time, which no import should fail for.
void DocumentSources::Note(const QString &place, const QString &source)
{
    if (Find(place) == source)
        return;
    m_sources.insert(UpperCaseText(place), source);
    try {
        QFile list;
        OpenToWrite(list, m_list, QIODevice::Append | QIODevice::Unbuffered);
        const QByteArray line = (place + u'\t' + source + u'\n').toUtf8();
        if (list.write(line) != line.size())
            throw EWriteError(list);
        ShareWithFolder(PathMap::ToNative(m_list));
    } catch (const std::exception &e) {
        qWarning("%s", e.what());
    }
}
