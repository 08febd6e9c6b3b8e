/*
 * Checks the search grid on a table of texts: what is found, how many rows, what happens on
 * failure and how a row is picked. The fixture configures the form as its callers would, with
 * table, search field and columns, and then shows it. AddTexts fills the table and Find runs a
 * search to its end, so the tests can compare plain lists.
 */
#include "ui/search_grid.h"

#include "support/catalogue/test_catalogue.h"
#include "support/event_loop.h"
#include "support/scripted_user.h"
#include "ui/data_grid.h"

#include <QtTest/QTest>

namespace
{
// Opens what is protected.
struct SearchForm : TFormSimpleSelectSearchGrid {
    using TFormSimpleSelectSearchGrid::ButtonCancelSearch;
    using TFormSimpleSelectSearchGrid::EditSearch;
    using TFormSimpleSelectSearchGrid::Grid;
    using TFormSimpleSelectSearchGrid::TFormSimpleSelectSearchGrid;
};

struct Search : testing::Test, TestCatalogue {
    Search()
    {
        owner.SetConfig(&config);
        owner.SetDbs(&database);
        form = std::make_unique<SearchForm>(&owner);
        form->TableName = u"SPRACHE"_s;
        form->SearchField = u"S_BENENN"_s;
        TStuecklistenFelder columns;
        for (const QString &name : {u"SPRACHE.S_TEXTNR"_s, u"SPRACHE.S_BENENN"_s})
            columns.AddFeld(std::make_unique<TStuecklistenFeld>(name));
        form->SetColumns(columns);
        form->show();
    }

    // Numbers run on over several calls, so the first text gets "1" and the tests can tell rows
    // apart by them.
    void AddTexts(const QStringList &texts, const QString &language = u"DE"_s)
    {
        TVakRecords rows;
        for (const QString &text : texts)
            rows.Add({{u"S_TEXTNR"_s, QString::number(++m_count)},
                      {u"S_SPRACH"_s, language},
                      {u"S_FELD"_s, u"MAT.M_TEXTNR"_s},
                      {u"S_BENENN"_s, text}});
        database.InsertRecords(u"SPRACHE"_s, rows, nullptr);
    }
    // Enter does not wait for the pause.
    QStringList Find(const QString &text)
    {
        form->EditSearch->setText(text);
        QTest::keyClick(form->EditSearch, Qt::Key_Return);
        // The search is still running when Return has been handled. Its end shows in the cancel
        // button being hidden.
        EXPECT_TRUE(WaitUntil([this] { return form->ButtonCancelSearch->isHidden(); }));
        EXPECT_TRUE(form->isVisible());
        QStringList found;
        for (int row = 0; row < form->Grid->RowCount(); ++row)
            found << form->GetCellValue(1, row);
        return found;
    }
    QString Note() const { return form->findChild<QLabel *>(u"LabelNote"_s)->text(); }

    TVakForm owner;
    // Declared after owner, so the form is destroyed while its owner still exists.
    std::unique_ptr<SearchForm> form;

private:
    int m_count = 0;
};
} // namespace

TEST_F(Search, FindsWhatBeginsWithTheText)
{
    AddTexts({u"Schraube"_s, u"schrauben"_s, u"Mutter"_s, u"Schirm"_s, u"4711"_s, u"47"_s, u"Die Schraube"_s});
    AddTexts({u"Schraube EN"_s}, u"EN"_s);
    form->SetFixedFilter(u"S_SPRACH"_s, u"DE"_s);
    // Blanks around the text and upper or lower case do not matter, but the beginning does, which
    // rules out "Die Schraube". The English row falls to the fixed filter.
    EXPECT_EQ(Find(u" SCHRA"_s), (QStringList{u"Schraube"_s, u"schrauben"_s}));
    // The shorter text comes first although it was added later, so the rows are sorted.
    EXPECT_EQ(Find(u"47"_s), (QStringList{u"47"_s, u"4711"_s}));
    EXPECT_EQ(Find(u"Zange"_s), QStringList());
    EXPECT_TRUE(Note().contains(u"keine Ergebnisse"_s));
    form->MinSearchLength = 4;
    // Three letters are fewer than the four required, so the note explains why nothing is shown.
    // An empty text is no such mistake and clears the note.
    EXPECT_EQ(Find(u"Sch"_s), QStringList());
    EXPECT_TRUE(Note().contains(u"Minimale Anzahl"_s));
    EXPECT_EQ(Find({}), QStringList());
    EXPECT_EQ(Note(), QString());
    form->MaxRows = 1;
    // Two rows match, and the limit cuts the list after the first.
    EXPECT_EQ(Find(u"Schr"_s), QStringList(u"Schraube"_s));
}

// Long runs of equal texts would show a row that is lost or repeated between portions of the
// result. There are 1200 equal ones, and of the 1100 others the numbers 0 to 399 occur twice and
// 400 to 699 once.
TEST_F(Search, FindsEachRowOnceHoweverManyThereAre)
{
    QStringList texts(1200, u"Schraube"_s);
    for (int i = 0; i < 1100; ++i)
        texts << u"Schraube M%1"_s.arg(i % 700);
    AddTexts(texts);
    EXPECT_EQ(Find(u"schraube"_s).size(), 2300);
    EXPECT_EQ(Find(u"schraube m"_s).size(), 1100);
}

TEST_F(Search, EndsWithAFailure)
{
    AddTexts({u"Schraube"_s, u"Schraube"_s});
    ScriptedUser user;
    user.Expect(u"Keine Verbindung"_s);
    // Thrown while the rows are filtered. Two rows match, yet one message is expected, and neither
    // rows nor a note remain.
    form->OnFilterRecord = [](const TVakRecord &, bool &) { throw CVException(u"Keine Verbindung"_s); };
    EXPECT_EQ(Find(u"Schraube"_s), QStringList());
    EXPECT_EQ(Note(), QString());
}

TEST_F(Search, GivesTheValueThatIsPicked)
{
    AddTexts({u"Schraube"_s, u"Schraube lang"_s});
    Find(u"Schraube"_s);
    QPushButton *ok = form->findChild<QPushButton *>(u"btnOk"_s);
    EXPECT_FALSE(ok->isEnabled());
    form->Grid->SelectRow(1);
    EXPECT_TRUE(ok->isEnabled());
    // The value is the number that AddTexts gave to the second text, not the text itself.
    EXPECT_EQ(form->GetSelectedValue(), u"2"_s);

    QWidget other;
    // Inside another window there is no dialog to accept, so Return reports the choice through
    // OnSelect. Embedding into null makes the form a dialog again, and Return accepts it.
    form->EmbedInto(&other);
    int selected = 0;
    form->OnSelect = [&] { ++selected; };
    QTest::keyClick(form->Grid, Qt::Key_Return);
    EXPECT_EQ(selected, 1);
    form->EmbedInto(nullptr);
    QTest::keyClick(form->Grid, Qt::Key_Return);
    EXPECT_EQ(form->result(), QDialog::Accepted);
}

TEST_F(Search, FindsWhatWasMadeBecauseItWasMissing)
{
    // Returning true says that an entry was made. The form then searches again by itself for
    // "Zange" and finds both new rows.
    form->SetNewEntryHandler([this](const QString &text, QString &) {
        AddTexts({text, text + u" lang"_s});
        return true;
    });
    EXPECT_EQ(Find(u"Zange"_s), QStringList());
    form->findChild<QPushButton *>(u"btnNew"_s)->click();
    EXPECT_TRUE(WaitUntil([this] { return form->ButtonCancelSearch->isHidden(); }));
    EXPECT_EQ(form->Grid->RowCount(), 2);
}
