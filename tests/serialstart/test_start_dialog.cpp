/*
 * Works the start dialogs by keys and mouse and gathers what reaches the host in one list of
 * events. The fixture ties both the StartCatalogue callback and the host log to that list, so
 * opening a machine normally leaves a "start" line followed by an "E" line. Filter values are read
 * back from the stored configuration to see what a start has saved. The last test puts LogPage in
 * place of the product pages; it records the calls it gets in the same list, which shows the order
 * in which TFormMultiPageStart drives its pages.
 */
#include "catalog/document_links.h"
#include "hostlink/host_link.h"
#include "serialstart/customer_start_form.h"

#include "support/file_size_limit.h"
#include "support/scripted_user.h"

#include "support/sample_forms.h"

#include <QTest>

namespace
{
// Outside the fixture because the callback, which captures nothing, and the pages write to it too.
// It outlives a test, so the fixture empties it at the start.
QStringList events; // in their order

class StartDialog : public SampleForms
{
protected:
    StartDialog()
    {
        events.clear();
        GetHostLink().procedures.Set(HostCallback::StartCatalogue, [](const THostStartRecord *start) {
            EXPECT_EQ(start->size, 24);
            EXPECT_EQ(start->nodeVersion, nullptr);
            events << u"start "_s + QString::fromUtf16(start->node);
        });
        window.resize(900, 600);
        window.show();
    }
    // The host link outlives the fixture, so the callbacks set here are taken out again for the
    // tests that follow.
    ~StartDialog() override { GetHostLink().procedures = {}; }

    // The dialog is shown inside the window of the fixture. Pending events are handled before
    // returning, as the tests go on with the focused widget at once.
    void Show(StartFormClass formClass = TFormBrannokStartDlgEinstiegMain::New)
    {
        ShowStartDialog(owner, formClass, {.parent = &window});
        QApplication::processEvents();
    }
    template <typename Widget = QWidget>
    Widget *Find(const QString &name)
    {
        return window.findChild<Widget *>(name);
    }
    // Tells an inactive criterion by a word of its own, because an empty list already means an
    // active one without values.
    QStringList FilterValues(const QString &name)
    {
        TVakFilter filter;
        filter.LoadFromConfig(config, nullptr);
        const TVakFilterTyp *criterion = filter.FindByName(name);
        return criterion->FilterAktiv ? criterion->FilterValue : QStringList(u"inactive"_s);
    }

    HostLog log{events};
    QWidget window;
};
} // namespace

TEST_F(StartDialog, OpensAMachineByItsNumberAndShowsOnlyWhatFitsIt)
{
    config.WriteString(u"USER\\DokuSprache"_s, u"FR"_s);
    Show();
    auto *start = Find<QPushButton>(u"Btn_start_Ser"_s);
    // The number is typed with a hyphen and opens HL.25, so the spelling need not match the stored
    // one. It is enough for a start before a serial number is given.
    QTest::keyClicks(window.focusWidget(), u"HL-25"_s);
    EXPECT_TRUE(start->isEnabled());
    QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
    // With this serial number the button is disabled, and Return in the field must not get round
    // that.
    QTest::keyClicks(window.focusWidget(), u"12345"_s);
    EXPECT_FALSE(start->isEnabled());
    QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(events, QStringList());
    // Setting the property by name empties the focused field without knowing its class.
    window.focusWidget()->setProperty("text", {});
    QTest::keyClicks(window.focusWidget(), u"345"_s);
    QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(events, QStringList({u"start HL.25"_s, u"E\tHL.25\t\t\t"_s}));
    EXPECT_EQ(FilterValues(u"Seriennummer"_s), QStringList(u"345"_s));

    // The same from the tables alone.
    const QString fits = u" 345 between cast(coalesce(nullif(K_SERIEVON, ''), '0') as int)"
                         " and cast(coalesce(nullif(K_SERIEBIS, ''), '9999') as int)"_s;
    // An empty lower bound counts as 0 and an empty upper one as 9999, so an entry without bounds
    // fits 345, while one that begins at 400 doesn't.
    QStringList shown;
    for (const QString &module : Select(u"select distinct K_VARI from KATALOG"_s)) {
        QString level;
        TVakRecords entries;
        database.ReadStuecklisteRecords(level, entries, true, false, {module});
        for (const TVakRecord &entry : entries)
            shown << module + u'/' + entry.Value(u"K_LFDNR"_s);
    }
    QStringList expected = Select(u"select K_VARI || '/' || K_LFDNR from KATALOG where K_VARI <> K_SACH and"_s + fits);
    // Both sides are sorted because one is gathered module by module and the other comes in the
    // order of the query.
    shown.sort();
    expected.sort();
    EXPECT_EQ(shown, expected);
    // Makes sure that the serial number leaves something out; otherwise a filter without effect
    // would pass the comparison above.
    EXPECT_LT(expected.size(), Select(u"select K_VARI from KATALOG where K_VARI <> K_SACH"_s).size());

    shown.clear();
    for (const QString &chapter : Select(u"select distinct K_KNOTEN from KAPITEL where K_SPRACH = 'FR'"_s)) {
        for (const TVakRecord &entry : ReadChapterEntries(database, u"FR"_s, {chapter}, true))
            shown << chapter + u'/' + entry.Value(u"K_LFDNR"_s);
    }
    // Besides the range, entries for a fallback language are expected just for EN or where none is
    // given.
    expected = Select(u"select K_KNOTEN || '/' || K_LFDNR from KAPITEL where K_SPRACH = 'FR'"
                      " and coalesce(K_FALLBACKSPRACHE, '') in ('', 'EN') and"_s +
                      fits);
    shown.sort();
    expected.sort();
    EXPECT_EQ(shown, expected);
    EXPECT_LT(expected.size(), Select(u"select K_KNOTEN from KAPITEL where K_SPRACH = 'FR'"_s).size());
}

TEST_F(StartDialog, OpensAMachineOfTheHierarchy)
{
    Show();
    QTest::keyClicks(window.focusWidget(), u"HL20"_s);
    Find(u"lbxCompany"_s)->setFocus();
    EXPECT_FALSE(Find(u"Btn_start_Ser"_s)->isEnabled()); // the number has gone
    // Each key goes to the widget that has the focus at that moment, so a Tab in the list changes
    // where the next key arrives.
    const auto press = [this](std::initializer_list<Qt::Key> keys) {
        for (Qt::Key key : keys)
            QTest::keyClick(window.focusWidget(), key);
    };
    press({Qt::Key_Down});
    EXPECT_TRUE(Find(u"lbxCompany"_s)->hasFocus());
    const auto *types = Find<QListWidget>(u"lbxType"_s);
    ASSERT_EQ(types->count(), 1);
    EXPECT_TRUE(types->item(0)->isSelected()); // there is no other
    EXPECT_EQ(Find<QListWidget>(u"lbxGroup"_s)->count(), 2);
    EXPECT_FALSE(Find(u"btn_start_man"_s)->isEnabled());
    const auto picture = [this] { return Find(u"ImgPic"_s)->grab().toImage(); };
    const QImage ofType = picture();
    // The focus also comes back when a menu closes. That must not change the picture, which still
    // belongs to the type selected on its own.
    QFocusEvent fromMenu(QEvent::FocusIn, Qt::PopupFocusReason);
    QApplication::sendEvent(Find(u"lbxCompany"_s), &fromMenu);
    EXPECT_EQ(picture(), ofType);
    // Moves on to the groups and picks the first. It can't be opened itself, so Return starts
    // nothing; the next Down reaches an entry that can.
    press({Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Down, Qt::Key_Return});
    EXPECT_EQ(events, QStringList()); // a group of products
    press({Qt::Key_Down});
    EXPECT_TRUE(Find(u"btn_start_man"_s)->isEnabled());
    EXPECT_NE(picture(), ofType);
    // Going back a list shows the picture of the type again, though the selection further on
    // remains.
    press({Qt::Key_Backtab});
    EXPECT_EQ(picture(), ofType);
    press({Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Return});
    EXPECT_EQ(events, QStringList({u"start RL.40"_s, u"E\tRL.40\t\t\t"_s}));
    EXPECT_EQ(FilterValues(u"Anwendung"_s), QStringList(u"BA"_s));
    EXPECT_EQ(FilterValues(u"Seriennummer"_s), QStringList(u"inactive"_s));

    const auto *series = Find<QListWidget>(u"lbxSeries"_s);
    // The rectangle is in coordinates of the viewport, so the clicks are sent there and not to the
    // list itself.
    const QPoint first = series->visualItemRect(series->item(0)).center();
    QTest::mouseClick(series->viewport(), Qt::LeftButton, {}, first);
    // A single click just selects. The double click adds the two lines of another start, which
    // makes four.
    EXPECT_EQ(events.size(), 2);
    QTest::mouseDClick(series->viewport(), Qt::LeftButton, {}, first);
    EXPECT_EQ(events.size(), 4);
}

TEST_F(StartDialog, OffersWhatANewFilterShows)
{
    Show();
    Find<QListWidget>(u"lbxCompany"_s)->setCurrentRow(0);
    auto *groups = Find<QListWidget>(u"lbxGroup"_s);
    auto *series = Find<QListWidget>(u"lbxSeries"_s);
    groups->setCurrentRow(0);
    series->setCurrentRow(1);
    const int count = series->count();
    // Tells the forms of the owner that the filter has changed; returning true carries on to the
    // next form. The events are handled afterwards so that the lists are up to date for the
    // checks.
    const auto tellForms = [this] {
        owner.ForEachOwnedForm([](TVakForm &form) {
            form.FilterChanged(&form);
            return true;
        });
        QApplication::processEvents();
    };
    // Nothing has changed in the filter yet, so the lists and the selection must come through the
    // refresh as they were.
    tellForms();
    EXPECT_EQ(series->count(), count);
    EXPECT_TRUE(series->item(1)->isSelected());
    EXPECT_TRUE(Find(u"btn_start_man"_s)->isEnabled());

    AddFilter(u"U_PRODUCTS"_s, u"P_ANWENDUNG"_s, u"BA"_s);
    tellForms();
    // The group still has products and stays selected, but the selected series is filtered out,
    // and with it goes the machine to start.
    EXPECT_TRUE(groups->item(0)->isSelected());
    EXPECT_LT(series->count(), count);
    EXPECT_FALSE(Find(u"btn_start_man"_s)->isEnabled());
}

TEST_F(StartDialog, TellsOnceOfFilterFieldsThatAreMissing)
{
    config.DeleteKey(u"DATABASE\\TABLES\\KATALOG\\Felder\\K_SERIEBIS"_s);
    // The key was deleted directly, so whoever holds the fields of the table has to be told.
    config.NotifyChanged();
    Show();
    QTest::keyClicks(window.focusWidget(), u"HL20"_s);
    QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
    QTest::keyClicks(window.focusWidget(), u"345"_s);
    ScriptedUser user;
    // One message is scripted for two starts. Both go ahead without the missing field, leaving two
    // lines each.
    user.Expect(u"KATALOG.K_SERIEBIS"_s);
    for (int i = 0; i < 2; ++i)
        QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(events.size(), 4);
}

TEST_F(StartDialog, AFailureOfTheHostLeavesEverythingAsItWas)
{
    // Replaces the callback of the fixture. Its exception must end as a message to the user, with
    // no line in the log and the filter as it was.
    GetHostLink().procedures.Set(HostCallback::StartCatalogue,
                                 [](const THostStartRecord *) { throw std::runtime_error("no such window"); });
    Show();
    QTest::keyClicks(window.focusWidget(), u"HL20"_s);
    ScriptedUser user;
    user.Expect(u"no such window"_s);
    QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(events, QStringList());
    EXPECT_EQ(FilterValues(u"Seriennummer"_s), QStringList(u"inactive"_s));
}

TEST_F(StartDialog, OpensNoMachineWhoseFilterCannotBeSaved)
{
    Show();
    QTest::keyClicks(window.focusWidget(), u"HL20"_s);
    QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
    QTest::keyClicks(window.focusWidget(), u"345"_s);
    ScriptedUser user;
    user.Expect(u"catalogue.cvk"_s);
    {
        // The limit lasts for this one key, so that saving the filter fails during the start while
        // the checks below work under normal conditions. The message has to name the file.
        const FileSizeLimit full(100);
        QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    }
    EXPECT_EQ(events, QStringList());
    EXPECT_EQ(FilterValues(u"Seriennummer"_s), QStringList(u"inactive"_s));
}

namespace
{
// A page that does nothing but record its calls under its own name. Its panel is named after it as
// well, so that a test can find it in the window.
class LogPage : public TFormDetailStartFormBase
{
public:
    LogPage(QObject *owner, const QString &name) : TFormDetailStartFormBase(owner)
    {
        setObjectName(name);
        auto *panel = new QWidget;
        panel->setObjectName(u"panel"_s + name);
        SetMainPanel(panel);
    }
    using TFormDetailStartFormBase::DoStart;

    void SetStartParameters(const QString &parameter1, const QString &parameter2) override
    {
        Log(u"gets "_s + parameter1 + parameter2);
    }
    void SetPageActive(bool active) override { Log(active ? u"active"_s : u"inactive"_s); }
    void ReleasePage() override { Log(u"released"_s); }
    // A claims to have done the start itself, B doesn't. In the events an "E" line therefore
    // follows "B starts", while "A starts" is the last.
    bool StartSelected() override
    {
        Log(u"starts"_s);
        return objectName() == "A"_L1;
    }
    Target GetSelectedTarget() override { return {.node = {objectName()}}; }
    void FillFilter(TVakFilter &) override { Log(u"fills"_s); }
    void FillFilterExtra(TVakFilter &) override { Log(u"adds"_s); }

private:
    void Log(const QString &text) { events << objectName() + u' ' + text; }
};

class LogForm : public TFormMultiPageStart
{
public:
    explicit LogForm(QObject *owner) : TFormMultiPageStart(owner)
    {
        auto *panel = new QWidget;
        // The layout belongs to the panel and the pages to the form, so neither needs deleting
        // here.
        CreatePageControl(*new QVBoxLayout(panel));
        AddPage(new LogPage(this, u"A"_s), u"A"_s);
        AddPage(new LogPage(this, u"B"_s), u"B"_s);
        SetMainPanel(panel);
    }
    // Has the form that ShowStartDialog expects for creating a dialog.
    static TFormMultiPageStart *New(QObject *owner) { return new LogForm(owner); }

    void PagesChanged() override {}
};
} // namespace

TEST_F(StartDialog, DrivesItsPages)
{
    // Takes the events out while comparing, so each call sees just what has happened since the one
    // before.
    const auto expect = [](const QStringList &expected) { EXPECT_EQ(std::exchange(events, {}), expected); };
    THostStartDialogRecord request{.parent = &window, .parameter1 = u"1", .parameter2 = u"2"};
    ShowStartDialog(owner, LogForm::New, request);
    expect({u"A gets 12"_s, u"B gets 12"_s});
    EXPECT_TRUE(Find(u"panelA"_s)->isVisible());

    // Without a parent the dialog is put away: the pages become inactive before they are released,
    // and their panels leave the window.
    request.parent = nullptr;
    ShowStartDialog(owner, LogForm::New, request);
    expect({u"A inactive"_s, u"B inactive"_s, u"A released"_s, u"B released"_s});
    EXPECT_EQ(Find(u"panelA"_s), nullptr);

    // The size says how much of the record the host has filled. The parameter lies beyond 8 bytes
    // and is ignored, so the pages get the earlier "12" again.
    request = {.size = 8, .parent = &window, .parameter1 = u"3"}; // of an old host
    config.WriteString(u"USER\\DokuSprache"_s, u"EN"_s);
    ShowStartDialog(owner, LogForm::New, request);
    expect({u"A gets 12"_s, u"B gets 12"_s, u"A active"_s, u"B inactive"_s});
    EXPECT_TRUE(Find(u"panelA"_s)->isVisible());

    Find<QTabWidget>(u"PageControl"_s)->setCurrentIndex(1);
    expect({u"A inactive"_s, u"B active"_s});
    static_cast<LogPage *>(TVakForm::FindForm(Find(u"panelB"_s)))->DoStart();
    // The host is told first. Then the starting page fills the filter, the other one adds to it,
    // and the page is made inactive before it starts.
    expect({u"start B"_s, u"B fills"_s, u"A adds"_s, u"B inactive"_s, u"B starts"_s, u"E\t\t\t\t"_s});
    Find<QTabWidget>(u"PageControl"_s)->setCurrentIndex(0);
    events.clear();
    static_cast<LogPage *>(TVakForm::FindForm(Find(u"panelA"_s)))->DoStart();
    expect({u"start A"_s, u"A fills"_s, u"B adds"_s, u"A inactive"_s, u"A starts"_s});

    auto *form = owner.findChild<TFormMultiPageStart *>();
    // A change of the database releases the pages and gives them their parameters anew. Without a
    // connection they are released and get nothing.
    form->DatabaseChanged();
    expect({u"A released"_s, u"B released"_s, u"A gets 12"_s, u"B gets 12"_s});
    database.SetConnected(false);
    form->DatabaseChanged();
    expect({u"A released"_s, u"B released"_s});
}
