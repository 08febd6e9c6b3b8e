/*
 * Tests the viewer's filter dialog from the definition of a criterion to the values that are
 * stored and in force. A test writes criteria to the configuration, notifies the database, opens
 * the dialog and acts in it through a callback, then reads the configuration back. The kind of a
 * criterion and the way its values are offered decide which control is shown, so many tests run
 * through tables of both. The editor for lists of values is a second modal dialog and gets its
 * callback from within the first.
 */
#include "serialstart/filter_dialog.h"

#include "support/modal_window.h"
#include "support/scripted_user.h"

#include "base/host_services.h"
#include "support/sample_forms.h"
#include "ui/panels.h"
#include "ui/value_edits.h"

#include <QListView>
#include <QPushButton>
#include <QTest>

namespace
{
enum Control { Own, FixedList, EditableList }; // how the catalogue offers the values

class DisplayFilter : public SampleForms
{
protected:
    DisplayFilter()
    {
        // Makes the date format independent of the computer that runs the test. The typed dates
        // below, such as 1.2.2023, rely on it.
        config.WriteBool(u"VIEWER\\DateUseOsSettings"_s, false); // day.month.year
        InstallViewerFilterDialog();
    }
    // The dialog is registered in a static member, which outlives the fixture and would otherwise
    // still be set for later tests.
    ~DisplayFilter() override { TVakForm::ViewerFilterDialog = {}; }

    static TVakFilterTyp Criterion(const QString &name, FilterKind kind, Control control, const QStringList &selected,
                                   const QStringList &offered = {})
    {
        TVakFilterTyp criterion;
        criterion.Filtername = name;
        criterion.Art = kind;
        criterion.FilterAktiv = true;
        // FixedList sets the first flag and EditableList the second. Own sets neither, which
        // leaves the choice of the control to the dialog.
        criterion.FilterCombo = control == FixedList;
        criterion.FilterComboLookup = control == EditableList;
        criterion.FilterValue = selected;
        criterion.FilterPreValues = offered;
        // Sets are tested on a field of MAT, all other kinds on a field of KATALOG.
        const bool isSet = kind == fkEnumSetField;
        const QString field = isSet ? u"M_HINWEIS"_s : u"K_ANWENDUNG"_s;
        criterion.Filteritems.Add(
            {.Tabelle = isSet ? u"MAT"_s : u"KATALOG"_s, .Von = field, .Bis = field, .Art = quint8(kind)});
        return criterion;
    }
    void Define(std::initializer_list<TVakFilterTyp> criteria)
    {
        TVakFilter filter;
        for (const TVakFilterTyp &criterion : criteria)
            filter.Add(criterion);
        filter.SaveDefinitions(config);
        // The definitions are saved first and announced afterwards, so that the database takes
        // over the new criteria and not those of the case before.
        database.NotifyFilterChanged();
    }
    QStringList Stored(const QString &name = u"C"_s)
    {
        // Loads a fresh filter from the configuration, so the result shows what was really saved
        // and not what a dialog holds in memory. The criterion must exist, as the result of
        // FindByName is used unchecked.
        TVakFilter filter;
        filter.LoadFromConfig(config, nullptr);
        return filter.FindByName(name)->FilterValue;
    }

    // What the user does in the dialog, which is open then.
    void Edit(const std::function<void(QDialog &form)> &act)
    {
        // Has to be registered first, since EditViewerFilter returns only after the dialog is
        // closed.
        WhenModal(act);
        // Starts out empty. The tests look at the configuration and the database for the outcome,
        // not at this object.
        TVakFilter filter;
        owner.EditViewerFilter(filter);
    }
    static void Click(QDialog &form, const char *button) { Find<QPushButton>(form, QLatin1StringView(button)).click(); }
    // Types where that is possible, else chooses.
    static void Enter(QDialog &form, const QString &text)
    {
        // The control bears the name of its criterion, so this works for tests that call theirs C.
        auto &edit = Find<FieldEdit>(form, u"C"_s);
        if (auto *line = dynamic_cast<TextFieldEdit *>(&edit))
            line->SetText(text);
        else
            edit.SetValue(text);
    }

    ScriptedUser user;
};
} // namespace

TEST_F(DisplayFilter, KeepsTheValuesOfEveryKind)
{
    // Dates are typed as day.month.year and stored as year, month and day without dots: "1.2.2023"
    // becomes 20230201. The blank before 345 is dropped, an empty entry stores no value at all,
    // and the set with the entries VS and FE is split into two values.
    const struct {
        FilterKind kind;
        Control control;
        QString entered;
        QStringList stored;
    } cases[] = {
        {fkNumeric, EditableList, u" 345"_s, {u"345"_s}},
        {fkNumeric, EditableList, {}, {}},
        {fkText, EditableList, u"01.*"_s, {u"01.*"_s}},
        {fkDate, EditableList, u"1.2.2023"_s, {u"20230201"_s}},
        {fkDateField, EditableList, u"01.02.2023"_s, {u"20230201"_s}},
        {fkEnumField, EditableList, u"LW"_s, {u"LW"_s}},
        {fkEnumSetField, EditableList, u"VS"_s, {u"VS"_s}},
        {fkBooleanField, EditableList, u"1"_s, {u"1"_s}},
        {fkDateField, FixedList, u"20240101"_s, {u"20240101"_s}},
        {fkEnumField, FixedList, u"BA"_s, {u"BA"_s}},
        {fkText, FixedList, {}, {}},
        {fkEnumField, Own, u"BA"_s, {u"BA"_s}},
        {fkEnumSetField, Own, u"<SOE>VS</SOE><SOE>FE</SOE>"_s, {u"VS"_s, u"FE"_s}},
        {fkBooleanField, Own, u"0"_s, {u"0"_s}},
    };
    for (const auto &c : cases) {
        const bool isDate = IsDateFilterKind(c.kind);
        // Each case begins with a value that is already stored, so the cases with an empty entry
        // show that it is really removed.
        const QString former = isDate ? u"20200101"_s : u"1"_s;
        Define({Criterion(u"C"_s, c.kind, c.control, {former}, {isDate ? u"20240101"_s : u"BA"_s})});
        Edit([&](QDialog &form) {
            Enter(form, c.entered);
            Click(form, "btnOk");
        });
        EXPECT_EQ(Stored(), c.stored) << c.kind << ' ' << c.control << ' ' << qPrintable(c.entered);
        EXPECT_EQ(database.GetFilter().GetFilterTyp(0).FilterValue, c.stored); // in force at once
    }
}

// A value that is none would let every row pass.
TEST_F(DisplayFilter, RefusesWhatIsNoValue)
{
    const struct {
        FilterKind kind;
        Control control;
        QString stored;
        // Without a value the control is left as the dialog filled it, whereas an empty string
        // clears it.
        std::optional<QString> entered;
        QString message;
    } cases[] = {
        {fkNumeric, EditableList, u"345"_s, u"12a"_s, u"keine Zahl"_s},
        {fkNumeric, EditableList, u"345"_s, u"-5"_s, u"keine Zahl"_s},
        {fkDate, EditableList, u"20230201"_s, u"31.2.2023"_s, u"Datumsformat: dd.MM.yyyy"_s},
        {fkDate, EditableList, u"20230201"_s, u""_s, u"Datumsformat"_s},
        {fkDateField, EditableList, u"20230231"_s, std::nullopt, u"Datumsformat"_s}, // as it was stored
        {fkDateField, FixedList, u"20230231"_s, std::nullopt, u"Datumsformat"_s},
        {fkDateField, Own, u"20230231"_s, std::nullopt, u"Datumsformat"_s},
    };
    for (const auto &c : cases) {
        Define({Criterion(u"C"_s, c.kind, c.control, {c.stored})});
        Edit([&](QDialog &form) {
            if (c.entered)
                Enter(form, *c.entered);
            // Expected after the entry and just before the click, since the message belongs to
            // btnOk and not to the typing.
            user.Expect(c.message);
            Click(form, "btnOk");
            // The dialog must stay open with the focus in the control that was refused, so that
            // the user can correct the value.
            EXPECT_TRUE(form.isVisible());
            EXPECT_TRUE(Find<FieldEdit>(form, u"C"_s).isAncestorOf(QApplication::focusWidget()));
            // Closes the dialog, which btnOk did not do, so that Edit can return. The stored value
            // must be the one from before.
            Click(form, "btnAbbrechen");
        });
        EXPECT_EQ(Stored(), QStringList(c.stored));
    }
}

TEST_F(DisplayFilter, LeavesSelectionsAloneThatItsControlsCannotShow)
{
    // No values are offered here, so a fixed list does not contain even the single 1, and two
    // values do not fit a control made for one. Pressing btnOk without touching anything must not
    // replace such a selection by what the control happens to show.
    for (const FilterKind kind : {fkNumeric, fkEnumField, fkEnumSetField, fkBooleanField}) {
        for (const Control control : {Own, FixedList, EditableList}) {
            for (const QStringList &selected : {QStringList{u"1"_s, u"0"_s}, QStringList{u"1"_s}}) {
                Define({Criterion(u"C"_s, kind, control, selected)});
                Edit([](QDialog &form) { Click(form, "btnOk"); });
                EXPECT_EQ(Stored(), selected) << kind << ' ' << control;
            }
        }
    }
}

TEST_F(DisplayFilter, ShowsActiveCriteriaFirstAndLocksWhatTheProgramSays)
{
    // Names the criterion "locked" in answer to any list that is asked for. The Java environment
    // still comes from the former services, which this object owns while it is installed.
    struct LockingHost : HostServices {
        QStringList GetHostValueList(const QString &) override { return {u"locked"_s}; }
        JNIEnv_ *GetJniEnv() override { return former->GetJniEnv(); }
        std::unique_ptr<HostServices> former;
    };
    auto services = std::make_unique<LockingHost>();
    // Taken before the pointer is moved away. The reference stays valid because the installed
    // object itself does not move.
    LockingHost &host = *services;
    host.former = HostServices::Install(std::move(services));
    // Puts the former services back however the test is left. They are moved out of the host
    // first, as the host ends with this exchange.
    const auto restore = qScopeGuard([&] { HostServices::Install(std::move(host.former)); });

    TVakFilterTyp off = Criterion(u"off"_s, fkText, EditableList, {});
    off.FilterAktiv = false;
    TVakFilterTyp hidden = Criterion(u"hidden"_s, fkText, EditableList, {u"H"_s});
    hidden.FilterHidden = true;
    // Has no value yet, just the preset *VS*. Switching the criterion on makes the preset its
    // stored value, which is checked after the first dialog.
    TVakFilterTyp choice = Criterion(u"switch"_s, fkBoolean, Own, {}, {u"*VS*"_s});
    choice.FilterAktiv = false;
    Define({off, hidden, Criterion(u"C"_s, fkText, EditableList, {u"A"_s}),
            Criterion(u"locked"_s, fkText, Own, {u"L"_s}, {u"M"_s}), choice});
    const auto shown = [](const QDialog &form) {
        // The map sorts by the vertical position, so the names come out from top to bottom,
        // whatever order findChildren returns.
        QMap<int, QString> names;
        for (const auto *panel : form.findChildren<TCVAdvancedPanel *>())
            names[panel->y()] = panel->GetCaption();
        return QStringList(names.values());
    };
    // Clicks the link in the head of a criterion and returns its text as it is after the click.
    // For a locked criterion the text says that it cannot be changed.
    const auto link = [](QDialog &form, const char *name) {
        auto &label = Find<QLabel>(form, QLatin1StringView(name) + "_ExtText"_L1);
        QTest::mouseClick(&label, Qt::LeftButton);
        return label.text();
    };
    const auto active = [this] { return database.GetFilter().GetActiveFilterNames(); };
    Edit([&](QDialog &form) {
        // Defined as off, hidden, C, locked, switch. The two active ones move to the top, the
        // inactive ones follow, and the hidden one gets no panel.
        EXPECT_EQ(shown(form), (QStringList{u"C"_s, u"locked"_s, u"off"_s, u"switch"_s}));
        EXPECT_TRUE(link(form, "Filter_locked").contains(u"Nicht veränderbar"_s));
        EXPECT_FALSE(Find<QWidget>(form, u"off"_s).isVisible());
        link(form, "Filter_off");
        EXPECT_TRUE(Find<QWidget>(form, u"off"_s).isVisible());
        link(form, "Filter_switch");
        // Applies the changes while the dialog stays open. The active names then come in the order
        // of definition, whereas the panels are sorted anew and off moves to the top.
        Click(form, "btnUebernehmen");
        EXPECT_EQ(active(), (QStringList{u"off"_s, u"hidden"_s, u"C"_s, u"locked"_s, u"switch"_s}));
        EXPECT_EQ(shown(form).first(), u"off"_s);
        // Clearing is undone by leaving through btnAbbrechen, so all five criteria stay active as
        // they were applied before.
        Click(form, "btnClearAll");
        Click(form, "btnAbbrechen");
    });
    EXPECT_EQ(active().size(), 5);
    EXPECT_EQ(Stored(u"switch"_s), QStringList(u"*VS*"_s));
    Edit([&](QDialog &form) {
        Click(form, "btnClearAll");
        Click(form, "btnOk");
    });
    // Confirmed with btnOk, clearing switches off what the user can change. The hidden and the
    // locked criterion stay active, and the locked one keeps its value L.
    EXPECT_EQ(active(), (QStringList{u"hidden"_s, u"locked"_s}));
    EXPECT_EQ(Stored(u"locked"_s), QStringList(u"L"_s));

    // In this state the hidden criterion gets a panel as well.
    config.SetPelmarIstRunning(true);
    Edit([&](QDialog &form) {
        EXPECT_TRUE(shown(form).contains(u"hidden"_s));
        Click(form, "btnAbbrechen");
    });
}

TEST_F(DisplayFilter, EditsListsOfValues)
{
    Define({Criterion(u"C"_s, fkNumeric, Own, {u"345"_s})});
    Edit([&](QDialog &form) {
        // Registered before the button is clicked that opens the editor, because that click
        // returns only when the editor has been closed.
        WhenModal([](QDialog &editor) {
            const auto values = [&] {
                return static_cast<QStringListModel *>(Find<QListView>(editor, u"Lbx_Values"_s).model())->stringList();
            };
            auto &line = Find<TextFieldEdit>(editor, u"ed_value"_s).GetLine();
            EXPECT_EQ(line.text(), u"345"_s);
            // The first key typed then replaces 345 instead of being added to it.
            line.selectAll();
            // The letter and the minus sign are not accepted, so the line holds 123. Backspace
            // makes it 12, and Return adds that to the list and empties the line.
            QTest::keyClicks(&line, u"1a2-3"_s);
            QTest::keyClick(&line, Qt::Key_Backspace);
            QTest::keyClick(&line, Qt::Key_Return);
            EXPECT_EQ(values(), (QStringList{u"345"_s, u"12"_s}));
            EXPECT_EQ(line.text(), QString());
            QTest::keyClicks(&line, u"345"_s);
            QTest::keyClick(&line, Qt::Key_Return); // is there
            EXPECT_EQ(values().size(), 2);
            line.setText(u"7"_s);
            // Replaces the selected value at its place, 345 by 7, while Btn_neu adds a new one at
            // the end.
            Click(editor, "Btn_change");
            EXPECT_EQ(values(), (QStringList{u"7"_s, u"12"_s}));
            auto &list = Find<QListView>(editor, u"Lbx_Values"_s);
            line.setText(u"9"_s);
            Click(editor, "Btn_neu");
            // The last one is selected already.
            QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualRect(list.currentIndex()).center());
            Click(editor, "btn_Delete");
            EXPECT_EQ(values(), (QStringList{u"7"_s, u"12"_s}));
            // The same again without a click in the list: a value just added is selected already,
            // so deleting takes 9 and not 7 or 12.
            line.setText(u"9"_s);
            Click(editor, "Btn_neu");
            Click(editor, "btn_Delete"); // of what is selected
            EXPECT_EQ(values(), (QStringList{u"7"_s, u"12"_s}));
            // Marks 12 in the list while 7 is written into the line, so the outcome tells which of
            // the two the action goes by.
            list.setCurrentIndex(list.model()->index(1, 0));
            line.setText(u"7"_s);
            list.actions().constFirst()->trigger(); // its key deletes what is marked there
            EXPECT_EQ(values(), QStringList(u"7"_s));
            line.setText(u"8"_s);
            Click(editor, "Btn_neu");
            Click(editor, "btnSchliessen");
        });
        auto &edit = Find<TextFieldEdit>(form, u"C"_s);
        edit.findChild<QToolButton *>()->click();
        // The line cannot show two values, so it shows this text in their place. It must not be
        // stored as a value itself, which the last check confirms.
        EXPECT_EQ(edit.GetText(), u"mehrere Werte"_s);
        Click(form, "btnOk");
    });
    EXPECT_EQ(Stored(), (QStringList{u"7"_s, u"8"_s}));
}

TEST_F(DisplayFilter, LoadsOnlyFilesThatHoldNothingButValues)
{
    // Both kinds of line ends are read, empty lines are skipped and a repeated value is kept once.
    // A text that is not valid UTF-8 is read as Latin-1, where FC is the ü of Kühler. One bad line
    // refuses the whole file: 2023021 is a digit short and 20230229 is no day, though 20240229 is.
    // A file without any value is refused as well.
    const struct {
        FilterKind kind;
        QByteArray content;
        QStringList loaded; // none: it is refused
    } cases[] = {
        {fkNumeric, "12\r\n34\r\n\r\n12\r\n", {u"12"_s, u"34"_s}},
        {fkNumeric, "12\n3x\n", {}},
        {fkNumeric, "-12\n", {}},
        {fkText, "Kühler\n\nöl", {u"Kühler"_s, u"öl"_s}},
        {fkText, "K\xFChler", {u"Kühler"_s}},
        {fkDate, "20230201\n20240229\n", {u"20230201"_s, u"20240229"_s}},
        {fkDate, "20230201\n2023021\n", {}},
        {fkDate, "abcdefgh\n", {}},
        {fkDate, "20230229\n", {}},
        {fkDate, "", {}},
    };
    for (const auto &c : cases) {
        const QString former = c.kind == fkDate ? u"20200101"_s : u"99"_s;
        Define({Criterion(u"C"_s, c.kind, Own, {former})});
        // Writes the file and queues its path as the answer to the question for a file.
        user.Enter(catalogue.folder.Write(u"lists/values.txt"_s, c.content));
        // A message is expected for the refused files alone; the others have to load without one.
        if (c.loaded.isEmpty())
            user.Expect(u"Datei"_s);
        Edit([&](QDialog &form) {
            WhenModal([](QDialog &editor) {
                Click(editor, "Btn_Load");
                Click(editor, "btnSchliessen");
            });
            Find<TextFieldEdit>(form, u"C"_s).findChild<QToolButton *>()->click();
            Click(form, "btnOk");
        });
        // After a refusal the former value must survive, even though the editor is closed and the
        // dialog confirmed as usual.
        EXPECT_EQ(Stored(), c.loaded.isEmpty() ? QStringList(former) : c.loaded) << c.content.constData();
    }
    TVakFilter filter;
    filter.LoadFromConfig(config, nullptr);
    // What is remembered is the folder of the chosen file, not the file itself.
    EXPECT_EQ(filter.ImportFile, catalogue.folder.Path(u"lists"_s));
}
