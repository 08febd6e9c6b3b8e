/*
 * Times the program's text functions against the Qt calls for the same work, and the translation
 * of a path against a single lstat. The comparisons with Qt run over the same 10,000 names, made
 * before the clock starts. Results go through DoNotOptimize, or the compiler could drop calls
 * whose value nobody uses. The wildcard test with many stars has no counterpart and reports how
 * its time grows with the text instead.
 */
#include "base/path_map.h"
#include "base/wide_text.h"
#include "compare_with.h"

#include <sys/stat.h>

// Wildcard matching with many stars, in the worst order: every star fits at once and the last character never. The time
// per character must not grow with the text; the complexity line shows it.
static void ManyStars(benchmark::State &state)
{
    const QString text(state.range(0), u'a');
    const QString mask = u"*a*a*a*a*a*a*a*a*a*a*b"_s;
    for (auto _ : state)
        benchmark::DoNotOptimize(MatchesWildcard(text, mask, 1, true));
    // Complexity() fits the measured times to this number, the length of the text.
    state.SetComplexityN(state.range(0));
}
// Five lengths, each eight times the one before: 1,024, 8,192, 65,536, 524,288 and 4,194,304
// characters.
BENCHMARK(ManyStars)->RangeMultiplier(8)->Range(1 << 10, 1 << 22)->Complexity();

static QStringList PartNames()
{
    QStringList names;
    // Neighbouring names differ only in the number at their end, so comparing two of them has to
    // go through nearly the whole text.
    for (int i = 0; i < 10000; ++i)
        names += u"Zylinderkopfdichtung für Motor %1"_s.arg(i);
    return names;
}

static void WildcardAgainstRegularExpression(benchmark::State &state)
{
    const QStringList names = PartNames();
    // Anchored at both ends, because the mask too has to cover the whole name. Names whose number
    // ends in 7 fit, which is one in ten. The expression is built once, so the ratio leaves out
    // its compilation.
    const QRegularExpression expression(u"\\A.*KOPF.*MOTOR.*7\\z"_s, QRegularExpression::CaseInsensitiveOption);
    CompareWith(
        state,
        [&names] {
            for (const QString &name : names)
                benchmark::DoNotOptimize(MatchesWildcard(name, u"*KOPF*MOTOR*7", 1, true));
        },
        [&names, &expression] {
            for (const QString &name : names)
                benchmark::DoNotOptimize(expression.match(name).hasMatch());
        });
}
BENCHMARK(WildcardAgainstRegularExpression);

static void UpperCaseAgainstQString(benchmark::State &state)
{
    const QStringList names = PartNames();
    CompareWith(
        state,
        [&names] {
            for (const QString &name : names)
                benchmark::DoNotOptimize(UpperCaseText(name));
        },
        [&names] {
            for (const QString &name : names)
                benchmark::DoNotOptimize(name.toUpper());
        });
}
BENCHMARK(UpperCaseAgainstQString);

static void CompareNoCaseAgainstQString(benchmark::State &state)
{
    const QStringList names = PartNames();
    CompareWith(
        state,
        [&names] {
            // Starts at 1, as each name is compared with the one before it: 9,999 comparisons per
            // run.
            for (qsizetype i = 1; i < names.size(); ++i)
                benchmark::DoNotOptimize(CompareTextNoCase(names[i - 1], names[i]));
        },
        [&names] {
            for (qsizetype i = 1; i < names.size(); ++i)
                benchmark::DoNotOptimize(names[i - 1].compare(names[i], Qt::CaseInsensitive));
        });
}
BENCHMARK(CompareNoCaseAgainstQString);

static void FormatAgainstQString(benchmark::State &state)
{
    const QStringList names = PartNames();
    CompareWith(
        state,
        [&names] {
            for (const QString &name : names)
                benchmark::DoNotOptimize(WideFormatText(u"%s (%d)"_s, {name, 42}));
        },
        [&names] {
            // The second arg searches the text that the first one has filled in. That works
            // because the names hold no percent sign followed by a number.
            for (const QString &name : names)
                benchmark::DoNotOptimize(u"%1 (%2)"_s.arg(name).arg(42));
        });
}
BENCHMARK(FormatAgainstQString);

static void NativePathAgainstStat(benchmark::State &state)
{
    CompareWith(
        state, [] { benchmark::DoNotOptimize(PathMap::ToNative(u"Z:\\usr\\bin\\env"_s)); },
        [] {
            // One system call, which doesn't follow a link at the end of the path, is the measure
            // for the cost of a translation.
            struct stat info;
            benchmark::DoNotOptimize(lstat("/usr/bin/env", &info));
        });
}
BENCHMARK(NativePathAgainstStat);

BENCHMARK_MAIN();
