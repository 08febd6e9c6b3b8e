#pragma once

#include <QString>

// Texts are translated by the library's language plug-ins and, where these lack one, by the host.

// From here until RemoveTranslationHooks.
void InstallTranslationHooks();
void RemoveTranslationHooks();

// Numbers up to 20000 are those of the language plug-ins, those above the host's own.
int FindTextId(const QString &language, const QString &germanText);
// Leaves the text alone when the host does not know the number.
void GetTextById(const QString &language, int id, QString &text);
// The text keeps its marker for the host.
QString HostTranslate(const QString &markedText, const QString &language);

QString PluginTranslate(const QString &text);
QString PluginTranslateProperty(QObject *component, const QString &text, const QString &propertyName);
