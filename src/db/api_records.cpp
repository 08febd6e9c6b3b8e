/*
 * Converts records to and from the null-based text lists that cross the host's boundary, and keeps
 * what the host has borrowed. A record becomes one block of names and values in turn, a set
 * becomes a null-terminated array of such blocks, and FreeApiRecordSet walks that array to release
 * it. Streams lent to the host stay in one list shared by LendToHost and ReleaseHostStream.
 */
#include "db/api_records.h"

#include "base/string_lists.h"
#include "base/translation.h"

namespace
{
// Owns the lent streams; removing an entry destroys the stream and ends the host's use of its
// address.
std::vector<std::unique_ptr<TFastMemoryStream>> hostStreams;
}

void CheckApiText(QStringView text)
{
    const qsizetype zero = text.indexOf(QChar());
    if (zero >= 0) {
        throw CVException(
            WideFormatText(TranslateWideText(u"!!Ein Text mit einem Nullzeichen kann nicht übergeben werden: \"%s\""_s),
                           {text.left(zero).toString()}));
    }
}

void ApiTextToRecord(const char16_t *text, TVakRecord &record)
{
    // Rows of one table go on sharing the names.
    QStringList names = record.Names();
    QStringList values;
    values.reserve(names.size());
    for (;;) {
        const QStringView name = NextNullBasedItem(text);
        const QStringView value = NextNullBasedItem(text);
        if (value.isNull())
            break;
        // The number of values read so far is the index of the current name. With names A, B left
        // from the last row and a text A, 1, C, 2, A is kept, B differs from C, the names are cut
        // to A, and C is added.
        if (values.size() == names.size()) {
            names << UpperCaseFieldName(name.toString());
        } else if (names.at(values.size()) != name) {
            names.resize(values.size());
            names << UpperCaseFieldName(name.toString());
        }
        values << value.toString();
    }
    // A row with fewer fields than the one before leaves surplus names, which would have no
    // values.
    if (names.size() > values.size())
        names.resize(values.size());
    record.SetFields(names, values);
}

void ApiTextsToRecords(const char16_t *const *texts, TVakRecords &records)
{
    records.Clear();
    // One record serves the whole loop, so that ApiTextToRecord finds the names of the previous
    // row.
    TVakRecord record;
    for (; *texts; ++texts) {
        ApiTextToRecord(*texts, record);
        records.Add(record);
    }
}

char16_t *RecordToApiText(const TVakRecord &record)
{
    QVarLengthArray<QStringView> items;
    for (int i = 0; i < record.FieldCount(); ++i) {
        items.append(record.Names()[i]);
        items.append(record.Values()[i]);
        CheckApiText(items.back());
    }
    return TextsToNullBasedStringW(items);
}

char16_t **RecordsToApiArray(const TVakRecords &records)
{
    // The zeros from calloc end the array, and with no records the first entry is already null.
    auto **texts = static_cast<char16_t **>(calloc(size_t(records.Count()) + 5, sizeof(char16_t *)));
    Q_CHECK_PTR(texts);
    for (int i = 0; i < records.Count(); ++i)
        texts[i] = RecordToApiText(records.GetRecord(i));
    return texts;
}

void FreeApiRecordSet(char16_t **texts)
{
    if (!texts)
        return;
    for (char16_t **text = texts; *text; ++text)
        FreeWideChars(*text);
    free(texts);
}

void CopyListToWideBuffer(const QStringList &list, char16_t *buffer, int capacity)
{
    // Two characters for the end and two more for each item: "AB" and "C" need 2 + 4 + 3 = 9.
    qsizetype size = 2;
    for (const QString &item : list)
        size += item.size() + 2;
    if (size > capacity)
        throw CVException(WideFormatText(u"The list needs %d characters, the buffer has %d"_s, {size, capacity}));
    const ApiChars block(WideStringsToNullBasedStringW(list));
    MoveWideChars(block.get(), buffer, size);
}

char16_t *AllocApiWideBuffer(int characters)
{
    return AllocWideChars(characters + 25);
}

const char *LendToHost(std::unique_ptr<TFastMemoryStream> stream)
{
    hostStreams.push_back(std::move(stream));
    return hostStreams.back()->Memory();
}

void ReleaseHostStream(const void *memory)
{
    // Searched from the newest stream backwards; an unknown address releases nothing.
    const auto isStream = [=](const std::unique_ptr<TFastMemoryStream> &stream) { return stream->Memory() == memory; };
    const auto found = std::find_if(hostStreams.rbegin(), hostStreams.rend(), isStream);
    if (found != hostStreams.rend())
        hostStreams.erase(std::prev(found.base()));
}

static const std::array<QString, 6> objectKindNames = {u"Unknown"_s, u"Catalog"_s, u"Subst"_s,
                                                       u"Edoku"_s,   u"Manual"_s,  u"Plugin"_s};

QString ApiObjectKindName(int kind)
{
    // The cast makes a negative kind huge, so at() raises std::out_of_range for it as for kinds
    // above 5.
    return objectKindNames.at(size_t(kind));
}

int ApiObjectKindFromName(const QString &name)
{
    const auto found = std::ranges::find(objectKindNames, name);
    return found == objectKindNames.end() ? 0 : int(found - objectKindNames.begin());
}
