#pragma once

#include "db/model/record.h"

// Records as they cross the host's boundary. One record is a list of field names and values in turn, in the form of
// string_lists.h; several are an array of such lists that ends with a null.
//
// Blocks that leave the library are released with the functions below, by whoever had them made.

// Raises CVException for a damaged list. A name without a value is ignored.
void ApiTextToRecord(const char16_t *text, TVakRecord &record);
void ApiTextsToRecords(const char16_t *const *texts, TVakRecords &records);
char16_t *RecordToApiText(const TVakRecord &record);
char16_t **RecordsToApiArray(const TVakRecords &records);
void FreeApiRecordSet(char16_t **texts);

// Filled with zeros, a little larger than asked for.
char16_t *AllocApiWideBuffer(int characters);
// Null is ignored.
void FreeApiMemory(void *block);

struct ApiMemoryDeleter {
    void operator()(void *block) const { FreeApiMemory(block); }
};
using ApiText = std::unique_ptr<char16_t, ApiMemoryDeleter>;
