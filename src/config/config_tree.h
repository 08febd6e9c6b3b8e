#pragma once

#include "base/exceptions_streams.h"

#include <memory>
#include <vector>

// An element of a configuration file: name, attributes in the order of their first setting, own text, children in the
// order of the document.
class TCVKNodeElement
{
public:
    explicit TCVKNodeElement(TCVKNodeElement *parent = nullptr) : m_parent(parent) {}
    TCVKNodeElement(const TCVKNodeElement &) = delete;
    TCVKNodeElement &operator=(const TCVKNodeElement &) = delete;
    ~TCVKNodeElement();

    const QString &Name() const { return m_name; }
    void SetName(const QString &name) { m_name = name; }
    const QString &Text() const { return m_text; }
    void SetText(const QString &text) { m_text = text; }
    TCVKNodeElement *Parent() const { return m_parent; }

    const std::vector<std::pair<QString, QString>> &Attributes() const { return m_attributes; }
    int AttributeCount() const { return int(m_attributes.size()); }
    // Null when the element has no such attribute.
    const QString *FindAttribute(const QString &name) const;
    void SetAttribute(const QString &name, const QString &value);
    void RemoveAttribute(const QString &name);

    const std::vector<std::unique_ptr<TCVKNodeElement>> &Children() const { return m_children; }
    int ChildCount() const { return int(m_children.size()); }
    // The first child of exactly this name, or null. Costs one hash look-up however many children there are.
    TCVKNodeElement *FindChild(const QString &name) const;
    // Raises for a node without a name.
    TCVKNodeElement &AddChild(std::unique_ptr<TCVKNodeElement> node);
    TCVKNodeElement &AddChildNamed(const QString &name);
    void RemoveChild(TCVKNodeElement &node);
    void Clear();

private:
    friend class ConfigParser;
    struct ChildIndex;

    QString m_name;
    QString m_text;
    TCVKNodeElement *m_parent;
    std::vector<std::pair<QString, QString>> m_attributes;
    std::vector<std::unique_ptr<TCVKNodeElement>> m_children;
    mutable std::unique_ptr<ChildIndex> m_index; // made by the first search among many children
};

// One configuration file in memory, addressed by key paths. It knows nothing of files and types of values.
//
// Texts and attribute values are kept as they read back from a file: line breaks are CR LF, and characters that a file
// cannot hold are replaced when they are written.
class TCVKConnector
{
public:
    TCVKConnector();
    ~TCVKConnector();

    TCVKNodeElement &Root() const { return *m_root; }
    // An empty root named "CORVANE".
    void Reset();
    // False when the document is damaged; errors then says where, and the tree stays as it was.
    bool LoadFromStream(QIODevice &stream, QStringList &errors, const QString &systemId);
    bool LoadFromData(const QByteArray &data, QStringList &errors, const QString &systemId);
    void SaveToStream(QIODevice &stream) const;
    QByteArray ToByteArray() const;

    // With create the missing part of the path is made; a part that cannot be an element name raises, and nothing is
    // made.
    TCVKNodeElement *FindNode(const QString &path, bool create, bool &created) const;
    TCVKNodeElement *FindNode(const QString &path) const;

    QString ReadText(const QString &path, const QString &defaultText = {}) const;
    bool ReadAttribute(const QString &path, const QString &name, QString &value) const;
    // These two return whether anything changed.
    bool WriteText(const QString &path, const QString &text);
    bool WriteAttribute(const QString &path, const QString &name, const QString &value);
    // The root only loses its content.
    void DeleteNode(const QString &path);
    void DeleteAttribute(const QString &path, const QString &name);
    void ClearText(const QString &path);
    QStringList GetChildNames(const QString &path) const;
    bool NodeExists(const QString &path) const { return FindNode(path) != nullptr; }
    std::vector<std::pair<QString, QString>> GetAttributes(const QString &path) const;
    bool HasAttributeOnPath(const QString &path, const QString &name, const QString &value) const;

private:
    std::unique_ptr<TCVKNodeElement> m_root;
};
