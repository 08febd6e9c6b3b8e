#pragma once

#include "imaging/named_pictures.h"

#include <QFrame>

class QBoxLayout;
class QHBoxLayout;
class QLabel;
class QPushButton;
class QVBoxLayout;

// The strip at the top of a dialog: what it is about in bold, perhaps a line below it and a picture at the right.
class TCVTitle : public QFrame
{
    Q_OBJECT
    Q_PROPERTY(QString text READ GetCaption WRITE SetCaption)
    Q_PROPERTY(QString subTitle READ GetSubCaption WRITE SetSubCaption)

public:
    explicit TCVTitle(const QString &caption = {}, QWidget *parent = nullptr);

    QString GetCaption() const;
    void SetCaption(const QString &caption);
    QString GetSubCaption() const;
    void SetSubCaption(const QString &caption);
    void SetGlyph(const TPicture &picture);

    std::function<void()> OnDblClick;

protected:
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    TPicture m_picture;
    QLabel *const m_caption;
    QLabel *const m_subCaption;
    QLabel *const m_glyph;
};

enum TCVButtonType { btOK, btAbbrechen, btUebernehmen, btEnde, btSchliessen, btZurueck, btWeiter, btStarten, btCustom };

// Which buttons a panel has; all of them can be shown and hidden.
enum TCVDialogStyle {
    dsDialog, // OK, Abbruch, Übernehmen
    dsWizard, // Übernehmen, Abbruch (btEnde), Schließen, Zurück, Weiter, Starten
    dsInfo,   // OK
    dsCustom  // all
};

// The strip at the bottom of a dialog with its buttons, in the order of their types from left to right. Enter presses
// OK or Weiter, Escape presses Abbruch or Schließen, and so does Enter where nothing else can be done.
class TCVButtonPanel : public QFrame
{
    Q_OBJECT

public:
    TCVButtonPanel(TCVDialogStyle style, std::initializer_list<TCVButtonType> visible, QWidget *parent = nullptr);

    // What they raise is shown. Without a function OK accepts the dialog; Abbruch, Ende and Schließen reject it.
    std::function<void()> OnClickOk, OnClickAbbrechen, OnClickUebernehmen, OnClickEnde, OnClickSchliessen,
        OnClickZurueck, OnClickWeiter, OnClickStarten;

    // Null when the panel has no such button; for btCustom the first of them.
    QPushButton *GetButton(TCVButtonType type) const;
    void SetButtonVisible(TCVButtonType type, bool visible);
    void SetButtonsVisible(std::initializer_list<TCVButtonType> types);

    // Null when there is a button of that name.
    QPushButton *AddCustomButton(const QString &name, const QString &caption, std::function<void()> onClick = {});
    QPushButton *GetCustomButton(const QString &name) const;
    // At the left edge, apart from the others.
    void SetCustomButtonsLeft(bool left);

    // The one that Escape presses; null when none is shown.
    QPushButton *GetCancelButton() const;

protected:
    void showEvent(QShowEvent *event) override;

private:
    struct Entry {
        TCVButtonType type;
        QPushButton *button;
    };
    void Add(TCVButtonType type);
    void Arrange();
    bool LeaveField(QPushButton &button);
    void Click(TCVButtonType type);

    QBoxLayout *const m_layout;
    std::vector<Entry> m_buttons; // in the order of their making
    bool m_customLeft = false;
};

// A layout for the message of a dialog, which follows the picture at its left.
QHBoxLayout *NewMessageLayout(QLabel *picture);
// In that place, where all pictures are equally large.
void ShowMessagePicture(QLabel &label, const QString &name);

// The text for a label of that width: words that are wider, such as paths, can be broken anywhere.
QString BreakLongWords(const QString &text, const QFontMetrics &metrics, int width);

// Lays out a dialog with its title at the top and its buttons at the bottom, each of which may be null. Returns the
// layout for what stands between them.
QVBoxLayout *LayOutDialog(QWidget *form, TCVTitle *title, TCVButtonPanel *buttons);
