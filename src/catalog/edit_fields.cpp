/*
 * Builds the editable column lists: a configured set goes through Init, which drops what the
 * description or the database lacks and lets non-key fields be edited; for substitution items the
 * invisible columns are then moved behind the visible ones.
 */
#include "catalog/edit_fields.h"

#include "db/edit_fields.h"

void TEditFelder::Init(TVakDbsBase &database, const TStuecklistenFelder &columns)
{
    Assign(columns);
    const auto description = database.GetConfig().GetDataBaseDescription();
    // Runs backwards, as deleting a column shifts those behind it, which have already been looked
    // at.
    for (int i = Count() - 1; i >= 0; --i) {
        TStuecklistenFeld &column = GetFeld(i);
        const QString &table = column.GetTableName();
        const QString &field = column.GetFieldName();
        if (description->FindField(table, field) && database.DbFieldExists(table, field))
            column.Editing = IsNonKeyField(table, field);
        else
            DeleteFeld(i);
    }
}

void TEditFelder::InitForChapters(TVakDbsBase &database)
{
    Init(database, BuildChapterEditFields(database.GetConfig()));
}

void TEditFelder::InitForDocumentLinks(TVakDbsBase &database)
{
    Init(database, BuildDokuLinkEditFields(database.GetConfig()));
}

void TEditFelder::InitForSubstitutionItems(TVakDbsBase &database)
{
    Init(database, BuildSubstSetItemEditFields(database.GetConfig()));
    MoveInvisibleToEnd();
}

// In the reverse of their former order, as it always was.
void TEditFelder::MoveInvisibleToEnd()
{
    // Both loops together turn A, b, C, d with b and d invisible into A, C, d, b.
    TStuecklistenFelder invisible;
    for (int i = Count() - 1; i >= 0; --i) {
        if (GetFeld(i).Visible)
            continue;
        invisible.AddFeld(std::make_unique<TStuecklistenFeld>(GetFeld(i)));
        DeleteFeld(i);
    }
    for (int i = 0; i < invisible.Count(); ++i)
        AddFeld(std::make_unique<TStuecklistenFeld>(invisible.GetFeld(i)));
}
