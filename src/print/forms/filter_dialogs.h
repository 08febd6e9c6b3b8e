#pragma once

#include "print/forms/text_field_editor.h"
#include "print/row_filter.h"

class TPrintPropertyAutoPageSize;

struct PrintRowSettings {
    double height = 100; // tenths of a millimetre
    bool autoHeight = true;
};

// Edits a filter as a row of fields and operators, and above it the height of a table row when there is one; false when
// cancelled.
bool ShowRowProperties(TPrintPropertyRowFilter &filter, const TextFieldSources &sources, quint8 massSystem,
                       PrintRowSettings *row = nullptr);
// Edits a field or operator of a filter; false when cancelled.
bool EditFilterItem(TPrintPropertyRowFilter::Item &item, TPrintConfigBase &root, const TextFieldSources &sources);

bool ShowAutoPageSize(TPrintPropertyAutoPageSize &property);

void RegisterFilterEditors();
