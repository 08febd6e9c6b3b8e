#pragma once

#include <QDeadlineTimer>
#include <QFile>

// Reads HTML, XML, RTF and Word documents: their text, and the files that they refer to. Whatever is wrong with a
// document becomes a line of Errors, never an exception, and none takes longer than its time.
class TCVFileParser
{
public:
    struct DownloadLimit {
        int seconds = 10;        // without any data
        bool isAbsolute = false; // the same limit is for the whole file
    };

    // By the extension.
    static bool IsParsableFile(const QString &fileName);

    QString OutputTextFile; // for the text, in UTF-8; without a name it is not written
    std::function<DownloadLimit()> OnTimeout;
    int PageSeconds = 60; // for a page with all its frames
    int OfficeSeconds = 300;

    void Parse(const QString &fileOrUrl, bool writeText = false);
    QStringList References; // of the document that was parsed last: full paths, or web addresses without escapes
    QStringList Links;      // of that document and its frames to other pages, in the same form
    QStringList Errors;     // of all

    QString ImportedFolder;    // of a page that can be a stranger's: what links in it lead to stays behind
    bool KeepOthers = false;   // leaves files in the target that have another content, and tells them in Errors
    bool IsNewEdition = false; // see ReplaceChangedFile
    bool HasReplaced = false;  // a file of the former edition
    // Copies the references that lie below the source folder to the same places below the target. Where both paths end
    // alike, such as C:\cat\DOKU\A1 and D:\media\DOKU\A1, the folders above that end count. A key enciphers the files.
    void CopyReferencedFiles(const QString &sourceFolder, const QString &targetFolder, const QString &key);
    // Where it puts a reference; empty for those that it leaves out.
    static QString GetPlace(const QString &reference, const QString &sourceFolder, const QString &targetFolder);

private:
    void ParsePages(const QString &first);
    void ParsePage(const QString &address, QStringList &pages);
    void ParseStyleSheets();
    void ParseXmlDocument(const QString &document);
    bool ReadXmlReferences(const QString &file, const QString &document, QStringList &further);
    void ParseOfficeDocument(const QString &fileName);
    QByteArray Load(const QString &fileOrUrl) const;
    void AddReference(const QString &address);
    void AddError(const QString &address, const QString &reason);
    void CopyReferencedFile(const QString &source, const QString &target, const QString &key);

    void OpenTextFile();
    void WriteTextPiece(const QString &text);
    void CloseTextFile() { m_text.close(); }

    QDeadlineTimer m_limit;
    QFile m_text;
    int m_piecesOnLine = 0;
};
