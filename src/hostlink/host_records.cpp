/*
 * Moves data between the library's types and the plain records and buffers of the host. One walk,
 * VisitTexts, pairs the texts of a TRelInfoRecord with their places in TRelInfoData; filling,
 * freeing and reading each give it a visitor of their own and so agree on the fields. The three
 * lists of the path are handled beside that walk. The remaining functions deal with single texts,
 * which are checked, converted or cut to fit.
 */
#include "hostlink/host_records.h"

#include "base/path_map.h"
#include "base/translation.h"
#include "db/api_records.h"

#include <cstddef>

namespace
{
// Each text of the record with its place in data.
template <typename Record, typename Data, typename Visit>
void VisitTexts(Record &record, Data &data, Visit visit)
{
    visit(record.dataKey, data.dataKey);
    visit(record.text, data.text);
    // The order is that of partsListTexts in the record: index 0 is the number of the assembly,
    // index 6 the version of the material. A change here would move texts to other fields for the
    // host.
    const std::array partsList = {&data.assembly.number,    &data.assembly.version,    &data.runningNumber,
                                  &data.subAssembly.number, &data.subAssembly.version, &data.material.number,
                                  &data.material.version};
    for (size_t i = 0; i < partsList.size(); ++i)
        visit(record.partsListTexts[i], *partsList[i]);
    for (size_t i = 0; i < data.imageTexts.size(); ++i)
        visit(record.imageTexts[i], data.imageTexts[i]);
    for (size_t i = 0; i < data.documentTexts.size(); ++i)
        visit(record.documentTexts[i], data.documentTexts[i]);
    visit(record.furtherText, data.furtherText);
    visit(record.documentText8, data.documentText8);
    visit(record.rootModule, data.rootModule.number);
    visit(record.rootVersion, data.rootModule.version);
}

void Release(char16_t *&text)
{
    // The field is null afterwards, so no freed address stays in the record.
    FreeWideChars(std::exchange(text, nullptr));
}
} // namespace

void FillRelInfoRecord(TRelInfoRecord &record, const TRelInfoData &data)
{
    // Clears the pointers, since the path lists below are not always set but are always released.
    // Texts that the record still held are not freed here, so FreeRelInfoRecord has to come first
    // when a record is used again.
    record = {};
    VisitTexts(record, data, [](char16_t *&field, const QString &text) { field = NewWideChars(text); });
    // A path with a single step, or none, leaves the three lists null.
    if (data.path.Count() > 1)
        data.path.GetNullStringLists(record.modules, record.versions, record.runningNumbers);
}

void FreeRelInfoRecord(TRelInfoRecord &record)
{
    // Only serves the walk; its texts are not looked at.
    TRelInfoData data;
    VisitTexts(record, data, [](char16_t *&field, const QString &) { Release(field); });
    Release(record.modules);
    Release(record.versions);
    Release(record.runningNumbers);
}

void ReadRelInfoRecord(const TRelInfoRecord &record, TRelInfoData &data)
{
    // A field counts as present when it begins inside the stated size. That size is in units of
    // two bytes: a field at byte 40 needs a size of at least 21.
    const auto isInside = [&record](const auto &field) {
        const auto place = reinterpret_cast<const char *>(&field) - reinterpret_cast<const char *>(&record);
        return place / 2 < record.size;
    };
    // The walk overwrites text and furtherText like the others, so both are put back from this
    // copy afterwards.
    const TRelInfoData former = data;
    VisitTexts(record, data, [&](char16_t *const &field, QString &text) {
        if (isInside(field))
            text = QString::fromUtf16(field);
    });
    data.text = former.text;
    data.furtherText = former.furtherText;
    // Without the versions the old path stays as a whole; without the running numbers it is still
    // replaced, from modules and versions alone.
    if (isInside(record.versions)) {
        data.path.SetFromNullStringLists(record.modules, record.versions,
                                         isInside(record.runningNumbers) ? record.runningNumbers : nullptr);
    }
}

QByteArray ConfigText(const QString &text)
{
    CheckApiText(text);
    const QByteArray bytes = TextToUtf8(text);
    // Bytes count here, not characters: an umlaut takes two in UTF-8. The longest text that passes
    // has HostConfigCapacity - 1 bytes.
    if (bytes.size() >= HostConfigCapacity) {
        throw CVException(
            WideFormatText(TranslateWideText(u"!!Die Einstellung ist zu lang: %d Bytes, möglich sind %d: \"%s...\""_s),
                           {bytes.size(), HostConfigCapacity - 1, text.left(50)}));
    }
    return bytes;
}

QString FromHostPath(const QString &path)
{
    return path.startsWith(u'/') ? PathMap::FromNative(path) : path;
}

void CopyLinesToBuffer(const QStringList &lines, char16_t *buffer)
{
    // Leaves room for the dots and the closing zero: a cut text has HostLongTextCapacity - 10 + 3
    // characters, seven below the capacity.
    constexpr int cutLength = HostLongTextCapacity - 10;
    QString text = lines.join(u"\r\n"_s);
    if (text.size() >= HostLongTextCapacity)
        text = text.left(cutLength) + u"..."_s;
    if (buffer)
        CopyTextToWideBuffer(text, buffer, HostLongTextCapacity);
}
