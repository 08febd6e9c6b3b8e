#pragma once

#include "base/exceptions.h"

#include <memory>
#include <vector>

// An element of an XML document with its attributes in order, its text and its child elements. Text keeps its blanks;
// the text pieces of an element with children are joined. Escaping is done once, by the reader and writer.
class XmlNode
{
public:
    explicit XmlNode(const QString &name = {}, const QString &text = {}) : name(name), text(text) {}
    XmlNode(XmlNode &&) = default;
    XmlNode &operator=(XmlNode &&) = default;

    QString name;
    QString text;
    std::vector<std::pair<QString, QString>> attributes;
    std::vector<std::unique_ptr<XmlNode>> children;

    std::unique_ptr<XmlNode> Clone() const;

    bool HasAttribute(const QString &attribute) const;
    QString Attribute(const QString &attribute, const QString &fallback = {}) const;
    // Replaces the value in its place, or appends the attribute.
    void SetAttribute(const QString &attribute, const QString &value);

    // The first child of that name, or null.
    XmlNode *Child(const QString &childName) const;
    XmlNode &AddChild(const QString &childName, const QString &childText = {});
    XmlNode &ChildOrNew(const QString &childName);
    QString ChildText(const QString &childName, const QString &fallback = {}) const;

    struct WriteOptions {
        QByteArray encoding = "UTF-8"; // "UTF-8" or "UTF-16"
        bool declaration = true;
        bool lineBreaks = true; // one element a line; an element with text of its own is never broken up
        int indent = 0;
    };

    // Raises CVException with line and column when the document is damaged; a document is read whole or not at all.
    static std::unique_ptr<XmlNode> Read(QIODevice &device);
    static std::unique_ptr<XmlNode> Read(const QByteArray &document);
    static std::unique_ptr<XmlNode> ReadFile(const QString &fileName);
    // A character that XML cannot hold raises CVException before anything is written.
    void Write(QIODevice &device, const WriteOptions &options) const;
    QByteArray ToByteArray(const WriteOptions &options) const;
    void WriteFile(const QString &fileName, const WriteOptions &options) const;
};

// Whether a text can be an element or attribute name.
bool IsXmlName(const QString &text);
// Whether a text holds only characters that an XML document can hold.
bool IsXmlText(const QString &text);
