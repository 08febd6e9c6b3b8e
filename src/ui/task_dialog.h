#pragma once

#include "ui/cv_form.h"

class QBoxLayout;
class QCheckBox;
class QPushButton;
class QScrollArea;
class TCVButtonPanel;

// The window of messages and questions: an icon, a text, and buttons or command links that each have a number. Code
// asks through base/user_interaction.h and ui/message_dialogs.h; this is what then appears.
class TCVTaskDialog : public TCVForm
{
    Q_OBJECT
    Q_PROPERTY(QString text READ GetInstruction)

public:
    TCVTaskDialog(QObject *owner, TMsgDlgType icon, const QString &instruction);

    QString GetInstruction() const;
    // From right to left. Names are for scripts.
    void AddButton(int id, const QString &name, const QString &caption, bool isDefault = false);
    // The first line is the caption, the others explain it.
    void AddCommandLink(int id, const QString &text, bool enabled = true);
    void SetVerificationText(const QString &text, bool checked = false);
    bool GetVerificationChecked() const;

    // The number of the button; 0 when the window went without one.
    int Execute();

    // Escape presses Cancel, Abort or No, whichever is there first, and a lone OK. Otherwise an answer is needed.
    void reject() override;

protected:
    // Ctrl+C copies the whole message.
    void keyPressEvent(QKeyEvent *event) override;

private:
    QWidget *MakeText();
    void FitToScreen();
    QString GetAsText() const;

    const QString m_instruction; // lines end with LF
    QBoxLayout *const m_links;
    QScrollArea *const m_scroller; // around texts and links
    QCheckBox *const m_verification;
    TCVButtonPanel *const m_buttons;
    std::vector<std::pair<int, QPushButton *>> m_ids; // from left to right
};
