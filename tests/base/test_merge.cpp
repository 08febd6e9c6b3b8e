#include "base/merge.h"

#include <gtest/gtest.h>

TEST(Merge, TakesOnlyWhatWasChangedHere)
{
    using Values = QMap<QString, QString>;
    const QString name = QStringLiteral("a");
    const struct {
        const char *loaded, *mine, *stored; // null: there is none
        const char *merged, *withMine;
        bool isBoth;
    } cases[] = {
        {"1", "1", "1", "1", "1", false},
        {"1", "2", "1", "2", "2", false},
        {"1", "1", "2", "2", "2", false},
        {"1", "2", "2", "2", "2", false},
        {"1", "2", "3", "3", "2", true},
        {"1", nullptr, "1", nullptr, nullptr, false},
        {"1", "1", nullptr, nullptr, nullptr, false},
        {"1", nullptr, "2", "2", nullptr, true},
        {"1", "2", nullptr, nullptr, "2", true},
        {nullptr, "1", nullptr, "1", "1", false},
        {nullptr, nullptr, "1", "1", "1", false},
        {nullptr, "1", "2", "2", "1", true},
    };
    const auto map = [&](const char *value) { return value ? Values{{name, QLatin1String(value)}} : Values(); };
    for (const auto &row : cases) {
        for (const bool keepMine : {false, true}) {
            SCOPED_TRACE(&row - cases);
            QStringList both;
            EXPECT_EQ(MergeChanges(map(row.loaded), map(row.mine), map(row.stored), keepMine, both),
                      map(keepMine ? row.withMine : row.merged));
            EXPECT_EQ(both, row.isBoth ? QStringList(name) : QStringList());
        }
    }
}
