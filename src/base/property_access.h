#pragma once

#include <QMetaEnum>
#include <QObject>

// Properties of components by name, for properties that only some classes have. Without the component, the property or
// one of the right kind, setting does nothing.

void SetStringPropByName(QObject *component, const char *name, const QString &value);
// For properties that hold a number or an enumeration.
void SetOrdPropByName(QObject *component, const char *name, int value);
int GetOrdPropByName(const QObject *component, const char *name); // -1 when there is none
void SetBoolPropByName(QObject *component, const char *name, bool value);

// The names of the members whose bits are set, in ascending order, joined with ",": bit 0 stands for the member 0.
QByteArray SetToText(quint32 value, const QMetaEnum &members);
template <typename Enum>
QByteArray SetToText(quint32 value)
{
    return SetToText(value, QMetaEnum::fromType<Enum>());
}

// Adds the names of the operations (functions) or else the properties that an object offers to scripts, in the order of
// its class; withIds puts the number in front.
void ListDispatchMembers(const QObject &object, QStringList &list, bool functions, bool withIds);
bool DispatchHasMethod(const QObject *object, const QString &name);
