#pragma once

#include "base/xml_node.h"
#include "config/config_file.h"

// An XML file held as a document, for callers that walk and build it themselves, with writing by key paths as in the
// configuration files. It may be compressed and enciphered as a whole.
class TVakConfigXML
{
public:
    // The name of the root element of new files and the first part of every key.
    explicit TVakConfigXML(const QString &rootName = QStringLiteral("CORVANE"));
    ~TVakConfigXML();

    bool ShowErrors = true;  // a damaged file is also shown to the user
    bool Compressed = false; // written as a zlib stream; reading finds out by itself
    QString KeyText;         // when set the file is enciphered with it
    // For the caller's own use.
    QString TagText;
    int TagValue = 0;

    // Binds the name and reads the file; a missing one is created. Raises for a damaged file; see Loaded for others.
    void LoadFromFile(const QString &fileName);
    void Reload();
    const QString &FileName() const { return m_fileName; }
    // False after a file that could not be deciphered or is no XML.
    bool Loaded() const { return m_document != nullptr; }
    // The document element. Raises when there is none.
    XmlNode &Document();
    // Replaces the file by the document; nothing for a read-only file, and never after a failed read.
    void SaveToFile(bool noWrite = false);
    bool IsReadOnly() const;

    // The parts of a key are separated by "\" or "/"; one that cannot be an element name raises.
    void WriteString(const QString &key, const QString &value);
    void WriteInteger(const QString &key, int value);
    void WriteBool(const QString &key, bool value);
    void WriteValue(const QString &key, const QString &text);
    void WriteAttributeValue(const QString &key, const QString &name, const QString &value);
    // Inside a bracket writes stay in the document; the outermost EndCache writes the file.
    void BeginCache();
    void EndCache();

    static QString GetNodeText(const XmlNode &node);
    // The document in the content of such a file, whatever its wrapping. Null when the key text is another one or it is
    // no XML; raises CVException when it is damaged.
    static std::unique_ptr<XmlNode> ReadDocument(QIODevice &content, const QString &keyText);
    // Its text, for who reads it piece by piece. Empty where the document would be null.
    static QByteArray ReadText(QIODevice &content, const QString &keyText);

private:
    XmlNode &NodeOfKey(const QString &key);
    void CheckReload();
    void CreateEmptyFile();
    void WriteFile(const QByteArray &document);

    QString m_rootName;
    QString m_fileName;
    std::unique_ptr<XmlNode> m_document;
    FileStamp m_stamp; // of the state that was read or written last
    QElapsedTimer m_lastLoad;
    int m_cacheDepth = 0;
};

// The text without what an XML document cannot hold: control characters are left out, others become "¿". For texts that
// go into an XmlNode, which escapes by itself.
QString CleanXmlText(const QString &text);
// For XML that is put together as text.
QString EscapeXmlText(const QString &text);
QString UnescapeXmlText(const QString &text);
