#pragma once

#include "print/special_properties.h"
#include "ui/vak_form.h"

#include <span>

class QComboBox;
class QSpinBox;
class PrintLengthEdit;
class TPenWidthCombo;
class TPrintDataTextFormularObject;

// Defines the boxes of a form field: how many, how large, and with which lines.
class TFormFormularFieldDlg : public TVakForm
{
    Q_OBJECT

public:
    // The style changes with OK.
    TFormFormularFieldDlg(QObject *owner, TPrintPropertyFormularFieldStyle &style);
    ~TFormFormularFieldDlg() override;

private:
    class Preview;
    struct Side {
        int TPrintPropertyFormularFieldElement::*width;
        TPenWidthCombo *combo;
    };

    QWidget *NewSizeBox();
    QWidget *NewLinesBox();
    PrintLengthEdit *NewLengthEdit(const QString &name, double TPrintPropertyFormularFieldStyle::*length);
    // Those that the chosen lines are for.
    std::span<TPrintPropertyFormularFieldElement> GetSelectedBoxes();
    void SetBoxCount(int count);
    void ShowLines();
    void ShowPreview();

    TPrintPropertyFormularFieldStyle &m_edited;
    TPrintPropertyFormularFieldStyle m_style;
    QSpinBox *const m_count;
    QComboBox *const m_boxes;
    std::vector<Side> m_sides;
    const std::unique_ptr<TPrintDataTextFormularObject> m_sample;
    Preview *const m_preview;
};
