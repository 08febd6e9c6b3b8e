#pragma once

#include "db/model/partslist_columns.h"

#include <QWidget>

class QBoxLayout;
class QToolButton;

// Base of everything in which a single value is entered. Values go in and come out in their stored form: tokens of
// enumerations, sets as in db/model/enum_set.h, "1" and "0", dates as "yyyymmdd", prices with ".", paths with "\". An
// empty text is no value.
//
// What cannot be read as a value of its kind is neither dropped nor replaced: it stays in the edit, marked, and comes
// out as it is. Ask IsValid before it is saved.
//
// Everything works by keyboard alone: F4 opens the list of an edit, F2 presses the button behind it and Shift+F2 the
// second one. The value is the user property, so an edit also serves in the cells of grids and trees.
class FieldEdit : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QString value READ GetValue WRITE SetValue USER true)
    Q_PROPERTY(bool readOnly READ IsReadOnly WRITE SetReadOnly)

public:
    explicit FieldEdit(QWidget *parent = nullptr);

    virtual QString GetValue() const = 0;
    virtual void SetValue(const QString &value) = 0;
    virtual bool IsValid() const { return true; }
    // One for each value of an edit that takes several. A format with "%s" is put around each.
    virtual QStringList GetValues(const QString &format = {}) const;

    bool IsReadOnly() const { return m_readOnly; }
    void SetReadOnly(bool readOnly);
    // These matter only where texts are typed, and leave a value that is set alone. 0: any length.
    virtual void SetMaxLength(int length) { m_maxLength = length; }
    virtual void SetCharCase(EditCharCase charCase) { m_charCase = charCase; }
    int GetMaxLength() const { return m_maxLength; }
    EditCharCase GetCharCase() const { return m_charCase; }
    void SetCharFilter(std::function<bool(QChar ch)> isAllowed) { m_isAllowed = std::move(isAllowed); }

    // What these raise is shown. The focus counts for the whole edit, with its buttons and its open list.
    std::function<void()> OnEnter, OnExit;
    std::function<void()> OnChange;                  // also when SetValue has changed something
    std::function<bool(QKeyEvent &event)> OnKeyDown; // true: the edit does not get the key

protected:
    // Puts a control behind those that are there. The first one takes the focus and the room.
    void AddControl(QWidget *control);
    void AddControlInFront(QWidget *control);
    QToolButton *AddButton(const QString &picture, const QString &hint, std::function<void()> onClick = {});
    void Changed();
    // An empty message takes the mark away.
    void MarkInvalid(const QString &message);
    bool IsMarked() const { return m_marked; }
    // False when there is no such button.
    bool PressButton(int index);
    static QString FormatValue(const QString &value, const QString &format);
    // Empty for a text that is not too long.
    QString GetLengthError(const QString &text) const;
    // What may be typed of a text.
    QString CleanText(QString text) const;
    // What the key types in place of its own character; nothing when that may be typed as it is.
    std::optional<QString> CleanKey(const QKeyEvent &event) const;
    virtual void UpdateReadOnly();
    // Keys that the controls do not get; true when this one has been used.
    virtual bool HandleKey(QKeyEvent &event);
    virtual void FocusLeft() {}

    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void FocusMoved(const QWidget *now);

    QBoxLayout *const m_layout;
    QWidget *m_control = nullptr; // the first one
    QList<QToolButton *> m_buttons;
    bool m_readOnly = false;
    bool m_focused = false;
    bool m_marked = false;
    int m_maxLength = 0;
    EditCharCase m_charCase = ecNormal;
    std::function<bool(QChar ch)> m_isAllowed;
};
