#pragma once

#include "base/number_date_text.h"
#include "base/user_interaction.h"

struct TCVError {
    QString Message; // may be marked; translated when it is shown
    TDateTime TimeStamp = 0;
    QStringList Details;
    TMessageLogType Severity = mlNormal;

    // One line: severity, time, message and details. The message is in English when no language is given.
    QString GetText(const QString &language) const;
};

// What a long run met with, in the order of time. It is shown, and can be saved, at the end.
class TCVErrorCascade
{
public:
    // These return the index of the new entry.
    int AddError(const QString &text, const QStringList &details, TMessageLogType severity);
    // One detail line for each pair of a name and a value.
    int AddFieldError(const QString &text, const QStringList &names, TMessageLogType severity,
                      const QStringList &values);
    int AddErrorText(const QString &text, const QStringList &details = {}) { return AddError(text, details, mlError); }
    int AddFieldErrorText(const QString &text, const QStringList &names, const QStringList &values)
    {
        return AddFieldError(text, names, mlError, values);
    }

    void AddLines(const QStringList &lines, TMessageLogType severity);
    void AddCascade(const TCVErrorCascade &other);
    void MergeCascade(const TCVErrorCascade &other) { AddCascade(other); }
    void AssignCascade(const TCVErrorCascade &other) { *this = other; }
    void Clear() { m_errors.clear(); }

    int Count() const { return int(m_errors.size()); }
    const TCVError &GetError(int index) const { return m_errors.at(index); }
    bool HasSeverity(TMessageLogType severity) const;
    bool HasErrors() const { return HasSeverity(mlError); }
    QStringList GetTexts(const QString &language) const;

    // Shows the text, and that of the exception, with a button that opens the entries in the current language. Folder
    // and file name are offered when the user saves them.
    void ShowCascade(const QString &text, const std::exception *e, TMsgDlgType type, const QString &defaultFolder = {},
                     const QString &fileName = {}, const QString &caption = {}) const;

private:
    std::vector<TCVError> m_errors;
};
