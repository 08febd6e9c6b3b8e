#pragma once

#include "ui/value_edits.h"

#include <QCalendarWidget>

// The form in which dates are typed. That of lists, which the configuration sets, can leave out what has to be entered.
TDateTypeConfig ReadDateEntryFormat(TVakConfig &config, const QString &language);

// The days of a month, in the language of the program.
class TCVDateTimePicker : public QCalendarWidget
{
    Q_OBJECT

public:
    explicit TCVDateTimePicker(QWidget *parent = nullptr);
};

// A date, typed in the configured form or picked from a calendar. Up and Down go to the next day and the one before.
class TCVDateEdit : public TextFieldEdit
{
    Q_OBJECT

public:
    explicit TCVDateEdit(QWidget *parent = nullptr);

    void Init(TVakConfig &config, const QString &language);
    void SetMaxLength(int) override {} // the stored form is shorter

protected:
    QString TextOfValue(const QString &value) const override;
    QString GetError(const QString &text) const override;
    QString ValueOfText(const QString &text) const override;
    bool HandleKey(QKeyEvent &event) override;

private:
    // Today when there is none.
    QDate GetDate() const;
    void SetDate(const QDate &date);
    void OpenCalendar();

    TDateTypeConfig m_format;
    QString m_language = u"DE"_s;
};

// A date to search for, of which any digit can stay open. The value has "?" in their place; it is empty while all are.
class TCVSearchDateEdit : public FieldEdit
{
    Q_OBJECT

public:
    explicit TCVSearchDateEdit(QWidget *parent = nullptr);

    void Init(TVakConfig &config, const QString &language);

    QString GetValue() const override;
    void SetValue(const QString &value) override;

private:
    class Validator;

    QString TextToPattern(const QString &text) const;

    QLineEdit *const m_line;
    TDateTypeConfig m_format;
    QString m_language = u"DE"_s;
    QChar m_placeholder = u'-';
};
