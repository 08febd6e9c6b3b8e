/*
 * Tests the choice of a print in the viewer, the editing of the offered prints and their copying
 * to another folder. The fixture stores offers in the configuration, opens the dialog for one
 * assembly and replaces the real printing with a function that notes what would have been printed.
 * Dialogs are modal, so the steps of the user are handed over before a dialog is shown and run
 * while it is open. The offers are read from the configuration again afterwards to see what was
 * really saved.
 */
#include "base/file_system.h"
#include "catalogprint/catalogue_config.h"
#include "catalogprint/forms/catalogue_print.h"
#include "db/plugin_filter.h"
#include "print/drawing_object.h"
#include "print/forms/viewer_print_config_dialog.h"
#include "print/forms/viewer_print_dialog.h"
#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/language_edits.h"

#include "support/file_size_limit.h"
#include "support/modal_window.h"
#include "support/scripted_user.h"

#include "support/sample_forms.h"

#include <QTest>

namespace
{
// Records each print as four texts: layout, assembly number, all chosen languages and the main
// language. Comparing the whole list therefore also shows that there was exactly one print.
class ViewerPrint : public SampleForms
{
protected:
    ViewerPrint()
    {
        InstallCataloguePrint(config);
        // Set after the installation, because it takes the place of the printing function there.
        // It refers to this fixture, so the destructor clears the forms.
        PrintForms::Current().printCatalogue = [this](TVakForm &, CataloguePrint print, RunReport &report) {
            report.Step(u"Seiten"_s, 2);
            printed << print.config->Name->Value << print.assembly.number << print.languages.join(u' ')
                    << print.language;
            values = print.namedValues;
        };
    }
    ~ViewerPrint() override { PrintForms::Current() = {}; }

    // Saves a new list in place of the stored one; the offers of an earlier call do not remain.
    void Offer(const std::vector<TViewerPrintConfigElem> &offers)
    {
        TViewerPrintConfig configs;
        configs.Items = offers;
        configs.SaveToConfig(config);
    }
    // Does what the user does in the dialog; without anything it has to close by itself.
    void Show(const std::function<void(QDialog &)> &act)
    {
        // Emptied first, so that the list holds the prints of this call alone.
        printed.clear();
        TFormPrintViewerSelectDlg dialog(&owner);
        dialog.SetAssembly({u"HY-100"_s});
        if (act)
            WhenModal(act);
        dialog.ShowModal();
    }

    StoredTempDir folder;
    QStringList printed;
    TMapStrToStr values;
};

TVakMultiSprache German(const QString &text)
{
    TVakMultiSprache texts;
    texts.SetText(u"DE"_s, text);
    return texts;
}
} // namespace

TEST_F(ViewerPrint, PrintsWhatIsOfferedForTheAssembly)
{
    const QString layout = u"Katalog"_s;
    // The left value names a file that lies beside the control file and becomes a full path. The
    // right one matches no file and stays the text it is.
    const QString controlFile = folder.Write(u"print.hdr"_s, "[Head]\r\nLeft=logo.png\r\nRight=v1.2\r\n");
    folder.Write(u"logo.png"_s);
    const TViewerPrintConfigElem plain{.Desc = German(u"Alles"_s), .Config = layout, .ControlFile = controlFile};
    const TViewerPrintConfigElem inLanguages{.Desc = German(u"In Sprachen"_s), .Config = layout, .LangOpt = 2};
    // The assembly is not of this type, so the offer drops out and a single one is left.
    const TViewerPrintConfigElem otherType{
        .Desc = German(u"Andere"_s), .Config = layout, .ModulTypes = {u"GIBT ES NICHT"_s}};

    // A single way without a choice needs no user.
    Offer({plain, otherType});
    Show({});
    // Without a choice of languages, all three places are filled with the language of the viewer.
    EXPECT_EQ(printed, QStringList({layout, u"HY-100"_s, u"DE DE DE"_s, u"DE"_s}));
    EXPECT_EQ(values.GetValueDef(u"Head/Left"_s), folder.Path(u"logo.png"_s));
    EXPECT_EQ(values.GetValueDef(u"Head/Right"_s), u"v1.2"_s);

    Offer({plain, inLanguages});
    Show([](QDialog &dialog) {
        Find<QGroupBox>(dialog, u"RadioGroupSelection"_s).findChildren<QRadioButton *>().at(1)->click();
        // The chosen offer still needs its languages, so printing cannot start on the first page.
        EXPECT_FALSE(Find<QPushButton>(dialog, u"btnStarten"_s).isEnabled());
        Find<QPushButton>(dialog, u"btnWeiter"_s).click();
        EXPECT_EQ(Find<QLabel>(dialog, u"Lb_Sprache1"_s).text(), u"Sprache 1"_s);
        // The option 2 asks for two languages: the second box is shown and the third is not.
        EXPECT_TRUE(Find<QComboBox>(dialog, u"cbSprache2"_s).isVisible());
        EXPECT_FALSE(Find<QComboBox>(dialog, u"cbSprache3"_s).isVisible());
        auto &language = Find<QComboBox>(dialog, u"cbSprache2"_s);
        // Looked up by the language code, so the test does not depend on the name shown in the
        // box.
        language.setCurrentIndex(language.findData(u"EN"_s));
        Find<QPushButton>(dialog, u"btnStarten"_s).click();
    });
    EXPECT_EQ(printed, QStringList({layout, u"HY-100"_s, u"DE EN"_s, u"DE"_s}));
}

// The customer's languages are for those who choose none.
TEST_F(ViewerPrint, PrintsInTheLanguageThatWasChosen)
{
    // Replaces whatever languages it is given, so it would show at once if it were applied to a
    // choice of the user.
    struct Customer : TBaseFilterWrapper {
        void AdjustPrintLanguages(QStringList &languages) override { languages = {u"ES"_s}; }
    };
    RegisterFilterWrapperClass([] { return std::make_unique<Customer>(); });
    InstallPluginFilter([]() -> TVakDbsBase * { return nullptr; });
    const QString layout = u"Katalog"_s;
    Offer({{.Config = layout, .LangOpt = 1}});
    Show([](QDialog &dialog) {
        auto &language = Find<QComboBox>(dialog, u"cbSprache1"_s);
        language.setCurrentIndex(language.findData(u"EN"_s));
        Find<QPushButton>(dialog, u"btnStarten"_s).click();
    });
    // The offer lets the user choose one language, and the choice of EN wins over the customer's
    // ES.
    EXPECT_EQ(printed, QStringList({layout, u"HY-100"_s, u"EN"_s, u"EN"_s}));
    Offer({{.Config = layout}});
    Show({});
    // Without a choice the customer's ES is printed, while the main language stays DE.
    EXPECT_EQ(printed, QStringList({layout, u"HY-100"_s, u"ES"_s, u"DE"_s}));
    // The filter and its class are registered for the whole process. Left in place, they would
    // change the languages in the tests that follow.
    RemovePluginFilter();
    RegisterFilterWrapperClass(nullptr);
}

TEST_F(ViewerPrint, SaysThatALayoutIsMissing)
{
    ScriptedUser user;
    // The message takes the place of the print, and the dialog closes without any action of the
    // user.
    user.Expect(u"Druckkonfiguration Weg wurde nicht gefunden"_s);
    Offer({{.Config = u"Weg"_s}});
    Show({});
    EXPECT_EQ(printed, QStringList());
}

TEST_F(ViewerPrint, CopiesWhatTheViewerNeeds)
{
    const auto layouts = MakePrintObject<TPrintConfigList>();
    // Builds the smallest layout that can hold pictures: one section with one page, and a drawing
    // object for each file.
    const auto addLayout = [&](const QString &name, const QStringList &pictures) {
        auto &layout = layouts->AddChild<TPrintConfig>();
        layout.Name->Value = name;
        auto &page = layout.AddChild<TPrintSection>().AddChild<TPrintPage>();
        for (const QString &picture : pictures)
            page.AddChild<TPrintStaticDrawingObject>().FileName->FileName = picture;
    };
    // Three files with the same name from three folders; the first and third have the same
    // content. In one target folder the second needs a name of its own.
    addLayout(u"Gebraucht"_s, {folder.Write(u"a/logo.png"_s, "1"), folder.Write(u"b/logo.png"_s, "2"),
                               folder.Write(u"c/logo.png"_s, "1")});
    // No offer refers to this layout, so the copy has to leave it out.
    addLayout(u"Übrig"_s, {});
    layouts->SaveList(config);
    folder.Write(u"b/text.txt"_s, "3");
    // Both control files are called x.hdr and both offers use the same layout. Each offer must
    // still find its own values in the copy, and the layout must arrive once.
    Offer({{.Config = u"Gebraucht"_s, .ControlFile = folder.Write(u"a/x.hdr"_s, "[A]\r\nB=logo.png\r\nC=no.png\r\n")},
           {.Config = u"Gebraucht"_s, .ControlFile = folder.Write(u"b/x.hdr"_s, "[A]\r\nB=text.txt\r\n")}});

    // Writing a file into it makes sure that the target folder exists.
    folder.Write(u"medium/keep"_s);
    QStringList problems;
    ASSERT_TRUE(CopyViewerPrintConfigurations(folder.Path(u"medium\\"_s), config, problems));
    EXPECT_EQ(problems, QStringList());
    TVakConfigExe copied;
    copied.SetMainConfigFile(folder.Path(u"medium\\Vak.cvk"_s), true);
    // Loading replaces the list in memory, so from here on it shows what the copy contains.
    layouts->LoadList(copied);
    ASSERT_EQ(layouts->GetConfigCount(), 1);
    QByteArrayList pictures;
    layouts->ProcessFileReferences([&](QString &name, TPrintProperty &) {
        EXPECT_TRUE(name.startsWith(folder.Path(u"medium\\Logo\\Print\\logo"_s))) << name.toStdString();
        QByteArray content;
        ReadFileToString(name, content);
        pictures << content;
    });
    // The contents come in the order of the pictures in the layout. This proves that the second
    // file did not overwrite the first and that no reference was mixed up.
    EXPECT_EQ(pictures, QByteArrayList({"1", "2", "1"}));
    TViewerPrintConfig offers;
    offers.LoadFromConfig(copied);
    ASSERT_EQ(offers.Items.size(), 2u);
    const auto value = [&](int offer, const QString &key) {
        return ReadControlFileValues(offers.Items[size_t(offer)].ControlFile).GetValueDef(key);
    };
    const QString controlFiles = folder.Path(u"medium\\Logo\\Print\\ControlFiles"_s);
    // The file named in the control file is copied along, and the value leads to the copy. The
    // next value names a file that does not exist and is kept as a plain text.
    EXPECT_EQ(value(0, u"A/B"_s), controlFiles + u"\\logo.png"_s);
    EXPECT_EQ(value(0, u"A/C"_s), u"no.png"_s);
    EXPECT_EQ(value(1, u"A/B"_s), controlFiles + u"\\text.txt"_s);

    // A folder that cannot be written is no success.
    ScriptedUser user;
    user.Expect({});
    // A plain file stands where the folder should be, so nothing can be created below it.
    folder.Write(u"file"_s);
    EXPECT_FALSE(CopyViewerPrintConfigurations(folder.Path(u"file"_s), config, problems));
}

TEST_F(ViewerPrint, TellsOfFilesThatTheCopyLacks)
{
    folder.Write(u"a/large.txt"_s, QByteArray(200'000, 'x'));
    Offer({{.ControlFile = folder.Write(u"a/x.hdr"_s, "[A]\r\nB=large.txt\r\n")}});
    folder.Write(u"medium/keep"_s);
    // The limit has to come after the large file is written, since 200,000 bytes would not fit
    // under it either.
    const FileSizeLimit disk(100'000);
    QStringList problems;
    // One file that cannot be copied does not make the whole copy fail. It is reported by its
    // source path, in the form of the platform.
    EXPECT_TRUE(CopyViewerPrintConfigurations(folder.Path(u"medium"_s), config, problems));
    EXPECT_EQ(problems, QStringList(u"Datei "_s + folder.Native(u"a/large.txt"_s) + u" kann nicht kopiert werden"_s));
}

TEST_F(ViewerPrint, OffersAreEditedInTheirList)
{
    // The grid has no text for the option 9 and shows it like no choice. The value must survive
    // the editing of other cells all the same.
    Offer({{.Desc = German(u"Eins"_s), .Config = u"Katalog"_s, .LangOpt = 9}, {.Desc = German(u"Zwei"_s)}});
    WhenModal([&](QDialog &dialog) {
        auto &grid = Find<DataGrid>(dialog, u"Grid"_s);
        EXPECT_EQ(grid.GetCellText(0, 2), u"keine Auswahl"_s);
        EXPECT_EQ(grid.GetCellText(0, 4), u"(keine Einschränkungen)"_s);
        Find<QPushButton>(dialog, u"BtnDown"_s).click();
        // The selection moves along with the row, so pressing the button again would go on moving
        // the same offer.
        EXPECT_EQ(grid.GetSelectedRow(), 1);
        ScriptedUser user;
        user.Expect(u"Sollen die Änderungen verworfen werden?"_s, mbNo);
        // The moved row counts as a change, so cancelling asks first. The answer no keeps the
        // dialog open for the steps below.
        Find<QPushButton>(dialog, u"btnAbbrechen"_s).click();
        grid.edit(grid.model()->index(0, 0)); // now "Zwei"
        auto *edit = grid.findChild<TCVSprachEdit *>();
        edit->SetLanguageText(u"EN"_s, u"Two"_s);
        grid.EndEditing();
        Find<QPushButton>(dialog, u"BtnNew"_s).click();
        // The new offer was appended after the two others, so it is row 2; column 2 holds the
        // choice of languages.
        grid.edit(grid.model()->index(2, 2));
        grid.findChild<TCVComboEdit *>()->SetValue(u"Sprache 1, 2"_s);
        Find<QPushButton>(dialog, u"btnOk"_s).click();
    });
    TFormPrintViewerConfigDlg(&owner).ShowModal();
    TViewerPrintConfig configs;
    configs.LoadFromConfig(config);
    ASSERT_EQ(configs.Items.size(), 3u);
    EXPECT_EQ(configs.Items[0].Desc.GetText(u"DE"_s), u"Zwei"_s);
    EXPECT_EQ(configs.Items[0].Desc.GetText(u"EN"_s), u"Two"_s);
    EXPECT_EQ(configs.Items[1].LangOpt, 9); // nobody changed it
    EXPECT_EQ(configs.Items[2].LangOpt, 2);
}

TEST_F(ViewerPrint, WhoOnlyLookedAtADescriptionIsNotAskedAboutChanges)
{
    Offer({{.Desc = German(u"Eins"_s)}});
    ScriptedUser user; // expects no question
    WhenModal([&](QDialog &dialog) {
        auto &grid = Find<DataGrid>(dialog, u"Grid"_s);
        // Opening and closing the editor must not write back a value that counts as changed. No
        // answer is prepared, so a question would fail the test.
        grid.edit(grid.model()->index(0, 0));
        grid.EndEditing();
        Find<QPushButton>(dialog, u"btnAbbrechen"_s).click();
        EXPECT_FALSE(dialog.isVisible());
    });
    TFormPrintViewerConfigDlg(&owner).ShowModal();
}

TEST_F(ViewerPrint, OffersThatSomebodyElseHasChangedAreReplacedOnlyWhenWished)
{
    const auto offers = [&] {
        TViewerPrintConfig configs;
        configs.LoadFromConfig(config);
        return configs.Items.size();
    };
    Offer({{.Desc = German(u"Eins"_s)}});
    ScriptedUser user;
    const auto edit = [&](bool changes) {
        WhenModal([&, changes](QDialog &dialog) {
            // Plays the other user: while the dialog is open with one offer, the stored list grows
            // to three.
            Offer({{.Desc = German(u"Eins"_s)}, {.Desc = German(u"Zwei"_s)}, {.Desc = German(u"Drei"_s)}});
            if (changes) {
                Find<QPushButton>(dialog, u"BtnNew"_s).click();
                // With the answer no, the dialog stays open and the three stored offers remain.
                // The second attempt is answered with yes and replaces them.
                user.Expect(u"jemand anders"_s, mbNo);
                Find<QPushButton>(dialog, u"btnOk"_s).click();
                EXPECT_TRUE(dialog.isVisible());
                EXPECT_EQ(offers(), 3u);
                user.Expect(u"jemand anders"_s, mbYes);
            }
            Find<QPushButton>(dialog, u"btnOk"_s).click();
        });
        TFormPrintViewerConfigDlg(&owner).ShowModal();
    };
    // Nothing was changed in the dialog, so OK must neither ask nor write its outdated list over
    // the three offers.
    edit(false);
    EXPECT_EQ(offers(), 3u);
    Offer({{.Desc = German(u"Eins"_s)}});
    edit(true);
    // The dialog began with one offer and added one, so after the agreed replacement two are
    // stored instead of three.
    EXPECT_EQ(offers(), 2u);
}
