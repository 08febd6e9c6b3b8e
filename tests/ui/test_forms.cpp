/*
 * Builds small real windows and drives them with key presses and clicks to check forms, button
 * panels, the wizard, the theme colours and the form helpers. A modal window blocks its caller, so
 * what is to happen inside it is queued with WhenModal or PressWhenModal before ShowModal is
 * called. In the same way a message is announced to ScriptedUser before the step that brings it
 * up. Objects on the stack are declared after their owners, so that they are destroyed first.
 */
#include "ui/dialog_frame.h"
#include "ui/edit_helpers.h"
#include "ui/form_helpers.h"
#include "ui/program_colors.h"
#include "ui/value_edits.h"
#include "ui/wizard_form.h"

#include "support/modal_window.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include <QtTest/QTest>
#include <gtest/gtest.h>

namespace
{
// Both controls are children of the panel and not of the form, so they move with the panel when it
// is embedded in another window.
class Page : public TVakForm
{
public:
    explicit Page(QObject *owner = nullptr) : TVakForm(owner)
    {
        auto *panel = new QWidget;
        edit = new QLineEdit(panel);
        start = new QPushButton(panel);
        // Return in the edit has to click this button even while the panel lies in a plain
        // QWidget, which has no default buttons of its own.
        start->setDefault(true);
        SetMainPanel(panel);
    }

    QLineEdit *edit;
    QPushButton *start;
};

// A form that says what it hears.
class Listener : public TVakForm
{
public:
    Listener(QObject *owner, QStringList &heard, const QString &name) : TVakForm(owner), m_heard(heard)
    {
        setObjectName(name);
    }
    void DatabaseChanged() override
    {
        // Noted before the callback runs, so a form whose callback throws is still in the list.
        m_heard << objectName();
        if (OnDatabaseChanged)
            OnDatabaseChanged();
    }

    // May stay empty, in which case the form only notes its name.
    std::function<void()> OnDatabaseChanged;

private:
    // Shared by several listeners and held by reference, so the list must outlive them. The order
    // of its entries is the order in which the forms were told.
    QStringList &m_heard;
};

// The smallest dialog with a button panel. Its line edit gives the tests a field that findChild
// can reach.
class ButtonForm : public TCVForm
{
public:
    explicit ButtonForm(TCVDialogStyle style = dsDialog,
                        std::initializer_list<TCVButtonType> visible = {btOK, btAbbrechen})
        : panel(new TCVButtonPanel(style, visible))
    {
        LayOutDialog(this, nullptr, panel)->addWidget(new QLineEdit);
        // Comes after the contents are in the layout, as in the wizard further down.
        PrepareLayout();
    }

    TCVButtonPanel *panel;
};
} // namespace

// The chain of owners is main, component, plainForm, form. Nothing between main and form was given
// a configuration, so the lookup has to climb past a plain QObject and a TCVForm.
TEST(Forms, FindTheSharedObjectsThroughTheirOwners)
{
    TVakConfigExe shared;
    TVakConfigExe own;
    TVakForm main;
    main.SetConfig(&shared);
    // A child on the stack must die before its parent, or the parent would delete it. Declaring it
    // later ensures that.
    QObject component(&main);
    TCVForm plainForm(&component);
    TVakForm form(&plainForm);
    EXPECT_EQ(&form.GetConfig(), &shared);
    form.SetConfig(&own);
    EXPECT_EQ(&form.GetConfig(), &own);
    // This lookup starts above the form, so it still yields the shared object after the form got
    // its own.
    EXPECT_EQ(&form.GetOwnerConfig(), &shared);
    // Nobody in the chain has a database. Asking for it throws, while the question about a second
    // one is simply answered with no.
    EXPECT_THROW(form.GetDbs(), CVException);
    EXPECT_FALSE(form.HasSecondDbs());
}

TEST(Forms, GoWithTheirOwner)
{
    auto owner = std::make_unique<QObject>();
    // QPointer turns null when its object is destroyed, so it shows whether the owner deleted the
    // form without touching freed memory.
    const QPointer<TVakForm> form = new TVakForm(owner.get());
    owner.reset();
    EXPECT_FALSE(form);
}

// Follows one panel from its form into a host, back again when the host dies, and into a second
// window that outlives the form.
TEST(Forms, ShowTheirPanelInOtherWindows)
{
    TVakConfigExe config;
    TVakForm main;
    main.SetConfig(&config);
    auto page = std::make_unique<Page>(&main);
    auto host = std::make_unique<QWidget>();
    host->resize(300, 200);
    page->EmbedInto(host.get());
    host->show();
    EXPECT_TRUE(page->edit->isVisible());
    // The panel fills its host, here 300 by 200, without a layout being set on the host.
    EXPECT_EQ(page->GetMainPanel()->size(), host->size());
    // What is in the panel still belongs to the form.
    EXPECT_EQ(&TVakForm(page->edit).GetConfig(), &config);
    int started = 0;
    QObject::connect(page->start, &QPushButton::clicked, [&] { ++started; });
    QTest::keyClick(page->edit, Qt::Key_Return);
    EXPECT_EQ(started, 1);

    // The host must not take the panel with it. The edit is used right afterwards, and its window
    // is the page again.
    host.reset();
    EXPECT_EQ(page->edit->window(), page.get());

    QWidget other;
    page->EmbedInto(&other);
    // The other way round the panel goes with its form, so the window that showed it is left
    // without the edit.
    page.reset();
    EXPECT_TRUE(other.findChildren<QLineEdit *>().isEmpty());
}

// The walk over the owned forms has to survive that a form not yet visited is deleted, and that
// one of the visited forms throws.
TEST(Forms, HearOfChangesWhileOthersClose)
{
    QStringList heard;
    TVakForm main;
    Listener first(&main, heard, u"first"_s);
    // On the heap because the callback of first deletes it during the walk.
    auto *closed = new Listener(&main, heard, u"closed"_s);
    Listener nested(&first, heard, u"nested"_s);
    // Has no owner, so a walk that starts at main must not reach it.
    Listener foreign(nullptr, heard, u"foreign"_s);
    first.OnDatabaseChanged = [&] {
        delete closed;
        throw CVException(u"Die Verbindung ist unterbrochen"_s);
    };
    const auto tell = [](TVakForm &form) {
        form.DatabaseChanged();
        return true;
    };
    ScriptedUser user;
    // The exception does not end the walk. Its text is shown as a message and nested, which comes
    // after first, is still told.
    user.Expect(u"unterbrochen"_s);
    main.ForEachOwnedForm(tell);
    EXPECT_EQ(heard, (QStringList{u"first"_s, u"nested"_s}));

    heard.clear();
    // Returning false ends the walk.
    const auto stopAtNested = [&](TVakForm &form) {
        heard << form.objectName();
        return form.objectName() != "nested"_L1;
    };
    // Nested was made after first and comes before it in this order. The walk ends there, so the
    // list holds one name.
    main.ForEachOwnedForm(stopAtNested, TVakForm::NewestFirst);
    EXPECT_EQ(heard, QStringList(u"nested"_s));
}

// Return means OK and gives true, while Escape and closing the window both count as cancelling and
// give false.
TEST(Forms, CloseWithTheKeysThatPeopleExpect)
{
    ButtonForm form;
    PressWhenModal(Qt::Key_Return);
    EXPECT_TRUE(form.ShowModal());
    PressWhenModal(Qt::Key_Escape);
    EXPECT_FALSE(form.ShowModal());

    WhenModal([](QDialog &window) { window.close(); });
    EXPECT_FALSE(form.ShowModal());

    int cancelled = 0;
    // With a handler set, Escape runs the handler and the form stays open.
    form.panel->OnClickAbbrechen = [&] { ++cancelled; };
    form.show();
    QTest::keyClick(&form, Qt::Key_Escape);
    EXPECT_EQ(cancelled, 1);
    // A disabled cancel button blocks Escape as well as close(), so the count stays at 1 and the
    // form stays visible.
    form.panel->GetButton(btAbbrechen)->setEnabled(false);
    QTest::keyClick(&form, Qt::Key_Escape);
    form.close();
    EXPECT_TRUE(form.isVisible());
    EXPECT_EQ(cancelled, 1);
}

TEST(Forms, AskBeforeTheyLoseWhatWasEntered)
{
    class EditForm : public ButtonForm
    {
    public:
        EditForm()
        {
            // From here on closing with changed input asks first. The pages added below must be
            // covered too, although they come later.
            AskBeforeLoss();
            pages->addWidget(new QCheckBox);
            pages->addWidget(new QListWidget);
            layout()->addWidget(pages);
        }

        // This initialiser runs before the constructor's body, so the stack exists when the body
        // fills it. It has no parent until the layout takes it.
        QStackedWidget *const pages = new QStackedWidget;
    };
    const QString question = u"Sollen die Änderungen verworfen werden?"_s;
    EditForm form;
    auto &text = *form.findChild<QLineEdit *>();
    text.setText(u"before"_s); // by whoever shows it
    ScriptedUser user;
    // First showing: turning a page is not input, so Escape closes without a question and the list
    // of shown messages stays empty.
    WhenModal([&](QDialog &window) {
        form.pages->setCurrentIndex(1);
        QTest::keyClick(&window, Qt::Key_Escape); // nothing was entered
    });
    EXPECT_FALSE(form.ShowModal());
    EXPECT_EQ(user.shown, QStringList());

    // Second showing: answering No keeps the window open, whether it was Escape or close() that
    // asked. The last question is answered with Yes and lets the window go.
    WhenModal([&](QDialog &window) {
        text.setText(u"after"_s);
        user.Expect(question, mbNo);
        QTest::keyClick(&window, Qt::Key_Escape);
        EXPECT_TRUE(window.isVisible());
        user.Expect(question, mbNo);
        window.close();
        EXPECT_TRUE(window.isVisible());
        // The text is back at its starting value, so the check box alone differs when the question
        // comes for the third time. Its page is hidden because the first showing left the stack at
        // index 1.
        text.setText(u"before"_s);
        form.findChild<QCheckBox *>()->setChecked(true); // on the page that is not seen
        user.Expect(question, mbYes);
        QTest::keyClick(&window, Qt::Key_Escape);
    });
    EXPECT_FALSE(form.ShowModal());
}

// Qt does not support exceptions that leave a slot, so what a click handler throws must become a
// message before it gets back to Qt.
TEST(Forms, ShowWhatTheirButtonsRaise)
{
    ButtonForm form;
    form.panel->OnClickOk = [] { throw CVException(u"Der Name fehlt"_s); };
    ScriptedUser user;
    user.Expect(u"Der Name fehlt"_s);
    // The form is not shown. click() works on a hidden button too, as long as it is enabled.
    form.panel->GetButton(btOK)->click();
}

// The caller names the buttons as Ende, Weiter, Zurueck but sees Ende, Zurueck, Weiter: the panel
// decides the order, and the list decides just which ones are visible.
TEST(ButtonPanel, KeepsTheOrderOfItsButtons)
{
    ButtonForm form(dsWizard, {btEnde, btWeiter, btZurueck});
    // A wizard panel has no OK button, so the lookup gives null. The start button exists although
    // it was not in the visible list.
    EXPECT_EQ(form.panel->GetButton(btOK), nullptr);
    ASSERT_TRUE(form.panel->GetButton(btStarten));
    EXPECT_TRUE(form.panel->AddCustomButton(u"btnSave"_s, u"Speichern"_s));
    EXPECT_TRUE(form.panel->AddCustomButton(u"btnHelp"_s, u"Hilfe"_s));
    // A name that is taken already gives null instead of a second button.
    EXPECT_EQ(form.panel->AddCustomButton(u"btnSave"_s, u"Speichern"_s), nullptr);

    // Reads the order from the screen. The map is keyed by the x position and so sorts the names
    // from left to right, and processEvents lets the layout place the buttons before they are
    // measured.
    const auto shownFromLeft = [&] {
        form.show();
        QCoreApplication::processEvents();
        std::map<int, QString> names;
        for (const auto *button : form.panel->findChildren<QPushButton *>()) {
            if (button->isVisible())
                names[button->x()] = button->objectName();
        }
        QStringList order;
        for (const auto &[x, name] : names)
            order << name;
        return order;
    };
    EXPECT_EQ(shownFromLeft(),
              (QStringList{u"btnHelp"_s, u"btnSave"_s, u"btnEnde"_s, u"btnZurueck"_s, u"btnWeiter"_s}));
    // On the right the custom button added last stands leftmost, so Help comes before Save. On the
    // left they stand in the order in which they were added.
    form.panel->SetCustomButtonsLeft(true);
    form.panel->SetButtonsVisible({btSchliessen});
    EXPECT_EQ(shownFromLeft(), (QStringList{u"btnSave"_s, u"btnHelp"_s, u"btnSchliessen"_s}));
}

// Return must leave the field before it clicks OK, because the exit handler may find the input
// wrong and disable the button. For "wrong" the list therefore lacks the OK, and for "good" it
// holds the text first and the OK after it.
TEST(ButtonPanel, LeavesTheFieldInWhichEnterIsPressed)
{
    ButtonForm form(dsDialog, {btOK, btAbbrechen});
    auto *edit = new TextFieldEdit;
    form.layout()->addWidget(edit);
    QStringList heard;
    bool isGood = false;
    edit->OnExit = [&] {
        heard << edit->GetText();
        form.panel->GetButton(btOK)->setEnabled(isGood);
    };
    form.panel->OnClickOk = [&] { heard << u"OK"_s; };
    form.show();
    // Focus changes reach the widgets just in an active window, and OnExit depends on them.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    const auto type = [&](const QString &text) {
        edit->SetText(text);
        edit->setFocus();
        QTest::keyClick(form.focusWidget(), Qt::Key_Return);
    };
    type(u"wrong"_s);
    EXPECT_EQ(heard, QStringList(u"wrong"_s));
    isGood = true;
    // The exit handler disabled the button in the first round, so it has to be enabled again
    // before Return can reach it.
    form.panel->GetButton(btOK)->setEnabled(true);
    type(u"good"_s);
    EXPECT_EQ(heard, (QStringList{u"wrong"_s, u"good"_s, u"OK"_s}));
}

// Goes from the first page to the run with a refused step, a skipped page, a cancelled run and a
// failure on the way.
TEST(Wizard, LeadsThroughItsPagesToTheRun)
{
    class Wizard : public WizardForm
    {
    public:
        Wizard()
        {
            for (const QString &name : {u"eins"_s, u"zwei"_s, u"drei"_s, u"Ausführung"_s})
                AddPage(name, name, new QWidget);
            PrepareLayout();
            ShowPage(0);
        }
        // While this gives false, the button for the next page leaves the wizard where it is.
        bool CheckPage() override { return valid; }
        // Page 1, "zwei", is left out, so the step from "eins" leads to "drei".
        bool IsPageNeeded(int page) const override { return page != 1; }
        QPushButton *Button(TCVButtonType type) const { return Buttons().GetButton(type); }
        QString Caption() const { return Title().GetCaption(); }

        bool valid = false;
        // Must be set before the run starts, since calling an empty std::function throws
        // std::bad_function_call.
        std::function<void()> run;

    protected:
        void Run() override { run(); }
    };

    Wizard wizard;
    wizard.show();
    EXPECT_FALSE(wizard.Button(btZurueck)->isEnabled());
    wizard.Button(btWeiter)->click();
    EXPECT_EQ(wizard.Caption(), u"eins"_s);
    wizard.valid = true;
    QTest::keyClick(&wizard, Qt::Key_Return);
    EXPECT_EQ(wizard.Caption(), u"drei"_s);
    // This is the last page before the run. There is nothing to go on to, and the next Return
    // starts the run.
    EXPECT_FALSE(wizard.Button(btWeiter)->isEnabled());

    bool cancelled = false;
    // During the run Escape does not close the window but sets what Cancelled() reports, and the
    // run itself has to look at that.
    wizard.run = [&] {
        EXPECT_EQ(wizard.Caption(), u"Ausführung"_s);
        EXPECT_FALSE(wizard.Button(btSchliessen)->isVisible());
        QTest::keyClick(&wizard, Qt::Key_Escape);
        cancelled = wizard.Cancelled();
        throw CVException(u"Der Datenträger ist voll"_s);
    };
    ScriptedUser user;
    // A run that throws ends with a message and an open wizard. Escape closes it once nothing is
    // running any more.
    user.Expect(u"voll"_s);
    QTest::keyClick(&wizard, Qt::Key_Return);
    EXPECT_TRUE(cancelled);
    EXPECT_TRUE(wizard.isVisible());
    QTest::keyClick(&wizard, Qt::Key_Escape);
    EXPECT_FALSE(wizard.isVisible());
}

TEST(FormHelpers, GiveTheMinimisedProgramAnotherTitle)
{
    QWidget window;
    window.setWindowTitle(u"Katalog"_s);
    SetMainWindow(&window);
    window.show();
    // The window is not minimised yet, so this call must leave its title alone.
    SetApplicationTitleWhenMinimized(u"50 %"_s);
    EXPECT_EQ(window.windowTitle(), u"Katalog"_s);
    window.showMinimized();
    SetApplicationTitleWhenMinimized(u"50 %"_s);
    // The second call must not take "50 %" for the title that is to come back later.
    SetApplicationTitleWhenMinimized(u"60 %"_s);
    EXPECT_EQ(window.windowTitle(), u"60 %"_s);
    window.showNormal();
    // Deferred deletions wait for an event loop, and none runs here. They are delivered by hand
    // before the title is checked.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(window.windowTitle(), u"Katalog"_s);
    // The window is a local, so the pointer to it must be taken back before it goes.
    SetMainWindow(nullptr);
}

TEST(EditHelpers, NameTheFilesThatAreMissing)
{
    const StoredTempDir folder;
    TCVMultiFileEdit edit;
    ScriptedUser user;
    // An empty selection brings up this message if files are required, and passes silently if they
    // are not.
    user.Expect(u"mindestens eine Datei"_s);
    EXPECT_FALSE(CheckFileSelection(edit, true));
    EXPECT_TRUE(CheckFileSelection(edit, false));
    const QString missing = folder.Path(u"missing.txt"_s);
    edit.SetFiles({folder.Write(u"there.txt"_s), missing});
    // The message names the missing file after a blank line and leaves out the one that exists.
    user.Expect(u"gefunden:\r\n\r\n"_s + missing);
    EXPECT_FALSE(CheckFileSelection(edit, true));
    edit.SetFiles({folder.Path(u"there.txt"_s)});
    EXPECT_TRUE(CheckFileSelection(edit, true));
}

// The numbers in the file are decimal with red in the lowest byte: 3368601 is 0x336699, which
// means red 0x99, green 0x66 and blue 0x33, and 255 is pure red.
TEST(Theme, ChangesTheColoursItNames)
{
    // Applying a theme changes the palette of the whole application, so the old one is kept for
    // comparing and for putting it back.
    const QPalette palette = QApplication::palette();
    const StoredTempDir folder;
    ApplyTheme(folder.Write(u"CVTheme.ini"_s, "[Colormap]\r\nCOLOR_BTNFACE=3368601\r\nCOLOR_THEMEMAIN=255\r\n"));
    EXPECT_EQ(GetProgramColor(COLOR_BTNFACE), QColor(0x99, 0x66, 0x33));
    // With 0xFF in its top byte the value is a reference to a system colour. Its low byte is 15,
    // the index of COLOR_BTNFACE in the Windows API.
    EXPECT_EQ(ResolveColor(TColor(0xFF00000F)), QColor(0x99, 0x66, 0x33));
    EXPECT_EQ(QApplication::palette().color(QPalette::Window), QColor(0x99, 0x66, 0x33));
    // The file does not name this colour, so it keeps its default.
    EXPECT_EQ(GetProgramColor(COLOR_WINDOW), palette.color(QPalette::Base));
    EXPECT_EQ(GetProgramColor(COLOR_THEMEMAIN), QColor(Qt::red));
    QApplication::setPalette(palette);
    const QColor own(0x00, 0x38, 0x71);
    // Without a file the colours of the theme before must not linger: the red gives way to the
    // program's own colour.
    ApplyTheme(folder.Path(u"missing.ini"_s));
    EXPECT_EQ(GetProgramColor(COLOR_THEMEMAIN), own);

    // By people: names in other letters, and what is no colour.
    ApplyTheme(folder.Write(u"CVTheme.ini"_s, "[colormap]\r\ncolor_highlight2=255\r\nCOLOR_THEMEMAIN=blue\r\n"
                                              "COLOR_BTNFACE=#336699\r\nCOLOR_WINDOW=-16777016\r\n"));
    EXPECT_EQ(GetProgramColor(COLOR_HIGHLIGHT2), QColor(Qt::red));
    // The values "blue" and "#336699" are no decimal numbers, and -16777016 is 0xFF0000C8, a
    // reference with index 200 instead of a colour. They leave the defaults as they were.
    EXPECT_EQ(GetProgramColor(COLOR_THEMEMAIN), own);
    for (const auto role : {QPalette::Window, QPalette::Base})
        EXPECT_EQ(QApplication::palette().color(role), palette.color(role));
    folder.Write(u"CVTheme.ini"_s, "[Colormap]\r\nCOLOR_THEMEMAIN=255\r\n");
    // The name has to exist while reading it fails, which is a different case from the missing
    // file above. The link needs the /proc of Linux.
    ASSERT_TRUE(QFile::remove(folder.Native(u"CVTheme.ini"_s)));
    ASSERT_TRUE(QFile::link(u"/proc/self/mem"_s, folder.Native(u"CVTheme.ini"_s))); // nobody can read it
    ApplyTheme(folder.Path(u"CVTheme.ini"_s));
    EXPECT_EQ(GetProgramColor(COLOR_THEMEMAIN), own);
}

TEST(FormHelpers, SortTabStopsByRows)
{
    // In the order of their making: lower right, lower left, a box above with two fields, upper left.
    QWidget form;
    // The name goes to the inner line, because that is the widget that holds the focus.
    const auto add = [](QWidget *parent, const QString &name, const QRect &place) {
        auto *edit = new PathEdit(PathEdit::File, parent);
        edit->GetLine().setObjectName(name);
        edit->setGeometry(place);
    };
    form.resize(400, 200);
    add(&form, u"5"_s, {200, 100, 100, 20});
    // Lies 5 pixels lower than "5" but overlaps it, so both count as one row and the left one
    // comes first.
    add(&form, u"4"_s, {0, 105, 100, 20});
    auto *box = new QGroupBox(&form);
    box->setGeometry(200, 0, 200, 60);
    add(box, u"3"_s, {100, 10, 50, 20});
    add(box, u"2"_s, {0, 10, 50, 20});
    add(&form, u"1"_s, {0, 20, 100, 20});
    SortTabOrderByPosition(&form);

    form.show();
    QString order;
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Backtab}) {
        for (int i = 0; i < 6; ++i) {
            order += form.focusWidget()->objectName();
            QTest::keyClick(form.focusWidget(), key);
        }
    }
    // Six steps forward give 123451 and leave the focus on 2. Six steps back from there give
    // 215432.
    EXPECT_EQ(order, u"123451215432"_s);
}

TEST(FormHelpers, LetTabGoFromTheTabsToTheirPage)
{
    QWidget form;
    auto *layout = new QVBoxLayout(&form);
    auto *pages = new QTabWidget;
    for (const QString &name : {u"1"_s, u"2"_s}) {
        auto *page = new QWidget;
        auto *edit = new PathEdit(PathEdit::File);
        edit->GetLine().setObjectName(name);
        (new QVBoxLayout(page))->addWidget(edit);
        pages->addTab(page, name);
    }
    pages->tabBar()->setObjectName(u"t"_s);
    auto *last = new QLineEdit;
    last->setObjectName(u"e"_s);
    layout->addWidget(pages);
    layout->addWidget(last);
    SortTabOrderByPosition(&form);

    QMainWindow window;
    window.setCentralWidget(&form);
    window.show();
    QString order;
    // The trace is t, 1, e, t, then 2, e, t. At i == 3 Tab has just moved the focus to the first
    // page when the second one is chosen, so the next name is 2.
    pages->tabBar()->setFocus();
    for (int i = 0; i < 7; ++i) {
        order += window.focusWidget()->objectName();
        QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
        if (i == 3)
            pages->setCurrentIndex(1);
    }
    EXPECT_EQ(order, u"t1et2et"_s);
    // The main window owns its central widget and would delete it, but the form is on the stack.
    window.takeCentralWidget();
}

// The page has no configuration of its own and writes to the one of the form that owns it. A
// change in the page also marks its owner as changed.
TEST(OptionForms, SaveInOneGo)
{
    class Options : public TPelmarOptForm
    {
    public:
        using TPelmarOptForm::TPelmarOptForm;
        bool CanSave() override { return canSave; }
        bool canSave = true;

    protected:
        void DoSave() override { GetConfig().WriteString(u"USER\\Name"_s, u"Motor"_s); }
    };

    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true);
    Options outer;
    outer.SetConfig(&config);
    Options page(&outer);
    page.SetChanged(true);
    EXPECT_TRUE(outer.GetChanged());
    // When CanSave refuses, Save gives false and DoSave must not have written anything.
    page.canSave = false;
    EXPECT_FALSE(page.Save());
    EXPECT_FALSE(config.KeyExists(u"USER\\Name"_s));
    page.canSave = true;
    EXPECT_TRUE(page.Save());
    EXPECT_EQ(config.ReadString(u"USER\\Name"_s), u"Motor"_s);
}
