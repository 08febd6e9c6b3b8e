/*
 * Stands between the host and the forms of the library. What a form asks for arrives at a handler
 * in gAppEvents and leaves as a command or as a call of a callback procedure; what the host
 * reports about database, filter, language, closing or other events is passed on to the owned
 * forms. Languages are taken from the host where it offers them, otherwise from the configuration.
 * GetDllMainWindow gives the window from its construction until its destruction, and null outside
 * that time.
 */
#include "hostlink/main_window.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "db/api_records.h"
#include "hostlink/app_events.h"
#include "hostlink/host_panels.h"
#include "ui/form_helpers.h"

namespace
{
TFormDllMainWindow *mainWindow = nullptr;

constexpr int lastEventKind = 5;

QString AskLanguage(FunctionEntry<void(char16_t *, qint32)> entry)
{
    const THostFunctionRecord *functions = GetHostLink().functions;
    auto *procedure = functions ? functions->Get(entry) : nullptr;
    if (!procedure)
        return {};
    constexpr int capacity = 5;
    const ApiChars buffer(AllocApiWideBuffer(capacity));
    CallHost(procedure, buffer.get(), capacity);
    return QString::fromUtf16(buffer.get());
}

// Adds the values of each step to the command: BP with a path of two steps becomes BP, number,
// version, number, version.
QStringList WithPath(QStringList command, const TNavigationPath &path)
{
    for (const TModuleId &step : path)
        command << step.module.Values();
    return command;
}

// None when there is no such row.
QList<QStringList> CommandsToEntry(TVakDbs &database, const VersionedKey &assembly, const QString &lfdNr)
{
    TVakRecord row;
    // The row is read because the command names the entry by its material, not by lfdNr. It ends
    // up as E, then number and version of the assembly, then K_MATNR and K_MVER.
    if (!database.GetRecord(row, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s}, assembly.Values() << lfdNr))
        return {};
    return {QStringList(u"E"_s) + assembly.Values() + row.GetKey(u"K_MATNR"_s, u"K_MVER"_s).Values()};
}

void SendHostCommands(const QList<QStringList> &commands)
{
    // Each command has been handled by the host's window before the next one is sent, so their
    // order counts. Whether one succeeded is not looked at, and the rest still follow.
    for (const QStringList &command : commands)
        SendHostCommand(command);
}

// Prefers the procedure that also takes the path; a host that has only the other one gets the
// parts without it. False means that the host offers neither, or that it answered so.
bool ShowParts(const TVakRecords &parts, bool flag1, bool flag2, const TNavigationPath *path)
{
    const HostLink &host = GetHostLink();
    auto *withPath = host.procedures.Get(HostCallback::ShowPartsWithPath);
    auto *withoutPath = host.procedures.Get(HostCallback::ShowParts);
    if (!withPath && !withoutPath)
        return false;
    // Gives the array back through FreeApiRecordSet on every way out, also when the call throws.
    const std::unique_ptr<char16_t *, decltype(&FreeApiRecordSet)> records(RecordsToApiArray(parts), FreeApiRecordSet);
    if (!withPath)
        return CallHost(withoutPath, records.get(), ToHostBool(flag1), ToHostBool(flag2));
    // Without a path the three lists stay null and go to the host like that.
    char16_t *lists[3] = {};
    if (path)
        path->GetNullStringLists(lists[0], lists[1], lists[2]);
    // Holds the lists until the call is over and then frees them; the host gets the plain
    // pointers.
    const ApiChars owners[] = {ApiChars(lists[0]), ApiChars(lists[1]), ApiChars(lists[2])};
    return CallHost(withPath, records.get(), ToHostBool(flag1), ToHostBool(flag2), lists[0], lists[1], lists[2]);
}
} // namespace

QList<QStringList> CommandsToPlace(TVakDbs &database, const TNavigationPath &path, const QString &lfdNr)
{
    if (path.Count() == 0)
        return {};
    // The path comes first, then the entry, which is searched in the last assembly of the path.
    // When lfdNr is empty or has no row, the path is the only command.
    QList<QStringList> commands;
    commands << WithPath({u"BP"_s}, path);
    if (!lfdNr.isEmpty())
        commands << CommandsToEntry(database, path.GetModuleId(path.Count() - 1).module, lfdNr);
    return commands;
}

TFormDllMainWindow *GetDllMainWindow()
{
    return mainWindow;
}

TFormDllMainWindow::TFormDllMainWindow(QObject *owner) : TVakForm(owner)
{
    setObjectName(u"FormDllMainWindow"_s);
    mainWindow = this;
    AppLoop::AddIdleHandler(this, [this] {
        bool more = ApplicationIdle();
        ForEachOwnedForm([&more](TVakForm &form) {
            // The call stands on the right of |=, so each form gets its turn even when more is
            // already true. One form with work left is enough for the handler to return true.
            more |= form.ApplicationIdle();
            return true;
        });
        return more;
    });
}

TFormDllMainWindow::~TFormDllMainWindow()
{
    mainWindow = nullptr;
    // Some of the handlers hold a pointer to this window, so they must not outlive it.
    gAppEvents = {};
}

QString TFormDllMainWindow::GetDataBaseLanguage() const
{
    const QString language = AskLanguage(HostFunction::GetDataBaseLanguage);
    // An empty answer counts as no answer, whether the host lacks the function or returned
    // nothing.
    return language.isEmpty() ? GetConfig().GetDataBaseLanguage() : language;
}

QString TFormDllMainWindow::GetDokuLanguage() const
{
    // Unlike the database language, an empty text from the host is returned as it is. The
    // configuration counts only when the host does not offer the function.
    const THostFunctionRecord *functions = GetHostLink().functions;
    if (functions && functions->Get(HostFunction::GetDokuLanguage))
        return AskLanguage(HostFunction::GetDokuLanguage);
    return GetConfig().GetDokuLanguage();
}

void TFormDllMainWindow::InstallAppEvents(bool authoring)
{
    gAppEvents = {};
    gAppEvents.OnShowDocument = [](TVakForm *, const QString &language, const VersionedKey &document,
                                   const QString &page) {
        SendHostCommand({u"D2"_s, document.number, document.version, page, language});
    };
    // These two raise CVException instead of answering false, which a caller would take for the
    // result of a real check.
    gAppEvents.OnIsValidDokument = [](auto &&...) -> bool { RefuseInPlugin("IsValidDokument"); };
    gAppEvents.OnIsValidBaugruppe = [](auto &&...) -> bool { RefuseInPlugin("IsValidBaugruppe"); };
    gAppEvents.OnShowAssembly = [](TVakForm *, const VersionedKey &assembly) {
        // The same command as for a catalog entry, with the two places for the material left
        // empty.
        SendHostCommand({u"E"_s, assembly.number, assembly.version, {}, {}});
    };
    gAppEvents.OnShowCatalogEntry = [this](TVakForm *, const VersionedKey &assembly, const QString &lfdNr) {
        SendHostCommands(CommandsToEntry(GetDbs(), assembly, lfdNr));
    };
    gAppEvents.OnNavigatePath = [this](TVakForm *, const TNavigationPath &path, const QString &lfdNr) {
        SendHostCommands(CommandsToPlace(GetDbs(), path, lfdNr));
    };
    gAppEvents.OnShowChapterEntry = [](TVakForm *, const TDokuKapitelPosition &entry) {
        return SendHostCommand(
            {u"K3"_s, entry.GetSprache(), entry.GetPositionKnoten(), entry.GetPositionKnVer(), entry.GetEntryLfdNr()});
    };
    gAppEvents.OnShowPathParts = [](TVakForm *, const QString &text1, const QString &text2, const QString &text3,
                                    const TNavigationPath &path) {
        SendHostCommand(WithPath({u"BPP"_s, text1, text2, text3}, path));
    };
    gAppEvents.OnShowMarkedItem = [](TVakForm *, const QString &text1, const QString &text2, const QString &text3,
                                     const QString &text4) {
        SendHostCommand({u"MI"_s, text1, text2, text3, text4});
    };
    // With authoring the three handlers below stay empty, even after an earlier call without it,
    // because gAppEvents was cleared at the start.
    if (authoring)
        return;
    gAppEvents.OnDoBestellung = [](TVakForm *) { RefuseInPlugin("DoBestellung"); };
    gAppEvents.OnShowParts = [](TVakForm *, const TVakRecords &parts, bool flag1, bool flag2,
                                const TNavigationPath *path) { return ShowParts(parts, flag1, flag2, path); };
    gAppEvents.OnOpenText = [](TVakForm *, const QString &text) { SendHostCommand({u"O"_s, text}); };
}

void TFormDllMainWindow::HostDatabaseChanged()
{
    ForEachOwnedForm([](TVakForm &form) {
        form.DatabaseChanged();
        return true;
    });
    // The signal comes last, so those who listen to it meet forms that already know of the change.
    Q_EMIT DatabaseWasChanged();
}

void TFormDllMainWindow::HostFilterChanged()
{
    ForEachOwnedForm([](TVakForm &form) {
        form.FilterChanged(&form);
        return true;
    });
    // The panels follow the forms and come before the signal, whose listeners thus find both with
    // the new filter.
    RefreshAllRelInfoPanels();
    Q_EMIT FilterWasChanged();
}

void TFormDllMainWindow::HostLanguageChanged()
{
    // Set before anyone is told, so that texts fetched in the LanguageChanged calls are already in
    // the new language.
    SetTranslationLanguage(GetConfig().GetViewerLanguage());
    LanguageChanged();
    ForEachOwnedForm([](TVakForm &form) {
        form.LanguageChanged();
        return true;
    });
}

bool TFormDllMainWindow::QueryHostCanClose(bool force)
{
    bool canClose = true;
    ForEachOwnedForm(
        [&](TVakForm &form) {
            // The answer is also the visitor's result: the first form that refuses ends the walk,
            // and older forms are not asked. Without any form the host may close.
            canClose = form.QueryCanClose(force);
            return canClose;
        },
        NewestFirst);
    return canClose;
}

void TFormDllMainWindow::HostEvent(int kind, const QString &name, const TVakRecord &record,
                                   const QList<QByteArray> &ansiLines, const QStringList &lines)
{
    // Kinds 0 to 5 reach the forms; others are dropped silently.
    if (kind < 0 || kind > lastEventKind)
        return;
    ForEachOwnedForm(
        [&](TVakForm &form) {
            form.HandleHostEvent(kind, TextToAnsi(name), &record, ansiLines, lines);
            return true;
        },
        NewestFirst);
}

void TFormDllMainWindow::RegisterHostWindow(const QString &name, QWidget *window)
{
    if (!window)
        return;
    // A name used again replaces its former window. Null was turned away above, so it cannot clear
    // an entry.
    GetHostLink().windows.insert(name, window);
    // For a window of its own, normalGeometry gives the size it has when not maximized. Qt keeps
    // no such geometry for a child widget, so there the present size has to do.
    if (name == "TREEIMAGEVIEWWINDOW"_L1)
        FitRelatedInfoToWindow(GetConfig(), window->isWindow() ? window->normalGeometry().size() : window->size());
    Q_EMIT HostWindowRegistered(name, window);
}

void TFormDllMainWindow::MoveToMonitor(int index)
{
    // Naming the same monitor again moves nothing, so windows stay where they have been put since.
    if (std::exchange(m_monitor, index) == index)
        return;
    MoveWindowToMonitor(this, index);
    ForEachOwnedForm([index](TVakForm &form) {
        MoveWindowToMonitor(&form, index);
        return true;
    });
}

bool TFormDllMainWindow::event(QEvent *event)
{
    const THostFunctionRecord *functions = GetHostLink().functions;
    if (event->type() != HostWakeUpEvent)
        return TVakForm::event(event);
    // The function record is looked up when the event arrives, not when it was sent, so a host
    // without WakeUp, or without a record, is simply not called.
    if (auto *procedure = functions ? functions->Get(HostFunction::WakeUp) : nullptr)
        Guarded([=] { CallHost(procedure); })();
    // The event counts as handled even when there was nothing to call.
    return true;
}

#include "moc_main_window.cpp"
