#pragma once

#include "config/config_native.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>
#include <QVariant>

#include <functional>

class PathEdit;
class QGroupBox;

// Joins the controls of a form with the settings that they show, so that each is named once:
//
//     m_settings.Add(Settings::autoCompletion, box); // in the form's constructor
//     m_settings.Load(config);                       // before it opens
//     m_settings.Store(config);                      // on OK
//
// Load and Store need the controls to be there. What people do not change here stays as others have stored it.
class SettingEdits
{
public:
    void Add(const Setting<bool> &setting, QAbstractButton *edit);
    void Add(const Setting<bool> &setting, QGroupBox *edit); // with its check box
    void Add(const Setting<int> &setting, QSpinBox *edit);
    void Add(const Setting<QString> &setting, QLineEdit *edit);
    void Add(const Setting<FilePath> &setting, PathEdit *edit);
    // The text of the chosen entry. What is set and not among them is shown, too, until another one is chosen.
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
        using Value = typename Setting<T>::Value;
        m_edits.push_back(
            {.key = setting.key,
             .read = [=](IVakConfigNat &config) { return QVariant::fromValue(config.Read(setting)); },
             .write = [=](IVakConfigNat &config,
                          const QVariant &value) { config.Write(setting, value.template value<Value>()); },
             .get = [=] { return QVariant::fromValue(Value(get())); },
             .set = [=](const QVariant &value) { set(value.template value<Value>()); }});
    }

    void Load(IVakConfigNat &config);
    // What was changed since: all or, when that fails, nothing. What was stored once is stored each time, until it is
    // loaded again: it can have been taken back, here or by Remember.
    void Store(IVakConfigNat &config);
    bool HasChanges() const;
    // Puts back what is stored now: settings that turn out not to work must not stay.
    std::function<void()> Remember(IVakConfigNat &config) const;

private:
    struct Edit {
        QString key;
        std::function<QVariant(IVakConfigNat &config)> read;
        std::function<void(IVakConfigNat &config, const QVariant &value)> write;
        std::function<QVariant()> get;
        std::function<void(const QVariant &value)> set;
        QVariant loaded = {}; // as the control shows it, which can differ from what is stored
    };
    std::vector<Edit> m_edits;
};
