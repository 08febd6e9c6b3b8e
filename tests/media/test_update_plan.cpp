/*
 * Checks in which order published updates are installed, which ones must come again after a late
 * one, and which ones a reference lacks. Fill turns a short text into a list of updates. Install
 * then asks for the next update and puts its number into the state, until none is left. Most of
 * the rules stand as rows in one table, so a new rule usually needs only a new row.
 */
#include "media/updates/update_plan.h"

#include <gtest/gtest.h>

namespace
{
QStringList Words(const char *text)
{
    return QString::fromLatin1(text).split(u' ', Qt::SkipEmptyParts);
}

// Of "1:D 1DE:U 2:P": numbers and types. The first digit is also the time of the content.
void Fill(TVakUpdates &updates, const char *text)
{
    for (const QString &word : Words(text)) {
        TVakUpdateItem &update = updates.Add();
        // "1DE:U" becomes number 1DE, type U and time 1, so this package is as old as update 1.
        update.UpdNr = word.section(u':', 0, 0);
        update.Typ = word.section(u':', 1);
        update.ContentTime = word.left(1);
    }
}

// In the order in which an importer installs them.
QStringList Install(const TVakUpdates &updates, UpdateState state, QStringList wanted)
{
    QStringList steps;
    // A negative index ends the loop. The state is a copy, and the search only moves on because
    // each number found is added to it.
    for (int next; (next = FindNextUpdate(updates, state, wanted)) >= 0;) {
        const TVakUpdateItem &update = updates.Items(next);
        // A replaced update goes back from installed to wanted. With 1, 3 and 4 installed and 2
        // wanted, 2 comes first, then 3 is taken out and installed again, which gives "2 3".
        for (const QString &replaced : FindReplacedUpdates(updates, state, update)) {
            state.installed.removeOne(replaced);
            wanted << replaced;
        }
        state.installed << update.UpdNr;
        steps << update.UpdNr;
    }
    return steps;
}
} // namespace

TEST(UpdatePlan, EndsAsIfAllHadComeInTheirOrder)
{
    const struct {
        const char *what;
        const char *published;
        const char *medium; // type and time of its contents
        const char *installed;
        const char *wanted;
        const char *steps;
    } cases[] = {
        {"a former medium does not tell what it has", "1:D 2:D", "", "", "2 1", "1 2"},
        {"a new one only takes what is newer", "1:D 1DE:U 2:C 3:D 3DE:U", "D2 C2", "", "1 1DE 2 3 3DE", "3 3DE"},
        {"without prices it takes those, and no data again", "1:D 2:P 3:D 4:D", "D3", "4", "2", "2 4"},
        {"prices that were imported later are in it", "1:P 2:P", "D3 P1", "", "1 2", "2"},
        {"programs have a time of their own", "1:A 2:D", "D3", "2", "1", "1"},
        {"one that comes late", "1:D 2:P 3:D 4:A", "", "1 3 4", "2", "2 3"},
        {"one that was built late", "2:D 1:D 3:D", "", "2 3", "1", "1 3"},
        {"settings tell how data are read", "1:C 2:D 3:P", "", "2 3", "1", "1 2 3"},
        {"documents that come late", "1:D 1DE:U 2:D 2DE:U 2EN:U", "", "1 2 2DE 2EN", "1DE", "1DE 2DE"},
        {"what others have installed meanwhile", "1:D 2:D", "", "1 2", "1", ""},
        {"numbers that stand twice, or in no list", "1:D 1:D", "", "7", "1 1 8", "1"},
        {"the catalogue of the authors", "1:D 2:P 3:C 4:A", "D~ P~ C~ A~", "", "1 2 3 4", ""},
    };
    for (const auto &[what, published, medium, installed, wanted, steps] : cases) {
        SCOPED_TRACE(what);
        TVakUpdates updates;
        Fill(updates, published);
        UpdateState state{.installed = Words(installed)};
        // "D2" says that the medium has contents of type D up to time 2. A tilde as the time sorts
        // behind all digits, so nothing that is published is newer.
        for (const QString &content : Words(medium))
            state.contentTime.insert(content.left(1), content.mid(1));
        EXPECT_EQ(Install(updates, state, Words(wanted)), Words(steps));
    }
}

TEST(UpdatePlan, AReferenceLacksWhatItsReceiversCanHave)
{
    TVakUpdates updates;
    Fill(updates, "1:D 2:A 3:P 4:D 5:D 6:D");
    updates.Items(4).Verfuegbar = false;
    const UpdateState state{.contentTime = {{UpdateTypes::data, u"1"_s}}, .installed = {u"4"_s}};
    // Update 1 is covered by the time of the data, 4 is installed, 5 is not available and 6 is the
    // one asked about.
    EXPECT_EQ(FindMissingUpdates(updates, state, updates.Items(5)), QStringList(u"3"_s));
}
