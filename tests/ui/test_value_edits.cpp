/*
 * Checks the edits for numbers, prices, dates, languages, choices and files, alone and in the
 * cells of a grid. Most tests set or type something and compare the text that is shown with the
 * value that is handed out, since the two often differ. Type enters text as a user would, and
 * Check runs lists of rows through an edit. Tests that depend on entering and leaving first wait
 * until their window is active.
 */
#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/date_edits.h"
#include "ui/language_edits.h"
#include "ui/multi_file_edit.h"

#include "config/config_facade.h"
#include "support/event_loop.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include <QtTest/QTest>
#include <gtest/gtest.h>

namespace
{
struct ValueEdits : testing::Test {
    ValueEdits()
    {
        config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
        // Keeps the format of dates independent of the machine, so that it follows the language
        // given to Init.
        config.WriteBool(u"VIEWER\\DateUseOsSettings"_s, false);
    }

    // Declared before the configuration, whose file lies in it, so the folder is removed last.
    StoredTempDir folder;
    TVakConfigExe config;
};

// What a user types over the old text.
void Type(FieldEdit &edit, const QString &text)
{
    auto *line = edit.findChild<QLineEdit *>();
    line->selectAll();
    QTest::keyClick(line, Qt::Key_Delete);
    // Sends each character as text without a key code, so letters such as ß need no key of their
    // own.
    for (const QChar ch : text)
        QTest::sendKeyEvent(QTest::Click, line, Qt::Key_unknown, QString(ch), Qt::NoModifier);
}

// First what goes in, then the text shown, then the value handed out. An entry that cannot be read
// shows up unchanged in both and is not valid.
struct Row {
    QString value;
    QString text;
    QString result;
    bool valid = true;
};

// Values that are set, and texts that are typed.
void Check(TextFieldEdit &edit, std::initializer_list<Row> set, std::initializer_list<Row> typed)
{
    for (const Row &row : set) {
        edit.SetValue(row.value);
        EXPECT_EQ(edit.GetText(), row.text);
        EXPECT_EQ(edit.GetValue(), row.result) << qPrintable(row.value);
        EXPECT_EQ(edit.IsValid(), row.valid) << qPrintable(row.value);
    }
    for (const Row &row : typed) {
        Type(edit, row.value);
        EXPECT_EQ(edit.GetText(), row.text);
        EXPECT_EQ(edit.GetValue(), row.result) << qPrintable(row.value);
        EXPECT_EQ(edit.IsValid(), row.valid) << qPrintable(row.value);
    }
}
} // namespace

TEST_F(ValueEdits, KeepWhatTheyCannotRead)
{
    TCVIntegerEdit number;
    // A set value that is no number is kept as it is and marked invalid, and an empty one becomes
    // 0. While typing, letters are dropped, a lone minus counts as 0, and the eleven nines stop
    // after nine digits.
    Check(number,
          {{u" 12 "_s, u"12"_s, u"12"_s}, {{}, u"0"_s, u"0"_s}, {u"12 Stück"_s, u"12 Stück"_s, u"12 Stück"_s, false}},
          {{u"1a2"_s, u"12"_s, u"12"_s}, {u"-"_s, u"-"_s, u"0"_s}, {u"99999999999"_s, u"999999999"_s, u"999999999"_s}});
    // This also empties the edit: the number typed last is no longer its value.
    number.SetAllowEmpty(true);
    EXPECT_EQ(number.GetValue(), QString());

    TCVPriceEdit price;
    price.Init(u"PREISE"_s, u"P_PREIS"_s, config);
    // Values use a point and two decimals, while typing may use a comma, so "7,5" gives "7.50". A
    // point for thousands is not accepted in either direction, and 17 digits are too many.
    Check(price,
          {{u"1234.5"_s, u"1234.50"_s, u"1234.50"_s},
           {u"0"_s, u"0.00"_s, u"0.00"_s},
           {{}, {}, {}},
           {u"1.234,56"_s, u"1.234,56"_s, u"1.234,56"_s, false}},
          {{u"7,5"_s, u"7,5"_s, u"7.50"_s},
           {u"1.234,56"_s, u"1.234,56"_s, u"1.234,56"_s, false},
           {u"12345678901234567"_s, u"12345678901234567"_s, u"12345678901234567"_s, false}});

    TCVDateEdit date;
    date.Init(config, u"DE"_s);
    // Values are written as year, month and day without separators. A day that does not exist,
    // such as 30 February, stays in the edit as it came.
    Check(date,
          {{u"20240229"_s, u"29.02.2024"_s, u"20240229"_s},
           {u"20240230"_s, u"20240230"_s, u"20240230"_s, false},
           {{}, {}, {}}},
          {{u"1.3.2024"_s, u"1.3.2024"_s, u"20240301"_s}, {u"31.02.2024"_s, u"31.02.2024"_s, u"31.02.2024"_s, false}});
}

// The value has eight places for year, month and day, with a question mark for each open one. The
// keys are typed in the order of the display, which begins with the day.
TEST_F(ValueEdits, SearchDatesWithOpenDigits)
{
    TCVSearchDateEdit edit;
    edit.Init(config, u"DE"_s);
    auto *line = edit.findChild<QLineEdit *>();
    const struct {
        QString keys; // from the first place on; a blank leaves one open
        QString value;
    } cases[] = {{u"29022024"_s, u"20240229"_s}, {u"  12"_s, u"????12??"_s},
                 {u"    2024"_s, u"2024????"_s}, {u"  4"_s, {}},
                 {u"  13"_s, u"????1???"_s},     {u"3213"_s, u"??????31"_s}};
    for (const auto &test : cases) {
        edit.SetValue({});
        line->setCursorPosition(0);
        for (const QChar key : test.keys)
            QTest::keyClick(line, key == u' ' ? Qt::Key_Right : Qt::Key(key.unicode()));
        EXPECT_EQ(edit.GetValue(), test.value) << qPrintable(test.keys + u" -> "_s + line->displayText());
    }
    edit.SetValue(u"2024??1?"_s);
    EXPECT_EQ(line->displayText(), u"1-.--.2024"_s);
    EXPECT_EQ(edit.GetValue(), u"2024??1?"_s);

    config.WriteBool(u"VIEWER\\DateUseOsSettings"_s, true);
    // The default locale belongs to the whole process, so it is put back however the test ends.
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    for (const QLocale &system :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        QLocale::setDefault(system);
        edit.Init(config, u"DE"_s);
        edit.SetValue(u"20240213"_s);
        // The order of day, month and year differs between locales, but the value must not.
        EXPECT_EQ(edit.GetValue(), u"20240213"_s) << qPrintable(system.name() + u' ' + line->displayText());
        // Date formats put literal text in quotes, and these must not reach the display.
        EXPECT_FALSE(line->displayText().contains(u'\''));
    }
}

TEST_F(ValueEdits, ShowValuesInTheirFormOnceTheyAreLeft)
{
    QWidget form;
    auto *layout = new QVBoxLayout(&form);
    auto *date = new TCVDateEdit;
    date->Init(config, u"DE"_s);
    auto *number = new TCVIntegerEdit;
    layout->addWidget(date);
    layout->addWidget(number);
    form.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    date->setFocus();
    Type(*date, u"1.3.2024"_s);
    // Leaving the field fills up the zeros. Before that the text stays as it was typed.
    number->setFocus();
    EXPECT_EQ(date->GetText(), u"01.03.2024"_s);
    date->setFocus();
    // Incomplete input is reported by the tool tip, and not before the field is left. The text
    // itself stays, so the user can complete it.
    Type(*date, u"1.3."_s);
    EXPECT_EQ(date->GetLine().toolTip(), QString()) << "there is still time to go on";
    number->setFocus();
    EXPECT_EQ(date->GetText(), u"1.3."_s);
    EXPECT_NE(date->GetLine().toolTip(), QString());
}

TEST_F(ValueEdits, ChangeDatesByKeys)
{
    TCVDateEdit edit;
    edit.Init(config, u"DE"_s);
    edit.SetValue(u"20240229"_s);
    edit.show();
    auto *line = edit.findChild<QLineEdit *>();
    // One day up from 29 February 2024 crosses the end of the month.
    QTest::keyClick(line, Qt::Key_Up);
    EXPECT_EQ(edit.GetValue(), u"20240301"_s);

    QTest::keyClick(line, Qt::Key_F4);
    auto *calendar = edit.findChild<QCalendarWidget *>();
    ASSERT_TRUE(calendar);
    // The calendar hands the focus to one of its own children, so the keys go to whatever has it.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Right);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_EQ(edit.GetValue(), u"20240302"_s);
}

TEST(TextEdits, LimitWhatIsTypedButNotWhatIsStored)
{
    TextFieldEdit edit;
    // Set before the limits, and it breaks each of them: too long, lower case and with a filtered
    // character. It still stays as it is and valid.
    edit.SetValue(u"Schraube;"_s);
    edit.SetMaxLength(4);
    edit.SetCharCase(ecUpperCase);
    edit.SetCharFilter([](QChar ch) { return ch != u';'; });
    EXPECT_EQ(edit.GetValue(), u"Schraube;"_s);
    EXPECT_TRUE(edit.IsValid());
    Type(edit, u"aß;cde"_s);
    // The semicolon is filtered out, ß stays because its capital form would be two letters, and
    // the fourth character is the last to fit.
    EXPECT_EQ(edit.GetValue(), u"AßCD"_s);
    QTest::keyClick(&edit.GetLine(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_NE(edit.GetValue(), u"AßCD"_s) << "typing can be undone";

    // Pasted text goes through the same filter and change of case as typed text. The selection
    // makes room for it.
    edit.GetLine().selectAll();
    QApplication::clipboard()->setText(u"x;y"_s);
    QTest::keyClick(&edit.GetLine(), Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(edit.GetValue(), u"XY"_s);
}

TEST(TextEdits, SayWhenTheyAreEnteredChangedAndLeft)
{
    QWidget form;
    auto *layout = new QVBoxLayout(&form);
    auto *edit = new TCVMemoEdit;
    auto *other = new QLineEdit;
    layout->addWidget(edit);
    layout->addWidget(other);
    QStringList heard;
    edit->OnEnter = [&] { heard << u"enter"_s; };
    edit->OnExit = [&] { heard << u"exit"_s; };
    edit->OnChange = [&] { heard << edit->GetValue(); };
    form.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    // Showing the window may already have given the focus to the memo, so the test starts from the
    // other field with an empty list.
    other->setFocus();
    heard.clear();
    edit->setFocus();
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_A);
    // A text editor normally inserts a tab here, but in a form the key has to lead on to the next
    // field.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    EXPECT_TRUE(other->hasFocus());
    EXPECT_EQ(heard, (QStringList{u"enter"_s, u"a"_s, u"exit"_s}));
}

TEST(ChoiceEdits, KeepTokens)
{
    TCVComboTokenTextEdit edit;
    edit.SetItems({u"A"_s, u"B"_s}, {u"eins"_s, u"zwei"_s});
    edit.SetValue(u"B"_s);
    EXPECT_EQ(edit.GetValue(), u"B"_s);
    // A token that is not in the list falls back to the first one, unless KeepUnlisted is set.
    edit.SetValue(u"C"_s);
    EXPECT_EQ(edit.GetValue(), u"A"_s);
    edit.KeepUnlisted = true;
    edit.SetValue(u"C"_s);
    EXPECT_EQ(edit.GetValue(), u"C"_s);
    edit.SetValue(u"B"_s);
    // The unlisted C left no entry behind once another value was set.
    EXPECT_EQ(edit.GetItemCount(), 2);
    // Tokens must be unique. The refused call leaves both the list and the selection as they were.
    EXPECT_THROW(edit.SetItems({u"A"_s, u"A"_s}, {u"eins"_s, u"zwei"_s}), CVException);
    EXPECT_EQ(edit.GetValue(), u"B"_s);
}

TEST(ChoiceEdits, AskForYesAndNo)
{
    TCVBooleanSelect edit;
    // J and n are read like 1 and 0, and an unknown value such as 7 counts as no. Empty stays
    // empty, which is different from no.
    const std::pair<QString, QString> cases[] = {
        {u"1"_s, u"1"_s}, {u"J"_s, u"1"_s}, {u"n"_s, u"0"_s}, {u"7"_s, u"0"_s}, {{}, {}}};
    for (const auto &[value, result] : cases) {
        edit.SetValue(value);
        EXPECT_EQ(edit.GetValue(), result) << qPrintable(value);
    }
    edit.SetLanguage(u"DE"_s, false);
    edit.SetValue({});
    EXPECT_EQ(edit.GetIndex(), -1);
}

TEST_F(ValueEdits, ChooseLanguages)
{
    config.WriteStringList(u"DATABASE\\Doku\\LANGUAGES"_s, {u"DE"_s, u"EN"_s});
    TCVComboSprachEdit document;
    document.FillLanguages(config);
    EXPECT_EQ(document.GetValue(), QString());
    // XX is not among the configured languages but must survive, or opening and saving would
    // change the data.
    for (const QString &code : {u"EN"_s, u"XX"_s, QString()}) {
        document.SetValue(code);
        EXPECT_EQ(document.GetValue(), code);
    }
    TCVComboSprachEditP_Sprach drawing;
    drawing.FillLanguages(config);
    drawing.SetValue(u"EN"_s);
    drawing.SetValue({});
    // Here the empty value has an entry of its own at the top, so something is selected.
    EXPECT_EQ(drawing.GetIndex(), 0);
    EXPECT_EQ(drawing.GetValue(), QString());
}

TEST(LanguageEdit, ChangesOneLanguageAtATime)
{
    TCVSprachEdit edit;
    // No language has been set yet, so what is typed has nowhere to go.
    Type(edit, u"nichts"_s);
    EXPECT_EQ(edit.GetMultiSprache().LanguageCount(), 0);

    TVakMultiSprache texts;
    texts.SetText(u"DE"_s, u"Schraube"_s);
    texts.SetText(u"EN"_s, u"Screw"_s);
    texts.SetText(u"FR"_s, {});
    edit.AssignValue(texts);
    // Assigning texts again keeps the chosen language, even though its text is empty.
    edit.SelectLanguage(u"FR"_s);
    edit.AssignValue(texts);
    EXPECT_EQ(edit.GetLanguage(), u"FR"_s);
    // There is no such language among the texts, and the edit falls back to EN instead of staying
    // on FR.
    edit.SelectLanguage(u"IT"_s);
    EXPECT_EQ(edit.GetLanguage(), u"EN"_s);

    auto *line = edit.findChild<QLineEdit *>();
    // Down leads from EN to FR and Up leads back. What is typed in between must land in FR alone.
    QTest::keyClick(line, Qt::Key_Down);
    Type(edit, u"Vis"_s);
    QTest::keyClick(line, Qt::Key_Up);
    EXPECT_EQ(edit.GetValue(), u"Screw"_s);
    EXPECT_EQ(edit.GetMultiSprache().GetTexts(), (QStringList{u"Schraube"_s, u"Screw"_s, u"Vis"_s}));
}

TEST(LanguageEdit, RestrictsNamesOfFiles)
{
    TCVSprachEdit edit;
    // Typing needs a language to write to, even if its text is empty.
    edit.SetLanguageText(u"DE"_s, {});
    edit.SetUseFilenameChar(true);
    Type(edit, u"C:\\Bär*.txt"_s);
    // Names of files lose the colon, the backslash, the asterisk and the umlaut. For directories
    // the colon and the backslash may stay.
    EXPECT_EQ(edit.GetValue(), u"CBr.txt"_s);
    edit.SetUseDirectoryChar(true);
    Type(edit, u"C:\\Bär*.txt"_s);
    EXPECT_EQ(edit.GetValue(), u"C:\\Br.txt"_s);
}

TEST(LanguageEdit, TurnsTextsIntoReusableOnesAndBack)
{
    TCVSprachEditWithTextId edit(MemoCtrl);
    edit.SetLanguageText(u"DE"_s, u"eins"_s);
    edit.SetNewTextId();
    EXPECT_EQ(edit.GetMultiSprache().GetTextId().size(), 32);
    // Just the link to the reusable text goes, and the words remain as ordinary text.
    edit.RemoveTextId();
    EXPECT_EQ(edit.GetMultiSprache().GetTextId(), QString());
    EXPECT_EQ(edit.GetValue(), u"eins"_s);
    // The text has no id at this point, so typing must not change it. ClearTexts still works.
    edit.SetIsOnlyTextIdAllowed(true);
    Type(edit, u"zwei"_s);
    EXPECT_EQ(edit.GetValue(), u"eins"_s);
    edit.ClearTexts();
    EXPECT_EQ(edit.GetValue(), QString());
}

TEST(PathEdit, ShowsNativePaths)
{
    const StoredTempDir folder;
    const QString file = folder.Write(u"Liste.txt"_s);
    PathEdit edit(PathEdit::File);
    edit.SetValue(file);
    // The user sees the path as the system writes it, while the value keeps the form in which it
    // is stored. The two are converted into each other on the way in and out.
    EXPECT_EQ(edit.GetText(), folder.Native(u"Liste.txt"_s));
    EXPECT_EQ(edit.GetValue(), file);
    edit.SetText(folder.Native(u"neu.txt"_s));
    EXPECT_EQ(edit.GetValue(), folder.Path(u"neu.txt"_s));
    // An address on the web is no path and must pass unchanged.
    edit.SetText(u"https://example.org/a.pdf"_s);
    EXPECT_EQ(edit.GetValue(), u"https://example.org/a.pdf"_s);

    ScriptedUser user;
    // Given before F4 is pressed, because the choice of a file that it opens waits for an answer.
    user.Enter(file);
    edit.show();
    QTest::keyClick(&edit.GetLine(), Qt::Key_F4);
    EXPECT_EQ(edit.GetValue(), file);
}

TEST(MultiFileEdit, GrowsAndShrinksWithItsFiles)
{
    const StoredTempDir folder;
    for (const QString &name : {u"a.xlsx"_s, u"~$a.xlsx"_s, u"b.XLS"_s, u"c.txt"_s})
        folder.Write(name);
    TCVMultiFileEdit edit;
    EXPECT_FALSE(edit.HasNonExcelFile());
    edit.SetFiles({folder.Path(u"*.xls*"_s), folder.Path(u"fehlt.txt"_s)});
    // The wildcard finds b.XLS in spite of its capitals and skips the file that begins with "~$",
    // the mark of Excel's lock files. The missing file is left out.
    EXPECT_EQ(edit.GetExpandedFiles(), (QStringList{folder.Path(u"a.xlsx"_s), folder.Path(u"b.XLS"_s)}));
    EXPECT_EQ(edit.GetMissingFiles(), edit.GetFiles()) << "a name with wildcards is no file";

    // Looked up anew each time, since lines come and go during the test.
    const auto lines = [&] { return edit.findChildren<QLineEdit *>(); };
    // One line for each of the two entries and an empty one for the next. Typing into the empty
    // one brings a fourth.
    EXPECT_EQ(lines().size(), 3);
    edit.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&edit));
    lines().constLast()->setFocus();
    QTest::keyClicks(lines().at(2), u"x"_s);
    EXPECT_EQ(lines().size(), 4);
    lines().constFirst()->setFocus();
    // A line that was emptied goes once it is left, and not at once, hence the wait. The missing
    // file, the "x" and a new empty line remain.
    lines().constFirst()->clear();
    lines().at(1)->setFocus();
    EXPECT_TRUE(WaitUntil([&] { return lines().size() == 3; }));
    EXPECT_EQ(edit.FilledFileCount(), 2);
    edit.FocusFirstMissingFile();
    EXPECT_TRUE(lines().constFirst()->hasFocus());
}

TEST_F(ValueEdits, ServeInTheCellsOfGrids)
{
    DataGrid grid;
    grid.SetColumns({{u"Datum"_s}, {u"Text"_s}});
    QStringList cells = {u"20240229"_s, u"alt"_s};
    grid.OnCellText = [&](int, int column) { return cells.at(column); };
    grid.OnEdit = [&](int, int column, const QString &text) { cells[column] = text; };
    // The grid makes a fresh editor for each cell, so the set-up that the other tests do once
    // belongs in here.
    grid.SetEditor(0, [&](QWidget *parent, int, int) {
        auto *edit = new TCVDateEdit(parent);
        edit->Init(config, u"DE"_s);
        return edit;
    });
    grid.SetEditor(1, [](QWidget *parent, int, int) {
        auto *edit = new TCVSprachEdit(MemoCtrl, false, parent);
        edit->SetLanguageText(u"DE"_s, {});
        return edit;
    });
    grid.SetRowCount(1);
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    grid.setFocus();
    // The focus moves from the grid to the editor and back, so it has to be asked for before each
    // key.
    const auto focus = [] { return QApplication::focusWidget(); };
    for (int column = 0; column < 2; ++column) {
        grid.setCurrentIndex(grid.model()->index(0, column));
        QTest::keyClick(&grid, Qt::Key_F2);
        // Up means the next day in the date edit, so 29 February becomes 1 March. It must not move
        // the grid to another row.
        if (column == 0)
            QTest::keyClick(focus(), Qt::Key_Up);
        else
            QTest::keyClicks(focus(), u"neu"_s);
        QTest::keyClick(focus(), Qt::Key_Return);
        // The editor closes after Return has been handled. The next cell can be opened when the
        // grid has the focus again.
        EXPECT_TRUE(WaitUntil([&] { return focus() == &grid; }));
    }
    EXPECT_EQ(cells, (QStringList{u"20240301"_s, u"neu"_s}));
}
