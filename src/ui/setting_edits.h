#pragma once

#include "config/config_native.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>

#include <functional>

class PathEdit;
class QGroupBox;

// Joins the controls of a form with the settings that they show, so that each is named once:
//
//     m_settings.Add(Settings::autoCompletion, box); // in the form's constructor
//     m_settings.Load(config);                       // before it opens
//     m_settings.Store(config);                      // on OK
//
// Load and Store need the controls to be there.
class SettingEdits
{
public:
    void Add(const Setting<bool> &setting, QAbstractButton *edit);
    void Add(const Setting<bool> &setting, QGroupBox *edit); // with its check box
    void Add(const Setting<int> &setting, QSpinBox *edit);
    void Add(const Setting<QString> &setting, QLineEdit *edit);
    void Add(const Setting<FilePath> &setting, PathEdit *edit);
    // The text of the chosen entry. While none is chosen, the setting stays.
    void Add(const Setting<QString> &setting, QComboBox *edit);
    // The entries stand in the order of the enumeration.
    template <typename Enum>
    requires std::is_enum_v<Enum>
    void Add(const Setting<Enum> &setting, QComboBox *edit)
    {
        Join(
            setting, [edit] { return Enum(edit->currentIndex()); },
            [edit](Enum value) { edit->setCurrentIndex(int(value)); });
    }

    // Any other control, through functions that give and take its value.
    template <typename T, typename Get, typename Set>
    void Join(const Setting<T> &setting, Get get, Set set)
    {
        m_edits.push_back({setting.key, [=](IVakConfigNat &config) { set(config.Read(setting)); },
                           [=](IVakConfigNat &config) { config.Write(setting, get()); }, RememberValue(setting)});
    }

    void Load(IVakConfigNat &config) const;
    // All or, when that fails, none.
    void Store(IVakConfigNat &config) const;
    // Puts back what is stored now: settings that turn out not to work must not stay.
    std::function<void()> Remember(IVakConfigNat &config) const;

private:
    using Access = std::function<void(IVakConfigNat &)>;
    struct Edit {
        QString key;
        Access load;
        Access store;
        std::function<Access(IVakConfigNat &)> remember; // returns what writes the present value again
    };
    template <typename T>
    static std::function<Access(IVakConfigNat &)> RememberValue(const Setting<T> &setting)
    {
        return [=](IVakConfigNat &config) -> Access {
            return [=, value = config.Read(setting)](IVakConfigNat &target) { target.Write(setting, value); };
        };
    }
    std::vector<Edit> m_edits;
};
