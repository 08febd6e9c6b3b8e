/*
 * Gathers named samples into one list and offers them as a script command: without an argument it
 * answers with the names, with one it opens the sample of that name. Some samples block until
 * their dialog is closed; others return at once and leave their window in a pointer shared by this
 * code. OpenSample deletes that window before it starts the next sample, so they do not pile up.
 * The list is put together once, in FormCommands, and the command keeps its own copy.
 */
#include "forms/form_commands.h"

#include "forms/edit_samples.h"
#include "forms/grid_samples.h"
#include "forms/print_samples.h"

#include "media/transfer/forms/transfer_dialog.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/progress_dialogs.h"
#include "ui/small_dialogs.h"
#include "ui/wizard_form.h"

#include "base/app_loop.h"
#include "base/error_cascade.h"
#include "base/path_map.h"
#include "base/translation.h"

namespace
{
// Stays open until the next sample, for forms that nobody waits for.
QPointer<QWidget> shown;

// Texts longer than what windows are made for.
const QString longPath = u"/home/werkstatt/"_s + u"Maschinenkataloge_des_Jahres/"_s.repeated(6) + u"Blatt_01.tif"_s;

// Zero sentences give an empty string, which ShowManyLinks makes use of.
QString LongText(int sentences)
{
    return u"Die Datenbank wird gerade von katalog@werkstatt-3 benutzt, der eine Stückliste speichert. "_s.repeated(
        sentences);
}

// The window stays open when this returns, so it is kept in shown for OpenSample to delete. With
// busy set, Start is told to do without the bar.
void ShowProgress(bool busy)
{
    auto *progress = new TCVFortDLG(GetMainWindow());
    shown = progress;
    progress->Start(TranslateText(u"!!Dateien werden gepackt"_s), true, !busy, false);
    progress->SetText(u"Zeichnung_4711.tif"_s);
    // The maximum is set before the position, so that 90 lies within the range: the bar stands at
    // 90 of 200, which is 45 percent.
    progress->SetMax(200);
    progress->SetPosition(90);
}

void ShowLockWait()
{
    auto *dialog = new TCVTimeoutDLG(GetMainWindow());
    shown = dialog;
    dialog->SetMessage(TranslateText(u"!!Es wird gewartet, bis die Sperre wieder aufgehoben wird."_s));
    dialog->Start(TranslateText(u"!!Die Datei ist von einem anderen Benutzer gesperrt"_s), 0);
}

void ShowLongProgress()
{
    ShowProgress(false);
    // The cast holds because ShowProgress has just put a TCVFortDLG into shown. The path has 202
    // characters and no space among them, so it offers no gap between words for a line break; the
    // sentences after it do.
    static_cast<TCVFortDLG &>(*shown).SetText(longPath + u'\n' + LongText(4));
}

void ShowLongLockWait()
{
    auto *dialog = new TCVTimeoutDLG(GetMainWindow());
    shown = dialog;
    dialog->SetMessage(LongText(4) + u'\n' + longPath);
    dialog->Start(LongText(2), 0);
}

void ShowManyLinks()
{
    QStringList links;
    // The remainder runs through 1, 2, 0, so links with one sentence, two sentences and a title
    // alone follow each other and differ in height. "Baugruppe 3" is the first one without a
    // description.
    for (int i = 1; i <= 20; ++i)
        links << u"Baugruppe %1\n"_s.arg(i) + LongText(i % 3);
    // The 21st link has no line break, so its whole long text is the first line.
    links << LongText(3);
    ChooseCommandLink(LongText(2) + "\n\n"_L1 + LongText(3), links);
}

void ShowCascade()
{
    // The errors are collected first and appear together in one window when ShowCascade is called.
    TCVErrorCascade errors;
    errors.AddErrorText(u"!!Datei nicht gefunden:"_s, {u"C:\\Katalog\\Zeichnung_4711.tif"_s});
    // The lists of fields and values run side by side: K_VARI goes with "4711" and K_VER with
    // "01".
    errors.AddFieldError(u"!!Nicht vorhanden"_s, {u"K_VARI"_s, u"K_VER"_s}, mlWarning, {u"4711"_s, u"01"_s});
    errors.ShowCascade(TranslateText(u"!!Fehler oder Abbruch durch Benutzer"_s), nullptr, mtError);
}

// A size of 0 is the case where the length of the transfer is unknown. With 7'000'000 the position
// set at the end is exactly the half.
void ShowTransfer(TConnectionConfigType kind, qint64 size)
{
    auto *dialog = new TCVInternetCopyDlg(GetMainWindow());
    shown = dialog;
    dialog->SetMode(kind, u"https://updates.example.com/catalogue/update_00012.zip"_s);
    dialog->Step({}, size);
    // The pause lies between Step and Position, so that the 3'500'000 have taken at least 0.6
    // seconds, a speed of at most about 5.8 million a second. The thread sleeps meanwhile and
    // handles no events.
    QThread::msleep(600); // speeds need time
    dialog->Position(3'500'000);
}

// Two pages with the same pair of edits and one with an empty list. All of them are added in the
// constructor before the first is shown, so the wizard is ready for ShowModal as soon as it
// exists.
class SampleWizard : public WizardForm
{
public:
    SampleWizard() : WizardForm(GetMainWindow())
    {
        setWindowTitle(u"Katalog"_s);
        for (const QString &caption : {u"!!Gesamter Katalog"_s, u"!!Anmeldeinformationen für den Viewer"_s}) {
            auto *page = new QWidget;
            auto *fields = new QFormLayout(page);
            fields->addRow(u"!!Benutzer:"_s, new QLineEdit);
            fields->addRow(u"!!Passwort:"_s, new QLineEdit);
            AddPage({}, caption, page);
        }
        AddPage({}, u"!!Dateien werden gepackt"_s, new QListWidget);
        ResizeToText(90, 25);
        PrepareLayout();
        ShowPage(0);
    }

protected:
    // Does no work of its own. It waits on the condition that the user has cancelled, so that the
    // wizard can be watched while it is running.
    void Run() override
    {
        AppLoop::WaitUntil([this] { return Cancelled(); }, 2000, this);
    }
};

// Texts are translated inside the lambdas, so this happens when a sample is opened and not when
// the list is built.
std::vector<FormSample> DialogSamples()
{
    // Being static, the list can be used by the lambda without a capture and is still there after
    // this function has returned.
    static const QStringList names = {u"Motor"_s, u"Getriebe"_s, u"Kabine"_s};
    return {
        {u"info"_s, [] { ShowInfoMessage(TranslateText(u"!!Packen beendet"_s)); }},
        {u"error"_s,
         [] {
             ShowErrorMessage(WideFormatText(TranslateText(u"!!Datei %s wurde nicht gefunden"_s),
                                             {u"C:\\Katalog\\Zeichnungen\\Baugruppe_4711\\Blatt_01.tif"_s}));
         }},
        {u"question"_s, [] { AskYesNo(TranslateText(u"!!Programm beenden"_s) + u'?'); }},
        {u"all-buttons"_s,
         [] {
             MessageDialogOwned(TranslateText(u"!!Nicht vorhanden"_s), mtWarning,
                                {mbYes, mbNo, mbCancel, mbIgnore, mbAll, mbNoToAll, mbYesToAll}, mbCancel);
         }},
        {u"long-list"_s,
         [] {
             QStringList files;
             for (int i = 1; i <= 100; ++i)
                 files << u"C:\\Katalog\\Zeichnungen\\Blatt_%1.tif"_s.arg(i);
             ShowMessageWithList(TranslateText(u"!!Datei nicht gefunden:"_s), files);
         }},
        {u"long-message"_s,
         [] { ShowErrorMessage(LongText(3) + "\n\n"_L1 + LongText(8) + u'\n' + longPath + "\nEnde"_L1); }},
        {u"cascade"_s, ShowCascade},
        {u"many-links"_s, ShowManyLinks},
        {u"links"_s,
         [] {
             // The flags belong to the links in their order, so "Kabine" is the one that gets
             // false. The first link shows a title and a description, parted by the line break.
             ChooseCommandLink(TranslateText(u"!!Nicht vorhanden"_s),
                               {u"Motor\nDieselmotor mit vier Zylindern"_s, u"Getriebe"_s, u"Kabine"_s},
                               {true, true, false});
         }},
        {u"list"_s, [] { ChooseFromList(u"Katalog"_s, u"Motor, Getriebe, Kabine"_s, names, u"Getriebe"_s); }},
        {u"input"_s,
         [] {
             QString value = u"Motor"_s;
             ExecuteInputQuery(u"Katalog"_s, u"Name:"_s, value);
         }},
        {u"text"_s,
         [] {
             QString text = u"Motor\r\nGetriebe\r\nKabine"_s;
             EditMultiLineText({}, text);
         }},
        {u"text-read-only"_s,
         [] {
             QString text = u"Motor"_s;
             EditMultiLineText({}, text, true, true);
         }},
        {u"open-file"_s,
         [] {
             QString fileName;
             ExecuteOpenFileDialog({},
                                   JoinTranslatedTexts({u"!!Log Datei (*.log)|*.log"_s, u"!!Alle Dateien(*.*)|*.*"_s}),
                                   {}, {}, fileName);
         }},
        {u"login"_s,
         [] {
             QString user = u"katalog"_s;
             QString password = u"geheim"_s;
             bool useNTSecurity = false;
             AskLoginInfos(true, user, password, useNTSecurity);
         }},
        {u"login-stored"_s,
         [] {
             // The settings go into a folder of their own, which is deleted at the end, so those
             // of the user stay as they are. The folder is declared first and therefore outlives
             // the configuration that has its file there.
             const QTemporaryDir folder;
             TVakConfigExe config;
             config.SetMainConfigFile(PathMap::FromNative(folder.filePath(u"Katalog.cvk"_s)), true);
             EditLoginInfos(u"MSSQL"_s, true, config);
         }},
        {u"wizard"_s, [] { SampleWizard().ShowModal(); }},
        {u"progress"_s, [] { ShowProgress(false); }},
        {u"progress-without-bar"_s, [] { ShowProgress(true); }},
        {u"long-progress"_s, ShowLongProgress},
        {u"download"_s, [] { ShowTransfer(umDownload, 7'000'000); }},
        {u"download-of-unknown-size"_s, [] { ShowTransfer(umDownload, 0); }},
        {u"upload"_s, [] { ShowTransfer(umUpload, 7'000'000); }},
        {u"lock-wait"_s, ShowLockWait},
        {u"long-lock-wait"_s, ShowLongLockWait},
    };
}

QStringList ListSamples(const std::vector<FormSample> &samples)
{
    QStringList names;
    for (const FormSample &sample : samples)
        names << sample.name;
    return names;
}

// The window of the sample before is closed even when the name turns out to be unknown. Names are
// compared exactly, and the first match wins, so a second sample with the same name could not be
// reached.
void OpenSample(const std::vector<FormSample> &samples, const QString &name)
{
    // The QPointer turns null by itself when the window has been destroyed in another way, for
    // example with its parent, and deleting null does nothing.
    delete shown;
    const auto sample =
        std::find_if(samples.begin(), samples.end(), [&](const FormSample &known) { return known.name == name; });
    if (sample == samples.end())
        throw CVException(u"there is no form \"%1\""_s.arg(name));
    sample->open();
}
} // namespace

QList<ScriptCommand> FormCommands(Catalogue &catalogue)
{
    std::vector<FormSample> samples = DialogSamples();
    // The order here is the order in which the names are listed: dialogs, grids, edits, prints.
    for (const std::vector<FormSample> &more : {GridSamples(), EditSamples(catalogue), PrintSamples()})
        samples.insert(samples.end(), more.begin(), more.end());
    // The list is captured by value because the command is used after this function has returned.
    // The copied closures still refer to the caller's catalogue.
    const auto form = [samples](const QStringList &arguments) {
        if (arguments.isEmpty())
            return ListSamples(samples);
        // Further arguments are ignored. A modal sample holds the script here until its dialog is
        // closed.
        OpenSample(samples, arguments.first());
        return QStringList();
    };
    return {{u"form"_s, u"[NAME]"_s, u"open one of the program's common forms with sample data, or list their names"_s,
             form}};
}
