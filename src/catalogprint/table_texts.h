#pragma once

#include "catalogprint/parts_list_data.h"
#include "print/table_object.h"

// What the tables of this folder have in common: the texts of their cells.

PrintFields GetCellFields(const TPrintTableObjectRows &rows); // of the rows that are shown
PrintFields GetCellFields(const TPrintTableObjectRows &rows, int column);
void SetCellTexts(const TPrintTableObjectRows &rows, const QStringList &languages, const QString &language);
PrintFields GetRowFilterFields(const TPrintTableObjectRows &rows); // of all rows
void HideFilteredRows(const TPrintTableObjectRows &rows);          // by the values that these fields have

// Whether it needs what is known only when all pages exist: their number, their count or a chapter.
bool IsPageFunction(const TPrintPropertyTextDataField &field);
