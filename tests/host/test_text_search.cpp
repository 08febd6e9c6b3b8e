#include "host/run_program.h"

namespace
{
QString Find(const QString &words)
{
    return u"set SearchedWords \"%1\"\nclick StartTextSearch\nget FoundTexts\n"_s.arg(
        QString(words).replace(u'"', u"\\\""_s));
}

// The titles of what is found.
QStringList FindTitles(const QString &script)
{
    QStringList titles = Answers({}, u"click ShowTexts\n"_s + script);
    for (QString &title : titles)
        title = title.section(u'\t', 0, 0);
    return titles;
}
} // namespace

TEST(TextSearch, FindsTheDocumentsOfTheMachine)
{
    const QString start = u"click ShowStart\nset edtModel HL25\nset edtSerNo %1\nclick Btn_start_Ser\n"
                          "click ShowTexts\nget FoundTexts\n"_s;
    // Only machines up to number 299 have it. The search runs again for another machine.
    EXPECT_EQ(FindTitles(start.arg(120) + Find(u"valve*"_s) + start.arg(318)), QStringList{u"Relief valve 210 bar"_s});
    EXPECT_EQ(FindTitles(start.arg(318) + Find(u"sweeper \"wheel nuts\""_s)), QStringList{u"Maintenance schedule"_s});
}

TEST(TextSearch, FindsTheFallbackLanguageWhereADocumentIsMissing)
{
    const QString language = u"config USER\\DokuSprache "_s;
    const QString words = u"\"1000 heures\" sweeper Kehrmaschine"_s;
    EXPECT_EQ(FindTitles(language + u"FR\n"_s + Find(words) + language + u"EN\n"_s),
              (QStringList{u"Plan d'entretien"_s, u"Operating manual, sweeper"_s}));
}

TEST(TextSearch, OpensWhatWasFound)
{
    const QStringList answers = Answers({}, u"click ShowTexts\n"_s + Find(u"hydr?* +hydraulic +coolant"_s) +
                                                u"click OpenFoundText\nwait 10000 PdfWindow\nwindows\nget PdfText\n"_s);
    EXPECT_FALSE(answers.filter(u"PdfWindow: \"Maintenance schedule\""_s).isEmpty()) << qPrintable(answers.join(u'\n'));
    EXPECT_EQ(answers.last(), u"hydraulic"_s) << "the window has looked for it";
}
