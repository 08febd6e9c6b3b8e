/*
 * Lets a script open the start dialog and read back what it asked for. Opening installs host
 * services and a start callback that append to one shared log, which the second command returns;
 * nothing clears it, so reopening adds to it.
 */
#include "host/start_commands.h"

#include "host/main_window.h"
#include "host/sample_catalogue.h"

#include "hostlink/host_link.h"
#include "serialstart/customer_start_form.h"

#include "base/host_services.h"
#include "base/java_vm.h"

namespace
{
// What the dialog has told the host.
QStringList commandLog;

class LoggingServices : public HostServices
{
    JNIEnv *GetJniEnv() override { return JavaVm::Env(); }
    bool SendCommand(const QString &command) override
    {
        // The command is recorded but not carried out, and the caller is told it succeeded.
        commandLog << command;
        return true;
    }
};
} // namespace

QList<ScriptCommand> StartCommands(MainWindow &window)
{
    const auto open = [&window](const QStringList &) {
        HostServices::Install(std::make_unique<LoggingServices>());
        GetHostLink().procedures.Set(HostCallback::StartCatalogue, [](const THostStartRecord *start) {
            // A null node is logged as "start", a tab and nothing more.
            commandLog << u"start\t"_s + QString::fromUtf16(start->node ? start->node : u"");
        });
        auto *panel = new QWidget;
        // Qt deletes the previous central widget here, so reopening replaces the earlier panel.
        window.setCentralWidget(panel);
        ShowStartDialog(&SampleCatalogue::Get().owner, TFormBrannokStartDlgEinstiegMain::New, {.parent = panel});
        return QStringList();
    };
    return {{u"start-dialog"_s, {}, u"show the start dialog on the sample catalogue"_s, open},
            {u"commands"_s, {}, u"list what the start dialog has asked the host to do"_s, [](const QStringList &) {
                 return commandLog;
             }}};
}
