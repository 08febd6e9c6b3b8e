#pragma once

#include <QRegularExpression>

class TVakConfig;

// Regular expressions and wildcards of settings and searches.

// A regular expression with the text that it is tried on. An invalid one matches nothing.
class TCVRegExpr
{
public:
    TCVRegExpr() = default;
    explicit TCVRegExpr(const QString &expression) { SetExpression(expression); }

    void SetExpression(const QString &expression) { m_expression.setPattern(expression); }
    void SetInputText(const QString &text) { m_text = text; }
    // Whether the first match is the whole text: "a|ab" does not match "ab".
    bool MatchesWhole(bool caseInsensitive);
    // The text with every match replaced. With substitution "$1" in the replacement stands for the first group and "\"
    // takes the next character as it is.
    QString ReplaceMatches(const QString &replacement, bool useSubstitution) const;

private:
    QRegularExpression m_expression;
    QString m_text;
};

// The group of the first match. Without a match an empty text or, when asked for, a message that says so.
QString ExtractRegExprMatch(const QString &expression, const QString &text, int group, bool showNoMatch);

// How the text that a user searches for is widened.
enum SearchWildcardFlag : quint8 {
    swStart = 1,           // "*" in front
    swEnd = 2,             // "*" behind
    swKeepOwn = 4,         // neither when the text has wildcards of its own
    swSpacesToWildcard = 8 // every blank becomes "*"
};

quint8 GetSearchWildcardFlags(TVakConfig &config);
QString ApplySearchWildcards(const QString &text, quint8 flags);
