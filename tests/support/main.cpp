#include "base/java_vm.h"

#include <gtest/gtest.h>

namespace
{
// Several runs of a program may share its tests. What a test starts takes no part in that.
struct OwnShare : testing::Environment {
    void SetUp() override
    {
        qunsetenv("GTEST_TOTAL_SHARDS");
        qunsetenv("GTEST_SHARD_INDEX");
    }
};
} // namespace

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    testing::AddGlobalTestEnvironment(new OwnShare); // which it deletes
    // Other tests make and delete their catalogues meanwhile, which would lie beside those here.
    const QTemporaryDir room;
    QFile::setPermissions(room.path(), QFile::Permissions(0x7777)); // some tests work as several accounts
    qputenv("TMPDIR", QFile::encodeName(room.path()));
    // What a program keeps for its user goes here and not to the one who runs the tests.
    const QTemporaryDir home;
    qputenv("HOME", QFile::encodeName(home.path()));
    for (const char *name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qunsetenv(name);
    // Documents open no windows on his desktop.
    QFile::link(u"/bin/true"_s, home.filePath(u"xdg-open"_s));
    qputenv("PATH", QFile::encodeName(home.path()) + ':' + qgetenv("PATH"));
    QApplication application(argc, argv);
    const int result = RUN_ALL_TESTS();
    JavaVm::Destroy();
    return result;
}
