#pragma once

#include "base/font_data.h"

#include <QStringList>

#include <type_traits>

// A setting, declared once with its key, its type and its default, in the header of what it belongs to:
//
//     namespace Settings
//     {
//     inline const Setting<bool> autoCompletion{u"DATABASE\\Suche\\AutoCompletion"_s, false};
//     }
//
//     if (config.Read(Settings::autoCompletion))
//     config.Write(Settings::autoCompletion, true);
//
// config is the facade or any store, in the library the host's. T is bool, int, double, QString, QStringList,
// TFontData, an enumeration, which is stored as its number, or FilePath. A list that is empty reads as its default.
template <typename T>
struct Setting;

// The type of settings that name a file or folder. Their value is a QString; it is stored relative where possible.
struct FilePath;

template <typename T>
struct Setting {
    using Value = std::conditional_t<std::is_same_v<T, FilePath>, QString, T>;

    QString key;
    Value defaultValue = {};

    // The same setting of one of several records, whose key is parent: for these, key is only the last part.
    Setting Of(const QString &parent) const { return {parent + u'\\' + key, defaultValue}; }
};
