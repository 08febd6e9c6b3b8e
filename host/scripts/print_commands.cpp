/*
 * Lets scripts preview, save and print a sample document that is built in code, and save the
 * catalogue's own pages as PDF. MakeSampleDocument puts the sample together page by page from
 * StartSamplePage, WriteTexts and WriteRows, and the preview, PDF and print commands each build a
 * fresh one. These helpers draw on the engine's current page and change its font, pen and fill
 * settings, so their order matters. UseFolderPrinter replaces the printer port for the whole
 * program, not for one command.
 */
#include "host/scripts/print_commands.h"

#include "catalogprint/catalogue_config.h"
#include "catalogprint/forms/catalogue_print.h"
#include "host/catalogue.h"

#include "print/page_engine.h"
#include "print/printer_port.h"

#include "base/path_map.h"

namespace
{
// The samples lie two levels above the program: from /opt/app/build/bin the name
// "icons/loader.png" leads to /opt/app/sample/icons/loader.png, and cleanPath takes out the "..".
QString SampleFile(const QString &name)
{
    return PathMap::FromNative(QDir::cleanPath(QCoreApplication::applicationDirPath() + "/../../sample/"_L1 + name));
}

void AddBookMark(TCVVPEngine &engine, const QString &caption)
{
    auto mark = std::make_unique<TCVVPBookMark>();
    mark->Caption = caption;
    // Bookmarks count pages from 0, so this is the last page so far. The mark has to be added
    // after its page.
    mark->Page = engine.GetPageCount() - 1;
    engine.GetBookMarks().AddChild(std::move(mark));
}

// Heading, logo and page number.
void StartSamplePage(TCVVPEngine &engine, const QString &heading)
{
    AddBookMark(engine, heading);
    // Heading, logo and line are placed from the width of the page, so the orientation must be set
    // before this function is called.
    const int right = engine.PageWidth() - 200;
    engine.ResetFont();
    engine.FontSize = 16;
    engine.FontBold = true;
    engine.WriteText(200, 150, right - 200, 250, heading, 0, 0, false, 1);
    engine.Picture(right - 120, 130, right, 250, SampleFile(u"icons/loader.png"_s));
    engine.PenWidth = 3;
    engine.Line(200, 260, right, 260);
    // Otherwise the page number would be written in the large bold type of the heading.
    engine.ResetFont();
    engine.WriteText(200, engine.PageHeight() - 200, right, engine.PageHeight() - 140,
                     QString::number(engine.CurrentPage), 1, 0, false, 1);
}

void WriteTexts(TCVVPEngine &engine)
{
    const QString paragraph =
        u"Vor dem Lösen der Schläuche ist die Anlage drucklos zu machen. Größe und Anzugsmoment der Schrauben stehen "
        u"in der Stückliste; beschädigte Dichtungen werden ersetzt. "_s;
    engine.WriteText(200, 320, 1900, 620, paragraph.repeated(3), 0, 0, true, 1.2);
    engine.FontName = u"Liberation Serif"_s;
    engine.FontItalic = true;
    engine.TextColor = 0x803000;
    engine.WriteText(200, 650, 1000, 900, paragraph, 0, 0, true, 1);
    engine.ResetFont();
    engine.TextAlignment = 2;
    engine.WriteText(1100, 650, 1900, 900, u"Гидравлика\r\n油圧ホース\r\nHydraulique à engrenages"_s, 2, 2, true, 1.5);
    engine.Rotation = 2700;
    engine.TextAlignment = 0;
    engine.WriteText(60, 300, 160, 900, u"Nur für Fachbetriebe"_s, 2, 2, false, 1);
    engine.ResetFont();
}

void WriteRows(TCVVPEngine &engine, int count)
{
    constexpr int height = 50;
    // Five edges make four columns. A further text in a row needs a further edge here, as the loop
    // reads columns[i + 1].
    const int columns[] = {200, 400, 800, 1700, 1900};
    engine.PenWidth = 1;
    engine.FontSize = 9;
    for (int row = 0; row < count; ++row) {
        // The texts above end at 900, so the table starts at 950. With 30 rows the last one has
        // index 29 and reaches from 2400 to 2450.
        const int top = 950 + row * height;
        const QStringList texts = {QString::number(row + 1), u"HY-%1"_s.arg(13100 + row),
                                   row % 2 ? u"Sechskantschraube M8 × 30"_s : u"Dichtung für Ölkühler"_s,
                                   QString::number(row % 4 + 1)};
        for (int i = 0; i < texts.size(); ++i) {
            // Set again for each cell: rows with an even index are transparent, the others get the
            // grey fill.
            engine.Transparent = row % 2 == 0;
            engine.FillColor = 0xE8E8E8;
            engine.Box(columns[i], top, columns[i + 1], top + height);
            engine.WriteText(columns[i] + 10, top, columns[i + 1] - 10, top + height, texts[i], i == 3, 2, true, 1);
        }
    }
    // What is drawn after the table does not inherit the fill of its last row.
    engine.Transparent = true;
}

// There are at least two pages, because an empty argument or one that is no number counts as 0.
// With "5" the loop adds pages 3, 4 and 5.
std::unique_ptr<TCVVPEngine> MakeSampleDocument(const QString &pages)
{
    auto engine = std::make_unique<TCVVPEngine>();
    engine->SetTitle(u"Radlader RL 45"_s);
    engine->SetPaperSize(PaperA4);
    engine->NewDocument();
    StartSamplePage(*engine, u"Hydraulik"_s);
    WriteTexts(*engine);
    WriteRows(*engine, 30);
    engine->AddPage();
    // Set after the page is added and before its heading, which measures the page.
    engine->SetOrientation(Landscape);
    StartSamplePage(*engine, u"Fahrwerk"_s);
    engine->Picture(200, 300, 2770, 1850, SampleFile(u"drawings/FA-200.png"_s));
    for (int page = 3; page <= pages.toInt(); ++page) {
        engine->AddPage();
        // The second page is in landscape, so later ones have to be turned back.
        engine->SetOrientation(Portrait);
        StartSamplePage(*engine, u"Stückliste %1"_s.arg(page));
        WriteTexts(*engine);
        WriteRows(*engine, 30);
    }
    return engine;
}

QStringList PreviewSample(const QStringList &arguments)
{
    // The document is a temporary object that lives until Preview returns.
    MakeSampleDocument(arguments.value(0))->Preview(false);
    return {};
}

QStringList SaveSample(const QStringList &arguments)
{
    const QString file = PathMap::FromNative(QFileInfo(arguments.first()).absoluteFilePath());
    if (!MakeSampleDocument(arguments.value(1))->ExportPDF(file))
        throw CVException(u"cancelled"_s);
    return {};
}

QStringList PrintSample(const QStringList &arguments)
{
    const std::unique_ptr<TCVVPEngine> engine = MakeSampleDocument(arguments.value(1));
    engine->PrinterName = arguments.first();
    if (!engine->PrintDocument())
        throw CVException(u"cancelled"_s);
    return {};
}

QStringList UseFolderPrinter(const QStringList &arguments)
{
    // Install takes over the printer, and print commands later in the script then write into this
    // folder.
    PrinterPort::Install(
        std::make_unique<FolderPrinter>(PathMap::FromNative(QFileInfo(arguments.first()).absoluteFilePath())));
    return {};
}

QStringList SaveCatalogue(Catalogue &catalogue, const QStringList &arguments)
{
    if (arguments.size() < 2)
        throw CVException(u"use: save-catalogue FILE LAYOUT [ASSEMBLY]"_s);
    // Kept until the function ends, since layout is a plain pointer obtained from this list.
    const auto layouts = MakePrintObject<TPrintConfigList>();
    layouts->LoadList(catalogue.Config());
    TPrintConfigBase *layout = layouts->FindConfig(arguments[1]);
    if (!layout)
        throw CVException(u"there is no layout of this name"_s);
    // Without a third argument the number is "0". A root key is not looked up; any other has to
    // name an existing assembly.
    const VersionedKey assembly = {arguments.value(2, u"0"_s)};
    if (!assembly.IsRoot() && !catalogue.Database().BaugruppeExists(assembly))
        throw CVException(u"there is no assembly \"%1\""_s.arg(assembly.number));
    CatalogueDocument document(catalogue.FormOwner(), assembly);
    // The export is tried only when printing has succeeded. Both failures give the same message.
    if (!document.Print(*layout) ||
        !document.Engine.ExportPDF(PathMap::FromNative(QFileInfo(arguments.first()).absoluteFilePath())))
        throw CVException(u"nothing was printed"_s);
    return {u"pages: %1"_s.arg(document.Engine.GetPageCount())};
}
} // namespace

QList<ScriptCommand> PrintCommands(Catalogue &catalogue)
{
    // This command alone needs the catalogue; the others work on the sample or the printer and
    // take just their arguments.
    const auto save = [&catalogue](const QStringList &arguments) { return SaveCatalogue(catalogue, arguments); };
    return {
        {u"preview"_s, u"[PAGES]"_s, u"show a sample document in the print preview"_s, PreviewSample},
        {u"save-pdf"_s, u"FILE [PAGES]"_s, u"save the sample document as PDF"_s, SaveSample},
        {u"print"_s, u"PRINTER [PAGES]"_s, u"print the sample document"_s, PrintSample},
        {u"save-catalogue"_s, u"FILE LAYOUT [ASSEMBLY]"_s, u"save the catalogue, or all below an assembly, as PDF"_s,
         save},
        {u"folder-printer"_s, u"FOLDER"_s, u"print into this folder from now on, as PDF"_s, UseFolderPrinter},
    };
}
