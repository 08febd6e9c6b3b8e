#pragma once

#include "db/model/type_config.h"

class TVakConfig;

// How the values of a filter criterion are shown to people and read from what they type. Dates have the form that the
// catalogue sets for the language; everything else is shown as it is stored.
class FilterValueTexts
{
public:
    // The kind is one of FilterKind.
    FilterValueTexts(TVakConfig &config, const QString &language, int kind);

    int GetKind() const { return m_kind; }
    // What cannot be shown as a value of the kind stays as it is.
    QString ToDisplayValue(const QString &value) const;
    // Empty for a text that is no value of the kind.
    QString ToStoredValue(const QString &text) const;
    // What to tell somebody who has entered a text that is no value of the kind.
    QString GetErrorText() const;
    // All values in one line: the only one, or that there are several or none.
    QString GetSummaryText(const QStringList &values) const;

private:
    const int m_kind;
    const QString m_language;
    TDateTypeConfig m_dateFormat;
};

// What stands in controls in place of a value.
QString NoFilterValueText();
QString SeveralFilterValuesText();

// The values of a text file, one a line. Raises CVException, with a text for people, when one of them cannot be
// selected or a file of dates has none.
QStringList ReadFilterValues(const QString &fileName, const FilterValueTexts &texts);
