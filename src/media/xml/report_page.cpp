/*
 * Turns an HTML template into the report page of an update. WriteUpdateReportPage reads the
 * template, splits it at line feeds and gives each line to PageWriter, which walks through its
 * tags and the texts between them and replaces the placeholders. A line that holds nothing but a
 * table placeholder becomes a whole table. Pictures are copied beside the page while the lines are
 * filled; the page itself is written last, in the encoding of the template.
 */
#include "media/xml/report_page.h"

#include "base/file_system.h"
#include "base/html_snippets.h"
#include "base/path_copy.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "config/medium_files.h"

namespace
{
// Already HTML, so EncodeText returns it as it is; encoding it again would show the entity's
// letters on the page.
const QString emptyText = u"&nbsp;"_s;

QString EncodeText(const QString &text)
{
    return text.isEmpty() ? emptyText : HtmlEncodeText(text, true, true);
}

// A byte order mark decides. Without one the bytes are decoded as UTF-8 on trial, and one invalid
// sequence makes the whole template Latin-1: the single byte E4 before a plain letter, for
// instance, cannot be UTF-8.
QStringConverter::Encoding DetectEncoding(const QByteArray &bytes)
{
    if (const auto marked = QStringConverter::encodingForData(bytes))
        return *marked;
    QStringDecoder utf8(QStringConverter::Utf8);
    // The decoder works only when its result is converted to a QString, so hasError() means
    // nothing before this line.
    const QString text = utf8(bytes);
    return utf8.hasError() ? QStringConverter::Latin1 : QStringConverter::Utf8;
}

class PageWriter
{
public:
    // Keeps references to the configuration and the page, which must outlive the writer.
    PageWriter(TVakConfig &config, const UpdateReportPage &page, const QString &templateFolder,
               const QString &pageFolder)
        : m_config(config), m_page(page), m_templateFolder(templateFolder), m_pageFolder(pageFolder)
    {
    }

    // In "<td>##NAME##</td>" the first round takes an empty text and "<td>", the second "##NAME##"
    // and "</td>". What follows the last tag of the line, such as a carriage return, is copied
    // unfilled, so a placeholder needs a tag after it on the same line.
    QString FillLine(const QString &line)
    {
        QString filled;
        qsizetype done = 0;
        for (qsizetype begin = line.indexOf(u'<'); begin >= 0; begin = line.indexOf(u'<', done)) {
            const qsizetype end = line.indexOf(u'>', begin);
            // A tag that goes on in the next line is not filled; the rest of this line is copied
            // below.
            if (end < 0)
                break;
            filled += FillText(line.mid(done, begin - done)) + FillTag(line.mid(begin, end + 1 - begin));
            done = end + 1;
        }
        filled += line.mid(done);
        // FillTag has left this placeholder alone, as it has four number signs and not six.
        // Trimming lets it be indented and ignores the carriage return that the split at line
        // feeds leaves.
        if (filled.trimmed() == "<####TABLE_CATALOG>"_L1)
            return MakeTable(u"UPDKAT."_s, m_page.catalogRows);
        if (filled.trimmed() == "<####TABLE_DOCU>"_L1)
            return MakeTable(u"UPDDOCU."_s, m_page.documentRows);
        return filled;
    }

private:
    // An unknown name gives an empty field, which the page shows as a blank and not as an error.
    TExportField FindField(const QString &name) const
    {
        const auto found = std::find_if(m_page.fields.begin(), m_page.fields.end(),
                                        [&](const TExportField &field) { return field.name == name; });
        return found == m_page.fields.end() ? TExportField() : *found;
    }

    QString FillText(const QString &text) const
    {
        if (!text.contains("##"_L1))
            return text;
        // Only the number signs are removed, so the placeholder must fill the whole text between
        // the tags; even a space beside it would become part of the name.
        const TExportField field = FindField(QString(text).remove(u'#'));
        return EncodeText(text.contains("####"_L1) ? field.caption : field.value);
    }

    QString FillTag(const QString &tag) const
    {
        if (!tag.contains("######"_L1))
            return tag;
        // From <img src="######logo.png"> the signs go, and the text between the first two
        // quotation marks, logo.png, is the file. So the file must be in the first quoted
        // attribute. For UPD.LOGO the quoted text is the name of a field, whose value is the path.
        const QString plain = QString(tag).remove(u'#');
        const QString quoted = plain.section(u'"', 1, 1);
        const QString file = plain.contains("UPD.LOGO"_L1) ? FindField(quoted).value : quoted;
        return file.isEmpty() ? tag : QString(plain).replace(quoted, TakeAlong(file));
    }

    // Returns the file's name beside the page. A page that lacks a picture is still a report.
    QString TakeAlong(const QString &file) const
    {
        const QString source = ExpandRelativePath(file, m_templateFolder);
        const QString name = UniExtractFileName(source);
        const QString target = m_pageFolder + u'\\' + name;
        // A template in the page's own folder has its pictures there already; the comparison keeps
        // a file from being copied onto itself. If copying fails, the name is returned all the
        // same.
        if (UpperCaseText(source) != UpperCaseText(target) &&
            !(CanTakeAlong(m_config, source) && UniCopyFile(source, target, false)))
            qWarning("%s is missing in the report", qUtf8Printable(source));
        return name;
    }

    // The fields whose names begin with the prefix give the headings, and the same list in the
    // same order gives the cells of each row, so both stay aligned.
    QString MakeTable(const QString &prefix, const TVakRecords &rows) const
    {
        QString table = u"  <tr>\r\n"_s;
        QStringList columns;
        for (const TExportField &field : m_page.fields) {
            if (!field.name.startsWith(prefix))
                continue;
            // Everything from the third part on: "UPDKAT.KATALOG.K_POS" gives K_POS, the name
            // under which the row has its value.
            columns << field.name.section(u'.', 2);
            table += u"    <th>"_s + EncodeText(field.caption) + u"</th>\r\n"_s;
        }
        table += u"  </tr>\r\n"_s;
        for (int i = 0; i < rows.Count(); ++i) {
            table += i % 2 ? u"  <tr Class=\"oddrow\">\r\n"_s : u"  <tr Class=\"evenrow\">\r\n"_s;
            const TVakRecord &row = rows.GetRecord(i);
            const QString begin = row.IsDeleted() ? u"    <td><del>"_s : u"    <td>"_s;
            const QString end = row.IsDeleted() ? u"</del></td>\r\n"_s : u"</td>\r\n"_s;
            for (const QString &column : std::as_const(columns))
                table += begin + EncodeText(row.ValueOrEmpty(column)) + end;
            table += u"  </tr>\r\n"_s;
        }
        // Only the line feed goes, as joining the lines puts one back; the carriage return stays.
        table.chop(1); // the line has its end
        return table;
    }

    TVakConfig &m_config;
    const UpdateReportPage &m_page;
    const QString m_templateFolder;
    const QString m_pageFolder;
};
} // namespace

void WriteUpdateReportPage(TVakConfig &config, const QString &fileName, const UpdateReportPage &page)
{
    const QString templateFile = config.Read(Settings::updateReportTemplate);
    if (!CanTakeAlong(config, templateFile))
        throw CVException(TranslateWideText(u"!!Keine HTML-Vorlage definiert"_s));
    const QByteArray bytes = OpenFileForReading(templateFile)->readAll();
    // Whatever it is, the template's own text is written as it was read; what is filled in has only ASCII characters.
    const QStringConverter::Encoding encoding = DetectEncoding(bytes);
    // The flag keeps a byte order mark as a character of the text. The encoder below writes none
    // of its own, so the mark would otherwise be lost.
    const QString text = QStringDecoder(encoding, QStringConverter::Flag::ConvertInitialBom)(bytes);
    PageWriter writer(config, page, UniExtractFileDir(templateFile), UniExtractFileDir(fileName));
    QStringList lines = text.split(u'\n');
    for (QString &line : lines)
        line = writer.FillLine(line);
    // An exception while the lines are filled comes before this, so an earlier page under that
    // name is still untouched then.
    ReplaceAtomically(fileName, QStringEncoder(encoding)(lines.join(u'\n')));
}
