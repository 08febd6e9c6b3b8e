/*
 * Runs the print windows against a printer that works on a temporary folder, and compares what
 * they show, return or write. Dialogs that block are answered by handlers queued with WhenModal
 * before the call that opens them; the handler then works the widgets by name and closes the
 * dialog, which lets the call return. Windows that are built directly are shown or just asked for
 * their settings. The engine's pages are the shared input: the preview paints them, and printing
 * or exporting turns the same pages into a PDF file.
 */
#include "print/forms/print_controls.h"
#include "print/forms/print_dialog.h"
#include "print/forms/print_preview.h"
#include "print/forms/print_windows.h"
#include "print/forms/printer_panel.h"
#include "print/forms/property_list.h"
#include "print/print_forms.h"
#include "print/simple_properties.h"
#include "support/modal_window.h"
#include "support/run_tool.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"
#include "ui/data_grid.h"

#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

namespace
{
// An object measured in inches, with two properties to show and one that is hidden, which the
// property list has to leave out.
class Frame : public TPrintConfigBaseObject
{
public:
    QString GetClassName() const override { return u"TestFrame"_s; }
    quint8 GetMassSystem() const override { return msInches; }
    TPrintPropertyDimension *Width = nullptr;
    TPrintPropertyBool *Visible = nullptr;

protected:
    void CreateProperties() override
    {
        Width = &AddProperty<TPrintPropertyDimension>(u"Width"_s, u"Breite"_s);
        Visible = &AddProperty<TPrintPropertyBool>(u"Visible"_s, u"Sichtbar"_s);
        AddProperty<TPrintPropertyInteger>(u"Hidden"_s, u"Versteckt"_s).Visible = false;
    }
};

struct PrintWindows : testing::Test {
    PrintWindows()
    {
        InstallPrintWindows();
        former = PrinterPort::Install(std::make_unique<FolderPrinter>(folder.Path()));
        engine.SetTitle(u"Seiten"_s);
        engine.NewDocument();
    }
    // This body runs before the members are destroyed, so the printer that works on the folder is
    // replaced while the folder still exists.
    ~PrintWindows() override
    {
        PrinterPort::Install(nullptr);
        PrintForms::Current() = {};
    }

    StoredTempDir folder;
    std::unique_ptr<PrinterPort> former;
    TCVVPEngine engine;
};

// How dark each part of the page is, so that the smoothing of letters does not count.
QImage Coarse(const QImage &page)
{
    // Smooth scaling averages blocks of about 8 by 8 pixels: a page of 800 x 1120 becomes 100 x
    // 140 grey values, in which a shifted line still shows but a differently smoothed edge hardly
    // does.
    return page.convertToFormat(QImage::Format_Grayscale8)
        .scaled(page.size() / 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}
} // namespace

TEST_F(PrintWindows, PreviewAndPaperShowTheSameLines)
{
    engine.FontName = u"Liberation Sans"_s;
    const QString text = u"Vor dem Lösen der Schläuche ist die Anlage drucklos zu machen. "_s.repeated(8);
    engine.WriteText(200, 200, 1900, 900, text, 0, 0, true, 1.2);
    engine.FontSize = 7;
    engine.WriteText(200, 1000, 700, 2800, text, 2, 2, true, 1);
    ASSERT_TRUE(engine.ExportPDF(folder.Path(u"a.pdf"_s)));
    // The same 96 dots per inch as the preview below, so both pictures have nearly the same size.
    // The tool adds the page number to the name, hence a-1.png.
    RunTool(u"pdftoppm"_s, {u"-r"_s, u"96"_s, u"-png"_s, folder.Native(u"a.pdf"_s), folder.Native(u"a"_s)});
    const QImage paper = Coarse(QImage(folder.Native(u"a-1.png"_s)));

    TCVPrinterBasicPreview output(engine, 96, 96);
    QImage image(output.GetPagePixels(0), QImage::Format_RGB32);
    // A new QImage holds undefined pixels, so the paper has to be painted white first.
    image.fill(Qt::white);
    QPainter painter(&image);
    output.PaintPage(0, painter);
    // Rounding can make the two pictures differ by a pixel in size, and the loop below reads both
    // at the same coordinates.
    const QImage preview = Coarse(image).scaled(paper.size());
    int largest = 0;
    int darkest = 255;
    for (int y = 0; y < paper.height(); ++y) {
        for (int x = 0; x < paper.width(); ++x) {
            largest = std::max(largest, std::abs(qGray(paper.pixel(x, y)) - qGray(preview.pixel(x, y))));
            darkest = std::min(darkest, qGray(paper.pixel(x, y)));
        }
    }
    // Two blank pages would agree perfectly, so some part of the paper has to be clearly dark.
    EXPECT_LT(darkest, 170) << "nothing was printed";
    EXPECT_LT(largest, 60);
}

TEST_F(PrintWindows, PreviewTurnsPagesAndZooms)
{
    for (int i = 0; i < 2; ++i)
        engine.AddPage();
    engine.SetOrientation(Landscape);
    TFormCVVakPreview form(nullptr, engine);
    form.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&form));
    // Page and zoom are read together from the labels, so each check also notices when one of them
    // changes by mistake.
    const auto state = [&] {
        return Find<QLabel>(form, u"lblPage"_s).text() + ", "_L1 + Find<QLabel>(form, u"lblZoom"_s).text();
    };
    const auto click = [&](const char *name) { Find<QAction>(form, QLatin1StringView(name)).trigger(); };
    const auto turnWheel = [&](int delta) {
        QWidget &page = Find<QWidget>(form, u"PaintBox"_s);
        QWheelEvent event({50, 50}, page.mapToGlobal(QPointF(50, 50)), {}, {0, delta}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&page, &event);
    };
    EXPECT_EQ(state(), u"1 / 3, 75 %"_s);
    EXPECT_FALSE(Find<QAction>(form, u"btnPrevious"_s).isEnabled());
    turnWheel(-120);
    // A wheel notch is 120 units. The first -120 turns to page 2, this -60 is only kept, and the
    // next -60 completes the notch and turns to page 3.
    turnWheel(-60); // half a notch
    EXPECT_EQ(state(), u"2 / 3, 75 %"_s);
    turnWheel(-60);
    EXPECT_EQ(state(), u"3 / 3, 75 %"_s);
    EXPECT_FALSE(Find<QAction>(form, u"btnNext"_s).isEnabled());
    QWidget &page = Find<QWidget>(form, u"PaintBox"_s);
    // Page 3 is on show here, the one added last before the orientation was set, so it has to be
    // wider than high.
    EXPECT_GT(page.width(), page.height());
    Find<QScrollBar>(form, u"Scrollbar"_s).setValue(0);
    // Clicks on the page zoom in: two of them lead from 75 % to 150 %, while the page that the
    // scroll bar chose stays.
    QTest::mouseClick(&page, Qt::LeftButton);
    QTest::mouseClick(&page, Qt::LeftButton);
    EXPECT_EQ(state(), u"1 / 3, 150 %"_s);
    for (int i = 0; i < 9; ++i)
        click("btnZoomOut");
    EXPECT_EQ(state(), u"1 / 3, 25 %"_s);
    for (int i = 0; i < 12; ++i)
        click("btnZoomIn");
    EXPECT_EQ(state(), u"1 / 3, 400 %"_s);
}

TEST_F(PrintWindows, OfferThePageThatIsShown)
{
    TFormPrintDialog dialog(nullptr, {.currentPage = 7}, 20, false);
    Find<QRadioButton>(dialog, u"RadioThis"_s).setChecked(true);
    PrintJobSettings settings;
    // The dialog fills a separate settings object, so the current page is given there as well.
    // Choosing this page then makes it a range of one, from 7 to 7.
    settings.currentPage = 7;
    dialog.GetSettings(settings);
    EXPECT_FALSE(settings.allPages);
    EXPECT_EQ(settings.fromPage, 7);
    EXPECT_EQ(settings.toPage, 7);
}

TEST_F(PrintWindows, TakeTheNumbersThatAreTypedAfterAClick)
{
    TFormPrintDialog dialog(nullptr, {}, 8, false);
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    // Mouse and keys go to the window and not to the field, so the click itself must bring the
    // focus to the field for the digit to arrive there. Half the centre, such as (20, 5) for (40,
    // 10), lies in the upper left part, away from the arrows at the right edge.
    const auto enter = [&](const QString &name, Qt::Key digit) {
        const QWidget &edit = Find<QSpinBox>(dialog, name);
        QWindow *window = dialog.windowHandle();
        QTest::mouseClick(window, Qt::LeftButton, {}, edit.mapTo(&dialog, edit.rect().center() / 2));
        QTest::keyClick(window, digit);
    };
    PrintJobSettings settings;
    enter(u"EditCopies"_s, Qt::Key_2);
    dialog.GetSettings(settings);
    EXPECT_TRUE(settings.allPages);
    // The typed digit has to replace the number in the field; added to a 1 it would give 12 or 21.
    EXPECT_EQ(settings.copies, 2);
    Find<QRadioButton>(dialog, u"RadioPages"_s).click();
    // No field is clicked before this key: choosing the page range must itself put the focus into
    // the first page field.
    QTest::keyClick(dialog.windowHandle(), Qt::Key_3);
    dialog.GetSettings(settings);
    EXPECT_EQ(settings.fromPage, 3);
    enter(u"EditFrom"_s, Qt::Key_5);
    dialog.GetSettings(settings);
    EXPECT_FALSE(settings.allPages);
    EXPECT_EQ(settings.fromPage, 5);
    // Nothing was typed into the last page field yet, so it still has the number of pages the
    // dialog was opened with.
    EXPECT_EQ(settings.toPage, 8);
    // The first page goes back to 1 before the last one is set, since 5 to 1 would be a range that
    // runs backwards.
    enter(u"EditFrom"_s, Qt::Key_1);
    enter(u"EditTo"_s, Qt::Key_1);
    dialog.GetSettings(settings);
    EXPECT_EQ(settings.toPage, 1);
}

TEST_F(PrintWindows, PrintsFromThePreviewWhatTheDialogSays)
{
    engine.WriteText(100, 100, 900, 300, u"eins"_s, 0, 0, false, 1);
    engine.AddPage();
    engine.WriteText(100, 100, 900, 300, u"zwei"_s, 0, 0, false, 1);
    ScriptedUser user;
    // The answer for the file name is queued now, because everything from Preview on happens
    // inside nested modal loops.
    user.Enter(folder.Path(u"b.pdf"_s));
    WhenModal([](QDialog &preview) {
        // The inner handler has to be queued before the trigger, which returns only once the print
        // dialog is closed. After that the preview is rejected, so that Preview can return as
        // well.
        WhenModal([](QDialog &dialog) {
            Find<QSpinBox>(dialog, u"EditFrom"_s).setValue(2);
            Find<QSpinBox>(dialog, u"EditCopies"_s).setValue(2);
            Find<QCheckBox>(dialog, u"CheckToFile"_s).setChecked(true);
            Find<QPushButton>(dialog, u"btnOk"_s).click();
        });
        Find<QAction>(preview, u"btnPrint"_s).trigger();
        preview.reject();
    });
    engine.Preview(true);
    // Only page 2 is printed, and twice. The form feeds between the pages count as white space, so
    // simplified turns them into single blanks.
    EXPECT_EQ(RunTool(u"pdftotext"_s, {folder.Native(u"b.pdf"_s), u"-"_s}).simplified(), "zwei zwei");
}

TEST_F(PrintWindows, ListsAreNotAskedForPages)
{
    PrintJobSettings settings;
    WhenModal([](QDialog &dialog) {
        // Visibility can be checked only in here, while the dialog is on the screen.
        EXPECT_FALSE(Find<QSpinBox>(dialog, u"EditFrom"_s).isVisible());
        EXPECT_FALSE(Find<QCheckBox>(dialog, u"CheckToFile"_s).isVisible());
        dialog.accept();
    });
    EXPECT_TRUE(ShowPrintDialog(nullptr, settings, 0, nullptr));
    EXPECT_TRUE(settings.allPages);
    EXPECT_EQ(settings.printerName, u"PDF"_s);
}

TEST_F(PrintWindows, SetupFileKeepsItsPrinterOnlyAfterOk)
{
    const QString fileName = folder.Path(u"a.prs"_s);
    // The file names a printer that the dialog does not offer as its choice: PDF is selected
    // instead. Cancelling must leave the file unchanged byte for byte, while OK stores PDF with a
    // device mode that fits it.
    WritePrinterSettingsFile(u"Weg"_s, DeviceMode::ForPrinter(u"Weg"_s), fileName);
    const QByteArray before = folder.Read(u"a.prs"_s);
    WhenModal([](QDialog &dialog) { dialog.reject(); });
    EXPECT_FALSE(TCVVPEngine::EditPrinterSetupFile(fileName));
    EXPECT_EQ(folder.Read(u"a.prs"_s), before);
    WhenModal([](QDialog &dialog) {
        EXPECT_EQ(Find<QComboBox>(dialog, u"ComboPrinter"_s).currentText(), u"PDF"_s);
        dialog.accept();
    });
    EXPECT_TRUE(TCVVPEngine::EditPrinterSetupFile(fileName));
    QString printer;
    DeviceMode mode;
    EXPECT_TRUE(ReadPrinterSettingsFile(fileName, printer, mode));
    EXPECT_EQ(printer, u"PDF"_s);
    EXPECT_TRUE(IsDevModeForPrinter(printer, mode));
}

TEST(PrintPropertyList, EditsSeveralObjectsTogether)
{
    const auto first = MakePrintObject<Frame>();
    const auto second = MakePrintObject<Frame>();
    first->Width->Value = 333; // 1.3110 inches
    TFormPrintObjectProperties form(nullptr);
    form.SetObjects({first.get(), second.get()});
    int changes = 0;
    form.OnPropertyChanged = [&] { ++changes; };
    form.show();
    auto &list = Find<DataGrid>(form, u"ParameterList"_s);
    ASSERT_EQ(list.RowCount(), 2);
    // Columns are parted by tabs and rows end with a line break. The widths differ, so a text
    // stands in for the value; both objects agree on Nein, so that is shown.
    EXPECT_EQ(GetGridText(list, {}), u"Breite\tverschiedene Werte\tinch\r\nSichtbar\tNein\t\r\n"_s);

    const QModelIndex width = list.model()->index(0, 1);
    form.SetObject(*first);
    list.edit(width);
    list.EndEditing();
    // Opening and closing the editor must not write back a rounded number: 1.3 inches, for
    // example, would come back as 330.
    EXPECT_EQ(first->Width->Value, 333) << "only looked at";
    form.SetObjects({first.get(), second.get()});
    list.edit(width);
    // Editors closed earlier may still be waiting for their deletion, so the last one found is the
    // open one.
    list.findChildren<QDoubleSpinBox *>().last()->setValue(2);
    list.EndEditing();
    list.edit(list.model()->index(1, 1));
    list.findChildren<QComboBox *>().last()->setCurrentIndex(1);
    list.EndEditing();
    for (const Frame *frame : {first.get(), second.get()}) {
        // 2 inches are 2 * 254 = 508 tenths of a millimetre, stored in both objects.
        EXPECT_EQ(frame->Width->Value, 508);
        EXPECT_TRUE(frame->Visible->Value);
    }
    // One call for each edit, not for each object, and none for the editor that was closed without
    // a change.
    EXPECT_EQ(changes, 2);
}

TEST(PrintControls, ShadowStyleStaysUntilOneOfItsValuesChanges)
{
    TCVLabel label(u"Beispiel"_s);
    label.SetAngle(-90);
    // Angles are brought into the range of a full turn: -90 + 360 = 270.
    EXPECT_EQ(label.GetAngle(), 270);
    label.SetShadowStyle(ssRaised);
    label.SetShadow({.size = 0});
    // These values leave the raised style as it is; the direction and depth set next do not fit it
    // and make it a custom one.
    EXPECT_EQ(label.GetShadowStyle(), ssRaised);
    label.SetShadow({.direction = drDown, .depth = 2});
    EXPECT_EQ(label.GetShadowStyle(), ssCustom);
}
