/*
 * Collects the entries of a run and turns them into text only when asked. AddFieldError and
 * AddLines go through AddError, which stamps the time, while AddCascade copies entries with the
 * times they already have. Messages stay untranslated until GetText, so the same entries can be
 * read in several languages. ShowCascade hands the finished lines to the current UserInteraction.
 */
#include "base/error_cascade.h"

#include "base/number_date_text.h"
#include "base/translation.h"

namespace
{
QString GetSeverityName(TMessageLogType severity, const QString &language)
{
    switch (severity) {
    case mlWarning:
        return TranslateWideText(u"!!Warnung"_s, language);
    case mlError:
        return TranslateWideText(u"!!Fehler"_s, language);
    case mlInfo:
        return TranslateWideText(u"!!Info"_s, language);
    default:
        return {};
    }
}
} // namespace

QString TCVError::GetText(const QString &language) const
{
    // An mlError entry with the details a and b reads "[Fehler] time | message a b " in German,
    // with a blank at the end; an mlNormal entry has no bracket.
    QString text = DateTimeToIsoText(TimeStamp) + " | "_L1 +
                   TranslateWideText(Message, language.isEmpty() ? u"EN"_s : language) + u' ';
    for (const QString &line : Details)
        text += line + u' ';
    return Severity == mlNormal ? text : u'[' + GetSeverityName(Severity, language) + "] "_L1 + text;
}

int TCVErrorCascade::AddError(const QString &text, const QStringList &details, TMessageLogType severity)
{
    m_errors.push_back({text, Now(), details, severity});
    // The index stays valid until Clear or AssignCascade, since entries are otherwise only
    // appended.
    return Count() - 1;
}

int TCVErrorCascade::AddFieldError(const QString &text, const QStringList &names, TMessageLogType severity,
                                   const QStringList &values)
{
    QStringList details;
    // Stops at the shorter list: the names A and B with the single value 1 give one detail, " A :
    // 1".
    for (qsizetype i = 0; i < std::min(names.size(), values.size()); ++i)
        details.append(u' ' + names[i] + " : "_L1 + values[i]);
    return AddError(text, details, severity);
}

void TCVErrorCascade::AddLines(const QStringList &lines, TMessageLogType severity)
{
    for (const QString &line : lines)
        AddError(line, {}, severity);
}

void TCVErrorCascade::AddCascade(const TCVErrorCascade &other)
{
    const std::vector<TCVError> added = other.m_errors; // the other may be this one
    m_errors.insert(m_errors.end(), added.begin(), added.end());
}

bool TCVErrorCascade::HasSeverity(TMessageLogType severity) const
{
    // Compares for equality, not for rank: asking for mlWarning does not find an mlError entry.
    return std::any_of(m_errors.begin(), m_errors.end(),
                       [=](const TCVError &error) { return error.Severity == severity; });
}

QStringList TCVErrorCascade::GetTexts(const QString &language) const
{
    QStringList texts;
    for (const TCVError &error : m_errors)
        texts.append(error.GetText(language));
    return texts;
}

void TCVErrorCascade::ShowCascade(const QString &text, const std::exception *e, TMsgDlgType type,
                                  const QString &defaultFolder, const QString &fileName, const QString &caption) const
{
    // e may be null; the text then stands alone.
    const QString message = e ? text + "\r\n"_L1 + GetExceptionTextW(*e) : text;
    UserInteraction::Current().ShowWithDetails(message, type,
                                               {GetTexts(GetTranslationLanguage()), defaultFolder, fileName, caption});
}
