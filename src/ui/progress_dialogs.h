#pragma once

#include "ui/cv_form.h"

#include <QProgressBar>

class QLabel;
class TCVButtonPanel;
class TCVTitle;

// Shows how much of a known amount of work is done. It repaints at once, because long runs serve no events.
class TCVProgressBar : public QProgressBar
{
    Q_OBJECT

public:
    explicit TCVProgressBar(QWidget *parent = nullptr);

    // A position beyond the range counts as its end.
    void SetPosition(int position);
    int GetPosition() const { return m_position; }
    void SetMin(int min);
    int GetMin() const { return m_min; }
    void SetMax(int max);
    int GetMax() const { return m_max; }
    // Of a run, which may count bytes. Without a maximum the bar is hidden.
    void ShowPosition(qint64 position, qint64 max);
    void SetShowCaption(bool show) { setTextVisible(show); }
    int Step = 10;
    void StepIt() { SetPosition(m_position + Step); }

    QString text() const override;

private:
    void Update();

    int m_min = 0;
    int m_max = 100;
    int m_position = 0;
};

// Moves while something of unknown length goes on; hidden at first. See TVakForm::ShowBusyAnimation.
class TCVBiAutoProgress : public QProgressBar
{
    Q_OBJECT

public:
    explicit TCVBiAutoProgress(QWidget *parent = nullptr);

    void SetEnableAnimation(bool enable);
};

// What a run does at the moment, and a bar that tells how far it is, or only that it goes on while nobody knows how
// far, for a page of a form.
class TCVRunProgress : public QWidget
{
    Q_OBJECT

public:
    // The name is that of the text.
    explicit TCVRunProgress(const QString &textName, QWidget *parent = nullptr);

    void ShowPosition(const QString &text, qint64 position, qint64 max);
    // After the run.
    void Clear();

private:
    QLabel *const m_text;
    TCVProgressBar *const m_bar;
    TCVBiAutoProgress *const m_busy;
};

// A window that is open while the program is busy. It takes all input, but only while the work serves it.
class TCVRunWindow : public TCVForm
{
    Q_OBJECT

public:
    explicit TCVRunWindow(QObject *owner);
    ~TCVRunWindow() override;

    // The work decides when it goes.
    void reject() override {}

protected:
    void ShowNow();
    // Breaks long words and makes room in the window.
    void ShowText(QLabel &label, const QString &text);
    void ServeEvents();

private:
    // The window grows with its texts. It does not shrink, for that would disturb whoever reads.
    void FitToTexts();

    bool m_changedCursor = false;
    QElapsedTimer m_served;
};

// The window of a long run, which gets it as its report. Code without forms gets one from
// UserInteraction::StartProgress.
class TCVFortDLG : public TCVRunWindow, public RunReport
{
    Q_OBJECT

public:
    explicit TCVFortDLG(QObject *owner = nullptr);

    // With delayed the window appears only when the run takes longer than a second.
    void Start(const QString &title, bool showCancel, bool showProgressBar, bool delayed);
    // Cheap enough for every step of the work. True once the user pressed Abbruch.
    bool ProcessAndCheckAborted();
    bool GetAborted() { return ProcessAndCheckAborted(); }
    void SetText(const QString &text);
    void SetMax(int max);
    int GetMax() const;
    void SetPosition(int position);
    void SetBarVisible(bool visible);
    void SetProgressBarVisible(bool visible) { SetBarVisible(visible); }
    void SetCancelCaption(const QString &caption);
    void SetPicture(const QString &name);

protected:
    void ShowPosition(const QString &text, qint64 position, qint64 max) override;

private:
    TCVTitle *const m_title;
    QLabel *const m_picture;
    QLabel *const m_text;
    TCVProgressBar *const m_bar;
    TCVButtonPanel *const m_buttons;
    bool m_showPending = false;
    QElapsedTimer m_started;
};

// Shown while another program holds a file or the database: the user goes on waiting or gives up.
class TCVTimeoutDLG : public TCVRunWindow, public LockWaitDisplay
{
    Q_OBJECT

public:
    explicit TCVTimeoutDLG(QObject *owner = nullptr);

    // Milliseconds, 0 for no limit.
    void Start(const QString &title, int timeoutMs);
    void SetMessage(const QString &text) override;
    bool ContinuePressed() const override { return m_continue; }
    // Escape: goes on waiting.
    void reject() override;
    // True once the user gave up or the time is over.
    bool ProcessAndCheckExit() override;

private:
    TCVTitle *const m_title;
    QLabel *const m_message;
    QDeadlineTimer m_limit;
    bool m_continue = false;
    bool m_exit = false;
};
