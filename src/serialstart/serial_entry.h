#pragma once

#include "serialstart/machine_search.h"
#include "ui/vak_form.h"

class QLabel;
class QPushButton;
class TextFieldEdit;

// Opens a machine by its series and serial number. Every change is looked up at once, and the answer says what is
// wrong. Enter in either field starts.
class TFormBrannokSearchMaschineNr : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormBrannokSearchMaschineNr(QObject *owner = nullptr);

    std::function<void()> OnValidated; // what was entered has changed
    std::function<void()> OnStart;

    const MachineTarget &GetTarget() const { return m_target; }
    bool IsValid() const { return m_target.isFound; }
    // Looks it up again: catalogue, filter or language may be others.
    void Validate();
    void ApplyToFilter(TVakFilter &filter) const;
    void FocusFirst();
    // Empties the fields unless the user works in them.
    void Reset();

private:
    TextFieldEdit *const m_model;
    TextFieldEdit *const m_serialNumber;
    QLabel *const m_answer;
    QPushButton *const m_start;
    MachineTarget m_target;
};
