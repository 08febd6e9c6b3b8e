/*
 * Turns SQL with "#name#" parameters into a statement with "?" and a list of values.
 * SplitAtParameters cuts the SQL into texts and names, and StatementWriter follows character by
 * character whether it is in code, a literal, a quoted name or a comment. This place lasts from
 * one piece to the next and decides how a value is inserted, so the pieces must arrive in their
 * order. Finish comes last and rejects what is not a single reading query. FindReportParameters
 * uses the same splitting, so both agree on what a parameter is.
 */
#include "reports/report_statement.h"

#include "base/exceptions.h"
#include "base/translation.h"

#include <QRegularExpression>

namespace
{
constexpr QChar mark = u'#';

// Calls one function for the text between the parameters and the other for their names. A last "#" alone is text.
template <typename OnText, typename OnName>
void SplitAtParameters(const QString &sql, OnText onText, OnName onName)
{
    const QStringList parts = sql.split(mark);
    for (qsizetype i = 0; i < parts.size(); ++i) {
        // Pieces with an odd index stand between two marks: "a = #x# or b" gives "a = ", "x" and "
        // or b", where "x" is the name. In "a#b" the odd piece is also the last one, so its mark
        // was never closed and "#b" goes back into the text.
        const bool isName = i % 2 == 1;
        if (isName && i + 1 == parts.size())
            onText(mark + parts[i]);
        else if (isName)
            onName(parts[i]);
        else
            onText(parts[i]);
    }
}

class StatementWriter
{
public:
    void AddText(QStringView text)
    {
        for (qsizetype i = 0; i < text.size(); ++i) {
            // Looks ahead only within this piece; at its end next is a null character, so two
            // signs separated by a parameter are not taken as a pair.
            const QChar next = i + 1 < text.size() ? text[i + 1] : QChar();
            i += AddChar(text[i], next);
        }
    }

    void AddValue(const QString &name, const QString &value)
    {
        switch (m_place) {
        case Literal:
            // The value joins the literal, which EndLiteral then binds as a whole: '%#name#%' with
            // the value ab becomes one "?" bound to %ab%. Quotes in the value need no doubling,
            // because it never becomes part of the SQL text.
            m_literal += value;
            m_isBound = true;
            break;
        case Code:
        case QuotedName:
            // Here the value becomes part of the SQL text. AddCode also puts it into m_code, even
            // within a quoted name, so that Finish checks its words too.
            CheckWords(name, value);
            AddCode((value.startsWith(u'-') ? u" "_s : QString()) + value); // "--" would begin a comment
            break;
        case LineComment:
        case BlockComment:
            break;
        }
    }

    ReportStatement Finish()
    {
        static const QRegularExpression question(u"^[\\s(]*(select|with)\\b"_s,
                                                 QRegularExpression::CaseInsensitiveOption);
        // SQL Server needs no semicolon before the next statement. The last line has functions that use a server's
        // files.
        static const QRegularExpression change(
            u"\\b(insert|update|delete|merge|into|create|alter|drop|truncate\\s+table|grant|revoke|deny|exec|execute|"
            "commit|csvwrite|csvread|file_write|file_read|load_file|link_schema)\\b"_s,
            QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
        // An open literal is refused, while a comment that runs to the end is simply left out. The
        // patterns see m_code, which lacks literals, so SELECT 'delete' passes.
        if (m_place == Literal || m_isSeveral || m_isAmbiguous || !m_code.contains(question) || m_code.contains(change))
            throw CVException(TranslateWideText(u"!!Eine Auswertung besteht aus einer einzigen Abfrage, die mit SELECT "
                                                "oder WITH beginnt und nichts verändert."_s));
        return m_statement;
    }

private:
    enum Place { Code, Literal, QuotedName, LineComment, BlockComment };

    // Returns whether the next character was taken as well.
    bool AddChar(QChar ch, QChar next)
    {
        switch (m_place) {
        case Code:
            if ((ch == u'-' && next == u'-') || (ch == u'/' && next == u'*')) {
                m_place = ch == u'-' ? LineComment : BlockComment;
                return true;
            }
            if (ch == u'\'') {
                // Nothing is written yet: whether the literal becomes text or "?" is known only at
                // its end.
                m_place = Literal;
                m_literal.clear();
                m_isBound = false;
            } else if (ch == u'"' || ch == u'`') {
                m_place = QuotedName;
                m_quote = ch;
                AddSql(ch);
            } else if (ch == u';') {
                // The semicolon is not copied. "SELECT 1;" passes as "SELECT 1", but any SQL after
                // it other than blanks sets m_isSeveral.
                m_hasEnded = true;
            } else {
                m_isAmbiguous = m_isAmbiguous || ch == mark; // begins a comment for MySQL
                AddCode(ch);
            }
            return false;
        case Literal:
            if (ch == u'\'' && next != u'\'') {
                EndLiteral();
                return false;
            }
            m_literal += ch;
            // A quote that gets here is the first of a doubled pair, so the second is skipped:
            // 'O''Brien' is collected as O'Brien.
            return ch == u'\'';
        case QuotedName:
            m_isAmbiguous = m_isAmbiguous || ch == u'\\'; // keeps a quote from ending the name for MySQL
            AddSql(ch);
            // A doubled quote needs no case of its own: the name ends at the first and a new one
            // begins at the second, and the copied text is the same.
            if (ch == m_quote)
                m_place = Code;
            return false;
        case LineComment:
            if (ch == u'\n')
                EndComment();
            return false;
        case BlockComment:
            if (ch != u'*' || next != u'/')
                return false;
            EndComment();
            return true;
        }
        return false;
    }

    void AddSql(const QString &text)
    {
        m_isSeveral = m_isSeveral || (m_hasEnded && !text.trimmed().isEmpty());
        m_statement.sql += text;
    }

    void AddCode(const QString &text)
    {
        AddSql(text);
        m_code += text;
    }

    void EndLiteral()
    {
        m_place = Code;
        // Keeps the words on both sides apart: select'a'from gives "select from" in m_code.
        // Without the blank it would be "selectfrom", which Finish does not recognize as a query.
        m_code += u' ';
        m_isBound = m_isBound || m_literal.contains(u'\\'); // which would escape the quote for MySQL
        if (m_isBound)
            m_statement.values << m_literal;
        // A literal that is not bound gets its quotes doubled again, as they were collected
        // singly.
        AddSql(m_isBound ? u"?"_s : u'\'' + m_literal.replace(u'\'', u"''"_s) + u'\'');
    }

    // Comments are left out: a value in them could end them.
    void EndComment()
    {
        m_place = Code;
        AddCode(u" "_s);
    }

    static void CheckWords(const QString &name, const QString &value)
    {
        // Accepts an empty value, "12" and "-3.5, name", but not "1 or 1=1", since words must be
        // separated by commas. Quotes, semicolons and brackets do not match either.
        static const QRegularExpression words(u"^\\s*(-?[\\w.]+(\\s*,\\s*-?[\\w.]+)*)?\\s*$"_s,
                                              QRegularExpression::UseUnicodePropertiesOption);
        if (!value.contains(words))
            throw CVException(WideFormatText(
                TranslateWideText(u"!!Für \"%s\" sind nur Zahlen und Namen möglich, getrennt durch Kommas. Andere "
                                  "Texte nimmt ein Parameter auf, der im SQL in Hochkommas steht."_s),
                {name}));
    }

    ReportStatement m_statement;
    Place m_place = Code;
    QChar m_quote;
    QString m_code;    // the statement without literals and quoted names
    QString m_literal; // its text so far
    bool m_isBound = false;
    bool m_hasEnded = false;
    bool m_isSeveral = false;
    bool m_isAmbiguous = false; // some database would find other ends of literals and comments
};
} // namespace

TMapStrToStr FindReportParameters(const QString &sql)
{
    TMapStrToStr parameters;
    SplitAtParameters(
        sql, [](const QString &) {}, [&](const QString &name) { parameters.SetValue(name, {}); });
    return parameters;
}

ReportStatement MakeReportStatement(const QString &sql, const TMapStrToStr &parameters)
{
    StatementWriter writer;
    SplitAtParameters(
        sql, [&](const QString &text) { writer.AddText(text); },
        [&](const QString &name) { writer.AddValue(name, parameters.GetValueDef(name)); });
    return writer.Finish();
}
