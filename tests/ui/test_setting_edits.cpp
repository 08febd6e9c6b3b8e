#include "ui/setting_edits.h"

#include "config/config_facade.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

// Others change the rest meanwhile, and a control shows some values in its own way.
TEST(SettingEdits, StoreOnlyWhatWasChanged)
{
    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"settings.cvk"_s), true);
    const Setting<int> number{u"A\\Number"_s, 7};
    const Setting<int> large{u"A\\Large"_s};
    const Setting<QString> text{u"A\\Text"_s};
    config.Write(large, 5000);
    QSpinBox numberEdit, largeEdit; // up to 99
    QLineEdit textEdit;
    SettingEdits edits;
    edits.Add(number, &numberEdit);
    edits.Add(large, &largeEdit);
    edits.Add(text, &textEdit);
    edits.Load(config);
    EXPECT_FALSE(edits.HasChanges());
    textEdit.setText(u"mine"_s);
    EXPECT_TRUE(edits.HasChanges());
    const auto takeBack = edits.Remember(config);
    edits.Store(config);
    EXPECT_EQ(config.Read(text), u"mine"_s);
    EXPECT_EQ(config.Read(large), 5000);
    EXPECT_FALSE(config.KeyExists(number.key));

    takeBack(); // what did not work can be tried again
    EXPECT_FALSE(config.KeyExists(text.key));
    edits.Store(config);
    EXPECT_EQ(config.Read(text), u"mine"_s);
    textEdit.clear(); // as it was loaded
    edits.Store(config);
    EXPECT_EQ(config.Read(text), QString());

    edits.Load(config);
    config.Write(text, u"theirs"_s);
    edits.Store(config);
    EXPECT_EQ(config.Read(text), u"theirs"_s);
}
