#include "dbbackends/forms/encoding_box.h"

#include "dbbackends/database_settings.h"

EncodingBox::EncodingBox(std::initializer_list<std::pair<TCVPersistStringType, QString>> types)
    : QGroupBox(u"!!Codierung für internationalen Einsatz"_s)
{
    setObjectName(u"rgrCVPersistStringType"_s);
    auto *layout = new QVBoxLayout(this);
    for (const auto &[type, caption] : types) {
        auto *button = new QRadioButton(caption);
        button->setObjectName(CVPersistStringTypeToString(type));
        layout->addWidget(button);
        m_buttons[type] = button;
    }
    m_buttons.rbegin()->second->setChecked(true);
    hide();
}

void EncodingBox::JoinWith(SettingEdits &settings, const QString &section)
{
    settings.Join(
        Settings::persistStringType.Of(section),
        [this] {
            const auto chosen = std::find_if(m_buttons.begin(), m_buttons.end(),
                                             [](const auto &entry) { return entry.second->isChecked(); });
            return CVPersistStringTypeToString(chosen->first);
        },
        [this](const QString &name) {
            const auto best = m_buttons.rbegin();
            const auto stored = name.isEmpty() ? m_buttons.end() : m_buttons.find(StringToCVPersistStringType(name));
            (stored == m_buttons.end() ? best->second : stored->second)->setChecked(true);
            setVisible(!best->second->isChecked());
        });
}
