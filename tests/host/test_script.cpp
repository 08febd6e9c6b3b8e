/*
 * Runs scripts inside the test process, over windows that the test itself has made, and compares
 * what they print. RunScript writes the script to a file, starts a ScriptRunner on it and stays in
 * the event loop until the script ends; Form offers the components to act on. Commands print their
 * result and then "ok", and an error ends the script.
 */
#include "host/scripts/script_runner.h"
#include "host/scripts/window_commands.h"

#include "ui/message_dialogs.h"

namespace
{
struct Outcome {
    int exitCode;
    std::string output;
};

// Runs a script over the windows of this test, with a command "run" that calls the function.
Outcome RunScript(const QByteArray &script, const std::function<void()> &run)
{
    QTemporaryFile file;
    // The runner is given only the name of the file, so the content must have left the buffer
    // before it starts.
    EXPECT_TRUE(file.open() && file.write(script) == script.size() && file.flush());
    ScriptRunner runner;
    runner.AddCommands(WindowCommands(runner));
    // A function that returns by itself prints "done" and "ok". One that still waits in a dialog
    // gives only "ok", and the script goes on in that dialog. Scripts without "run" may pass an
    // empty function, as it is called nowhere else.
    runner.AddCommands({{u"run"_s, {}, {}, [&](const QStringList &) {
                             run();
                             return QStringList(u"done"_s);
                         }}});
    testing::internal::CaptureStdout();
    runner.Start(file.fileName());
    const int exitCode = QCoreApplication::exec();
    return {exitCode, testing::internal::GetCapturedStdout()};
}

// Has one component of each kind that scripts handle in a way of its own.
class Form : public QDialog
{
public:
    Form()
    {
        setObjectName(u"Form"_s);
        auto *layout = new QVBoxLayout(this);
        // The object name is what scripts use to address a component.
        const auto add = [&](QWidget *component, const QString &name) {
            component->setObjectName(name);
            layout->addWidget(component);
        };
        add(&edit, u"Edit"_s);
        add(&check, u"Check"_s);
        add(&list, u"List"_s);
        add(&number, u"Number"_s);
        add(&tree, u"Tree"_s);
        add(&accept, u"ButtonOK"_s);
        check.setText(u"&Alle"_s);
        list.addItems({u"eins"_s, u"zwei"_s});
        auto *group = new QTreeWidgetItem(&tree, {u"Motor"_s});
        new QTreeWidgetItem(group, {u"Kolben"_s});
        // The second Kolben makes the name ambiguous, so that only the whole path leads to the
        // right one.
        new QTreeWidgetItem(new QTreeWidgetItem(&tree, {u"Getriebe"_s}), {u"Kolben"_s});
        connect(&accept, &QPushButton::clicked, this, &QDialog::accept);
    }

    // The layout makes these children of the dialog, yet they are members too. They are destroyed
    // before the base class and leave its list of children then, so nothing is deleted twice.
    QLineEdit edit;
    QCheckBox check;
    QComboBox list;
    QSpinBox number;
    QTreeWidget tree;
    QPushButton accept;
};
} // namespace

TEST(Script, ActsOnTheWindowThatACommandOpens)
{
    int answer = -1;
    Form form;
    const Outcome run = RunScript("run\n"
                                  "set Edit \"ein Text\"\nkey End\ntype !ß\nget Edit\n"
                                  "click Alle\nget Check\n"
                                  "select List zwei\nget List\n"
                                  "set Number 12\nget Number\n"
                                  "select Tree Getriebe Kolben\nget Tree\n"
                                  "click ButtonOK\nwindows\n",
                                  [&] { answer = form.exec(); });
    EXPECT_EQ(run.exitCode, 0);
    // "click Alle" finds the box labelled "&Alle", so the mark of the shortcut does not count. The
    // tree prints Kolben under Getriebe alone, where the selection is. The final "windows" has
    // nothing to list, as ButtonOK has closed the form.
    EXPECT_EQ(run.output, "ok\n"
                          "ok\nok\nok\nein Text!ß\nok\n"
                          "ok\ntrue\nok\n"
                          "ok\nzwei\nok\n"
                          "ok\n12\nok\n"
                          "ok\nMotor\nGetriebe\n  Kolben\nok\n"
                          "ok\nok\n");
    EXPECT_EQ(answer, QDialog::Accepted);
    EXPECT_EQ(form.tree.currentItem()->parent(), form.tree.topLevelItem(1));
}

TEST(Script, SeesTheErrorsThatPeopleSee)
{
    Form form;
    // The form connected its own slot first, so it is closed already when this one throws, and
    // "windows" finds nothing once the message is confirmed.
    QObject::connect(&form.accept, &QPushButton::clicked, [] { throw CVException(u"Die Datei fehlt"_s); });
    form.show();
    InstallUserWindows(nullptr);
    const Outcome run = RunScript("click ButtonOK\nget LabelInstruction\nclick OK\nwindows\n", {});
    // Later tests must not inherit the windows installed above.
    UserInteraction::Install(nullptr);
    EXPECT_EQ(run.output, "ok\nDie Datei fehlt\nok\nok\nok\n");
}

TEST(Script, HoldsTheNextLineWhileTheProgramIsBusy)
{
    QWidget window;
    window.setObjectName(u"Window"_s);
    window.show();
    const Outcome run = RunScript("run\nwindows\n", [&] {
        QElapsedTimer time;
        time.start();
        // Events are processed all the while, so the runner has its chance to go on too early. The
        // title is set only after the loop; an early "windows" would print it empty.
        while (time.elapsed() < 50) // as a long run does that shows its progress
            QCoreApplication::processEvents(QEventLoop::AllEvents);
        window.setWindowTitle(u"finished"_s);
    });
    EXPECT_EQ(run.output, "done\nok\nWindow: finished\nok\n");
}

TEST(Script, ReachesOnlyWhatAPersonCan)
{
    Form form;
    form.edit.setEnabled(false);
    form.show();
    const auto ask = [] { QMessageBox::information(nullptr, {}, u"Fertig?"_s); };
    EXPECT_EQ(RunScript("click Edit\n", {}).output, "error: \"Edit\" is disabled\n");
    // ButtonOK is enabled and visible, but the message box is modal and has to be answered before
    // it.
    EXPECT_EQ(RunScript("run\nclick ButtonOK\n", ask).output,
              "ok\nerror: the window QMessageBox waits for an answer first: Fertig?\n");
    form.list.hide();
    // The list still exists as an object; being hidden is enough for the wait to run out.
    EXPECT_EQ(RunScript("wait 1 List", {}).output, "error: no open window shows \"List\"\n");
}
