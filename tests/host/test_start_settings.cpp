/*
 * Confirms choices in the start settings by script and checks that later runs of the program,
 * given the same data folder, begin their structure with what was chosen.
 */
#include "host/run_program.h"

#include <QTemporaryDir>

// What authors choose is what the next program starts with, theirs and the viewer.
TEST(StartSettings, AreKept)
{
    // Nothing but this folder links the runs, so a choice that was not stored in it would be
    // missing from the later answers.
    const QTemporaryDir data;
    const QString openSettings = u"trigger File \"Start of the viewer...\"\n"_s;
    Answers({u"--authoring"_s},
            openSettings +
                u"select TreeView \"Whole structure\" ALL\nkey Right\nwait 300\nclick cbxAllowMultiselection\n"
                "select TreeView \"Whole structure\" ALL \"Municipal machines\"\nkey Space\n"
                "select TreeView \"Whole structure\" Documentation\nkey Space\nclick btnOk\n"_s,
            data.path());
    const QStringList nodes = {u"Agricultural machines"_s, u"  Yard loader HL 20"_s, u"  Yard loader HL 25"_s,
                               u"  Wheel loader RL 40"_s, u"Documentation"_s};
    const QStringList shown = Answers({u"--authoring"_s}, u"get Structure\n"_s, data.path());
    EXPECT_EQ(shown.first(nodes.size()), nodes);

    // The settings are opened twice in one script, first to pick the assembly and then to read the
    // box again. Answer 0 is that box, answer 1 the first line of the structure.
    const QStringList assembly =
        Answers({u"--authoring"_s},
                openSettings +
                    u"click RadioStartTyp0\nclick ComboStueckliste\nkey F2\nwait 300\nselect TreeView \"Whole "
                    "catalogue\" \"Municipal machines\"\nclick btnOk\nclick btnOk\n"_s +
                    openSettings + u"get ComboStueckliste\nclick btnOk\nget Structure\n"_s,
                data.path());
    EXPECT_EQ(assembly.value(0), u"Municipal machines"_s);
    EXPECT_EQ(assembly.value(1), u"Municipal machines"_s);
}
