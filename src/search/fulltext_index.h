#pragma once

#include "base/java_bridge.h"
#include "catalog/document_record.h"

// The full-text index of a catalogue's documents: a folder with the text of each document, its key and the times of
// that text and of the document from which it was read. It is a Lucene index, written and read by the Java class
// "de.corvane.util.lucene.Lucene".
//
//     TCVLucene index(folder, password);
//     if (index.WriteOpen(!IndexExists(folder)) == 0) {
//         index.AddTextFiles(MakeDocumentKey(document), textFile); // in place of the former entry of that key
//         index.WriteClose();                                      // now readers see it
//     }
//
// What is written becomes part of the index when it is closed for writing, all at once: until then, and after a failure
// or a kill, it is the former one. Only one writer can be open, in all programs together; readers do not care.

namespace Settings
{
inline const Setting<FilePath> fulltextFolder{u"DATABASE\\Doku\\Volltext\\IndexPath"_s, u"Lucene"_s};
// Writes the index in another process, whose memory is not that of the program.
inline const Setting<bool> fulltextOwnProcess{u"DATABASE\\Doku\\Volltext\\ExternalLucenCreation"_s, false};
// An encrypted value; empty for an index that is not encrypted.
inline const QString fulltextPasswordKey = u"DATABASE\\Doku\\Volltext\\Password"_s;
} // namespace Settings

// The entry of a document is found by its language, number and version.
QString MakeDocumentKey(const LocalizedKey &document);
LocalizedKey SplitDocumentKey(const QString &key);

bool IndexExists(const QString &folder);

// Milliseconds since 1970, always whole seconds, of a local time.
qint64 DateTimeToMillis(TDateTime local);
TDateTime MillisToDateTime(qint64 millis);

// What can write an index: TCVLucene in this process, TCVLuceneExtWorker in another one. Opens can be nested; the last
// close counts. Without a folder nothing happens. What is still open at the end is closed without a change.
class TCVLuceneBase
{
public:
    TCVLuceneBase(const QString &folder, const QString &password);
    virtual ~TCVLuceneBase() = default;
    Q_DISABLE_COPY_MOVE(TCVLuceneBase)

    const QString IndexPath;
    const QString Password;

    // 0 for success. With create a new index takes the place of the former one.
    int WriteOpen(bool create);
    int WriteClose();
    // While the process that writes is there.
    virtual bool IsWriting() const { return m_writeCount > 0; }
    // Takes back what was written since the index was opened, also for the opens around this one.
    void WriteCancel();
    // A text in UTF-8, with the time of its file. False unless the index is open for writing and took it. source: the
    // time of the document, if that is known.
    bool AddTextFiles(const QString &key, const QString &fileName, TDateTime source = 0);
    bool AddTextFile(const QString &key, const QString &content, TDateTime modified, TDateTime source = 0);
    // Why the last of these, or of those below, has failed.
    const QString &GetLastError() const { return m_error; }

protected:
    virtual int OpenWriter(bool create) = 0;
    virtual int CloseWriter() = 0;
    virtual void CancelWriter() = 0;
    virtual bool AddText(const QString &key, const QString &content, qint64 modified, const QString &source) = 0;

    // Whether another program writes the index. A lock that was left over by one that was killed is taken away.
    bool IsLocked();
    int CipherMode() const { return Password.isEmpty() ? 2 : 3; }
    QString CipherName() const { return Password.isEmpty() ? QString() : u"AES/CBC/PKCS5Padding"_s; }

    // By which Java knows this object. Host and library use the same Java.
    const QString m_id;
    QString m_error;

private:
    bool CanAdd(qint64 length);

    int m_writeCount = 0;
};

class TCVLucene : public TCVLuceneBase
{
public:
    // Raises CVException when there is no Java.
    explicit TCVLucene(const QString &folder, const QString &password = {});
    ~TCVLucene() override;

    // Takes the texts that were removed out of the files of the index, where they could still be read.
    bool Touch();

    // Keeps the index open for reading while it lives, as it is at that moment. What reads single documents opens the
    // index itself where it is not; the others need one.
    class Reading
    {
    public:
        explicit Reading(TCVLucene &index) : m_index(index), m_isOpen(index.ReadOpen() == 0) {}
        ~Reading()
        {
            if (m_isOpen)
                m_index.ReadClose();
        }
        Q_DISABLE_COPY_MOVE(Reading)
        explicit operator bool() const { return m_isOpen; }

    private:
        TCVLucene &m_index;
        const bool m_isOpen;
    };
    // 0 for success. A document that was removed is gone after the last close.
    int ReadOpen();
    int ReadClose();
    // Whether nobody has written the index since then.
    bool IsCurrent();

    QString GetContent(const QString &key);      // null when there is no such document, or it cannot be read
    TDateTime GetModified(const QString &key);   // 0 when there is no such document
    TDateTime GetSourceTime(const QString &key); // likewise, or it was not noted
    bool RemoveDocument(const QString &key);

    // The keys of the documents in whose text a search finds something, the best first. People can use * and ?, + and -
    // before words, ~ behind them, and quotes around groups; "*" finds everything.
    QStringList FindDocumentKeys(const QString &query);
    QStringList GetAllKeys() { return FindDocumentKeys(u"*"_s); }
    // The part of the text that shows best why it was found, in HTML, with the words in bold.
    QString GetContext(const QString &key, const QString &query, int length);

private:
    int OpenWriter(bool create) override;
    int CloseWriter() override;
    void CancelWriter() override;
    bool AddText(const QString &key, const QString &content, qint64 modified, const QString &source) override;
    int Check(int result);

    int m_readCount = 0;
};
