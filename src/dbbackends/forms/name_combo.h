#pragma once

#include "ui/choice_edits.h"

// An editable name, with a list of those that there are. They are looked up when the list opens, which may ask people
// for a login first.
class NameCombo : public DropDownList
{
    Q_OBJECT

public:
    NameCombo() { setEditable(true); }

    // Raises when the names cannot be told.
    std::function<QStringList()> OnLookUp;
    // What stands in the list when they cannot; nobody can choose it.
    QString LookUpFailure;
    // They are looked up again when the list opens next.
    void Forget();

    void showPopup() override;

private:
    bool m_isLookingUp = false;
};
