/*
 * Collects what an object answers as lines of text and compares them with those of another object.
 * The Add overloads turn their values into text and end in the one for QString, so a record or
 * list is compared like a plain value. Order matters, since ExpectSame compares line by line.
 */
#pragma once

#include "db/model/record.h"

#include <gtest/gtest.h>

// What an object answers, one line for each question, so that two of them can be compared.
class Answers
{
public:
    void Add(const char *question, const QString &answer) { m_lines << QLatin1StringView(question) + ": "_L1 + answer; }
    void Add(const char *question, const QStringList &answer) { Add(question, answer.join(u'|')); }
    // Also takes integers and bools, so true becomes "1". Six significant digits are kept: 200000
    // stays as it is, but 1234567 becomes "1.23457e+06".
    void Add(const char *question, double answer) { Add(question, QString::number(answer)); }
    void Add(const char *question, const TVakRecord &answer)
    {
        QStringList fields;
        for (int i = 0; i < answer.FieldCount(); ++i)
            fields << answer.Names()[i] + u" = "_s + answer.Values()[i];
        Add(question, fields);
    }
    void Add(const char *question, const TVakRecords &answer)
    {
        Add(question, answer.Count());
        for (const TVakRecord &record : answer)
            Add(question, record);
    }
    // The text of the exception.
    void AddFailure(const char *question, const std::function<void()> &call)
    {
        // A call that succeeds leaves a line too, so success and failure differ in the comparison.
        try {
            call();
            Add(question, u"no failure"_s);
        } catch (const CVException &e) {
            Add(question, e.Message());
        }
    }

    void ExpectSame(const Answers &expected) const
    {
        const QStringList lines = Lines();
        const QStringList expectedLines = expected.Lines();
        // Ends this method at different lengths, because the loop uses one index for both lists.
        ASSERT_EQ(lines.size(), expectedLines.size());
        for (qsizetype i = 0; i < lines.size(); ++i)
            EXPECT_EQ(lines[i], expectedLines[i]);
    }
    QStringList Lines() const
    {
        // Two objects write at different times, so their time stamps are taken out before the
        // comparison.
        static const QRegularExpression timeOfWrite(u"T_STAMP = \\w+"_s);
        return QString(m_lines.join(u'\n')).remove(timeOfWrite).split(u'\n');
    }

private:
    QStringList m_lines;
};
