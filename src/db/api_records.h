#pragma once

#include "base/exceptions.h"
#include "base/streams.h"
#include "db/model/record.h"

// Records as they cross the host's boundary. One record is a list of field names and values in turn, in the form of
// string_lists.h; several are an array of such lists that ends with a null.
//
// The blocks are released by FreeWideChars, a set of records by FreeApiRecordSet.

// These raise CVException for a damaged list. A name without a value is ignored.
void ApiTextToRecord(const char16_t *text, TVakRecord &record);
void ApiTextsToRecords(const char16_t *const *texts, TVakRecords &records);
char16_t *RecordToApiText(const TVakRecord &record);
char16_t **RecordsToApiArray(const TVakRecords &records);
// Null is ignored.
void FreeApiRecordSet(char16_t **texts);

// Writes a list into a buffer of the other side. Raises CVException, and writes nothing, when it does not fit.
void CopyListToWideBuffer(const QStringList &list, char16_t *buffer, int capacity);

// Filled with zeros, a little larger than asked for.
char16_t *AllocApiWideBuffer(int characters);

// Owns a text, a list, a record or a buffer.
struct ApiCharsDeleter {
    void operator()(char16_t *chars) const { FreeWideChars(chars); }
};
using ApiChars = std::unique_ptr<char16_t, ApiCharsDeleter>;

// A zero character would end a text on its way: such a text raises CVException, here and in records. Lists cut it.
void CheckApiText(QStringView text);
// The characters of a text with a zero at the end, for as long as the text lives.
inline const char16_t *ApiText(const QString &text)
{
    CheckApiText(text);
    return reinterpret_cast<const char16_t *>(text.utf16());
}

// The content of a stream stays in memory until the host calls ReleaseHostStream with its address.
const char *LendToHost(std::unique_ptr<TFastMemoryStream> stream);
void ReleaseHostStream(const void *memory);

// The kinds of objects that the host knows: 0 "Unknown", 1 "Catalog", 2 "Subst", 3 "Edoku", 4 "Manual", 5 "Plugin".
QString ApiObjectKindName(int kind);
int ApiObjectKindFromName(const QString &name);
