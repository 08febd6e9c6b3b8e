/*
 * Each test fills a small index in the test's own folder through Fill, opens it for reading with a
 * Reading object and compares what comes back. Searches go through Find, which turns the hits into
 * one string of keys, so that a table of queries can be checked in a loop. The later tests cover
 * stored texts and times, passwords, the conversion of dates, the rule of one writer at a time,
 * and the Java methods that are looked up by name. Whatever is written counts for readers once the
 * writer has been closed.
 */
#include "base/file_system.h"
#include "base/number_date_text.h"

#include "search/fulltext_test.h"

namespace
{
class FulltextIndex : public FulltextTest
{
protected:
    // The keys of what is found, sorted.
    static QString Find(TCVLucene &index, const QString &query)
    {
        // Opened anew for each search and given up on return, so that a search sees what the last
        // finished writing has left.
        const TCVLucene::Reading reading(index);
        EXPECT_TRUE(reading) << qPrintable(index.GetLastError());
        // The tests compare sets, not ranks, so the order of the hits is taken out. No hit gives
        // an empty string, which equals the {} in the tables.
        QStringList keys = index.FindDocumentKeys(query);
        keys.sort();
        return keys.join(u' ');
    }

    const QString path = folder.Path(u"Index"_s);
};
} // namespace

TEST_F(FulltextIndex, FindsWhatPeopleType)
{
    TCVLucene index(path);
    // Motor is a word of its own in 0 and 3, but in 2 it is just the end of Elektromotor, so a
    // search for MOTOR must not find 2.
    Fill(index, {{u"0"_s, u"Not-Aus drücken, dann den Motor mit Vergaser prüfen. Typ: HL.20"_s},
                 {u"1"_s, u"Kommt aus dem Haus: Zylinderschraube M8x20"_s},
                 {u"2"_s, u"Elektromotor: Wartung"_s},
                 {u"3"_s, u"Motor und Elektro, Wartung: keine"_s},
                 {u"4"_s, u"\u039B\u0391\u0394\u0399\u03A3 \u0130STANBUL O\u0308lfilter"_s}});
    // Plain words are alternatives: "Motor Haus" finds 0 and 3 by the first and 1 by the second.
    // With + each word is required, which leaves 3 for "+Motor +Wartung"; with - a word excludes,
    // so that "Motor -Elektro" drops 3 and keeps 0. "NOT AUS" is two plain words and no operator,
    // hence 1 with its "aus" is found too, while the hyphen in "Not-Aus" ties both together and
    // leaves 0.
    const struct {
        QString query;
        QString found;
    } cases[] = {{u"MOTOR"_s, u"0 3"_s},
                 {u"*schraube"_s, u"1"_s},
                 {u"el?ktro*"_s, u"2 3"_s},
                 {u"Motor Haus"_s, u"0 1 3"_s},
                 {u"+Motor +Wartung"_s, u"3"_s},
                 {u"Motor -Elektro"_s, u"0"_s},
                 {u"Vergasser~"_s, u"0"_s},
                 {u"\"Motor mit Vergaser\""_s, u"0"_s},
                 {u"\"Vergaser mit Motor\""_s, {}},
                 {u"Not-Aus"_s, u"0"_s},
                 {u"NOT AUS"_s, u"0 1"_s},
                 {u"*"_s, u"0 1 2 3 4"_s},
                 // Signs whose small letters depend on others, and accents beside their letter.
                 {u"\u039B\u0391\u0394\u0399\u03A3"_s, u"4"_s},
                 {u"\u0130stanbul"_s, u"4"_s},
                 {u"ölfilter"_s, u"4"_s},
                 {u"o\u0308lfilter"_s, u"4"_s},
                 // Not meant as more than text.
                 {u"Typ: HL.20"_s, u"0"_s},
                 {u"(M8x20"_s, u"1"_s},
                 {u"Haus - Wartung ~ \\"_s, u"1 2 3"_s},
                 {u"\"Haus"_s, u"1"_s},
                 {u"\" ("_s, {}},
                 {{}, {}}};
    for (const auto &[query, found] : cases)
        EXPECT_EQ(Find(index, query), found) << qPrintable(query);

    // Adds a text to the five others, which stay; text 0 is asked for again below.
    Fill(index, {{u"5"_s, u"Die Nabe, das Rad, der Rest und zuletzt noch einmal das Rad der Nabe"_s}});
    const TCVLucene::Reading reading(index);
    // Rad, der and Nabe also stand near the beginning of the text, but the excerpt must show the
    // place where they follow each other as the phrase demands.
    EXPECT_EQ(index.GetContext(u"5"_s, u"\"Rad der Nabe\""_s, 30), u"... <b>Rad</b> <b>der</b> <b>Nabe</b>"_s);
    // The excerpt is HTML: hits are in bold, ü becomes a numeric entity, and dots stand for the
    // text left out before it. Without tags and with ü as one sign it has 37 characters.
    EXPECT_EQ(index.GetContext(u"0"_s, u"vergas* +mit"_s, 40),
              u"... Motor <b>mit</b> <b>Vergaser</b> pr&#252;fen. Typ: HL.20"_s);
}

TEST_F(FulltextIndex, FindsWordsThatStandInTheTextInAnotherWay)
{
    TCVLucene index(path);
    // Three kinds of division: a hyphen at the end of a line, a soft hyphen (U+00AD) within a
    // line, and a soft hyphen before a line break. Text 2 has both the straight and the curly
    // apostrophe.
    Fill(index, {{u"0"_s, u"Die Kühlmittel-\r\npumpen-\r\nwelle läuft"_s},
                 {u"1"_s, u"Das Achs\u00ADrohr, der Öl\u00AD\r\nfilter"_s},
                 {u"2"_s, u"Plan d'entretien de l\u2019huile"_s},
                 {u"3"_s, u"Der Ein-\r\nAusschalter, NOT-\r\nAUS, Ein- und Ausgang"_s}});
    // A word divided at line ends is found whole, from a later part on, and by its first part.
    // Before a capital the parts are joined in NOT-AUS, which "NOTAUS" finds, but not in
    // Ein-Ausschalter, so "Einausschalter" finds nothing. The hyphen of "Ein- und" ends no line
    // and joins nothing either.
    const struct {
        QString query;
        QString found;
    } cases[] = {{u"Kühlmittelpumpenwelle"_s, u"0"_s},
                 {u"pumpenwelle"_s, u"0"_s},
                 {u"\"welle läuft\""_s, u"0"_s},
                 {u"Kühlmittel"_s, u"0"_s},
                 {u"Achsrohr"_s, u"1"_s},
                 {u"Achs\u00ADrohr"_s, u"1"_s},
                 {u"Ölfilter"_s, u"1"_s},
                 {u"entretien"_s, u"2"_s},
                 {u"d'entretien"_s, u"2"_s},
                 {u"l'huile"_s, u"2"_s},
                 {u"huile"_s, u"2"_s},
                 {u"NOTAUS"_s, u"3"_s},
                 {u"Einausschalter"_s, {}},
                 {u"einund"_s, {}}};
    for (const auto &[query, found] : cases)
        EXPECT_EQ(Find(index, query), found) << qPrintable(query);
    const TCVLucene::Reading reading(index);
    // One hit covers all three parts of the divided word, and the line breaks between them become
    // blanks.
    EXPECT_EQ(index.GetContext(u"0"_s, u"Kühlmittelpumpenwelle"_s, 60),
              u"Die <b>K&#252;hlmittel- pumpen- welle</b> l&#228;uft"_s);
}

TEST_F(FulltextIndex, HoldsTextsWithTheirTime)
{
    const QString password = u"geheim"_s;
    // Line breaks, a sign that takes two QChars and a Chinese one must come back unchanged.
    const QString text = u"Zeile 1\r\nZeile 2 \U0001F527 中"_s;
    // An empty key means an index without password. The key is part of the path, so both indexes
    // exist side by side, and the encrypted one is still there for the checks after the loop.
    for (const QString &key : {QString(), password}) {
        TCVLucene index(path + key, key);
        Fill(index, {{u"0"_s, u"a"_s}, {u"1"_s, u"b"_s}});
        Fill(index, {{u"0"_s, text}}); // in place of the former
        EXPECT_EQ(Find(index, u"*"_s), u"0 1"_s);
        EXPECT_EQ(index.GetContent(u"0"_s), text);
        EXPECT_EQ(index.GetModified(u"0"_s), 45000);
        // No document has this key, which gives 0 and not an error.
        EXPECT_EQ(index.GetModified(u"2"_s), 0);

        // The file begins with the UTF-8 byte order mark, which must not get into the text. The
        // literal is split before the e because that is a hex digit and would be read as part of
        // \x9F.
        const QString file = folder.Write(u"a.txt"_s, "\xEF\xBB\xBFGr\xC3\xB6\xC3\x9F"
                                                      "e");
        ASSERT_EQ(index.WriteOpen(false), 0);
        EXPECT_TRUE(index.AddTextFiles(u"a"_s, file));
        // A file that cannot be read fails alone: the writer stays usable, and the text added
        // before it is kept by WriteClose.
        EXPECT_FALSE(index.AddTextFiles(u"b"_s, folder.Path(u"missing.txt"_s)));
        EXPECT_FALSE(index.GetLastError().isEmpty());
        ASSERT_EQ(index.WriteClose(), 0);
        EXPECT_EQ(index.GetContent(u"a"_s), u"Größe"_s);
        TDateTime written = 0;
        GetFileWriteTime(file, written);
        // TDateTime counts days, so 1.0 / 86400 allows a difference of one second.
        EXPECT_NEAR(index.GetModified(u"a"_s), written, 1.0 / 86400);
    }

    TCVLucene locked(path + password, u"other"_s);
    EXPECT_NE(locked.ReadOpen(), 0);
    EXPECT_NE(locked.WriteOpen(true), 0);
    EXPECT_EQ(locked.GetLastError(), u"Der Volltextindex hat ein anderes Kennwort"_s);
    // The stored text must not stand in plain bytes in any file of the encrypted index. Read takes
    // a path relative to the test's folder, unlike the listing.
    for (const QString &file : ListFilesInDirectory(path + password))
        EXPECT_FALSE(folder.Read(u"Index"_s + password + u'/' + file).contains("Zeile")) << qPrintable(file);
}

TEST_F(FulltextIndex, TakesTheOffsetOfTheDateItself)
{
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Europe/Berlin");
    // The zone belongs to the whole process; without this the tests that follow would run with
    // Berlin time.
    const auto restore = qScopeGuard([&] { qputenv("TZ", zone); });
    // Berlin is one hour ahead of UTC in winter, so 12:00:00.700 is 11:00:00.700, which is rounded
    // up to 11:00:01.
    const TDateTime winter = ToDateTime(QDateTime({2024, 1, 15}, {12, 0, 0, 700}));
    EXPECT_EQ(DateTimeToMillis(winter), QDateTime({2024, 1, 15}, {11, 0, 1}, Qt::UTC).toMSecsSinceEpoch());
    EXPECT_EQ(MillisToDateTime(DateTimeToMillis(winter)), ToDateTime(QDateTime({2024, 1, 15}, {12, 0, 1})));
    // In summer it is two hours, so 12:00 is 10:00 UTC. An offset taken from the day of the test
    // run would fail for one of the two dates.
    const TDateTime summer = ToDateTime(QDateTime({2024, 7, 15}, {12, 0}));
    EXPECT_EQ(DateTimeToMillis(summer), QDateTime({2024, 7, 15}, {10, 0}, Qt::UTC).toMSecsSinceEpoch());
}

TEST_F(FulltextIndex, IsWrittenByOneAndAllAtOnce)
{
    TCVLucene index(path);
    Fill(index, {{u"0"_s, u"a"_s}, {u"1"_s, u"b"_s}});
    {
        TCVLucene unfinished(path);
        EXPECT_EQ(unfinished.WriteClose(), 0); // one too many
        // Openings are counted: after two of them one WriteClose leaves the writer open, so "c" is
        // not yet in the index that Find sees.
        EXPECT_EQ(unfinished.WriteOpen(false), 0);
        EXPECT_EQ(unfinished.WriteOpen(false), 0);
        EXPECT_TRUE(unfinished.AddTextFile(u"c"_s, u"c"_s, 1));
        EXPECT_EQ(unfinished.WriteClose(), 0);
        EXPECT_EQ(Find(index, u"*"_s), u"0 1"_s);
        EXPECT_NE(index.WriteOpen(false), 0);
        EXPECT_EQ(index.GetLastError(), u"Ein anderes Programm schreibt gerade in den Volltextindex"_s);
        // Without a successful WriteOpen nothing can be added.
        EXPECT_FALSE(index.AddTextFile(u"d"_s, u"d"_s, 1));
    }
    // The destructor of the unfinished writer has dropped "c" and released the lock.
    EXPECT_FALSE(IsExistingFile(path + u"\\write.lock"_s));
    EXPECT_EQ(Find(index, u"*"_s), u"0 1"_s);

    {
        // A removal made through a reading reaches others when that reading ends: until then the
        // second object still finds 0, afterwards it is gone.
        const TCVLucene::Reading reading(index);
        EXPECT_TRUE(index.RemoveDocument(u"0"_s));
        EXPECT_EQ(index.GetContent(u"1"_s), u"b"_s);
        TCVLucene other(path);
        EXPECT_EQ(Find(other, u"*"_s), u"0 1"_s);
    }
    EXPECT_EQ(Find(index, u"*"_s), u"1"_s);
    EXPECT_TRUE(index.Touch());
}

// The programs that search such indexes call the class, too.
TEST_F(FulltextIndex, HasTheMethodsThatOtherProgramsCall)
{
    const char *const classNames[] = {"de/corvane/util/lucene/Lucene", "org/apache/lucene/document/Document",
                                      "org/apache/lucene/document/Field", "java/lang/String", "java/lang/System"};
    const char *const lucene = classNames[0];
// Parts of JNI signatures: "(" TEXT ")I" becomes (Ljava/lang/String;)I, a method that takes a
// string and returns an int. A "[" in front makes an array of the type.
#define TEXT "Ljava/lang/String;"
#define DOCUMENT "Lorg/apache/lucene/document/Document;"
    // JNI finds a method by name and signature together, so a changed parameter type breaks a
    // caller just as a changed name does.
    const TJavaMethodRow rows[] = {
        {lucene, "Static", "writeIndexInit", "(I" TEXT "Ljava/lang/Object;" TEXT TEXT "Z)I"},
        {lucene, "Static", "writeIndexAddTextFiles", "(" TEXT "[" TEXT "[" TEXT TEXT ")Z"},
        {lucene, "Static", "writeIndexAddTextFile", "(" TEXT TEXT TEXT "J" TEXT TEXT ")" DOCUMENT},
        {lucene, "Static", "writeIndexClose", "(" TEXT ")I"},
        {lucene, "Static", "readIndexInit", "(I" TEXT "Ljava/lang/Object;" TEXT TEXT "I)I"},
        {lucene, "Static", "readIndexFindDocuments", "(" TEXT TEXT TEXT ")[" DOCUMENT},
        {lucene, "Static", "readIndexFindDocumentKeys", "(" TEXT TEXT TEXT ")[" TEXT},
        {lucene, "Static", "readIndexGetDocumentWithKey", "(" TEXT TEXT ")" DOCUMENT},
        {lucene, "Static", "readIndexGetWords", "(" TEXT TEXT "Z" TEXT TEXT ")[" TEXT},
        {lucene, "Static", "readIndexRemoveDocuments", "(" TEXT "[" TEXT ")Z"},
        {lucene, "Static", "readIndexClose", "(" TEXT ")I"},
        {lucene, "Static", "getDebugString", "()" TEXT},
        {classNames[1], "", "getField", "(" TEXT ")Lorg/apache/lucene/document/Field;"},
        {classNames[2], "", "stringValue", "()" TEXT},
        {lucene, "Static", "setDebug", "(Z)V"},
        {classNames[3], "", "<init>", "([C)V"},
        {lucene, "Static", "getLastError", "()" TEXT},
        {lucene, "Static", "readIndexGetContexts", "(" TEXT TEXT TEXT TEXT TEXT "III)[" TEXT},
        {lucene, "Static", "readIndexFindDocumentIds", "(" TEXT TEXT TEXT ")[I"},
        {lucene, "Static", "readIndexGetDocumentWithId", "(" TEXT "I)" DOCUMENT},
        {lucene, "Static", "readIndexGetDocumentKeyWithId", "(" TEXT "I)" TEXT},
    };
#undef TEXT
#undef DOCUMENT
    std::vector<jclass> classes;
    std::vector<jmethodID> methods;
    // The methods are looked up and not called; an exception tells that one is not there.
    EXPECT_NO_THROW(LookupJavaClassesAndMethods(classes, classNames, methods, rows));
}
