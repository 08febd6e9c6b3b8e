#pragma once

#include <QDateTime>

class TVakDbsBase;

// Of when the contents of media and updates are, in texts that can be compared, the same in all time zones. A day
// alone, as update lists can note it, is before all times of that day; with "~" behind it is after them.
namespace ContentTime
{
QString Of(const QDateTime &time);
QDateTime ToTime(const QString &text); // invalid for a day
// Later than all that this catalogue has given, and than the one that is known, whatever the clocks of its authors say:
// else dealers would not get an update that was made after their medium.
QString Next(TVakDbsBase &database, const QString &known = {});
// Of a medium that shows the catalogue of its authors.
inline const QString always = u"~"_s;
} // namespace ContentTime
