/*
 * Drives DataGrid and TCVStringGrid with synthetic mouse and key events and checks what they show,
 * copy, select, edit and sort. The Parts fixture feeds a grid from an array through the OnCellText
 * callback, so a test changes what is shown by changing the array or replacing the callback.
 * EditedParts builds on it: it puts the grid into a form between other controls, writes accepted
 * text back into the array and refuses "x" by throwing. Editors come and go through posted events
 * and deferred deletion, so tests that edit have to let both run before they look for the next
 * editor.
 */
#include "ui/data_grid.h"

#include "base/html_snippets.h"
#include "support/scripted_user.h"
#include "ui/value_edits.h"

#include <QClipboard>
#include <QDialog>
#include <QElapsedTimer>
#include <QThread>
#include <QToolButton>
#include <QtTest/QTest>

namespace
{
// The anchor encloses the picture alone, so a click on the words "Blatt 7" in front of it hits no
// link. FollowLinks relies on this.
const QString link = u"<html>Blatt 7<a href=\"Index7\">"_s + ImageHtmlSnippet(u"ImgLink_11"_s) + u"</a></html>"_s;

// Five parts with number, name and drawing.
struct Parts : testing::Test {
    Parts()
    {
        grid.SetColumns({{u"Nummer"_s, 10}, {u"Bezeichnung"_s, 20}, {u"Zeichnung"_s, 20}});
        // Reads the array at the moment of the call and does not check the index. A test that sets
        // more than five rows has to replace the callback first, as AreFoundByTyping does.
        grid.OnCellText = [this](int row, int column) { return cells[row][column]; };
        grid.SetRowCount(5);
        grid.resize(600, 300);
        grid.show();
    }

    // The result is in viewport coordinates, so mouse events at this place have to go to
    // grid.viewport(), not to the grid. It is worked out anew for each call because scrolling and
    // column widths move the cells.
    QPoint Place(int row, int column) const { return grid.visualRect(grid.model()->index(row, column)).center(); }
    void Click(int row, int column, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, keys, Place(row, column));
    }
    // Goes to the grid itself even while an editor is open; EditedParts::Type follows the focus
    // instead.
    void Press(Qt::Key key, Qt::KeyboardModifiers keys = {}) { QTest::keyClick(&grid, key, keys); }

    // Declared before the grid, so that the grid, whose callback reads the array, is destroyed
    // first. Row 1 has a line break and quotes and row 2 has HTML, the cases that copying has to
    // convert.
    std::vector<QStringList> cells = {{u"4711"_s, u"Schraube"_s, {}},
                                      {u"4712"_s, u"Scheibe\r\n\"groß\""_s, {}},
                                      {u"4713"_s, TextToHtml(u"Mutter & Ring"_s), link},
                                      {u"4714"_s, u"Bolzen \"A\""_s, {}},
                                      {u"4715"_s, u"Feder"_s, {}}};
    DataGrid grid;
};
} // namespace

// The second grid shares only the object name and the column names with the first one. The width
// has to follow the column from position 0 to position 1, and it has to be stored while the first
// grid still exists.
TEST(DataGrid, KeepsTheWidthOfADraggedColumnWhereverItStands)
{
    const TListViewColDesc number{.caption = u"Nummer"_s, .name = u"MAT.M_MATNR"_s};
    const TListViewColDesc text{.caption = u"Benennung"_s, .name = u"MAT.M_TEXTNR"_s};
    const auto show = [](DataGrid &grid, const QList<TListViewColDesc> &columns) {
        grid.setObjectName(u"ListWithWidths"_s);
        grid.SetColumns(columns);
        grid.resize(800, 300);
        grid.show();
    };
    DataGrid first;
    show(first, {number, text, {}});
    QWidget *header = first.horizontalHeader()->viewport();
    const int width = first.columnWidth(0);
    // One pixel inside the right edge is where a heading is grabbed to resize it. From width - 1
    // to width + 39 the mouse travels 40 pixels.
    QTest::mousePress(header, Qt::LeftButton, {}, {width - 1, 5});
    QTest::mouseMove(header, {width + 39, 5});
    QTest::mouseRelease(header, Qt::LeftButton, {}, {width + 39, 5});
    EXPECT_EQ(first.columnWidth(0), width + 40);

    DataGrid later;
    show(later, {text, number, {}});
    // Fitting must leave the dragged width alone; the other column shows that the width did not
    // simply stick to position 0.
    later.FitColumns();
    EXPECT_EQ(later.columnWidth(1), width + 40);
    EXPECT_NE(later.columnWidth(0), width + 40);
}

TEST(DataGrid, AsksOnlyForWhatIsInView)
{
    DataGrid grid;
    QSet<int> rows;
    // The set counts a row once, however often its cells are asked for. The two paintings, at the
    // top and after the jump to the last row, must stay below 100 different rows; reading all
    // rows, say to measure a column, would give a million.
    grid.OnCellText = [&](int row, int) {
        rows.insert(row);
        return QString::number(row);
    };
    grid.SetColumns({{u"Nummer"_s}});
    grid.SetRowCount(1'000'000);
    grid.resize(300, 400);
    grid.show();
    grid.grab();
    grid.SelectRow(999'999);
    grid.grab();
    EXPECT_TRUE(rows.contains(0) && rows.contains(999'999));
    EXPECT_LT(rows.size(), 100);
}

TEST_F(Parts, AreCopiedAsText)
{
    // A cell with a line break or quotes is put into quotes and its own quotes are doubled. The
    // empty drawing still leaves its tab before the line end.
    const QString second = u"4712\t\"Scheibe\r\n\"\"groß\"\"\"\t\r\n"_s;
    // HTML cells arrive as plain text: the ampersand is a single character again and the picture
    // leaves nothing behind.
    const QString third = u"4713\tMutter & Ring\tBlatt 7\r\n"_s;
    grid.SelectRow(1);
    Press(Qt::Key_Down, Qt::ShiftModifier);
    grid.CopySelectedRowsToClipboard(true);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), u"Nummer\tBezeichnung\tZeichnung\r\n"_s + second + third);
    Press(Qt::Key_C, Qt::ControlModifier);
    // The key copies without the headings and without the last line end, which is why two
    // characters, \r and \n, are taken off.
    EXPECT_EQ(QGuiApplication::clipboard()->text(), (second + third).chopped(2));

    // As the columns are shown.
    grid.horizontalHeader()->moveSection(1, 0);
    grid.setColumnHidden(2, true);
    // This entry copies more than the selection: rows 1 and 2 are selected, but the text begins
    // with row 0.
    grid.Delegate().PopupMenu->findChild<QMenu *>(u"miCopy"_s)->actions().last()->trigger();
    EXPECT_TRUE(QGuiApplication::clipboard()->text().startsWith(u"Schraube\t4711\r\n"_s));
    // Column 1 is still the name, though it now stands first: the number does not follow the move.
    // Only the selected rows come, and the HTML of row 2 is passed on unchanged here.
    grid.CopyColumnToClipboard(1, true, false);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), u"\"Scheibe\r\n\"\"groß\"\"\"\r\n"_s + cells[2][1] + u"\r\n"_s);
    // The headings take up row 0 of the array, so row 3 of the grid is found at 4. Without them,
    // in the next check, row 2 stays at 2, and the second argument brings back the hidden column
    // and the original order.
    EXPECT_EQ(GridToStringArray(grid, {{.withHeader = true}}).GetRow(4), (QStringList{u"Bolzen \"A\""_s, u"4714"_s}));
    EXPECT_EQ(GridToStringArray(grid, {{}, true}).GetRow(2),
              (QStringList{u"4713"_s, u"Mutter & Ring"_s, u"Blatt 7"_s}));
}

TEST_F(Parts, TellOfEverySelection)
{
    QList<QList<int>> told;
    // Each entry is the list of selected rows followed by the selected row with its sign changed.
    // Rows 1 to 3 with row 3 current give {1, 2, 3, -3}. Without a current selected row
    // GetSelectedRow() is -1, so the last number is 1: {1} means that nothing is selected.
    grid.OnSelect = [&] { told << grid.GetSelectedRows() + QList<int>{-grid.GetSelectedRow()}; };
    EXPECT_EQ(grid.GetSelectedRow(), -1);
    Click(1, 0);
    Click(3, 1, Qt::ShiftModifier);
    // Takes row 2 out again while it stays the current cell. Rows 1 and 3 are left and no selected
    // row is current, hence {1, 3, 1}. Down then goes on from row 2 and selects row 3 alone.
    Click(2, 1, Qt::ControlModifier);
    Press(Qt::Key_Down);
    // Removes the selected row 3 itself; after the next line no row is left at all, which has to
    // be reported as well.
    grid.SetRowCount(2);
    grid.SetRowCount(0);
    EXPECT_EQ(told.first(), (QList<int>{1, -1}));
    EXPECT_EQ(told.last(), QList<int>{1});
    EXPECT_TRUE(told.contains(QList<int>{1, 2, 3, -3}) && told.contains(QList<int>{1, 3, 1}) &&
                told.contains(QList<int>{3, -3}));
    // There are six steps, so this leaves room for two more notices but not for one per row or
    // cell.
    EXPECT_LE(told.size(), 8);
    EXPECT_THROW(grid.SelectRow(0), CVException);
}

TEST_F(Parts, GreyWhatNeedsARowWhileThereIsNone)
{
    grid.SetMultiSelect(false);
    QPushButton button;
    QAction command;
    grid.SetRowCommands({&button, &command});
    const auto canRun = [&] { return QList<bool>{button.isEnabled(), command.isEnabled()}; };
    EXPECT_EQ(canRun(), QList<bool>({false, false}));
    Click(4, 0);
    EXPECT_EQ(canRun(), QList<bool>({true, true}));
    // The five rows do not fill the viewport, so its lower left corner is empty. A click there
    // removes the selection and has to disable the commands again.
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.viewport()->rect().bottomLeft());
    EXPECT_EQ(canRun(), QList<bool>({false, false}));
    Click(4, 0);
    int activated = -1;
    // Asks for the selected row instead of using the argument: the row must be selected by the
    // time it is activated, although the Ctrl click just before has taken it out.
    grid.OnActivate = [&](int) { activated = grid.GetSelectedRow(); };
    Click(4, 0, Qt::ControlModifier); // it leaves the selection
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, Qt::ControlModifier, Place(4, 0));
    EXPECT_EQ(activated, 4);
    grid.SetRowCount(2);
    // Row 4 is gone. Whether another row is selected instead is left open; the commands only have
    // to agree with it.
    EXPECT_EQ(canRun(), QList<bool>(2, grid.GetSelectedRow() >= 0));
}

TEST_F(Parts, AreSelectedWithoutMouse)
{
    QLineEdit before;
    QWidget form;
    auto *layout = new QVBoxLayout(&form);
    layout->addWidget(&before);
    layout->addWidget(&grid);
    form.show();
    // Without an active window no widget has the keyboard focus, and the checks of hasFocus()
    // would mean nothing.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    before.setFocus();
    QTest::keyClick(&before, Qt::Key_Tab);
    EXPECT_TRUE(grid.hasFocus());
    EXPECT_EQ(grid.GetSelectedRow(), 0);
    // No column has an editor here, so Tab leaves the grid at once instead of going from cell to
    // cell.
    Press(Qt::Key_Tab);
    EXPECT_FALSE(grid.hasFocus());
    // The form is destroyed before the line edit and the grid and would delete both as its
    // children, so they are taken out first.
    layout->removeWidget(&grid);
    grid.setParent(nullptr);
    before.setParent(nullptr);
}

TEST_F(Parts, FollowLinks)
{
    QStringList links;
    grid.OnLink = [&](int row, int column, const QString &target) {
        links << target + QString::number(row) + QString::number(column);
    };
    QPoint picture = Place(2, 2);
    const int end = grid.columnViewportPosition(2);
    // Where the picture begins depends on the font, so the clicks move right in steps of 4 pixels
    // from the left edge of the column until a link is reported. After 200 pixels the search gives
    // up, and the check of the links fails.
    for (picture.setX(end); picture.x() < end + 200 && links.isEmpty(); picture.rx() += 4)
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, picture);
    EXPECT_GT(picture.x(), end + 30); // behind the text
    grid.SelectRow(2);
    Press(Qt::Key_Space);
    grid.SelectRow(1);
    Press(Qt::Key_Space);
    // Target, row and column joined: "Index7" in row 2, column 2. The click and the Space key in
    // row 2 make one entry each; row 1 has no link and adds none.
    EXPECT_EQ(links, (QStringList{u"Index722"_s, u"Index722"_s}));
}

TEST_F(Parts, AreExplained)
{
    // Sends the event directly, so there is no waiting for the mouse to rest. The hint is read as
    // HTML and compared as plain text; it is empty if none is shown.
    const auto hint = [this](int row, int column) {
        QHelpEvent event(QEvent::ToolTip, Place(row, column), grid.viewport()->mapToGlobal(Place(row, column)));
        QCoreApplication::sendEvent(grid.viewport(), &event);
        return QTextDocumentFragment::fromHtml(QToolTip::text()).toPlainText();
    };
    EXPECT_EQ(hint(0, 1), QString());
    // The name fitted before and needed no hint. At 20 pixels it is cut off, so the hint gives the
    // whole text.
    grid.setColumnWidth(1, 20);
    EXPECT_EQ(hint(2, 1), u"Mutter & Ring"_s);
    grid.OnCellHintNeeded = [](TFlyer &flyer, int row, int, const QString &) {
        flyer.SetCell(1, 0, QString::number(row));
        // The hint is HTML, so the "<" has to be escaped on its way there, or the rest would be
        // lost as a tag.
        flyer.SetCell(0, 1, u"a < b"_s);
    };
    const QString text = hint(3, 0);
    EXPECT_TRUE(text.contains(u'3') && text.contains(u"a < b"_s));
}

TEST_F(Parts, AreFoundByTyping)
{
    grid.SelectRow(0); // its number is the current cell
    // Without editors, typed letters search. They find "Mutter & Ring" in another column than the
    // current cell, in spite of the small "m" and of the HTML.
    QTest::keyClicks(&grid, u"mut"_s);
    EXPECT_EQ(grid.GetSelectedRow(), 2);

    // Texts that have to be read keep nobody waiting.
    grid.OnCellText = [](int row, int column) {
        // No row has a "q", so a complete search through the names would take 5000 times 2 ms, at
        // least 10 seconds. The search has to give up before half of that.
        QThread::msleep(column == 1 ? 2 : 0);
        return u"%1"_s.arg(row);
    };
    grid.SetRowCount(5000);
    grid.setCurrentIndex(grid.model()->index(0, 0));
    QElapsedTimer time;
    time.start();
    Press(Qt::Key_Q);
    EXPECT_LT(time.elapsed(), 5000);
}

TEST_F(Parts, HaveBoxes)
{
    QSet<int> checked = {2};
    // The grid keeps no check marks of its own: it asks here for each cell, and OnCheck changes
    // the set that answers. Column 1 alone gets a box; row 3 is disabled in all columns.
    grid.OnCellStyle = [&](int row, int column, CellStyle &style) {
        if (column == 1)
            style.check = checked.contains(row) ? Qt::Checked : Qt::Unchecked;
        style.enabled = row != 3;
    };
    grid.OnCheck = [&](int row, int) {
        if (!checked.remove(row))
            checked.insert(row);
    };
    // The set starts as {2}. Space adds 1, removes 2 and does nothing in the disabled row 3, so
    // {1} is left.
    for (int row : {1, 2, 3}) {
        grid.SelectRow(row);
        Press(Qt::Key_Space);
    }
    EXPECT_EQ(checked, QSet<int>{1});
    // Ten pixels from the left edge of the column is on the box, not on the text behind it.
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, {grid.columnViewportPosition(1) + 10, Place(4, 1).y()});
    EXPECT_EQ(checked, (QSet<int>{1, 4}));
}

TEST_F(Parts, AreEditedInPlace)
{
    // The second one edits more than the text.
    struct Special : QLineEdit, TCVTreeInplaceEditor {
        using QLineEdit::QLineEdit;
        // Both directions leave a mark: "Blatt 7" stands in the field as "Blatt 7|" and comes back
        // as "|Blatt 7|". The grid has to use these two functions instead of the text of the line
        // edit, and it hands over plain text, not the HTML of the cell.
        void StartEdit(const QString &cellText) override { setText(cellText + u'|'); }
        QString EndEdit() override { return u'|' + text(); }
    };
    // A null editor means that the cell cannot be edited; in row 0 F2 therefore opens nothing.
    grid.SetEditor(1, [](QWidget *parent, int row, int) { return row == 0 ? nullptr : new TextFieldEdit(parent); });
    grid.SetEditor(2, [](QWidget *parent, int, int) { return new Special(parent); });
    QStringList edited;
    grid.OnEdit = [&](int row, int column, const QString &text) {
        edited << text + QString::number(row * 10 + column);
    };
    grid.OnActivate = [&](int) { edited << u"activated"_s; }; // Enter only ends the editing
    // Returns true if an editor opened and is gone afterwards. Key 0 stands for ending the editing
    // by a call instead of a key.
    const auto edit = [&](int row, int column, const QString &text, Qt::Key key) {
        grid.setCurrentIndex(grid.model()->index(row, column));
        Press(Qt::Key_F2);
        auto *line = grid.findChild<QLineEdit *>();
        if (!line)
            return false;
        line->selectAll();
        QTest::keyClicks(line, text);
        if (key)
            QTest::keyClick(line, key);
        else
            grid.EndEditing();
        QCoreApplication::processEvents();
        // processEvents() does not carry out deferred deletions, so without this line the closed
        // editor would still be found.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return !grid.findChild<QLineEdit *>();
    };
    EXPECT_FALSE(edit(0, 1, u"x"_s, Qt::Key_Return));
    EXPECT_TRUE(edit(2, 1, u"Nagel"_s, Qt::Key_Return));
    EXPECT_TRUE(edit(3, 1, u"Niet"_s, Qt::Key_Escape));
    EXPECT_TRUE(edit(4, 1, u"Feder"_s, Qt::Key_Return)); // as before
    EXPECT_TRUE(edit(4, 1, u"Stift"_s, Qt::Key(0)));
    EXPECT_TRUE(edit(2, 2, {}, Qt::Key_Return));
    // Row times ten plus column: "Nagel21" is row 2, column 1. Escape and the unchanged "Feder"
    // report nothing, and neither does Return as an activation.
    EXPECT_EQ(edited, (QStringList{u"Nagel21"_s, u"Stift41"_s, u"|Blatt 7|22"_s}));
}

TEST_F(Parts, LetWhatTheyRefuseBeCorrected)
{
    grid.SetEditor(1, [](QWidget *parent, int, int) { return new TextFieldEdit(parent); });
    QString taken;
    grid.OnEdit = [&](int, int, const QString &text) {
        if (text == "x"_L1)
            throw CVException(u"Das ist kein Teil: x"_s);
        taken = text;
    };
    const auto type = [&](const QString &text, Qt::Key key) {
        for (int i = 0; i < 3; ++i) { // one editor goes, the next one comes
            QCoreApplication::processEvents();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        auto *line = grid.findChild<QLineEdit *>();
        // This leaves the lambda but not the test, and it compiles only because the lambda returns
        // nothing.
        ASSERT_TRUE(line);
        QTest::keyClicks(line, text); // in place of what is selected
        if (key)
            QTest::keyClick(line, key);
        QCoreApplication::processEvents();
    };
    ScriptedUser user;
    user.Expect(u"Das ist kein Teil: x"_s);
    grid.setCurrentIndex(grid.model()->index(2, 1));
    Press(Qt::Key_F2);
    type(u"x"_s, Qt::Key_Return);
    // The editor that comes back has its text selected, so this replaces the "x" and does not
    // become "xNagel".
    type(u"Nagel"_s, Qt::Key_Return);
    EXPECT_EQ(taken, u"Nagel"_s);

    // Whoever uses what was entered does not go on with the old text.
    Press(Qt::Key_F2);
    type(u"x"_s, Qt::Key(0));
    // Called by code, the refusal reaches the caller as an exception instead of a message. The
    // editor stays until Escape drops the text; after that there is nothing left to refuse.
    EXPECT_THROW(grid.EndEditing(), CVException);
    type({}, Qt::Key_Escape);
    EXPECT_NO_THROW(grid.EndEditing());
    EXPECT_EQ(taken, u"Nagel"_s);
}

namespace
{
// A form in which numbers cannot be edited, names and drawings can, and an "x" is refused.
struct EditedParts : Parts {
    EditedParts()
    {
        for (const int column : {1, 2})
            grid.SetEditor(column, [](QWidget *parent, int, int) { return new TextFieldEdit(parent); });
        grid.OnEdit = [this](int row, int column, const QString &text) {
            if (text == "x"_L1)
                throw CVException(u"Das ist kein Teil: x"_s);
            cells[row][column] = text;
        };
        QObject::connect(&command, &QToolButton::clicked, [this] { ++called; });
        auto *layout = new QHBoxLayout(&form);
        for (QWidget *part : {static_cast<QWidget *>(&before), static_cast<QWidget *>(&grid),
                              static_cast<QWidget *>(&command), static_cast<QWidget *>(&after)})
            layout->addWidget(part);
        form.show();
        form.activateWindow();
        grid.setFocus();
    }
    ~EditedParts() override
    {
        // The grid is a member of the base and is destroyed after the form, which would delete it
        // as its child. It has to leave the form before that.
        for (QWidget *part : {static_cast<QWidget *>(&before), static_cast<QWidget *>(&grid),
                              static_cast<QWidget *>(&command), static_cast<QWidget *>(&after)})
            part->setParent(nullptr);
    }

    // Sends each key to whatever has the focus at that moment: the first letter goes to the grid
    // and opens an editor, which then gets the others. Characters outside Latin-1 cannot be typed
    // this way, as toLatin1() turns them into 0.
    void Type(const QString &text, Qt::Key key = Qt::Key(0))
    {
        for (const QChar letter : text)
            QTest::keyClick(form.focusWidget(), letter.toLatin1());
        if (key)
            QTest::keyClick(form.focusWidget(), key);
        Settle();
    }
    void Settle()
    {
        for (int i = 0; i < 3; ++i) { // one editor goes, another one comes after a refusal
            QCoreApplication::processEvents();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }
    // Gives {-1, -1} if there is no current cell.
    std::pair<int, int> Marked() const { return {grid.currentIndex().row(), grid.currentIndex().column()}; }

    QDialog form;
    QLineEdit before, after;
    QToolButton command; // which does not take the focus
    int called = 0;
    ScriptedUser user;
};
} // namespace

TEST_F(EditedParts, TakeWhatIsTypedCellByCell)
{
    grid.SelectRow(0); // its number cannot be edited
    // Typing in a cell without an editor goes to the next one that has one, here column 1, and
    // replaces its text. Return leaves the mark on that cell.
    Type(u"471"_s, Qt::Key_Return);
    EXPECT_EQ(cells[0][1], u"471"_s);
    EXPECT_EQ(Marked(), std::pair(0, 1));
    // Tab takes the text and goes on to the next cell that can be edited. Behind (0, 2) it passes
    // over the number of row 1 and arrives at (1, 1).
    Type(u"Nagel"_s, Qt::Key_Tab);
    Type(u"Blatt 8"_s, Qt::Key_Tab);
    EXPECT_EQ(cells[0], (QStringList{u"4711"_s, u"Nagel"_s, u"Blatt 8"_s}));
    EXPECT_EQ(Marked(), std::pair(1, 1));
    // Goes back from (1, 1) to (0, 2), again past the number. What Delete begins is dropped with
    // Escape; what Backspace begins is taken with Return, so the drawing ends up empty.
    Type({}, Qt::Key_Backtab);
    Type({}, Qt::Key_Delete);
    Type({}, Qt::Key_Escape); // takes nothing
    Type({}, Qt::Key_Backspace);
    Type({}, Qt::Key_Return);
    EXPECT_EQ(cells[0][2], QString());

    grid.horizontalHeader()->moveSection(0, 2); // behind the last one the row begins again
    grid.setCurrentIndex(grid.model()->index(3, 0));
    Type(u"Niet"_s, Qt::Key_Return);
    EXPECT_EQ(cells[3][1], u"Niet"_s);

    Click(1, 1);
    Click(1, 1); // perhaps the first half of a double click
    Type(u"Splint"_s, Qt::Key_Return);
    EXPECT_EQ(cells[1][1], u"Splint"_s);
}

TEST_F(EditedParts, TakeAccentsAndTheClipboard)
{
    QInputMethodEvent accent;
    accent.setCommitString(u"\u00e9"_s);
    grid.SelectRow(0);
    // sendEvent() reaches the grid with or without this attribute, but a real input method does
    // not, so it is checked separately.
    EXPECT_TRUE(grid.testAttribute(Qt::WA_InputMethodEnabled));
    // The accent comes as committed text, not as a key. It opens the editor and must stay in front
    // of the letters that follow.
    QCoreApplication::sendEvent(&grid, &accent);
    Type(u"tau"_s, Qt::Key_Return);
    EXPECT_EQ(cells[0][1], u"\u00e9tau"_s);

    QGuiApplication::clipboard()->setText(u"Bolzen"_s);
    grid.SelectRow(1);
    Press(Qt::Key_V, Qt::ControlModifier);
    Type({}, Qt::Key_Return);
    EXPECT_EQ(cells[1][1], u"Bolzen"_s);
}

TEST_F(EditedParts, AreLeftBehindTheLastCell)
{
    before.setFocus();
    Type({}, Qt::Key_Tab);
    // Eleven times Tab: the first goes from the number to (0, 1), nine more reach the rest of the
    // ten cells that can be edited, two in each of five rows, and the last one leaves the grid.
    for (int i = 0; i <= 10; ++i) {
        EXPECT_TRUE(grid.hasFocus());
        Type({}, Qt::Key_Tab);
    }
    EXPECT_FALSE(grid.hasFocus());
    grid.setCurrentIndex(grid.model()->index(0, 1));
    grid.setFocus();
    Type({}, Qt::Key_Backtab);
    EXPECT_TRUE(before.hasFocus());
}

// Whatever ends the editing.
TEST_F(EditedParts, GetWhatTheyRefuseBackBeforeAnythingElseHappens)
{
    // Opens cell (1, 1) with an "x", tries to get away in the given manner and tells whether the
    // editor is back with its text, the focus and the mark. Escape at the end drops the "x", so
    // that the next attempt starts without an editor.
    const auto leave = [&](const std::function<void()> &way) {
        grid.setFocus();
        grid.setCurrentIndex(grid.model()->index(1, 1));
        Type(u"x"_s);
        user.Expect(u"Das ist kein Teil: x"_s);
        way();
        Settle();
        const auto *line = grid.findChild<QLineEdit *>();
        const bool isBack = line && line->text() == "x"_L1 && line->hasFocus() && Marked() == std::pair(1, 1);
        Type({}, Qt::Key_Escape);
        return isBack;
    };
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Down})
        EXPECT_TRUE(leave([&] { Type({}, key); })) << key;
    EXPECT_TRUE(leave([&] { Click(3, 2); }));
    EXPECT_TRUE(leave([&] { QTest::mouseClick(&after, Qt::LeftButton); }));
    // A click on a tool button does not move the focus, so the loss of focus cannot end the
    // editing here. The shortcut below comes without even a click.
    EXPECT_TRUE(leave([&] { QTest::mouseClick(&command, Qt::LeftButton); }));
    command.setShortcut(Qt::CTRL | Qt::Key_S);
    EXPECT_TRUE(leave([&] { QTest::keyClick(form.focusWidget(), Qt::Key_S, Qt::ControlModifier); }));
    EXPECT_TRUE(leave([&] { form.close(); }));
    EXPECT_TRUE(form.isVisible());
    // The command was clicked once and called by its shortcut once, but a refused text holds both
    // back.
    EXPECT_EQ(called, 0);

    Type(u"Nagel"_s);
    // With a text that is accepted the same click stores it first and then runs the command, once.
    QTest::mouseClick(&command, Qt::LeftButton);
    EXPECT_EQ(cells[1][1], u"Nagel"_s);
    EXPECT_EQ(called, 1);
}

TEST_F(Parts, LeaveEnterToTheFormUntilTheyNeedIt)
{
    QDialog form;
    QPushButton button(&form);
    button.setDefault(true);
    int pressed = 0;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++pressed; });
    grid.setParent(&form);
    form.show();
    grid.show();
    grid.setFocus();
    grid.SelectRow(1);
    // Nobody handles OnActivate yet, so Return passes through the grid to the default button of
    // the dialog. Once there is a handler the grid keeps the key, and pressed stays at 1.
    Press(Qt::Key_Return);
    EXPECT_EQ(pressed, 1);
    QList<int> activated;
    grid.OnActivate = [&](int row) { activated << row; };
    Press(Qt::Key_Return);
    Click(2, 1);
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, Place(2, 1));
    // Return in row 1 and the double click in row 2; the single click before it activates nothing.
    EXPECT_EQ(activated, (QList<int>{1, 2}));
    EXPECT_EQ(pressed, 1);
    grid.setParent(nullptr);
}

TEST_F(Parts, ShowWhatGoesWrong)
{
    ScriptedUser user;
    grid.OnCellText = [](int, int) -> QString { throw CVException(u"Keine Verbindung"_s); };
    // Painting calls the callback inside an event handler, where Qt does not support exceptions
    // passing through. The text of the exception takes the place of the cell's text; in OnSelect
    // below it becomes a message.
    grid.grab();
    EXPECT_EQ(grid.model()->index(0, 0).data().toString(), u"Keine Verbindung"_s);
    grid.OnSelect = [] { throw CVException(u"Zeile gesperrt"_s); };
    user.Expect(u"Zeile gesperrt"_s);
    Click(1, 0);
}

TEST_F(Parts, TheFirstAndLastAreOneKeyAway)
{
    // In a plain Qt table Home and End without Ctrl move within the row. Here they go to the first
    // and last row with and without it.
    for (const auto keys : {Qt::NoModifier, Qt::ControlModifier}) {
        Press(Qt::Key_End, keys);
        EXPECT_EQ(grid.GetSelectedRows(), QList<int>{4});
        Press(Qt::Key_Home, keys);
        EXPECT_EQ(grid.GetSelectedRows(), QList<int>{0});
    }
    Press(Qt::Key_Down);
    Press(Qt::Key_End, Qt::ShiftModifier);
    EXPECT_EQ(grid.GetSelectedRows(), (QList<int>{1, 2, 3, 4}));
}

TEST(StringGrid, SortsByTheHeadingThatIsClicked)
{
    TCVStringGrid grid;
    grid.SetColumns({{u"Größe"_s, 10}, {u"Art"_s, 10}});
    grid.SetSortable();
    grid.resize(400, 300);
    grid.show();
    // The second list attaches a value to the row, such as "#M8", by which the row can be
    // recognised after sorting.
    for (const QString &size : {u"10"_s, u"M10"_s, u"2,5"_s, u"Äther"_s, u"M8"_s, u"-3"_s, u"Zange"_s, u""_s})
        grid.AddRow({size, size.startsWith(u'M') ? u"Gewinde"_s : u"andere"_s}, {u"#"_s + size});
    grid.SelectRow(4);
    const auto click = [&](int column) {
        QTest::mouseClick(grid.horizontalHeader()->viewport(), Qt::LeftButton, {},
                          {grid.columnViewportPosition(column) + 5, 5});
    };
    const auto order = [&] {
        QStringList texts;
        for (int row = 0; row < grid.RowCount(); ++row)
            texts << grid.GetCellText(row, 0);
        return texts.join(u' ');
    };
    click(0);
    // Numbers come first, by value and with a decimal comma, then the empty text, seen as the
    // double space, then the words. "Ä" sorts like "A", and M8 stands before M10. The selection
    // moves with its row: M8 was row 4 and is now row 5.
    EXPECT_EQ(order(), u"-3 2,5 10  Äther M8 M10 Zange"_s);
    EXPECT_EQ(grid.GetCellValue(0, grid.GetSelectedRow()), u"#M8"_s);
    click(0);
    EXPECT_EQ(order(), u"Zange M10 M8 Äther  10 2,5 -3"_s);
    click(1); // equal ones stay as they were
    // Within each kind the order of the previous sorting is kept. "andere" comes before "Gewinde",
    // so capitals do not go first as they would by character code.
    EXPECT_EQ(order(), u"Zange Äther  10 2,5 -3 M10 M8"_s);
    grid.AddRow({u"Bohrer"_s, u"alle"_s});
    // Sorts the new row in by the heading clicked last: "alle" comes before "andere".
    grid.SortAgain();
    EXPECT_EQ(order().section(u' ', 0, 0), u"Bohrer"_s);
}
