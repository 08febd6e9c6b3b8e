#pragma once

#include "print/font_property.h"
#include "ui/cv_form.h"

#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

class QButtonGroup;
class QFontDialog;

// Controls with which the dialogs of print properties show their samples.

enum TDirection { drNone, drUp, drDown, drLeft, drRight, drUpLeft, drUpRight, drDownLeft, drDownRight };
enum TVerticalAlignment { vaTop, vaCenter, vaBottom };
enum TShadowStyle {
    ssNone,
    ssCustom,
    ssRaised,
    ssRaisedColor,
    ssRaisedShadow,
    ssRaisedThickShadow,
    ssRecessed,
    ssRecessedColor,
    ssRecessedShadow,
    ssShadow,
    ssThickShadow
};

// A text that can be turned by any angle, moved, and drawn raised, recessed or with a shadow. Its horizontal place is
// that of the label's alignment.
class TCVLabel : public QLabel
{
    Q_OBJECT

public:
    explicit TCVLabel(const QString &text = {}, QWidget *parent = nullptr);

    // Copies of the text behind it.
    struct Copies {
        TDirection direction = drNone;
        int depth = 0; // of the first one, in steps of a pixel
        int size = 1;  // how many there are, each a step further
        bool operator==(const Copies &) const = default;
    };

    void SetAngle(int degrees); // counter-clockwise; kept within 0 to 359
    int GetAngle() const { return m_angle; }
    void SetOffset(QPoint offset);
    void SetVerticalAlignment(TVerticalAlignment alignment);
    // Sets highlight and shadow; changing one of these makes the style ssCustom.
    void SetShadowStyle(TShadowStyle style);
    TShadowStyle GetShadowStyle() const { return m_style; }
    void SetHighlight(const Copies &highlight);
    void SetShadow(const Copies &shadow);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    template <typename Value>
    void Change(Value &member, const Value &value);
    void DrawText(QPainter &painter, QPoint offset, const QColor &color) const;
    void DrawCopies(QPainter &painter, const Copies &copies, const QColor &color) const;

    int m_angle = 0;
    QPoint m_offset;
    TVerticalAlignment m_vertical = vaTop;
    TShadowStyle m_style = ssNone;
    Copies m_highlight;
    Copies m_shadow{.size = 0};
    bool m_faceColored = false;
};

// Shows the items that are numbers as lines of that width, all others as texts.
class TPenWidthCombo : public QComboBox
{
    Q_OBJECT

public:
    explicit TPenWidthCombo(QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
};

// Some choices, one of which holds.
class TRadioGroup : public QGroupBox
{
    Q_OBJECT

public:
    explicit TRadioGroup(const QString &caption, QWidget *parent = nullptr);

    void SetItems(const QStringList &texts); // the chosen index stays where it can
    int GetItemIndex() const;                // -1: none
    void SetItemIndex(int index);

    std::function<void()> OnClick;

private:
    QButtonGroup *const m_buttons;
};

// Its face shows a colour, whatever the desktop looks like.
class TColorButton : public QPushButton
{
    Q_OBJECT

public:
    explicit TColorButton(const QString &text, QWidget *parent = nullptr);
    void SetColors(TColor face, TColor text);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QColor m_face;
    QColor m_text;
};

// Lets the user choose another colour; false when cancelled.
bool ExecuteColorDialog(TColor &color, QWidget *parent);

// A font of a configuration as the screen shows it, in a family of its own or another one.
QFont ToScreenFont(const TCVPrintFont &font, const QString &family);

// Chooses a font with its colour.
class TCVFontDialog : public TCVForm
{
    Q_OBJECT

public:
    // With onApply there is a button that takes over the choice while the dialog stays open.
    TCVFontDialog(QObject *owner, const TCVPrintFont &font, std::function<void(const TCVPrintFont &font)> onApply = {});
    TCVPrintFont GetFont() const;

private:
    void ChooseColor();
    void ShowColor();

    TCVPrintFont m_font;         // its colour, and the values that the dialog does not know
    const QString m_shownFamily; // in place of one that is not installed, which stays unless the user chooses another
    QFontDialog *const m_fonts;
    QPushButton *const m_color;
};
