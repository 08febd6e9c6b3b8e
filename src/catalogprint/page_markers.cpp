/*
 * Keeps the marker names with their captions in one table, from which the list and the lookup are
 * served. The names must match those that PageFlowAllows compares; captions are translated at each
 * call, not when the table is built.
 */
#include "catalogprint/page_markers.h"

#include "base/translation.h"

static const std::vector<std::pair<QString, QString>> partsListMarkers = {
    {u"BeginOfModuleEntry"_s, u"!!Anfang der Stückliste"_s},
    {u"EndOfModuleEntry"_s, u"!!Ende der Stückliste"_s},
    {u"BeginOfModuleImages"_s, u"!!Anfang der Zeichnungen"_s},
    {u"EndOfModuleImages"_s, u"!!Ende der Zeichnungen"_s}};

QStringList GetPartsListMarkerNames()
{
    QStringList names;
    for (const auto &[name, caption] : partsListMarkers)
        names << name;
    return names;
}

QString GetPartsListMarkerCaption(const QString &name)
{
    const auto found = std::ranges::find(partsListMarkers, name, &std::pair<QString, QString>::first);
    return found == partsListMarkers.end() ? QString() : TranslateText(found->second);
}
