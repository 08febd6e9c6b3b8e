/*
 * Checks that the texts marked with "!!" in the sources have an entry in the language plug-ins.
 * MarkedTexts cuts C++ code into tokens with one regular expression, and Unescape turns the
 * escapes of a literal into characters, so that a key equals what the running program looks up.
 * The first test pins this reading on a small sample; the second walks the source folders and
 * lists what is missing with file and line.
 */
#include "base/language_plugins.h"

#include <QDirIterator>

namespace
{
QString Unescape(const QString &literal)
{
    static const QRegularExpression escape(uR"re(\\(?:x([0-9A-Fa-f]+)|u([0-9A-Fa-f]{4})|(.)))re"_s);
    static const QMap<QString, QString> controls = {{u"n"_s, u"\n"_s}, {u"r"_s, u"\r"_s}, {u"t"_s, u"\t"_s}};
    QString text;
    qsizetype end = 0;
    for (const auto &match : escape.globalMatch(literal)) {
        text += literal.mid(end, match.capturedStart() - end);
        const QString code = match.captured(1) + match.captured(2);
        // An x or u escape has a hexadecimal code; of the others n, r and t become control
        // characters, and the rest stand for themselves, such as an escaped quote.
        text +=
            code.isEmpty() ? controls.value(match.captured(3), match.captured(3)) : QChar(code.toUShort(nullptr, 16));
        end = match.capturedEnd();
    }
    return text + literal.mid(end);
}

// The string literals of C++ code that begin with "!!", without it. Neighbours count as one, as for the compiler.
QMap<QString, int> MarkedTexts(const QString &code)
{
    // Comments, numbers (for their '), characters, raw strings and strings.
    static const QRegularExpression token(
        uR"re(//[^\n]*|/\*.*?\*/|\b\d[\w.']*|'(?:\\.|[^'\\])+'|(?:\b(?:u8|[uUL]))?(?:R"(\w*)\((.*?)\)\1"|"((?:\\.|[^"\\])*)")(?:_\w+)?)re"_s,
        QRegularExpression::DotMatchesEverythingOption);
    QMap<QString, int> found;
    QString text;
    qsizetype start = 0;
    qsizetype end = 0;
    const auto finish = [&] {
        if (text.size() > 2 && text.startsWith("!!"_L1))
            found.insert(text.mid(2), int(code.left(start).count(u'\n')) + 1);
        text.clear();
    };
    for (const auto &match : token.globalMatch(code)) {
        // Anything but white space since the last token ends the text. A comment is a token that
        // adds no characters, so the literals before and after it still join.
        if (!QStringView(code).mid(end, match.capturedStart() - end).trimmed().isEmpty())
            finish();
        end = match.capturedEnd();
        // Stays at the first literal of a joined text, whose line is the one reported.
        if (text.isEmpty())
            start = match.capturedStart();
        text += match.captured(2) + Unescape(match.captured(3));
    }
    finish();
    return found;
}

QString ReadText(const QString &fileName)
{
    QFile file(fileName);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}
} // namespace

TEST(SourceTexts, AreFoundAsTheCompilerReadsThem)
{
    const QString code = uR"code(
        // "!!comment" isn't a text
        /* "!!neither" */ int n = 1'000; char quote = '"';
        Show(u"!!Eins \"zwei\"\r\n"_s, "none !!", u"!!"_s + name);
        Show(u"!!Lang "  // goes on
             u"und l\u00E4nger"_s, R"x(!!a\b)x");
    )code"_s;
    EXPECT_EQ(MarkedTexts(code).keys(), (QStringList{u"Eins \"zwei\"\r\n"_s, u"Lang und länger"_s, u"a\\b"_s}));
    EXPECT_EQ(MarkedTexts(code).value(u"Lang und länger"_s), 5);
}

TEST(SourceTexts, AllHaveAnEnglishTranslation)
{
    TCVLPluginManager languages;
    languages.LoadPlugins();
    ASSERT_TRUE(languages.HasLanguage(u"EN"_s));
    QStringList missing;
    int count = 0;
    for (const char *folder : {"/src", "/host"}) {
        QDirIterator files(QStringLiteral(SOURCE_DIR) + QLatin1StringView(folder), {u"*.cpp"_s, u"*.h"_s}, QDir::Files,
                           QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QString fileName = files.next();
            const QString code = ReadText(fileName);
            if (!code.contains("\"!!"_L1))
                continue;
            const QMap<QString, int> texts = MarkedTexts(code);
            count += int(texts.size());
            for (auto text = texts.cbegin(); text != texts.cend(); ++text) {
                if (languages.IndexOfText(text.key()) < 1)
                    missing << u"%1:%2: %3"_s.arg(fileName).arg(text.value()).arg(text.key());
            }
        }
    }
    // Without it, a wrong SOURCE_DIR would pass with nothing missing.
    EXPECT_GT(count, 0);
    missing.sort();
    EXPECT_TRUE(missing.isEmpty()) << "Texts without a line in lang/en:\n" << missing.join(u'\n').toStdString();
}
