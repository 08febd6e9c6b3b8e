#pragma once

#include <functional>
#include <memory>
#include <vector>

// Raises when a text cannot be an element or attribute name.
void CheckConfigName(const QString &name);

// Without the characters up to the blank at both ends. Other spaces, such as the no-break space, belong to a value.
QStringView TrimConfigText(QStringView text);

// "¿" in place of what no XML document can hold: halves of characters, U+FFFE and U+FFFF.
QString WithoutHalfCharacters(QString text);

// An element of a configuration file: name, attributes in the order of their first setting, own text, children in the
// order of the document. Text and attribute values are kept as they read back from a file: line breaks in text are CR
// LF, and characters that a file cannot hold are replaced.
class TCVKNodeElement
{
public:
    explicit TCVKNodeElement(TCVKNodeElement *parent = nullptr);
    TCVKNodeElement(const TCVKNodeElement &) = delete;
    TCVKNodeElement &operator=(const TCVKNodeElement &) = delete;
    ~TCVKNodeElement();

    const QString &Name() const { return m_name; }
    TCVKNodeElement *Parent() const { return m_parent; }
    const QString &Text() const { return m_text; }
    // True when the text changed.
    bool SetText(const QString &text);

    const std::vector<std::pair<QString, QString>> &Attributes() const { return m_attributes; }
    int AttributeCount() const { return int(m_attributes.size()); }
    // Null when the element has no such attribute.
    const QString *FindAttribute(const QString &name) const;
    // True when the value changed. A name that XML does not allow raises.
    bool SetAttribute(const QString &name, const QString &value);
    void RemoveAttribute(const QString &name);

    const std::vector<std::unique_ptr<TCVKNodeElement>> &Children() const { return m_children; }
    int ChildCount() const { return int(m_children.size()); }
    // The first child of exactly this name, or null. Costs one hash look-up however many children there are.
    TCVKNodeElement *FindChild(QStringView name) const;
    // A name that XML does not allow raises.
    TCVKNodeElement &AddChildNamed(const QString &name);
    void RemoveChild(TCVKNodeElement &node);
    // Removes all others; true when there were any.
    bool KeepChildren(const std::function<bool(const QString &name)> &keep);
    // Removes attributes, text and children.
    void Clear();
    std::unique_ptr<TCVKNodeElement> Clone() const;
    // Takes over text, attributes and children of another element, where it has any.
    void Merge(const TCVKNodeElement &source);

private:
    friend class ConfigParser;
    friend class TCVKConnector;

    void AddToIndex(TCVKNodeElement &child) const;

    QString m_name;
    QString m_text;
    TCVKNodeElement *m_parent;
    std::vector<std::pair<QString, QString>> m_attributes;
    std::vector<std::unique_ptr<TCVKNodeElement>> m_children;
    // The first child of each name; made by the first search among many children. The keys point into their names.
    mutable std::unique_ptr<QHash<QStringView, TCVKNodeElement *>> m_index;
};

// One configuration file in memory, addressed by key paths. It knows nothing of files and types of values.
class TCVKConnector
{
public:
    TCVKConnector();
    ~TCVKConnector();

    TCVKNodeElement &Root() const { return *m_root; }
    // An empty root named "CORVANE".
    void Reset();
    // False when the document is damaged; errors then says where, and the tree stays as it was. systemId names the
    // document in the errors.
    bool LoadFromStream(QIODevice &stream, QStringList &errors, const QString &systemId);
    bool LoadFromData(const QByteArray &data, QStringList &errors, const QString &systemId);
    void SaveToStream(QIODevice &stream) const;
    QByteArray ToByteArray() const;

    // Null when there is no such node.
    TCVKNodeElement *FindNode(QStringView path) const;
    // Makes what is missing of the path. A part that cannot be an element name raises, and then nothing is made.
    TCVKNodeElement &FindOrCreateNode(const QString &path, bool &created);

    QString ReadText(const QString &path, const QString &defaultText = {}) const;
    // Empty when the node or the attribute is missing.
    QString ReadAttribute(const QString &path, const QString &name) const;
    // These return whether anything changed.
    bool WriteText(const QString &path, const QString &text);
    bool WriteAttribute(const QString &path, const QString &name, const QString &value);
    // The root only loses its content.
    bool DeleteNode(const QString &path);
    bool DeleteAttribute(const QString &path, const QString &name);
    bool ClearText(const QString &path);
    QStringList GetChildNames(const QString &path) const;
    bool NodeExists(const QString &path) const { return FindNode(path) != nullptr; }
    // Also true for a node that is missing, when one above it has the attribute.
    bool HasAttributeOnPath(const QString &path, const QString &name, const QString &value) const;

private:
    std::unique_ptr<TCVKNodeElement> m_root;
};
