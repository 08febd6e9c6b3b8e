#pragma once

#include "db/db_base.h"
#include "db/model/partslist_columns.h"

// The columns in which the authoring program shows the rows of a table for editing, as configured and without those
// that the database lacks. Columns without Editing name the row or its place and are only shown.
class TEditFelder : public TStuecklistenFelderEdit
{
public:
    void InitForChapters(TVakDbsBase &database);
    void InitForDocumentLinks(TVakDbsBase &database);
    // The invisible columns come last.
    void InitForSubstitutionItems(TVakDbsBase &database);

private:
    void Init(TVakDbsBase &database, const TStuecklistenFelder &columns);
    void MoveInvisibleToEnd();
};
