#pragma once

#include "base/containers.h"

// A question in SQL with parameters, each written as its name between two "#".

// The names, each once.
TMapStrToStr FindReportParameters(const QString &sql);

struct ReportStatement {
    QString sql;        // with "?" for each value
    QStringList values; // to be bound
};

// Puts the values into the question in such a way that they stay values: a literal that holds some is bound as a whole,
// and elsewhere only numbers, names and lists of them are accepted. Raises CVException for others, and for what is not
// a single question. That nothing can be changed does not depend on this: the database sees to it.
ReportStatement MakeReportStatement(const QString &sql, const TMapStrToStr &parameters);
