/*
 * Converts a navigation path between its list of steps and two outside forms: text with
 * tab-separated lines, and three parallel string lists for the host. Both readers clear the target
 * path and then append through AddModuleId, so the order of lines or list entries becomes the
 * order of steps. The text writer leaves out running numbers, although the text reader accepts
 * them. Apart from the path, it names the places of related information and turns a set of entry
 * options into text.
 */
#include "db/model/navigation_path.h"

#include "base/string_lists.h"

// Indexed by RelatedInfoPlace, so the order must follow that enum: ripOrderDetail is 2 and gives
// "EmbedOrderDetail".
const std::array<QString, 5> RelatedInfoPlaceNames = {u"Visible"_s, u"EmbedVisible"_s, u"EmbedOrderDetail"_s,
                                                      u"FlyerVisible"_s, u"BesidePartsList"_s};

void TNavigationPath::AddModuleId(const VersionedKey &module, const QString &runningNumber)
{
    m_steps.append({module, runningNumber});
}

void TNavigationPath::InsertModuleId(int index, const VersionedKey &module, const QString &runningNumber)
{
    m_steps.insert(index, {module, runningNumber});
}

QString TNavigationPath::GetAsText() const
{
    QStringList lines;
    for (const TModuleId &step : m_steps)
        lines.append(step.module.number + u'\t' + step.module.version);
    return lines.join("\r\n"_L1);
}

void StrToNavigationPath(const QString &text, TNavigationPath &path)
{
    path.Clear();
    for (const QString &line : SplitText(text, u"\r\n"_s)) {
        // split returns at least one part even for an empty line, so parts[0] exists; value()
        // turns a missing version or running number into an empty string.
        const QStringList parts = line.split(u'\t');
        path.AddModuleId({parts[0], parts.value(1)}, parts.value(2));
    }
}

void TNavigationPath::GetNullStringLists(char16_t *&modules, char16_t *&versions, char16_t *&runningNumbers) const
{
    modules = versions = runningNumbers = nullptr;
    if (m_steps.isEmpty())
        return;
    QStringList lists[3];
    for (const TModuleId &step : m_steps) {
        lists[0].append(step.module.number);
        lists[1].append(step.module.version);
        lists[2].append(step.runningNumber);
    }
    modules = WideStringsToNullBasedStringW(lists[0]);
    versions = WideStringsToNullBasedStringW(lists[1]);
    runningNumbers = WideStringsToNullBasedStringW(lists[2]);
}

void TNavigationPath::SetFromNullStringLists(const char16_t *modules, const char16_t *versions,
                                             const char16_t *runningNumbers)
{
    // Cleared before the lists are decoded and filled only after all of them are, so an exception
    // on the way cannot leave a partly read path.
    Clear();
    const QStringList moduleList = NullBasedStringWToWideStrings(modules);
    const QStringList versionList = NullBasedStringWToWideStrings(versions);
    const QStringList numberList = runningNumbers ? NullBasedStringWToWideStrings(runningNumbers) : QStringList();
    // The module list alone sets the number of steps. Where another list is shorter, value(i)
    // supplies an empty string; its surplus entries are ignored.
    for (int i = 0; i < moduleList.size(); ++i)
        AddModuleId({moduleList[i], versionList.value(i)}, numberList.value(i));
}

QString RelatedInfoOptionsToText(TRelatedInfoEntryOptions options)
{
    // The position is the bit number: reoOrderDetail is 0x10, bit 4, and so names[4].
    static const char *const names[] = {"reoAtelion",     "reoDefVisible",   "reoCommonEntry",     "reoTreeVisible",
                                        "reoOrderDetail", "reoFlyerVisible", "reoBesidePartsList", "reoNotInViewer"};
    QStringList present;
    for (int bit = 0; bit < 8; ++bit)
        if (options.testFlag(TRelatedInfoEntryOption(1 << bit)))
            present.append(QString::fromLatin1(names[bit]));
    return present.join(u',');
}
