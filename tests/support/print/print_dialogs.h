#pragma once

#include "print/forms/print_windows.h"
#include "print/printer_port.h"
#include "support/modal_window.h"
#include "support/print/number_table.h"
#include "support/stored_temp_dir.h"

#include <QPushButton>

#include <gtest/gtest.h>

// Prints in several languages, as catalogues do.
class MultiLanguageLayout : public Layout
{
public:
    bool SupportsLanguages() const override { return true; }
    int GetMaxPrintLanguages() const override { return 5; }
    bool GetDataTextOption() const override { return true; }
    int GetConfigKind() const override { return 0; }
};

// Two layouts whose properties can be edited.
struct PrintDialogs : testing::Test {
    PrintDialogs()
    {
        config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
        InstallPrintWindows();
        layout->SetConfig(config);
        multiLayout->SetConfig(config);
    }
    ~PrintDialogs() override { PrinterPort::Install(nullptr); }

    StoredTempDir folder;
    TVakConfigExe config;
    std::unique_ptr<Layout> layout = MakePrintObject<Layout>();
    std::unique_ptr<MultiLanguageLayout> multiLayout = MakePrintObject<MultiLanguageLayout>();
};

// Opens the dialog of a property, does something in it, and presses OK.
inline bool PressOk(TPrintProperty &property, const std::function<void(QDialog &dialog)> &act = {})
{
    WhenModal([&](QDialog &dialog) {
        if (act)
            act(dialog);
        Find<QPushButton>(dialog, u"btnOk"_s).click();
    });
    return property.DoEdit({});
}
