/*
 * Keeps the tree of print objects: creates them by registered name, copies, compares, loads and
 * saves them, and hands calls through the tree. Questions about settings, data or the engine climb
 * from parent to parent until an override answers or the top gives a default or raises an
 * exception. Steps of a print run go the other way, to all children. Creation has a fixed order,
 * parent first, then properties, because a new property takes its value from the tree above it.
 * Stored children that cannot be used are kept as raw values and written back between their
 * neighbours.
 */
#include "print/print_object.h"

#include "base/logs.h"
#include "print/print_data.h"
#include "print/print_property.h"

#include <typeinfo>

namespace
{
constexpr double Unbounded = 1e12;

// Being a static inside a function, the map exists at the first registration, whenever that
// happens. It is sorted by name, and so is the list from GetPrintClassNames.
std::map<QString, TPrintRegisteredClass> &RegisteredClasses()
{
    static std::map<QString, TPrintRegisteredClass> classes;
    return classes;
}

// Numbers start at 1: path "A" and number 2 give "A\Objects\o2".
QString ChildKey(const QString &path, int number)
{
    return path + "\\Objects\\o"_L1 + QString::number(number);
}

QString ClassNameKey(const QString &path)
{
    return path + "\\ClassName"_L1;
}
} // namespace

// A second registration under the same name replaces the first.
void RegisterPrintClass(const QString &name, const TPrintRegisteredClass &registered)
{
    RegisteredClasses()[name] = registered;
}

const TPrintRegisteredClass *GetRegisteredPrintClass(const QString &name)
{
    const auto registered = RegisteredClasses().find(name);
    return registered == RegisteredClasses().end() ? nullptr : &registered->second;
}

QStringList GetPrintClassNames()
{
    QStringList names;
    for (const auto &[name, registered] : RegisteredClasses()) {
        if (registered.listed)
            names << name;
    }
    return names;
}

// The parent owns the result. InitFromRegistryName comes last, so an override finds the properties
// made and the object in its place in the tree; it gets the name because one class may be
// registered under several.
TPrintConfigBaseObject *CreatePrintObject(const QString &name, TPrintConfigBaseObject &parent)
{
    const TPrintRegisteredClass *registered = GetRegisteredPrintClass(name);
    if (!registered) {
        DebugOutput(u"Druckklasse nicht registriert: "_s + name);
        return nullptr;
    }
    std::unique_ptr<TPrintConfigBaseObject> object = registered->create();
    TPrintConfigBaseObject *created = object.get();
    PreparePrintObject(*created, &parent);
    parent.TakeOverChild(std::move(object));
    created->InitFromRegistryName(name);
    return created;
}

// The parent must be set before the properties are made, since they take inherited values. This
// cannot move into the constructor, where the virtual CreateProperties would not reach the derived
// class.
void PreparePrintObject(TPrintConfigBaseObject &object, TPrintConfigBaseObject *parent)
{
    object.m_parent = parent;
    object.CreateProperties();
}

TPrintConfigBaseObject::TPrintConfigBaseObject() = default;
// Defined here because destroying the properties needs the complete TPrintProperty, which the
// header only declares.
TPrintConfigBaseObject::~TPrintConfigBaseObject() = default;

// The callback must not add or remove children of this object, as that would invalidate the
// running loop.
template <typename Ask>
void TPrintConfigBaseObject::ForEachChild(Ask ask) const
{
    for (const auto &child : m_children)
        ask(*child);
}

int TPrintConfigBaseObject::IndexOfComponent(const TPrintConfigBaseObject &child) const
{
    const auto found = std::ranges::find(m_children, &child, [](const auto &own) { return own.get(); });
    return found == m_children.end() ? -1 : int(found - m_children.begin());
}

// Equal indices or those outside the list are ignored.
void TPrintConfigBaseObject::ExchangeChildren(int indexA, int indexB)
{
    const auto isChild = [this](int index) { return index >= 0 && index < GetChildCount(); };
    if (indexA != indexB && isChild(indexA) && isChild(indexB))
        std::swap(m_children[indexA], m_children[indexB]);
}

void TPrintConfigBaseObject::FreeChildren()
{
    m_children.clear();
    m_unknownChildren.clear();
}

// The caller becomes the owner; null means that it was no child of this object. Without a parent,
// the taken object answers upward questions with the defaults of the top.
std::unique_ptr<TPrintConfigBaseObject> TPrintConfigBaseObject::TakeChild(TPrintConfigBaseObject &child)
{
    const int index = IndexOfComponent(child);
    if (index < 0)
        return nullptr;
    std::unique_ptr<TPrintConfigBaseObject> taken = std::move(m_children[index]);
    m_children.erase(m_children.begin() + index);
    taken->m_parent = nullptr;
    return taken;
}

// The returned pointer is dropped at once, which destroys the child with all below it.
// ObjectRemoved is not called here.
void TPrintConfigBaseObject::DeleteChild(TPrintConfigBaseObject &child)
{
    TakeChild(child);
}

// The child goes to the end of the list. Its properties keep their values; nothing is inherited
// again from the new parent.
void TPrintConfigBaseObject::TakeOverChild(std::unique_ptr<TPrintConfigBaseObject> child)
{
    child->m_parent = this;
    m_children.push_back(std::move(child));
}

// The search starts at the parent, so an object never finds itself. An unknown name gives null.
TPrintConfigBaseObject *TPrintConfigBaseObject::FindParentOfClass(const QString &registeredName) const
{
    const TPrintRegisteredClass *registered = GetRegisteredPrintClass(registeredName);
    TPrintConfigBaseObject *above = registered ? m_parent : nullptr;
    while (above && !registered->isInstance(*above))
        above = above->m_parent;
    return above;
}

// The owner comes first because it is the way up to the property whose value is inherited.
void TPrintConfigBaseObject::Own(std::unique_ptr<TPrintProperty> property)
{
    property->SetOwner(this);
    m_properties.push_back(std::move(property));
    m_properties.back()->TakeInheritedValue();
}

// Searched from the back: a derived class makes its properties after those of its base, so its own
// wins over one of the same name.
TPrintProperty *TPrintConfigBaseObject::FindProperty(const QString &name) const
{
    const auto found = std::find_if(m_properties.rbegin(), m_properties.rend(),
                                    [&](const auto &property) { return property->Name == name; });
    return found == m_properties.rend() ? nullptr : found->get();
}

// Looks at this object first, then below. Called on the owner of the changed property, it would
// find that very property and never reach the children. A property of the same name but another
// type is left alone and still ends the descent.
void TPrintConfigBaseObject::PropagateProperty(const TPrintProperty &property, const TPrintProperty &oldValue)
{
    TPrintProperty *own = FindProperty(property.Name);
    if (own && typeid(*own) == typeid(property))
        own->ApplyParentChange(property, oldValue);
    else if (!own)
        ForEachChild([&](TPrintConfigBaseObject &child) { child.PropagateProperty(property, oldValue); });
}

// Properties match by name and exact type; those without a counterpart keep their values.
void TPrintConfigBaseObject::AssignProperties(const TPrintConfigBaseObject &source)
{
    for (const auto &property : source.m_properties) {
        TPrintProperty *own = FindProperty(property->Name);
        if (own && typeid(*own) == typeid(*property))
            own->Assign(*property);
    }
}

// The own children are freed first, so the source must be neither this object nor one below it.
// CloneInto calls Assign again for each level.
void TPrintConfigBaseObject::Assign(const TPrintConfigBaseObject &source)
{
    FreeChildren();
    AssignProperties(source);
    m_unknownChildren = source.m_unknownChildren;
    for (const auto &child : source.m_children)
        child->CloneInto(*this);
}

// The copy is made through the registry, so the class must be registered under the name that
// GetClassName returns.
TPrintConfigBaseObject &TPrintConfigBaseObject::CloneInto(TPrintConfigBaseObject &newParent) const
{
    TPrintConfigBaseObject *clone = CreatePrintObject(GetClassName(), newParent);
    if (!clone)
        throw CVException(u"Druckklasse nicht registriert: "_s + GetClassName());
    clone->Assign(*this);
    return *clone;
}

void TPrintConfigBaseObject::LoadProperties(TVakConfig &config, const QString &path)
{
    for (const auto &property : m_properties) {
        if (property->Stored)
            property->LoadFromConfig(config, path + u'\\' + property->Name);
    }
}

// Only writes and removes nothing: a key already at the path stays there even if its property is
// now at the default.
void TPrintConfigBaseObject::SaveProperties(TVakConfig &config, const QString &path) const
{
    for (const auto &property : m_properties) {
        if (property->Stored && !property->IsDefault())
            property->SaveToConfig(config, path + u'\\' + property->Name);
    }
}

// Reading ends at the first number without a class name, so a gap hides all that follow. Children
// already present stay, and the loaded ones are appended.
void TPrintConfigBaseObject::LoadChildren(TVakConfig &config, const QString &path)
{
    for (int number = 1;; ++number) {
        const QString childPath = ChildKey(path, number);
        const QString name = config.ReadString(ClassNameKey(childPath));
        if (name.isEmpty())
            return;
        if (CanHoldClass(name)) {
            // The result is used unchecked. The base CanHoldClass accepts registered names only,
            // and an override must keep to that.
            CreatePrintObject(name, *this)->LoadFromConfig(config, childPath);
            continue;
        }
        DebugOutput((GetRegisteredPrintClass(name) ? u"Druckklasse hier nicht möglich: "_s
                                                   : u"Druckklasse nicht registriert: "_s) +
                    name);
        // The position is the number of usable children read so far. If o2 of three is unusable,
        // it gets position 1 and is written before the child with index 1, as o2 again.
        UnknownChild &unknown = m_unknownChildren.emplace_back(UnknownChild{GetChildCount(), {}});
        for (const QString &key : config.ReadSubKeysRecursive(childPath)) {
            UnknownChild::Value value{key, cvString, {}};
            if (config.ReadRawData(childPath + u'\\' + key, value.type, value.text))
                unknown.values.push_back(value);
        }
    }
}

// Numbers are given anew without gaps, as LoadChildren requires. One pass over the unknown
// children suffices because they were collected with rising positions.
void TPrintConfigBaseObject::SaveChildren(TVakConfig &config, const QString &path) const
{
    int number = 0;
    auto unknown = m_unknownChildren.begin();
    const auto saveUnknownBefore = [&](int position) {
        for (; unknown != m_unknownChildren.end() && unknown->position <= position; ++unknown) {
            const QString childPath = ChildKey(path, ++number);
            for (const UnknownChild::Value &value : unknown->values)
                config.WriteRawData(childPath + u'\\' + value.key, value.type, value.text);
        }
    };
    for (int i = 0; i < GetChildCount(); ++i) {
        saveUnknownBefore(i);
        m_children[i]->SaveToConfig(config, ChildKey(path, ++number));
    }
    // Writes those that stood behind the last child, or whose position is now past the end because
    // children were deleted.
    saveUnknownBefore(std::numeric_limits<int>::max());
}

// Properties must come first: children are made in LoadChildren and take inherited values at that
// moment, which must be the loaded ones.
void TPrintConfigBaseObject::LoadFromConfig(TVakConfig &config, const QString &path)
{
    LoadProperties(config, path);
    LoadChildren(config, path);
}

// The class name is written even if all else is at its default, since LoadChildren recognises a
// child by it.
void TPrintConfigBaseObject::SaveToConfig(TVakConfig &config, const QString &path) const
{
    config.WriteString(ClassNameKey(path), GetClassName());
    SaveProperties(config, path);
    SaveChildren(config, path);
}

// Null when nobody above has data, so callers must check.
TPrintDataObjectBase *TPrintConfigBaseObject::GetDataObject() const
{
    return m_parent ? m_parent->GetDataObject() : nullptr;
}

TCVVPEngine *TPrintConfigBaseObject::GetEngine() const
{
    return m_parent ? m_parent->GetEngine() : nullptr;
}

TVakConfig &TPrintConfigBaseObject::GetConfig() const
{
    if (!m_parent)
        throw CVException(u"Kann kein gültiges VakConfig-Object ermitteln"_s);
    return m_parent->GetConfig();
}

quint8 TPrintConfigBaseObject::GetMassSystem() const
{
    return m_parent ? m_parent->GetMassSystem() : quint8(msCentimetres);
}

// The kind selects one bit: kind 1 gives 2, which is in InPartsLists but not in InCatalogues. A
// negative kind, the default without a configuration above, admits every registered class.
bool TPrintConfigBaseObject::CanHoldClass(const QString &registeredName) const
{
    const TPrintRegisteredClass *registered = GetRegisteredPrintClass(registeredName);
    const int kind = GetConfigKind();
    return registered && (kind < 0 || registered->layouts & 1 << kind);
}

bool TPrintConfigBaseObject::GetInheritedOption() const
{
    return m_parent && m_parent->GetInheritedOption();
}

int TPrintConfigBaseObject::GetInheritedValue() const
{
    return m_parent ? m_parent->GetInheritedValue() : 0;
}

quint16 TPrintConfigBaseObject::GetTextDataCode(const TPrintPropertyTextData &textData) const
{
    constexpr quint16 allFields = 0x0FFB;
    return m_parent ? m_parent->GetTextDataCode(textData) : allFields;
}

quint8 TPrintConfigBaseObject::GetInheritedSetting(const TPrintProperty &property) const
{
    return m_parent ? m_parent->GetInheritedSetting(property) : 0;
}

int TPrintConfigBaseObject::GetConfigKind() const
{
    return m_parent ? m_parent->GetConfigKind() : -1;
}

void TPrintConfigBaseObject::GetPageMarkerNames(QStringList &names) const
{
    if (m_parent)
        m_parent->GetPageMarkerNames(names);
}

QString TPrintConfigBaseObject::GetPageMarkerCaption(const QString &name) const
{
    return m_parent ? m_parent->GetPageMarkerCaption(name) : QString();
}

// There is no sensible default for the side of a page, so an object outside a configuration raises
// an exception.
bool TPrintConfigBaseObject::ActPageIsRight() const
{
    if (!m_parent)
        throw CVException(u"TPrintConfigBaseObject.ActPageIsRight no valid Parent found"_s);
    return m_parent->ActPageIsRight();
}

// HasData wins and stays: after true and then false, the state is still HasData and AllDone is
// false. NoAnswer remains only if no object answered, which keeps it apart from NothingToPrint.
void PrintDataState::Add(bool hasData)
{
    if (hasData) {
        State = HasData;
        AllDone = false;
    } else if (State == NoAnswer) {
        State = NothingToPrint;
    }
}

QPointF TPrintConfigBaseObject::GetContainerRect() const
{
    return m_parent ? m_parent->GetContainerRect() : QPointF();
}

QPointF TPrintConfigBaseObject::GetContainerInnerRect() const
{
    return m_parent ? m_parent->GetContainerInnerRect() : QPointF();
}

// No limit unless a class overrides it: the rectangle is so large that intersecting it with an
// area on a page leaves that area as it is.
QRectF TPrintConfigBaseObject::GetUsedRect() const
{
    return {QPointF(-Unbounded, -Unbounded), QPointF(Unbounded, Unbounded)};
}

QRectF TPrintConfigBaseObject::GetUsedRectInner() const
{
    return {QPointF(-Unbounded, -Unbounded), QPointF(Unbounded, Unbounded)};
}

// This and the following steps only pass the call on. An override that leaves out the base call
// cuts off everything below it.
void TPrintConfigBaseObject::PageMoved(int fromPage, int toPage)
{
    ForEachChild([&](TPrintConfigBaseObject &child) { child.PageMoved(fromPage, toPage); });
}

void TPrintConfigBaseObject::BeginPrintRun()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.BeginPrintRun(); });
}

void TPrintConfigBaseObject::FinishPrintRun()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.FinishPrintRun(); });
}

void TPrintConfigBaseObject::FinishPages()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.FinishPages(); });
}

// The abort is checked before each child, and only if there is a data object. What was printed
// before an abort still counts in the result; |= calls every child even when an earlier one has
// printed.
bool TPrintConfigBaseObject::PrintObject()
{
    TPrintDataObjectBase *data = GetDataObject();
    bool printed = false;
    for (const auto &child : m_children) {
        if (data && data->CheckAbort())
            break;
        printed |= child->PrintObject();
    }
    return printed;
}

void TPrintConfigBaseObject::ResetPrintState()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.ResetPrintState(); });
}

void TPrintConfigBaseObject::PrepareForRecord()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.PrepareForRecord(); });
}

void TPrintConfigBaseObject::RewindData()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.RewindData(); });
}

// All objects add to the same state, so the caller starts with a fresh one.
void TPrintConfigBaseObject::GetDataState(PrintDataState &state)
{
    ForEachChild([&](TPrintConfigBaseObject &child) { child.GetDataState(state); });
}

void TPrintConfigBaseObject::LayoutChildren()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.LayoutChildren(); });
}

void TPrintConfigBaseObject::CalculatePosition()
{
    ForEachChild([](TPrintConfigBaseObject &child) { child.CalculatePosition(); });
}

void TPrintConfigBaseObject::ProcessFileReferences(const PrintFileCallback &callback)
{
    for (const auto &property : m_properties)
        property->ProcessFileReferences(callback);
    ForEachChild([&](TPrintConfigBaseObject &child) { child.ProcessFileReferences(callback); });
}

// Going backwards by index, a child may take itself off the list while it is told without shifting
// those still to come.
void TPrintConfigBaseObject::ObjectRemoved(const TPrintConfigBaseObject &object)
{
    for (int i = GetChildCount(); i-- > 0;)
        m_children[i]->ObjectRemoved(object);
}

// Order and number of properties and children count. Classes are compared first, so IsEqual of a
// property only meets its own type. Unknown children are not compared.
bool TPrintConfigBaseObject::IsEqual(const TPrintConfigBaseObject &other) const
{
    const auto sameClass = [](const auto &a, const auto &b) { return typeid(a) == typeid(b); };
    return sameClass(*this, other) &&
           std::ranges::equal(m_properties, other.m_properties,
                              [&](const auto &a, const auto &b) { return sameClass(*a, *b) && a->IsEqual(*b); }) &&
           std::ranges::equal(m_children, other.m_children,
                              [](const auto &a, const auto &b) { return a->IsEqual(*b); });
}

bool TPrintConfigBaseObject::UsesField(const QString &field) const
{
    const auto usesField = [&](const auto &part) { return part->UsesField(field); };
    return std::ranges::any_of(m_properties, usesField) || std::ranges::any_of(m_children, usesField);
}

// The largest count, not the sum: parts with 2 and 3 languages give 3, and an object without any
// gives 0.
int TPrintConfigBaseObject::GetLanguageCount() const
{
    int count = 0;
    for (const auto &property : m_properties)
        count = std::max(count, property->GetLanguageCount());
    for (const auto &child : m_children)
        count = std::max(count, child->GetLanguageCount());
    return count;
}

void TPrintConfigBaseObject::ValidateFields(TVakConfig &config)
{
    for (const auto &property : m_properties)
        property->ValidateFields(config);
    ForEachChild([&](TPrintConfigBaseObject &child) { child.ValidateFields(config); });
}
