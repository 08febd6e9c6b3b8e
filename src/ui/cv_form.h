#pragma once

#include "ui/guarded.h"

#include <QDialog>

// Base of every form and dialog. A form makes its components in its constructor, in layouts and in the order in which
// Tab reaches them, gives each its name as objectName and texts with the marker, and calls PrepareLayout last:
//
//     TFormName::TFormName(QObject *owner) : TVakForm(owner)
//     {
//         setObjectName(u"FormName"_s);
//         setWindowTitle(u"!!Name ändern"_s);
//         auto *layout = new QVBoxLayout(this);
//         ...
//         layout->addWidget(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}));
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
    // for more.
    void ResizeToText(int columns, int lines);
    void CenterOnMonitor();
    void PlaceAtCursor();
    // Sorts the tab order by position and translates the texts.
    void PrepareLayout();

    QString GetCaption() const;
    void SetCaption(const QString &caption) { setWindowTitle(caption); }
    // A length designed for 96 dots per inch, for what really has to be counted in pixels.
    static int ScaleToDpi(int value);

    void setVisible(bool visible) override;

protected:
    // Escape and the close button of the window press the cancel button when there is one; without one they call
    // reject(). A disabled cancel button keeps the form open.
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    bool PressCancelButton();

    const QPointer<QObject> m_owner;
    bool m_cancelling = false;
};

// The innermost modal form, or null.
TCVForm *TopModalForm();
