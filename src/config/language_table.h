#pragma once

#include <QStringList>

#include <span>

struct LanguageTableRow {
    QString code;       // two upper-case letters
    QString caption;    // marked for translation
    QString nativeName; // as its speakers write it
};

// All languages that the program knows, in the order in which they are offered.
std::span<const LanguageTableRow> BuiltInLanguageTable();
QStringList BuiltInLanguageCodes();
