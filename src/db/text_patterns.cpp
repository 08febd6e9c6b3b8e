/*
 * Runs regular expressions over a text and widens search terms with asterisks. TCVRegExpr keeps
 * expression and text between calls, so both are set first and then matched or replaced, while
 * ExtractRegExprMatch compiles an expression of its own for a single use. For searches,
 * GetSearchWildcardFlags turns the configuration into a set of bits, and ApplySearchWildcards
 * applies such bits to the text.
 */
#include "db/text_patterns.h"

#include "base/translation.h"
#include "config/config_facade.h"

bool TCVRegExpr::MatchesWhole(bool caseInsensitive)
{
    const auto option = QRegularExpression::CaseInsensitiveOption;
    // Setting options throws away what was compiled.
    if (m_expression.patternOptions().testFlag(option) != caseInsensitive)
        m_expression.setPatternOptions(m_expression.patternOptions() ^ option);
    if (!m_expression.isValid())
        return false;
    const QRegularExpressionMatch match = m_expression.match(m_text);
    // A match as long as the text must cover all of it. An empty text passes when the expression
    // can match nothing at all.
    return match.hasMatch() && match.capturedLength() == m_text.size();
}

// A group number has as many digits as there are groups for.
static QString FillReplacement(const QString &replacement, const QRegularExpressionMatch &match, int groupCount)
{
    QString text;
    for (qsizetype i = 0; i < replacement.size(); ++i) {
        // Gives -1 past the end too, so the callers below need no bounds check of their own.
        const auto digitAt = [&](qsizetype pos) {
            const char16_t ch = pos < replacement.size() ? replacement[pos].unicode() : u'\0';
            return ch >= u'0' && ch <= u'9' ? ch - u'0' : -1;
        };
        // A backslash at the very end has no character to take and falls through to the last
        // branch, which keeps it.
        if (replacement[i] == u'\\' && i + 1 < replacement.size()) {
            text += replacement[++i];
        } else if (replacement[i] == u'$' && digitAt(i + 1) >= 0) {
            int group = digitAt(++i);
            // More digits are taken only while the number still names a group: with one group
            // "$12" is group 1 followed by the character 2, with twelve groups it is group 12.
            while (digitAt(i + 1) >= 0 && group * 10 + digitAt(i + 1) <= groupCount)
                group = group * 10 + digitAt(++i);
            text += match.capturedView(group);
        } else {
            text += replacement[i];
        }
    }
    return text;
}

QString TCVRegExpr::ReplaceMatches(const QString &replacement, bool useSubstitution) const
{
    if (!m_expression.isValid())
        return m_text;
    QString result;
    qsizetype done = 0;
    QRegularExpressionMatchIterator matches = m_expression.globalMatch(m_text);
    while (matches.hasNext()) {
        const QRegularExpressionMatch match = matches.next();
        // Copies the gap since the previous match, whose end is in done. For "a1b22" with the
        // expression "\d+" and the replacement "#" the gaps are "a" and "b", which gives "a#b#".
        result += QStringView(m_text).sliced(done, match.capturedStart() - done);
        result += useSubstitution ? FillReplacement(replacement, match, m_expression.captureCount()) : replacement;
        done = match.capturedEnd();
    }
    result += QStringView(m_text).sliced(done);
    return result;
}

QString ExtractRegExprMatch(const QString &expression, const QString &text, int group, bool showNoMatch)
{
    if (expression.isEmpty())
        return {};
    const QRegularExpression compiled(expression);
    // An invalid expression ends like one without a match, in the message or an empty text.
    if (compiled.isValid()) {
        const QRegularExpressionMatch match = compiled.match(text);
        if (match.hasMatch())
            return match.captured(group);
    }
    return showNoMatch ? TranslateWideText(u"!!Keine Übereinstimmung gefunden"_s) : QString();
}

quint8 GetSearchWildcardFlags(TVakConfig &config)
{
    const QString quickSearch = u"DATABASE\\Suche\\SucheSchnell"_s;
    // When this key exists it decides alone and the single settings below are not read: true gives
    // 2 + 4 = 6, false gives all four flags, 15.
    if (config.KeyExists(quickSearch)) {
        return config.ReadBool(quickSearch, false) ? swEnd | swKeepOwn
                                                   : swStart | swEnd | swKeepOwn | swSpacesToWildcard;
    }
    quint8 flags = 0;
    for (const auto &[name, flag] :
         {std::pair(u"WildCardStart"_s, swStart), std::pair(u"WildCardEnd"_s, swEnd),
          std::pair(u"NoAutoWildCard"_s, swKeepOwn), std::pair(u"SpaceToWildCard"_s, swSpacesToWildcard)}) {
        if (config.ReadBool(u"DATABASE\\Suche\\WildcardSettings\\"_s + name, false))
            flags |= flag;
    }
    return flags;
}

QString ApplySearchWildcards(const QString &text, quint8 flags)
{
    QString result = text;
    // Wildcards in the text hold back only the outer asterisks; blanks are still replaced below.
    // With flags 11 (1 + 2 + 8) "ab cd" becomes "*ab*cd*".
    if (!(flags & swKeepOwn) || !HasWildcards(text)) {
        if (flags & swStart)
            result.prepend(u'*');
        if (flags & swEnd)
            result.append(u'*');
    }
    if (flags & swSpacesToWildcard)
        result.replace(u' ', u'*');
    return result;
}
