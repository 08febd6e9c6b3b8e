#include "base/property_access.h"

#include "base/wide_text.h"

#include <QMetaProperty>

// Invalid when the component or the property is missing.
static QMetaProperty FindProperty(const QObject *component, const char *name)
{
    if (!component)
        return {};
    const QMetaObject *componentClass = component->metaObject();
    return componentClass->property(componentClass->indexOfProperty(name));
}

static bool IsOrdinal(const QMetaProperty &property)
{
    return property.isEnumType() || property.typeId() == QMetaType::Int || property.typeId() == QMetaType::UInt;
}

void SetStringPropByName(QObject *component, const char *name, const QString &value)
{
    const QMetaProperty property = FindProperty(component, name);
    if (property.typeId() == QMetaType::QString)
        property.write(component, value);
    else if (property.typeId() == QMetaType::QByteArray)
        property.write(component, TextToAnsi(value));
}

void SetOrdPropByName(QObject *component, const char *name, int value)
{
    const QMetaProperty property = FindProperty(component, name);
    if (IsOrdinal(property))
        property.write(component, value);
}

int GetOrdPropByName(const QObject *component, const char *name)
{
    const QMetaProperty property = FindProperty(component, name);
    return IsOrdinal(property) ? property.read(component).toInt() : -1;
}

void SetBoolPropByName(QObject *component, const char *name, bool value)
{
    const QMetaProperty property = FindProperty(component, name);
    if (property.typeId() == QMetaType::Bool)
        property.write(component, value);
}

QByteArray SetToText(quint32 value, const QMetaEnum &members)
{
    QByteArrayList names;
    for (int ordinal = 0; ordinal < 32; ++ordinal) {
        const char *name = members.valueToKey(ordinal);
        if (name && value >> ordinal & 1)
            names << name;
    }
    return names.join(',');
}

static void AddMember(QStringList &list, int id, const QByteArray &name, bool withIds)
{
    list << (withIds ? QString::number(id) + u' ' : QString()) + QString::fromLatin1(name);
}

void ListDispatchMembers(const QObject &object, QStringList &list, bool functions, bool withIds)
{
    const QMetaObject &objectClass = *object.metaObject();
    if (!functions) {
        for (int i = 0; i < objectClass.propertyCount(); ++i)
            AddMember(list, i, objectClass.property(i).name(), withIds);
        return;
    }
    for (int i = 0; i < objectClass.methodCount(); ++i) {
        const QMetaMethod method = objectClass.method(i);
        const bool isOffered = method.access() == QMetaMethod::Public && method.methodType() != QMetaMethod::Signal;
        if (isOffered)
            AddMember(list, i, method.name(), withIds);
    }
}

bool DispatchHasMethod(const QObject *object, const QString &name)
{
    QStringList names;
    if (object)
        ListDispatchMembers(*object, names, true, false);
    return names.contains(name);
}
