#pragma once

#include "config/config_facade.h"

#include <QPointF>
#include <QRectF>

class TCVVPEngine;
class TPrintDataObjectBase;
class TPrintLayoutManager;
class TPrintPropertyTextData;
class TPrintProperty;

// Units in which a configuration's lengths are shown and edited. They are held in tenths of a millimetre.
enum PrintMassSystem : quint8 { msCentimetres = 0, msInches = 1 };

// What the objects of a page say of their data before it is printed.
struct PrintDataState {
    enum : quint8 { NoAnswer = 0, NothingToPrint = 1, HasData = 2 };

    quint8 State = NoAnswer;
    bool AllDone = true;      // false as soon as an object has rows left
    bool AtListStart = false; // an object stands at the first row of its list

    void Add(bool hasData); // the answer of an object
};

// Told of every file that an object shows; it may answer with another name, which the object then takes.
using PrintFileCallback = std::function<void(QString &fileName, TPrintProperty &property)>;

// Every element of a print configuration: the list of configurations, a configuration, its sections, pages, bands,
// texts, drawings, tables and output devices. An object owns its properties and its children. What it does not know
// itself (settings, units, data, the page engine) it asks its parent for.
//
// Objects are made by CreatePrintObject, MakePrintObject and AddChild, never directly: a second step makes the
// properties once the object has its class and its parent.
class TPrintConfigBaseObject
{
public:
    virtual ~TPrintConfigBaseObject();
    TPrintConfigBaseObject(const TPrintConfigBaseObject &) = delete;
    TPrintConfigBaseObject &operator=(const TPrintConfigBaseObject &) = delete;

    // The name under which it is stored.
    virtual QString GetClassName() const = 0;

    // The tree
    TPrintConfigBaseObject *GetParent() const { return m_parent; }
    int GetChildCount() const { return int(m_children.size()); }
    TPrintConfigBaseObject &GetChild(int index) const { return *m_children.at(index); }
    int IndexOfComponent(const TPrintConfigBaseObject &child) const; // -1 when it is none
    void ExchangeChildren(int indexA, int indexB);
    void FreeChildren();
    void DeleteChild(TPrintConfigBaseObject &child);
    std::unique_ptr<TPrintConfigBaseObject> TakeChild(TPrintConfigBaseObject &child);
    void TakeOverChild(std::unique_ptr<TPrintConfigBaseObject> child);
    template <typename Class>
    Class &AddChild();
    template <typename Class>
    std::vector<Class *> ChildrenOfClass() const;
    template <typename Class>
    Class *FindParentOfClass() const;
    // The nearest one that is of the class registered under the name.
    TPrintConfigBaseObject *FindParentOfClass(const QString &registeredName) const;

    // Properties, in the order in which they were made.
    int GetPropertyCount() const { return int(m_properties.size()); }
    TPrintProperty &GetProperty(int index) const { return *m_properties.at(index); }
    TPrintProperty *FindProperty(const QString &name) const; // the last one of that name
    // A changed value goes down the tree: below an object that has the property itself, nobody hears of it.
    void PropagateProperty(const TPrintProperty &property, const TPrintProperty &oldValue);
    void AssignProperties(const TPrintConfigBaseObject &source);

    // Properties and children of source replace those of this object.
    void Assign(const TPrintConfigBaseObject &source);
    TPrintConfigBaseObject &CloneInto(TPrintConfigBaseObject &newParent) const;

    // Stored form: "\ClassName", one key for each property that is not at its default, and the children at
    // "\Objects\o1", "\Objects\o2" ... Children that cannot stand there, or whose classes are unknown, are kept as
    // they were stored.
    void LoadProperties(TVakConfig &config, const QString &path);
    void SaveProperties(TVakConfig &config, const QString &path) const;
    void LoadChildren(TVakConfig &config, const QString &path);
    void SaveChildren(TVakConfig &config, const QString &path) const;
    virtual void LoadFromConfig(TVakConfig &config, const QString &path);
    virtual void SaveToConfig(TVakConfig &config, const QString &path) const;

    // Asked upwards; the top answers for all that do not know.
    virtual TPrintDataObjectBase *GetDataObject() const;
    virtual TCVVPEngine *GetEngine() const;
    virtual TVakConfig &GetConfig() const; // raises CVException when nobody above has one
    virtual quint8 GetMassSystem() const;
    virtual bool GetInheritedOption() const;
    virtual int GetInheritedValue() const;
    // Which kinds of fields a data text may use, as bits; see print_data_text.h.
    virtual quint16 GetTextDataCode(const TPrintPropertyTextData &textData) const;
    virtual quint8 GetInheritedSetting(const TPrintProperty &property) const;
    virtual int GetConfigKind() const;
    virtual void GetPageMarkerNames(QStringList &names) const;
    virtual QString GetPageMarkerCaption(const QString &name) const;
    virtual bool ActPageIsRight() const;
    // Where positions of children count from, and what they must lie in: while designing, and while printing.
    virtual QPointF GetContainerRect() const;
    virtual QPointF GetContainerInnerRect() const;
    virtual QRectF GetUsedRect() const;
    virtual QRectF GetUsedRectInner() const;

    // Passed to the children
    virtual void PageMoved(int fromPage, int toPage);
    virtual void BeginPrintRun();
    virtual void FinishPrintRun();
    virtual void FinishPages();
    virtual bool PrintObject(); // whether something was printed
    virtual void ResetPrintState();
    virtual void PrepareForRecord();
    virtual void RewindData();
    virtual void GetDataState(PrintDataState &state);
    virtual void LayoutChildren();
    virtual void CalculatePosition();
    virtual void ProcessFileReferences(const PrintFileCallback &callback);
    virtual void ObjectRemoved(const TPrintConfigBaseObject &object); // the last child hears of it first

    virtual void InitFromRegistryName(const QString &name) {}
    virtual bool IsEqual(const TPrintConfigBaseObject &other) const;
    virtual void ApplyLayout(TPrintLayoutManager &manager) {}
    virtual bool HasPendingOutput() const { return HasPendingItems() || HasPendingRows(); }
    virtual bool HasPendingItems() const { return false; }
    virtual bool HasPendingRows() const { return false; }
    virtual void RenderObject() {}
    virtual bool AcceptsChildClass(const QString &registeredName) const { return false; }
    virtual bool CanAddTo(const TPrintConfigBaseObject &target) const { return true; }
    // Whether a stored child of that class can be printed here at all, wherever an editor would offer it.
    virtual bool CanHoldClass(const QString &registeredName) const;
    virtual bool UsesField(const QString &field) const;
    virtual void ValidateFields(TVakConfig &config);
    int GetLanguageCount() const; // in how many languages it prints, with all below it
    virtual QString GetTypeCaption() const { return GetClassName(); } // what people call it

protected:
    TPrintConfigBaseObject();
    // Each class makes its own after those of its base.
    virtual void CreateProperties() {}
    // Makes the property, gives it the value of the same property above, and owns it. It must not be made otherwise.
    template <typename Property>
    Property &AddProperty(const QString &name, const QString &caption);

private:
    friend void PreparePrintObject(TPrintConfigBaseObject &object, TPrintConfigBaseObject *parent);
    // A stored child that cannot be used here, and before which child it stands.
    struct UnknownChild {
        struct Value {
            QString key;
            int type;
            QString text;
        };
        int position;
        std::vector<Value> values;
    };
    template <typename Ask>
    void ForEachChild(Ask ask) const;
    void Own(std::unique_ptr<TPrintProperty> property);

    TPrintConfigBaseObject *m_parent = nullptr;
    std::vector<std::unique_ptr<TPrintConfigBaseObject>> m_children;
    std::vector<UnknownChild> m_unknownChildren;
    std::vector<std::unique_ptr<TPrintProperty>> m_properties;
};

// The classes that can be stored, by name. Every folder registers its own with one plain function that start-up calls.
// listed is false for a further name of a class.
using PrintClassFactory = std::unique_ptr<TPrintConfigBaseObject> (*)();
// The kinds of layouts whose data an object can print, as bits over GetConfigKind.
enum PrintLayoutKinds : quint8 { InNoLayout = 0, InCatalogues = 1, InPartsLists = 2, InOrders = 4, InAnyLayout = 7 };
struct TPrintRegisteredClass {
    PrintClassFactory create;
    bool (*isInstance)(const TPrintConfigBaseObject &object);
    quint8 layouts;
    bool listed;
};
void RegisterPrintClass(const QString &name, const TPrintRegisteredClass &registered);
const TPrintRegisteredClass *GetRegisteredPrintClass(const QString &name);
QStringList GetPrintClassNames(); // each class once
// A new child of the parent; null, with a line in the debug output, for an unknown name.
TPrintConfigBaseObject *CreatePrintObject(const QString &name, TPrintConfigBaseObject &parent);

void PreparePrintObject(TPrintConfigBaseObject &object, TPrintConfigBaseObject *parent);

// An object without a parent: a configuration, or a list of them.
template <typename Class>
std::unique_ptr<Class> MakePrintObject()
{
    std::unique_ptr<Class> object(new Class);
    PreparePrintObject(*object, nullptr);
    return object;
}

template <typename Class>
void RegisterPrintClass(const QString &name, quint8 layouts = InAnyLayout, bool listed = true)
{
    RegisterPrintClass(
        name,
        {[]() -> std::unique_ptr<TPrintConfigBaseObject> { return std::unique_ptr<TPrintConfigBaseObject>(new Class); },
         [](const TPrintConfigBaseObject &object) { return dynamic_cast<const Class *>(&object) != nullptr; }, layouts,
         listed});
}

// Whether the class registered under the name is a Class.
template <typename Class>
bool IsRegisteredPrintClassOf(const QString &name)
{
    const TPrintRegisteredClass *registered = GetRegisteredPrintClass(name);
    return registered && dynamic_cast<Class *>(registered->create().get());
}

template <typename Class>
Class &TPrintConfigBaseObject::AddChild()
{
    Class &child = *new Class;
    m_children.emplace_back(&child);
    PreparePrintObject(child, this);
    return child;
}

template <typename Class>
std::vector<Class *> TPrintConfigBaseObject::ChildrenOfClass() const
{
    std::vector<Class *> children;
    for (const auto &child : m_children) {
        if (auto *object = dynamic_cast<Class *>(child.get()))
            children.push_back(object);
    }
    return children;
}

template <typename Class>
Class *TPrintConfigBaseObject::FindParentOfClass() const
{
    for (TPrintConfigBaseObject *above = m_parent; above; above = above->m_parent) {
        if (auto *object = dynamic_cast<Class *>(above))
            return object;
    }
    return nullptr;
}

template <typename Property>
Property &TPrintConfigBaseObject::AddProperty(const QString &name, const QString &caption)
{
    auto property = std::make_unique<Property>();
    Property &added = *property;
    added.Name = name;
    added.Caption = caption;
    Own(std::move(property));
    return added;
}
