/*
 * Prints footnotes as a table whose contents, position and splitting all live in the shared parts
 * list data object. CanAddTo asks the plugins whether the table can be offered; during a print,
 * PrepareRows hides filtered rows and FillRows writes the texts of the current footnote. A long
 * footnote can be split by lines with SetSubItemLimit and put together again with
 * ClearSubItemLimit.
 */
#include "catalogprint/footnote_table.h"

#include "catalogprint/parts_list_sections.h"
#include "catalogprint/table_texts.h"
#include "catalogprint/viewer_parts_list.h"

#include "db/plugin_filter.h"

bool TPrintFootNodeTable::CanAddTo(const TPrintConfigBaseObject &target) const
{
    TPluginApiWrapper *plugins = GetFilterWrapper();
    if (!plugins || !(IsInPartsListSection(target) || IsInViewerSection(target)))
        return false;
    constexpr int texts = 0;
    for (int plugin = 0; plugin < plugins->GetPluginCount(); ++plugin) {
        for (int table = 0; table < plugins->GetTableCount(plugin); ++table) {
            // One available table of any plugin is enough.
            if (plugins->IsTableAvailable(plugin, table, GetInheritedValue(), texts, target.GetConfigKind()))
                return true;
        }
    }
    return false;
}

int TPrintFootNodeTable::GetSubItemCount(int kind)
{
    // Only data rows can be split, by the lines of the footnote; other kinds count as one piece.
    return kind == TPrintTableObjectRows::Data ? Data().GetFootNoteLineCount() : 1;
}

void TPrintFootNodeTable::SetSubItemLimit(int kind, int count)
{
    if (kind == TPrintTableObjectRows::Data)
        Data().SplitFootNote(count);
}

void TPrintFootNodeTable::ClearSubItemLimit(int kind)
{
    if (kind == TPrintTableObjectRows::Data)
        Data().JoinFootNote();
}

// Footnotes alone make no list.
void TPrintFootNodeTable::GetDataState(PrintDataState &state)
{
    PrintDataState own{.State = state.State};
    // Add works on a copy that starts with nothing but State, and only State is taken back.
    // Whatever else Add changes is dropped, so that footnotes do not count as entries of a list.
    own.Add(!Data().FootNotesDone());
    state.State = own.State;
}

void TPrintFootNodeTable::FillRows(int kind, TPrintTableObjectRows &rows)
{
    const PrintFields fields = GetCellFields(rows);
    Data().FillFieldValues(fields);
    if (kind == TPrintTableObjectRows::Data)
        Data().FillFootNoteValues(fields);
    SetCellTexts(rows, {}, Data().GetViewerLanguage());
}

void TPrintFootNodeTable::PrepareRows(int, TPrintTableObjectRows &rows)
{
    // The filter fields need their values before HideFilteredRows runs; without such fields
    // nothing has to be read.
    if (const PrintFields fields = GetRowFilterFields(rows); !fields.empty())
        Data().FillFieldValues(fields);
    HideFilteredRows(rows);
}
