/*
 * Opens the property dialogs of a print layout, works their controls as a user would, and compares
 * the stored properties with what was entered. The usual path is to fill a property that has an
 * owner in one of the fixture's layouts, hand PressOk or WhenModal a callback for the dialog, and
 * check the property after the dialog has closed. The callback has to be in place before the
 * dialog opens, since the call that opens it comes back only when it is closed. Stored lengths are
 * tenths of a millimetre; the dialogs show centimetres, or inches after UseInches.
 */
#include "base/file_system.h"
#include "base/shared_file.h"
#include "print/drawing_object.h"
#include "print/forms/print_controls.h"
#include "print/forms/property_list.h"
#include "print/print_forms.h"
#include "print/text_object.h"
#include "support/print/print_dialogs.h"
#include "support/scripted_user.h"
#include "ui/field_edit.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QListWidget>
#include <QRadioButton>
#include <QSpinBox>
#include <QTest>
#include <QToolButton>

namespace
{
// Members are initialized in the order of their declaration, so page has to stand before text,
// which is added to it.
struct PropertyDialogs : PrintDialogs {
    TPrintPage &page = layout->AddChild<TPrintSection>().AddChild<TPrintPage>();
    TPrintDataTextObject &text = page.AddChild<TPrintDataTextObject>();
    // Lies in multiLayout, where a picture can come from three sources and have files by language;
    // in layout there is just one source. Tests about languages need this page.
    TPrintPage &cataloguePage = multiLayout->AddChild<TPrintSection>().AddChild<TPrintPage>();

    // Has to run before the dialog opens. Nothing stored is converted: a width of 254 stays 254
    // and is merely shown as 1.
    void UseInches() { layout->MassSystem->Value = msInches; }
};

// The result is in the unit on display, not in the stored one: an A3 sheet, 2970 wide, gives 29.7.
double Length(const QDialog &dialog, const QString &name)
{
    return Find<PrintLengthEdit>(dialog, name).value();
}
} // namespace

// Among them values that are finer, larger or older than what the dialogs show.
TEST_F(PropertyDialogs, OkAloneChangesNothing)
{
    // Few stored lengths have a short form in inches: 77 is shown as a rounding of 0.30314... A
    // dialog that wrote back every number on display would shift such values, and IsEqual below
    // would notice.
    UseInches();
    std::vector<std::unique_ptr<TPrintProperty>> properties;
    // Property is deduced from the signature of the std::function. A bare lambda would give
    // nothing to deduce from, which is why each call wraps its lambda in function(...). The owner
    // is set before the values are filled in, and the list keeps the properties alive until the
    // loop at the end has opened them all.
    const auto add = [&]<typename Property>(const std::function<void(Property & property)> &fill) {
        auto property = std::make_unique<Property>();
        property->SetOwner(&text);
        fill(*property);
        properties.push_back(std::move(property));
    };
    using std::function;
    add(function([](TPrintPropertyPosition &position) {
        position.Position = {.X = 1.23, .Y = 100, .Width = 77, .Height = 33, .Align = TPrintPosition::AtLeft};
    }));
    // A negative offset, one of four metres and one of a fraction of a millimetre: an editor with
    // too narrow a range or too few decimals would clamp or round them while loading.
    add(function([](TPrintPropertyOffset &offset) { offset.Offset = {100, -33, 40'000, 1.5}; }));
    add(function([](TPrintPropertyAlign &align) {
        align.Alignment = 5;
        align.Margins = {1.11, 9999, 3.33, 4.44};
    }));
    add(function([](TPrintPropertyPageSize &size) {
        size.PageSize.SetPageType(TPageSizeValue::Custom);
        size.PageSize.SetWidth(1111);
        size.PageSize.SetHeight(2223);
    }));
    add(function([](TPrintPropertyFlagOption &rotation) { rotation.Value = 2; }));
    add(function([](TPrintPropertyBroschuerendruck &brochure) { brochure.Value = {true, 1234}; }));
    // No font of this name is installed, so the dialog must not put the substitute that Qt draws
    // with into the property.
    add(function([](TPrintPropertyFontHeadline &font) {
        font.IsActive = true;
        font.PrintFont = {.Color = 0xFF0000, .Size = 13, .Name = u"Nirgends"_s, .Style = TCVPrintFont::Italic};
        font.RowHeight = 1.2345;
    }));
    // The width of the top side and the general pen width differ on purpose: 7 must not become 33,
    // nor the other way round.
    add(function([](TPrintPropertyFrame &frame) {
        frame.Frame = {.Style = TPrintFrame::OwnSides, .Top = {true, 7}, .PenWidth = 33};
    }));
    add(function([](TPrintPropertyColorSecondRow &color) {
        color.Active() = true;
        color.Value = {false, 0x123456};
    }));
    add(function([](TPrintPropertyFillChar &fill) { fill.Value = {true, 1234.5, u"~ "_s}; }));
    add(function([](TPrintPropertyPageCounter &counter) { counter.Value = {true, 54'321, 3}; }));
    // A picture in this layout is offered a single source, as
    // PicturesComeFromWhereTheLayoutKnowsThem shows, so the list cannot hold all three of these.
    // OK has to keep the source type even when there is no entry for it.
    for (const quint8 source : {TPrintPropertyGraphic::FromControlFile, TPrintPropertyGraphic::FromMainAssembly,
                                TPrintPropertyGraphic::FromPlugin}) {
        add(function([source](TPrintPropertyGraphic &graphic) {
            graphic.SourceType = source;
            graphic.FileName = u"A.b.c"_s;
        }));
    }
    for (const auto &property : properties) {
        // Copied before the dialog opens, because the property itself is what the dialog writes
        // to. The copy also supplies the old text for the message when a case fails.
        const std::unique_ptr<TPrintProperty> before = property->CreateCopy();
        EXPECT_TRUE(PressOk(*property));
        EXPECT_TRUE(property->IsEqual(*before))
            << qPrintable(property->GetClassName() + u' ' + before->GetDisplayText());
    }
}

TEST_F(PropertyDialogs, PlacementDecidesWhatAPositionNeeds)
{
    UseInches();
    // 254 tenths of a millimetre are exactly one inch, so the editor shows 1 and no rounding blurs
    // the comparison afterwards.
    text.Pos->Position.Width = 254;
    text.Pos->Position.AutoHeightAllowed = true;
    // One digit for each control, 1 for enabled, in the order X, Y, width, height, automatic
    // height. "00011" means that only the height and its check box can be used.
    const auto enabled = [](const QDialog &dialog) {
        QString names;
        for (const QString &name : {u"EditX"_s, u"EditY"_s, u"EditWidth"_s, u"EditHeight"_s, u"CheckBoxAutoHeight"_s})
            names += Find<QWidget>(dialog, name).isEnabled() ? u'1' : u'0';
        return names;
    };
    PressOk(*text.Pos, [&](QDialog &dialog) {
        EXPECT_EQ(Length(dialog, u"EditWidth"_s), 1);
        auto &placement = Find<QComboBox>(dialog, u"ComboBoxPos"_s);
        QStringList seen;
        // Walks through every placement in the order of the list, so position i in seen belongs to
        // entry i of the combo box.
        for (int i = 0; i < placement.count(); ++i) {
            placement.setCurrentIndex(i);
            seen << enabled(dialog);
        }
        // The first placement needs everything. The next two leave only the height open, the first
        // of them with the automatic height as well, and the last two only the width.
        EXPECT_EQ(seen, (QStringList{u"11111"_s, u"00011"_s, u"00010"_s, u"00100"_s, u"00100"_s}));
        // The index of the combo box is the value of the enumeration, so reordering the entries
        // would store wrong placements.
        placement.setCurrentIndex(TPrintPosition::AtTop);
        EXPECT_TRUE(Find<QWidget>(dialog, u"PanelMaxHeight"_s).isHidden());
        Find<QCheckBox>(dialog, u"CheckBoxAutoHeight"_s).setChecked(true);
        // A maximum makes sense only while the height is automatic, so its panel appears with the
        // check box. isHidden asks for the panel's own state.
        EXPECT_FALSE(Find<QWidget>(dialog, u"PanelMaxHeight"_s).isHidden());
        Find<PrintLengthEdit>(dialog, u"EditHeightMax"_s).setValue(2);
    });
    EXPECT_EQ(text.Pos->Position.Width, 254);
    // Two inches are 2 * 254 = 508.
    EXPECT_EQ(text.Pos->Position.MaxHeight, 508);
    EXPECT_EQ(text.Pos->Position.Align, TPrintPosition::AtTop);
    EXPECT_TRUE(text.Pos->Position.AutoHeight);
}

TEST_F(PropertyDialogs, CancelChangesNothing)
{
    // A copy, since a reference would follow a wrong change and the comparison at the end would
    // hold anyway.
    const TPrintPosition before = text.Pos->Position;
    ScriptedUser user;
    WhenModal([&](QDialog &dialog) {
        Find<PrintLengthEdit>(dialog, u"EditX"_s).setValue(5);
        // Leaving a changed dialog asks first, and the answer yes discards the change. The answer
        // is prepared before reject, which raises the question.
        user.Expect(u"Änderungen verworfen"_s, mbYes);
        dialog.reject();
    });
    EXPECT_FALSE(text.Pos->DoEdit({}));
    EXPECT_TRUE(text.Pos->Position.Equals(before));
}

TEST_F(PropertyDialogs, TextsAreAlignedWithinTheirBox)
{
    // The box is 10 cm wide, and this is also the largest left margin that the dialog accepts
    // below.
    text.Pos->Position.Width = 1000;
    text.Pos->Position.Height = 500;
    PressOk(*text.Align, [](QDialog &dialog) {
        Find<QToolButton>(dialog, u"SB_CenterRight"_s).click();
        auto &left = Find<PrintLengthEdit>(dialog, u"EditLeft"_s);
        EXPECT_EQ(left.maximum(), 10);
        left.setValue(5);
        const QRect inner = Find<QWidget>(dialog, u"Pan_in"_s).geometry();
        const int width = Find<QWidget>(dialog, u"PanelCell"_s).width();
        // 5 of 10 cm are half the box, so the inner panel starts in the middle of the preview.
        // QRect::right() is the last pixel inside, hence the 1 that is added to reach the edge.
        EXPECT_EQ(inner.left(), width / 2);
        EXPECT_EQ(inner.right() + 1, width);
    });
    EXPECT_EQ(text.Align->Alignment, 5);
    EXPECT_EQ(text.Align->Margins, QMarginsF(500, 0, 0, 0));
}

TEST_F(PropertyDialogs, StandardPaperHasItsOwnSize)
{
    PressOk(*page.PageSize, [](QDialog &dialog) {
        auto &type = Find<QComboBox>(dialog, u"ComboTyp"_s);
        // The width typed here is lost as soon as A3 is chosen. Going back to the custom type then
        // starts from the numbers of A3, so the height is still 42 and not that of the old page.
        type.setCurrentIndex(TPageSizeValue::Custom);
        Find<PrintLengthEdit>(dialog, u"EditWidth"_s).setValue(12.34);
        type.setCurrentIndex(TPageSizeValue::A3);
        EXPECT_EQ(Length(dialog, u"EditWidth"_s), 29.7);
        type.setCurrentIndex(TPageSizeValue::Custom);
        EXPECT_EQ(Length(dialog, u"EditHeight"_s), 42);
        Find<PrintLengthEdit>(dialog, u"EditWidth"_s).setValue(30.06);
    });
    EXPECT_EQ(page.PageSize->PageSize.GetPageType(), TPageSizeValue::Custom);
    // 30.06 cm have to become exactly 3006. In binary the product can lie just beside the whole
    // number, so cutting off decimals would not do.
    EXPECT_EQ(page.PageSize->PageSize.GetWidth(), 3006);
    EXPECT_EQ(page.PageSize->PageSize.GetHeight(), 4200);
}

TEST_F(PropertyDialogs, FontsComeFromTheUserOrFromAbove)
{
    // The section is the parent from which the page takes its standard font. Its size differs from
    // the page's own 9, so the end of the dialog shows which of the two was used.
    page.FindParentOfClass<TPrintSection>()->Font->PrintFont.Size = 17;
    page.Font->PrintFont = {.Size = 9, .Name = u"Nirgends"_s, .UseSystemFont = true};
    PressOk(*page.Font, [](QDialog &dialog) {
        // With the system font in use the dialog shows no name, although the property still has
        // one.
        EXPECT_EQ(Find<QLabel>(dialog, u"lb_name"_s).text(), u"---"_s);
        // The font dialog opens inside the click on the next line and blocks it, so its callback
        // has to be registered first. Return in the list accepts the dialog without choosing
        // another font.
        WhenModal([](QDialog &fonts) { QTest::keyClick(fonts.findChild<QListView *>(), Qt::Key_Return); });
        Find<QPushButton>(dialog, u"ButtonSelectFont"_s).click();
        EXPECT_FALSE(Find<QCheckBox>(dialog, u"cb_SysFont"_s).isChecked());
        EXPECT_EQ(Find<QLabel>(dialog, u"lb_name"_s).text(), u"Nirgends"_s) << "not installed here";
        EXPECT_EQ(Find<QLabel>(dialog, u"lb_size"_s).text(), u"9"_s);
        Find<QPushButton>(dialog, u"ButtonSetToStandardFont"_s).click();
    });
    // The last button replaced the chosen 9 with the 17 of the section.
    EXPECT_EQ(page.Font->PrintFont.Size, 17);

    TPrintPropertyFontHeadline headline;
    headline.SetOwner(&page);
    PressOk(headline, [](QDialog &dialog) {
        // Until the headline font is active, its button is disabled and the sample is hidden;
        // ticking the box enables the button at once.
        EXPECT_FALSE(Find<QWidget>(dialog, u"ButtonSelectFont"_s).isEnabled());
        EXPECT_TRUE(Find<QWidget>(dialog, u"LabelBeispiel"_s).isHidden());
        Find<QCheckBox>(dialog, u"cb_Active"_s).setChecked(true);
        EXPECT_TRUE(Find<QWidget>(dialog, u"ButtonSelectFont"_s).isEnabled());
        Find<TCVFloatSpinEdit>(dialog, u"EditZeilenAbstand"_s).setValue(1.5);
    });
    EXPECT_TRUE(headline.IsActive);
    EXPECT_EQ(headline.RowHeight, 1.5);
}

TEST_F(PropertyDialogs, SidesOfAFrameAreSwitchedByClicks)
{
    TPrintPropertyFrame frame;
    frame.SetOwner(&text);
    // Left, top, right, bottom, with 0 for a side that is not visible. "0 3 0 0" is a frame with
    // only a top line of width 3.
    const auto sides = [&] {
        QStringList widths;
        for (const TPrintFrame::Side &side : {frame.Frame.Left, frame.Frame.Top, frame.Frame.Right, frame.Frame.Bottom})
            widths << QString::number(side.Visible ? side.Width : 0);
        return widths.join(u' ');
    };
    // Positions are given for a preview 133 wide and scaled to its real width, so they hit the
    // same edge on every screen. In a preview of 266 pixels the point 60, 18 becomes 120, 36.
    const auto click = [](const QDialog &dialog, double x, double y) {
        QWidget &preview = Find<QWidget>(dialog, u"pbPreview"_s);
        const double scale = preview.width() / 133.0;
        QTest::mouseClick(&preview, Qt::LeftButton, {}, QPointF(x * scale, y * scale).toPoint());
    };
    PressOk(frame, [&](QDialog &dialog) {
        // Entry 2 is width 3, as the result shows: the widths start at 1 and the index at 0.
        Find<TPenWidthCombo>(dialog, u"PenWidthCombo"_s).setCurrentIndex(2);
        // A click on one side turns the frame into one with its own sides, and the arrow moves
        // from the first entry of the list to the second.
        click(dialog, 60, 18);
        EXPECT_EQ(Find<QListWidget>(dialog, u"List"_s).currentRow(), TPrintFrame::OwnSides);
        EXPECT_TRUE(Find<QLabel>(dialog, u"Pfeil1"_s).isHidden());
        EXPECT_FALSE(Find<QLabel>(dialog, u"Pfeil2"_s).isHidden());
    });
    EXPECT_EQ(sides(), u"0 3 0 0"_s);
    // The same frame is edited again, so this dialog starts with the top side of width 3.
    PressOk(frame, [&](QDialog &dialog) {
        Find<TPenWidthCombo>(dialog, u"PenWidthCombo"_s).setCurrentIndex(4);
        click(dialog, 60, 18);  // takes the new width
        click(dialog, 20, 100); // the corner belongs to the bottom
    });
    EXPECT_EQ(sides(), u"0 5 0 5"_s);
    PressOk(frame, [&](QDialog &dialog) {
        Find<QListWidget>(dialog, u"List"_s).setCurrentRow(TPrintFrame::FullFrame);
        // Leaving out one side of a full frame makes it a frame with its own sides: the left one
        // goes, and the other three keep the width 5.
        click(dialog, 19, 60);
    });
    EXPECT_EQ(frame.Frame.Style, TPrintFrame::OwnSides);
    EXPECT_EQ(sides(), u"0 5 5 5"_s);
}

TEST_F(PropertyDialogs, TransparentColoursAreWhite)
{
    TPrintPropertyColorSecondRow color;
    color.SetOwner(&text);
    color.Value = {false, 0x0000FF};
    PressOk(color, [](QDialog &dialog) {
        // Transparency can be chosen only once the colour is active, so the order of the two
        // clicks matters.
        EXPECT_FALSE(Find<QWidget>(dialog, u"CheckBoxTrans"_s).isEnabled());
        Find<QCheckBox>(dialog, u"cb_Active"_s).setChecked(true);
        Find<QCheckBox>(dialog, u"CheckBoxTrans"_s).setChecked(true);
        EXPECT_FALSE(Find<QWidget>(dialog, u"ColorBtn"_s).isEnabled());
    });
    EXPECT_TRUE(color.Active());
    // Choosing transparent also replaces the stored colour: 0x0000FF becomes 0xFFFFFF.
    EXPECT_EQ(color.Value, (PrintColor{true, 0xFFFFFF}));
}

TEST_F(PropertyDialogs, PageNumbersAreShownInEveryStyle)
{
    TPrintPropertyPageCounter counter;
    counter.SetOwner(&page);
    PressOk(counter, [](QDialog &dialog) {
        const auto &styles = Find<TRadioGroup>(dialog, u"RG_PageNr"_s);
        const auto samples = styles.findChildren<QRadioButton *>();
        // Ends the callback when buttons are missing, before samples[4] would read beyond the
        // list.
        ASSERT_EQ(samples.size(), 5);
        EXPECT_EQ(samples[0]->text(), u"1, 2, 3, 4, ..."_s);
        Find<QSpinBox>(dialog, u"EditStartNum"_s).setValue(26);
        // 26 is the last single letter, and 27 goes on with two: Z, AA, AB, AC. The texts change
        // in the buttons found above, so the list stays usable.
        EXPECT_EQ(samples[1]->text(), u"Z, AA, AB, AC, ..."_s);
        samples[4]->click();
    });
    // Start and style are stored although the counter is not switched on, hence the false.
    EXPECT_EQ(counter.Value, (PrintPageCounter{false, 26, 4}));
}

TEST_F(PropertyDialogs, PicturesComeFromWhereTheLayoutKnowsThem)
{
    const auto sources = [](const QDialog &dialog) { return Find<QComboBox>(dialog, u"ComboArt"_s).count(); };
    auto &picture = page.AddChild<TPrintStaticDrawingObject>();
    PressOk(*picture.FileName, [&](QDialog &dialog) {
        EXPECT_EQ(sources(dialog), 1);
        EXPECT_TRUE(Find<QWidget>(dialog, u"PanelSprache"_s).isHidden());
        Find<FieldEdit>(dialog, u"Fne1"_s).SetValue(u"C:\\a.png"_s);
    });
    EXPECT_EQ(picture.FileName->FileName, u"C:\\a.png"_s);

    TPrintPropertyGraphic &byLanguage = *cataloguePage.AddChild<TPrintStaticDrawingObject>().FileName;
    int changes = 0;
    // Set before the first dialog, because the count at the end covers all three that are
    // confirmed for this picture.
    byLanguage.OnChange = [&](TPrintPropertyGraphic &) { ++changes; };
    PressOk(byLanguage, [&](QDialog &dialog) {
        EXPECT_EQ(sources(dialog), 3);
        Find<FieldEdit>(dialog, u"Fne1"_s).SetValue(u"C:\\b.png"_s);
        // The name was entered while no language was chosen. Choosing one moves it to the file of
        // the viewer's language instead of leaving the new editor empty.
        Find<QComboBox>(dialog, u"ComboUserLanguage1"_s).setCurrentIndex(2);
        EXPECT_EQ(Find<FieldEdit>(dialog, u"MultiFileName"_s).GetValue(), u"C:\\b.png"_s);
    });
    EXPECT_EQ(byLanguage.UserLanguage, 2);
    EXPECT_EQ(byLanguage.Files.GetText(config.GetViewerLanguage()), u"C:\\b.png"_s);
    PressOk(byLanguage, [](QDialog &dialog) {
        Find<QComboBox>(dialog, u"ComboArt"_s).setCurrentIndex(TPrintPropertyGraphic::FromControlFile);
        Find<QLineEdit>(dialog, u"EditSteuerFeld"_s).setText(u"Logo"_s);
    });
    EXPECT_EQ(byLanguage.SourceType, TPrintPropertyGraphic::FromControlFile);
    EXPECT_EQ(byLanguage.FileName, u"Logo"_s);
    byLanguage.SourceType = TPrintPropertyGraphic::FromFile;
    // Neither this language nor "XX" can be shown by the dialog, and both have to outlast an OK
    // that touches nothing.
    byLanguage.UserLanguage = 7;
    byLanguage.Files.SetText(u"XX"_s, u"C:\\c.png"_s);
    PressOk(byLanguage);
    EXPECT_EQ(byLanguage.UserLanguage, 7) << "more than the run has";
    EXPECT_EQ(byLanguage.Files.GetText(u"XX"_s), u"C:\\c.png"_s) << "no language of the catalogue";
    EXPECT_EQ(changes, 3);
}

TEST_F(PropertyDialogs, PrinterSettingsAreNamedOnceAndKeptWithOkOnly)
{
    auto &device = layout->AddChild<TPrintDeviceList>().AddChild<TPrintPDFDevice>();
    TPrintPropertySetup &first = *device.AddChild<TPrintDevSetup>().Setup;
    TPrintPropertySetup &second = *device.AddChild<TPrintDevSetup>().Setup;
    first.Value = {.PrinterName = u"Farbe"_s, .DeviceModeB64 = u"YWJj"_s};
    QString settingsFile;
    // Takes the place of the printer's own dialog: it writes "new" to the file it is given and
    // reports the chosen answer. The file name is kept so that the test can look for the file
    // afterwards. isConfirmed is copied, because the function is called after answer has returned.
    const auto answer = [&](bool isConfirmed) {
        PrintForms::Current().printerSetupFileDialog = [&settingsFile, isConfirmed](const QString &fileName) {
            settingsFile = fileName;
            ReplaceAtomically(fileName, "new");
            return isConfirmed;
        };
    };
    // An empty name stands for a setup that has one already, whose line must be disabled. The
    // dialog closes itself after a confirmed setup; if it is still open after the click, it is
    // rejected, as DoEdit would not return otherwise.
    const auto edit = [](TPrintPropertySetup &setup, const QString &name) {
        WhenModal([&](QDialog &dialog) {
            auto &edit = Find<QLineEdit>(dialog, u"ed_SetupName"_s);
            EXPECT_EQ(edit.isEnabled(), !name.isEmpty());
            if (!name.isEmpty())
                edit.setText(name);
            Find<QPushButton>(dialog, u"Btn_Setup"_s).click();
            if (dialog.isVisible())
                dialog.reject();
        });
        return setup.DoEdit({});
    };
    ScriptedUser user;
    // The name belongs to the first setup of the same device, so the message comes up and the
    // second setup stays as it was.
    user.Expect(u"Einstellung bereits vorhanden!"_s);
    EXPECT_FALSE(edit(second, u"Farbe"_s));
    answer(false);
    EXPECT_FALSE(edit(second, u"Entwurf"_s));
    // Neither the name nor the settings may be kept after a cancelled printer dialog, although the
    // file had been written by then. The next edit relies on this, as it expects the name to be
    // open still.
    EXPECT_EQ(second.Value, PrintSetup());
    EXPECT_FALSE(IsExistingFile(settingsFile));
    answer(true);
    EXPECT_TRUE(edit(second, u"Entwurf"_s));
    EXPECT_TRUE(edit(first, {}));
    // The first setup keeps its name and gets new settings: "new", the content of the file, in
    // Base64.
    EXPECT_EQ(first.Value, (PrintSetup{u"Farbe"_s, u"bmV3"_s}));
    EXPECT_EQ(second.Value, (PrintSetup{u"Entwurf"_s, u"bmV3"_s}));
    // The file is only a means of passing on the settings and has to be gone after success as well
    // as after a cancel.
    EXPECT_FALSE(IsExistingFile(settingsFile));
}
