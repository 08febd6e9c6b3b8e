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
// "DE" or "EN": in these the program speaks to whoever has chosen none.
QString GetLanguageOfComputer();

// The row of a code in any letter case; -1 when there is none.
int IndexOfLanguage(const QString &code);
// What a selection list shows for a language: its own name, or, aligned, its translated name with its own behind it in
// brackets, all of which begin at the same place. Empty for an unknown code.
QString GetLanguageCaption(const QString &code, bool aligned);
