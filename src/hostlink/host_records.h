#pragma once

#include "db/model/navigation_path.h"
#include "hostlink/host_api.h"

// The small records of data that cross the boundary. Filling takes memory that the matching Free gives back.

void FillRelInfoRecord(TRelInfoRecord &record, const TRelInfoData &data);
void FreeRelInfoRecord(TRelInfoRecord &record);
// What lies outside the size of the record, as in those of older hosts, stays as it was in data; so does its text.
void ReadRelInfoRecord(const TRelInfoRecord &record, TRelInfoData &data);

// A text of the settings, in UTF-8, for one call. Raises CVException when a buffer of the other side could not hold it,
// or only a part: both sides refuse such a text, whoever writes or reads it.
QByteArray ConfigText(const QString &text);

// Paths cross the boundary in their native form. One that begins with a drive, or is relative, stays as it is.
QString FromHostPath(const QString &path);

// Messages for a buffer of HostLongTextCapacity characters, joined by line ends. A text that is too long ends with
// "...". The buffer may be null.
void CopyLinesToBuffer(const QStringList &lines, char16_t *buffer);
