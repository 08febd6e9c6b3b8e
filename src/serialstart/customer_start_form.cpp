/*
 * A start dialog with four pages is put together here, and the fallback language is kept in the
 * filter. The constructor and LanguageChanged both set the language and then announce the changed
 * filter, unless GetPelmarIstRunning reports true. The preview shows the same dialog modally and
 * releases its pages afterwards.
 */
#include "serialstart/customer_start_form.h"

#include "search/forms/part_search_page.h"
#include "serialstart/chapter_tree.h"
#include "serialstart/fallback_language.h"
#include "serialstart/product_page.h"

#include "ui/dialog_frame.h"

TFormBrannokStartDlgEinstiegMain::TFormBrannokStartDlgEinstiegMain(QObject *owner) : TFormMultiPageStart(owner)
{
    setObjectName(u"FormBrannokStartDlgEinstiegMain"_s);
    setWindowTitle(u"!!Einstieg in Katalog"_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"pnlMain"_s);
    auto *logo = new TCVTitle(windowTitle());
    logo->setObjectName(u"pnlLogo"_s);
    // The icon becomes a square two text lines high: a line spacing of 16 gives 32 by 32 pixels.
    if (const QIcon icon = QApplication::windowIcon(); !icon.isNull())
        logo->SetGlyph(TPicture(icon, QSize(2, 2) * fontMetrics().lineSpacing()));
    // The page control is created before the pages are added; they are added in the order given
    // here.
    CreatePageControl(*LayOutDialog(panel, logo, nullptr));
    AddPage(new TFormBrannokStartSearchProducts(this), u"!!Hauptauswahl"_s,
            u"Plugin\\BrannokStart\\ProductHierarchy"_s);
    auto *parts = new TFormSearchPart(this);
    parts->SetWhereUsedMode(true);
    parts->SetApplySerialFilter(true);
    AddPage(parts, u"!!Suche"_s, u"Plugin\\BrannokStart\\PartsSearch"_s);
    auto *chapters = new TFormSerialStartShowKapitelTree(this);
    chapters->SetApplyFilter(true);
    AddPage(chapters, u"!!Dokumentation"_s);
    AddPage(new TFormStartConfigurationDialog(this), u"!!Konfiguration"_s);
    SetMainPanel(panel);
    PrepareLayout();
    ResizeToText(130, 40);

    // The filter has to carry the language, also for who has never chosen one. Where that cannot be saved, as on a full
    // disk, the catalogue opens all the same.
    if (!GetConfig().GetPelmarIstRunning()) {
        Guarded([this] {
            SetBrannokFallbackLanguage(GetConfig(), GetBrannokFallbackLanguage(GetConfig()), nullptr);
            GetDbs().NotifyFilterChanged();
        })();
    }
}

void TFormBrannokStartDlgEinstiegMain::LanguageChanged()
{
    TFormMultiPageStart::LanguageChanged();
    if (GetConfig().GetPelmarIstRunning())
        return;
    // Shared by all instances while the program runs. Only the last language is remembered: with
    // "de" as fallback, changing to "en", "fr" and "en" again shows the hint three times, but "en"
    // twice in a row shows it once.
    static QString checkedLanguage; // for which the user was told to update
    const QString fallback = GetBrannokFallbackLanguage(GetConfig());
    const QString language = GetDokuLanguage();
    if (language == fallback || language == checkedLanguage)
        return;
    ShowUpdateHint(GetConfig());
    checkedLanguage = language;
    SetBrannokFallbackLanguage(GetConfig(), fallback, nullptr);
    GetDbs().NotifyFilterChanged();
}

void PreviewStartDialog(QObject *mainWindow)
{
    TFormBrannokStartDlgEinstiegMain form(mainWindow);
    form.SetStartParameters(u"0"_s, {});
    form.ShowModal();
    // Called while the form still exists, before it is destroyed at the end of the function.
    form.ReleasePages();
}

#include "moc_customer_start_form.cpp"
