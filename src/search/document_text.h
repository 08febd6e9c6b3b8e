#pragma once

#include "base/run_report.h"
#include "catalog/document_record.h"

// Takes the text of the catalogue's documents for the full-text index. What is wrong with one of them becomes a message
// of the report, and the run goes on.

struct DocumentTextOptions {
    bool pdfAllowed = true;
    // Keeps the words of a PDF document with their places in a packed XML file beside it, see BuildMirroredFileName.
    bool keepWords = true;
};

// The file or web address; empty when there is no such document.
QString GetDocumentFile(TVakDbs &database, const LocalizedKey &document);

// Writes the text in UTF-8. There is no text file for documents without text. False for a PDF document without any; for
// all others the text file tells.
bool ExtractDocumentText(TVakDbs &database, const LocalizedKey &document, const QString &textFile,
                         const DocumentTextOptions &options, RunReport &report = RunReport::None());

// The words of a text file in upper case, sorted, each once, without the punctuation around them.
QStringList ReadWordList(const QString &textFile);
// A letter of the Latin alphabet is none.
bool IsIndexWord(QStringView word);

// Adds a text file to an index, under the document's key; false, with the reason, when that does not work.
using TextFileIndexer = std::function<bool(const QString &key, const QString &textFile, QString &error)>;
// Whether the document was added; without an index, whether it has words.
bool AddDocumentToIndex(TVakDbs &database, const LocalizedKey &document, const TextFileIndexer &index,
                        const DocumentTextOptions &options = {}, RunReport &report = RunReport::None());

// Whether a document has changed since it was indexed, or never was (0); the date is that of its file, 0 when there is
// none. What lies on other computers always counts as changed.
bool DocumentNeedsUpdate(TVakDbs &database, const QString &fileName, TDateTime indexDate, TDateTime &fileDate);
