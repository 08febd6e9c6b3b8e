#include "ui/setting_edits.h"

#include "ui/value_edits.h"

#include <QGroupBox>

void SettingEdits::Add(const Setting<bool> &setting, QAbstractButton *edit)
{
    Join(
        setting, [edit] { return edit->isChecked(); }, [edit](bool value) { edit->setChecked(value); });
}

void SettingEdits::Add(const Setting<bool> &setting, QGroupBox *edit)
{
    Join(
        setting, [edit] { return edit->isChecked(); }, [edit](bool value) { edit->setChecked(value); });
}

void SettingEdits::Add(const Setting<int> &setting, QSpinBox *edit)
{
    Join(
        setting, [edit] { return edit->value(); }, [edit](int value) { edit->setValue(value); });
}

void SettingEdits::Add(const Setting<QString> &setting, QLineEdit *edit)
{
    Join(
        setting, [edit] { return edit->text(); }, [edit](const QString &value) { edit->setText(value); });
}

void SettingEdits::Add(const Setting<FilePath> &setting, PathEdit *edit)
{
    Join(
        setting, [edit] { return edit->GetValue(); }, [edit](const QString &value) { edit->SetValue(value); });
}

void SettingEdits::Add(const Setting<QString> &setting, QComboBox *edit)
{
    m_edits.push_back({setting.key,
                       [=](IVakConfigNat &config) { edit->setCurrentIndex(edit->findText(config.Read(setting))); },
                       [=](IVakConfigNat &config) {
                           if (edit->currentIndex() >= 0)
                               config.Write(setting, edit->currentText());
                       },
                       RememberValue(setting)});
}

void SettingEdits::Load(IVakConfigNat &config) const
{
    for (const Edit &edit : m_edits)
        edit.load(config);
}

void SettingEdits::Store(IVakConfigNat &config) const
{
    ConfigCache bracket(config);
    for (const Edit &edit : m_edits)
        edit.store(config);
    bracket.Finish();
}

std::function<void()> SettingEdits::Remember(IVakConfigNat &config) const
{
    std::vector<std::pair<QString, Access>> former;
    for (const Edit &edit : m_edits)
        former.emplace_back(edit.key, config.KeyExists(edit.key) ? edit.remember(config) : Access());
    return [&config, former] {
        ConfigCache cache(config);
        for (const auto &[key, write] : former)
            write ? write(config) : config.DeleteKey(key);
        cache.Finish();
    };
}
