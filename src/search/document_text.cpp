/*
 * Turns a document of the catalogue into a UTF-8 text file and passes that file to an indexer.
 * AddDocumentToIndex drives the whole path: ExtractDocumentText resolves the key to a file or web
 * address and picks a reader by extension, then the text is checked for words and given to the
 * indexer under the document's key. For a PDF the words can also be kept in a packed file in a
 * mirrored folder. Trouble with a document goes to the RunReport, so callers have to look at the
 * return value and at whether the text file exists.
 */
#include "search/document_text.h"

#include "base/compression.h"
#include "base/file_system.h"
#include "base/file_types.h"
#include "base/general_routines.h"
#include "base/path_map.h"
#include "base/pdf_text.h"
#include "base/string_lists.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "catalog/document_links.h"
#include "catalog/document_parser.h"
#include "config/medium_files.h"
#include "search/fulltext_index.h"

namespace
{
QString ForPeople(const QString &file)
{
    return IsHttpUrl(file) ? file : PathMap::ToNative(file);
}

// "Textextraktion ... "/home/u/a.pdf" (Dokumentennummer = 7)"
QString NameDocument(const QString &message, const QString &file, const LocalizedKey &document)
{
    return WideFormatText(u"%s \"%s\" (%s = %s)"_s,
                          {message, ForPeople(file), TranslateText(u"!!Dokumentennummer"_s), document.key.number});
}

// Without a mark the text is UTF-8 when all of it can be.
void CopyPlainText(const QString &source, const QString &textFile)
{
    // The first pass reads as UTF-8 and stops at the first error. The second opens the source
    // again without that assumption and writes the same text file from the start.
    for (const bool assumeUtf8 : {true, false}) {
        TUnicodeFileReader reader(source, assumeUtf8);
        TUnicodeFileWriter writer(textFile, ekUtf8);
        // Errors cut short the UTF-8 attempt alone; the second pass reads on to the end in spite
        // of them, so a file with bad bytes still gives a text.
        while (!reader.Eof() && !(assumeUtf8 && !reader.Errors().isEmpty()))
            writer.WriteLine(reader.ReadLine());
        writer.CloseFile();
        if (reader.Errors().isEmpty())
            return;
    }
}

void ParseDocument(const QString &file, const QString &textFile, RunReport &report)
{
    TCVFileParser parser;
    parser.OutputTextFile = textFile;
    parser.Parse(file, true);
    if (parser.Errors.isEmpty())
        return;
    report.Message(ForPeople(file) + u':', mlError);
    for (const QString &error : std::as_const(parser.Errors))
        report.Message(u"  "_s + error);
}

// The words go into a file beside the text, which is packed when it is whole. False when pages are damaged.
bool ExtractPdf(TVakDbs &database, const QString &file, const QString &textFile, bool keepWords)
{
    const QString folder = database.GetConfig().GetPdfPath();
    // The folder is needed for keeping words, not for the text. ExtractPdfDocument catches the
    // exception and makes it an error message of this document.
    if (keepWords && folder.isEmpty())
        throw CVException(TranslateText(u"!!Dokumentenpfad nicht definiert"_s));
    const QString wordFile = folder.isEmpty() ? QString() : BuildMirroredFileName(file, folder, u".XML"_s);
    // Without a folder this is just "z", so the deletion below asks for wordFile first.
    const QString packedFile = wordFile + u'z';
    bool hasDamagedPages = false;
    if (!keepWords) {
        ExtractPdfWords(file, textFile, {}, &hasDamagedPages);
        // A packed file from an earlier run that kept words would no longer belong to the text
        // just taken.
        if (!wordFile.isEmpty())
            UniDeleteFile(packedFile);
        return !hasDamagedPages;
    }
    // The words are collected in a temporary file first, so when the extraction throws, the former
    // packed file is still there.
    const TempFile newWords(u"xml"_s);
    ExtractPdfWords(file, textFile, newWords, &hasDamagedPages);
    UniForceDirectories(UniExtractFileDir(packedFile));
    UniDeleteFile(packedFile); // a stranger's link there can lead to the catalogue's database
    CompressFile(newWords, packedFile, 3);
    return !hasDamagedPages;
}

// False for a document without text.
bool ExtractPdfDocument(TVakDbs &database, const LocalizedKey &document, const QString &file, const QString &textFile,
                        const DocumentTextOptions &options, RunReport &report)
{
    // True does not promise a text here: nothing is written, and AddDocumentToIndex stops at the
    // missing file.
    if (!options.pdfAllowed) {
        report.Message(TranslateText(u"!!Keine Textextraction für Dokument:"_s) + u' ' + ForPeople(file), mlWarning);
        return true;
    }
    try {
        if (!ExtractPdf(database, file, textFile, options.keepWords))
            report.Message(NameDocument(TranslateText(u"!!Das PDF-Dokument ist beschädigt"_s), file, document),
                           mlWarning);
    } catch (const std::exception &e) {
        report.Message(NameDocument(GetExceptionTextW(e), file, document), mlError);
        // Packing the words comes after the text is written, so a failure there can leave a usable
        // text. It is kept, without the check for blank content below.
        return IsExistingFile(textFile);
    }
    QByteArray text;
    ReadFileToString(textFile, text);
    if (!text.trimmed().isEmpty()) // each page has a line end
        return true;
    report.Message(
        NameDocument(TranslateText(u"!!Textextraktion für PDF-Dokument liefert keinen Inhalt"_s), file, document),
        mlWarning);
    return false;
}

// Calls back for each word until that returns false.
void ForEachWord(const QString &textFile, const std::function<bool(const QString &word)> &callback)
{
    if (!IsExistingFile(textFile))
        return;
    TUnicodeFileReader reader(textFile, true);
    while (!reader.Eof()) {
        // Tabs and angle brackets part words just as blanks do: "bolt<b>M8" gives BOLT, B and M8,
        // of which IsIndexWord drops the B.
        const QString line = reader.ReadLine().replace(u'\t', u' ');
        for (QString word : SplitTextMultiSep(line, {u" "_s, u"<"_s, u">"_s})) {
            // Trimming has to come before the test for length: "a," becomes "A" and is dropped,
            // while untrimmed it would pass with two characters.
            word = UpperCaseText(word);
            TrimWordPunctuation(word);
            if (IsIndexWord(word) && !callback(word))
                return;
        }
    }
}

bool HasWords(const QString &textFile)
{
    bool found = false;
    // Returning false ends the walk at the first word, so a long text is not read to its end.
    ForEachWord(textFile, [&](const QString &) {
        found = true;
        return false;
    });
    return found;
}
} // namespace

QString GetDocumentFile(TVakDbs &database, const LocalizedKey &document)
{
    QString file;
    QString storedFile;
    database.GetDokuFile(document.language, document.key, file, storedFile);
    return file;
}

bool ExtractDocumentText(TVakDbs &database, const LocalizedKey &document, const QString &textFile,
                         const DocumentTextOptions &options, RunReport &report)
{
    const QString file = GetDocumentFile(database, document);
    const bool isUrl = IsHttpUrl(file);
    // A web address skips the checks for existence and privacy, which are about local files.
    if (!isUrl && !IsExistingFile(file)) {
        report.Message(NameDocument(TranslateText(u"!!Datei nicht gefunden:"_s), file, document), mlError);
        return true;
    }
    if (!isUrl && IsPrivate(database.GetConfig(), file)) { // whoever gets the index reads its words
        report.Message(GetLeftBehindText(database.GetConfig(), file), mlWarning);
        return true;
    }
    UniForceDirectories(UniExtractFileDir(textFile));
    // PDF comes first, then whatever TCVFileParser accepts, then TXT. Other files give true and no
    // text file. A web address can go to the parser only.
    const QString extension = UniExtractFileExt(file);
    if (!isUrl && IsExtInList(extension, {"PDF"_L1}))
        return ExtractPdfDocument(database, document, file, textFile, options, report);
    if (TCVFileParser::IsParsableFile(file))
        ParseDocument(file, textFile, report);
    else if (!isUrl && IsExtInList(extension, {"TXT"_L1}))
        CopyPlainText(file, textFile);
    return true;
}

QStringList ReadWordList(const QString &textFile)
{
    QSet<QString> words;
    ForEachWord(textFile, [&](const QString &word) {
        words.insert(word);
        return true;
    });
    QStringList sorted = words.values();
    sorted.sort();
    return sorted;
}

bool IsIndexWord(QStringView word)
{
    // The size counts UTF-16 units: "M8" passes, "7" and "Ä" (196) do not, "Ω" (937) does, and an
    // empty word fails.
    return word.size() > 1 || (word.size() == 1 && word.front().unicode() >= 256);
}

bool AddDocumentToIndex(TVakDbs &database, const LocalizedKey &document, const TextFileIndexer &index,
                        const DocumentTextOptions &options, RunReport &report)
{
    const TempFile textFile(u"txt"_s);
    if (!ExtractDocumentText(database, document, textFile, options, report) || !IsExistingFile(textFile))
        return false;
    // A document without words gets a warning but still goes to the indexer, whose answer then
    // decides the result.
    const bool hasWords = HasWords(textFile);
    const auto tell = [&](const QString &message, TMessageLogType type) {
        report.Message(NameDocument(TranslateText(message) + u':', GetDocumentFile(database, document), document),
                       type);
    };
    if (!hasWords)
        tell(u"!!Keine Wortliste für Dokument bestimmbar"_s, mlWarning);
    if (!index)
        return hasWords;
    QString error;
    if (index(MakeDocumentKey(document), textFile, error))
        return true;
    tell(u"!!Dokument konnte nicht zu Volltextindex hinzugefügt werden"_s, mlError);
    if (!error.isEmpty())
        report.Message(error, mlError);
    return false;
}

bool DocumentNeedsUpdate(TVakDbs &database, const QString &fileName, TDateTime indexDate, TDateTime &fileDate)
{
    fileDate = 0;
    // A local document address is decoded before its path is taken out and expanded, as the file
    // time can be read from a real file name only.
    const QString file = IsLocalDocumentUrl(fileName)
                             ? database.ExpandDokuFileName(GetLocalDocumentPath(UrlDecodeText(fileName, true)))
                             : fileName;
    // Equal times count as changed, since the file may have been written just after its text was
    // taken. With a file of day 10, an index date of 10 gives true and one of 11 gives false.
    return !GetFileWriteTime(file, fileDate) || indexDate == 0 || fileDate >= indexDate;
}
