#pragma once

#include "db/backend_base.h"
#include "ui/setting_edits.h"

#include <QGroupBox>
#include <QRadioButton>

// How 8-bit tables hold texts. Once a catalogue has the best way nobody goes back, so the choice is offered no more.
class EncodingBox : public QGroupBox
{
public:
    // The best one last.
    explicit EncodingBox(std::initializer_list<std::pair<TCVPersistStringType, QString>> types);

    void JoinWith(SettingEdits &settings, const QString &section);

private:
    std::map<TCVPersistStringType, QRadioButton *> m_buttons;
};
