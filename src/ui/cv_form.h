#pragma once

#include "ui/guarded.h"

#include <QDialog>

class QPushButton;
class WindowPlace;

// Base of every form and dialog. A form makes its components in its constructor, in layouts and in the order in which
// Tab reaches them, gives each its name as objectName and texts with the marker, and calls PrepareLayout last:
//
//     TFormName::TFormName(QObject *owner) : TVakForm(owner)
//     {
//         setObjectName(u"FormName"_s);
//         setWindowTitle(u"!!Name ändern"_s);
//         QVBoxLayout *layout = LayOutDialog(this, nullptr, new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}));
//         ...
//         PrepareLayout();
//     }
//
// Distances come from the style, sizes from the text (ResizeToText); nothing counts pixels.
class TCVForm : public QDialog
{
    Q_OBJECT

public:
    // The owner frees the form, and the form is shown over the window in which the owner is seen. It need not be a
    // widget. A form without owner belongs to whoever makes it.
    explicit TCVForm(QObject *owner = nullptr);

    QObject *Owner() const { return m_owner; }

    // Runs the form until it closes; true after OK. result() tells more where a form closes with other numbers.
    bool ShowModal();
    void ShowStayOnTop();
    // Room for so many average characters and lines in the form's font, as far as the screen allows; the layout may ask
    // for more. A size that the user has given to the form of this name comes first.
    void ResizeToText(int columns, int lines);
    void CenterOnMonitor();
    void PlaceAtCursor();
    // Sorts the tab order by position, translates the texts and lets labels be greyed with what they name.
    void PrepareLayout();

    QString GetCaption() const; // without the "DEBUG - " of test versions
    void SetCaption(const QString &caption) { setWindowTitle(caption); }
    // A length designed for 96 dots per inch, for what really has to be counted in pixels.
    static int ScaleToDpi(int value);

    void reject() override;

protected:
    // Call it in the constructor where people enter what costs them work: whoever cancels the form is asked before
    // changes are lost. Without a function these are the values of the edits since the form appeared; a form that keeps
    // more than they show, such as the rows of a list, says itself whether something has changed. What the function
    // raises counts as a change: somebody has entered what cannot be read.
    void AskBeforeLoss(std::function<bool()> hasChanges = {});
    // Escape presses the cancel button, and closing the window calls reject(), as that button does unless it was given
    // something else to do: what has to be checked before the form goes belongs there. While the button is disabled the
    // form stays open.
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    // By their controls, for the order of these changes with the page that is shown.
    using EnteredValues = QHash<const QWidget *, QVariant>;

    QPushButton *FindCancelButton() const;
    EnteredValues GetEnteredValues() const;

    const QPointer<QObject> m_owner;
    WindowPlace *m_place = nullptr;
    std::function<bool()> m_hasChanges;
    std::optional<EnteredValues> m_firstValues; // when the form appeared
};

// The innermost modal form, or null.
TCVForm *TopModalForm();
