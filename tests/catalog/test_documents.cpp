/*
 * Checks how documents are found through links and chapters in a small catalogue database. The
 * fixture writes documents, links and chapter entries as plain records, and the tests then call
 * the reading functions on the same database. They cover the fallback from a part to more general
 * places, filters that hide documents, the order of entries, and chapters that contain each other.
 * The last test needs no database and checks how addresses and document lists are split.
 */
#include "catalog/document_links.h"

#include "support/catalogue/test_catalogue.h"

namespace
{
class Documents : public testing::Test
{
protected:
    void Insert(const QString &table, std::initializer_list<std::pair<QString, QString>> fields)
    {
        catalogue.database.InsertRecord(table, TVakRecord(fields), nullptr);
    }
    void InsertDocument(const QString &number, const QString &title, const QString &file = {})
    {
        Insert(u"DOKU"_s, {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, number}, {u"D_TITEL"_s, title}, {u"D_FILE"_s, file}});
    }
    void InsertLink(const QString &module, const QString &part, const QString &document, const QString &text = {})
    {
        // The running number grows with each call, which keeps links apart that agree in
        // everything else.
        Insert(u"DOKULINK"_s, {{u"D_SPRACH"_s, u"DE"_s},
                               {u"D_KNOTEN"_s, u"0"_s},
                               {u"D_LFDNR"_s, QString::number(++links)},
                               {u"D_KVARI"_s, module},
                               {u"D_MATNR"_s, part},
                               {u"D_DSPRACH"_s, u"DE"_s},
                               {u"D_NR"_s, document},
                               {u"D_TEXT"_s, text}});
    }
    void InsertEntry(const QString &chapter, const QString &number, const QString &subChapter, const QString &text = {},
                     const QString &document = {})
    {
        // An entry can open a chapter, name a document, or both. The language of the document is
        // set only together with its number, so an entry without a document leaves both fields
        // empty.
        Insert(u"KAPITEL"_s, {{u"K_SPRACH"_s, u"DE"_s},
                              {u"K_KNOTEN"_s, chapter},
                              {u"K_LFDNR"_s, number},
                              {u"K_VSPRACH"_s, u"DE"_s},
                              {u"K_VKNOTEN"_s, subChapter},
                              {u"K_TEXT"_s, text},
                              {u"K_DSPRACH"_s, document.isEmpty() ? QString() : u"DE"_s},
                              {u"K_NR"_s, document}});
    }
    QStringList Titles(const TVakRecords &entries)
    {
        QStringList titles;
        for (const TVakRecord &entry : entries)
            titles << entry.Value(u"K_TEXT"_s);
        return titles;
    }
    // Stands for a whole chapter, while Entry below stands for one numbered line in it. The usage
    // functions treat the two differently.
    static TDokuKapitelPosition Chapter(const QString &node)
    {
        TDokuKapitelPosition position;
        position.SetNode(u"DE"_s, {node});
        return position;
    }
    static TDokuKapitelPosition Entry(const QString &node, const QString &number)
    {
        TDokuKapitelPosition position;
        position.SetEntry(u"DE"_s, {node}, number);
        return position;
    }

    TestCatalogue catalogue;
    int links = 0;
};
} // namespace

TEST_F(Documents, OfAnItemComeFromTheNearestPlaceThatHasSome)
{
    // One document has a title and the other only a file, which decides how each is named when it
    // is the only one found.
    InsertDocument(u"manual"_s, u"Manual"_s);
    InsertDocument(u"file"_s, {}, u"docs\\torques.pdf"_s);
    InsertLink(u"A"_s, u"bolt"_s, u"manual"_s);
    InsertLink(u"A"_s, u"bolt"_s, u"file"_s);
    InsertLink({}, u"bolt"_s, u"manual"_s);
    InsertLink({}, u"nut"_s, u"file"_s);
    InsertLink(u"C"_s, {}, u"manual"_s, u"Read this first"_s);

    // Each row falls back one step further. Bolt in A has two links of its own, so a general text
    // appears. Bolt in B has none and takes the link without a module. Nut leads to the document
    // without a title and shows its file name without the folder. Washer has no link, so the
    // second module C answers, and the text of its link replaces the title "Manual".
    const struct {
        QString module, part, secondModule;
        QString text; // empty: there are none
    } cases[] = {
        {u"A"_s, u"bolt"_s, {}, u"Mehrere Dokumente vorhanden"_s},
        {u"B"_s, u"bolt"_s, {}, u"Manual"_s},
        {u"B"_s, u"nut"_s, {}, u"Datei: [torques.pdf]"_s},
        {u"B"_s, u"washer"_s, u"C"_s, u"Read this first"_s},
        {u"B"_s, u"washer"_s, u"D"_s, {}},
        {{}, {}, {}, {}},
    };
    for (const auto &c : cases) {
        // The former text must be gone afterwards even when nothing is found, or the caller would
        // show the documents of the item before.
        QString text = u"former"_s;
        EXPECT_EQ(FindDocumentsForItem(catalogue.database,
                                       {.language = u"DE"_s, .module = {c.module}, .part = {c.part}}, {c.secondModule},
                                       false, text),
                  !c.text.isEmpty());
        EXPECT_EQ(text, c.text);
    }
}

TEST_F(Documents, HiddenOnesTakeTheirLinksAndEntriesAlong)
{
    // The title holds the plant here, because the filter below compares this field. Document, link
    // and entry share one number.
    for (const auto &[number, plant] : {std::pair{u"ours"_s, u"01"_s}, {u"theirs"_s, u"02"_s}}) {
        Insert(u"DOKU"_s, {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, number}, {u"D_TITEL"_s, plant}});
        InsertLink(u"A"_s, {}, number);
        InsertEntry(u"0"_s, number, {}, number, number);
    }
    // Opens a chapter and names no document, so a filter on documents must not remove it.
    InsertEntry(u"0"_s, u"chapter"_s, u"A"_s, u"chapter"_s);
    catalogue.AddFilter(u"DOKU"_s, u"D_TITEL"_s, u"01"_s);

    // The last argument of the reading functions switches the filter on. Without it both links and
    // all three entries come back. With it, "theirs" disappears from both lists, although the
    // filter is set on the document table alone.
    const DocumentLinkKey key{.language = u"DE"_s, .module = {u"A"_s}};
    EXPECT_EQ(ReadDocumentLinks(catalogue.database, key, false).Count(), 2);
    const TVakRecords shown = ReadDocumentLinks(catalogue.database, key, true);
    ASSERT_EQ(shown.Count(), 1);
    EXPECT_EQ(shown.GetRecord(0).Value(u"D_NR"_s), u"ours"_s);
    EXPECT_EQ(Titles(ReadChapterEntries(catalogue.database, u"DE"_s, {u"0"_s}, false)).size(), 3);
    EXPECT_EQ(Titles(ReadChapterEntries(catalogue.database, u"DE"_s, {u"0"_s}, true)),
              QStringList({u"chapter"_s, u"ours"_s}));

    catalogue.config.SetDataBaseVersion(3.1); // chapters have no versions yet
    EXPECT_EQ(ReadDocumentLinks(catalogue.database, key, false).Count(), 2);
    // Asks for node 0 with 1 as a second value. The links carry no such value, so the answer must
    // be empty and not the two links of the plain node.
    const DocumentLinkKey laterKey{.language = u"DE"_s, .module = {u"A"_s}, .node = {u"0"_s, u"1"_s}};
    EXPECT_EQ(ReadDocumentLinks(catalogue.database, laterKey, false).Count(), 0);
}

TEST_F(Documents, EntriesComeInTheOrderOfTheirNumbers)
{
    // Inserted as 10 and then 9. Both the order of insertion and a comparison as text would put 10
    // first, so only a numeric order passes.
    for (const auto &number : {u"10"_s, u"9"_s})
        InsertEntry(u"A"_s, number, u"B"_s, number);
    EXPECT_EQ(Titles(ReadChapterEntries(catalogue.database, u"DE"_s, {u"A"_s}, false)), QStringList({u"9"_s, u"10"_s}));
}

TEST_F(Documents, UsageOfChaptersEndsInACircle)
{
    // Chapter 0 opens A, A opens B, and B opens A again. Entry 2 of B holds the document. The
    // second entry of 0 opens C, which leads to neither, so it must not turn up in a result.
    InsertEntry(u"0"_s, u"1"_s, u"A"_s);
    InsertEntry(u"A"_s, u"1"_s, u"B"_s);
    InsertEntry(u"B"_s, u"1"_s, u"A"_s);
    InsertEntry(u"B"_s, u"2"_s, {}, {}, u"manual"_s);
    InsertEntry(u"0"_s, u"2"_s, u"C"_s);

    const auto check = [](const TKapitelVerwendung &usage, bool withDocument) {
        EXPECT_TRUE(usage.Contains(Entry(u"0"_s, u"1"_s)));
        EXPECT_TRUE(usage.Contains(Entry(u"A"_s, u"1"_s)));
        EXPECT_TRUE(usage.Contains(Entry(u"B"_s, u"1"_s)));
        EXPECT_EQ(usage.Contains(Entry(u"B"_s, u"2"_s)), withDocument);
        EXPECT_FALSE(usage.Contains(Entry(u"0"_s, u"2"_s)));
    };
    // Going up from B finds entry 1 of A, then entry 1 of 0 and entry 1 of B, which closes the
    // circle. Entry 2 of B lies inside the chapter and does not lead to it, so it counts only when
    // the search starts at that entry or at its document.
    check(GetChapterUsage(catalogue.database, Chapter(u"B"_s), false), false);
    check(GetChapterUsage(catalogue.database, Entry(u"B"_s, u"2"_s), false), true);
    check(GetChapterUsageOfDocument(catalogue.database, u"DE"_s, {u"manual"_s}, std::nullopt, false), true);
    // With std::nullopt the fourth condition is left out. A value that the entry does not carry
    // excludes it.
    EXPECT_FALSE(GetChapterUsageOfDocument(catalogue.database, u"DE"_s, {u"manual"_s}, u"2"_s, false)
                     .Contains(Entry(u"B"_s, u"2"_s)));
}

TEST(DocumentTexts, AddressesAndListsAreTakenApart)
{
    // Only an address on the own machine with a path behind it becomes a local path, with
    // backslashes. The last address merely begins with the same digits and belongs to another
    // host, so the host must be compared as a whole.
    EXPECT_EQ(GetLocalDocumentPath(u"http://127.0.0.1:3000/C:/docs/a.htm"_s), u"C:\\docs\\a.htm"_s);
    EXPECT_EQ(GetLocalDocumentPath(u"http://127.0.0.1:3000"_s), QString());
    EXPECT_EQ(GetLocalDocumentPath(u"http://example.com/C:/docs/a.htm"_s), QString());
    EXPECT_EQ(GetLocalDocumentPath(u"http://127.0.0.1.example.com/C:/docs/a.htm"_s), QString());

    // Commas separate the rows and $$ the fields, with spaces around them dropped. Each row is
    // filled up to four fields, so callers can read the later ones without checking the length.
    const T2DStringArray rows = ParseDocumentList(u"A$$1, B $$ 2"_s);
    ASSERT_EQ(rows.RowCount(), 2);
    EXPECT_EQ(rows.GetRow(0), QStringList({u"A"_s, u"1"_s, {}, {}}));
    EXPECT_EQ(rows.GetRow(1), QStringList({u"B"_s, u"2"_s, {}, {}}));
    EXPECT_EQ(ParseDocumentList({}).RowCount(), 0);
}
