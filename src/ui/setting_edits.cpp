/*
 * Ties settings to controls and moves values between them. Each Add gives Join two small functions
 * that get and set the value of one kind of control; the entries in m_edits hide that kind from
 * the rest, so the later methods treat all alike. Load has to run before Store and HasChanges,
 * because both compare with the values it noted.
 */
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
    // Without a chosen entry the placeholder is the value. With entries A and B and C stored,
    // findText gives -1, C is shown as the placeholder and is also what is read back.
    Join(
        setting, [edit] { return edit->currentIndex() < 0 ? edit->placeholderText() : edit->currentText(); },
        [edit](const QString &value) {
            edit->setPlaceholderText(value);
            edit->setCurrentIndex(edit->findText(value));
        });
}

void SettingEdits::Load(IVakConfigNat &config)
{
    for (const Edit &edit : m_edits)
        edit.set(edit.read(config));
    for (Edit &edit : m_edits) // only now: controls can change each other
        edit.loaded = edit.get();
}

void SettingEdits::Store(IVakConfigNat &config)
{
    ConfigCache bracket(config);
    for (Edit &edit : m_edits) {
        const QVariant value = edit.get();
        if (value == edit.loaded)
            continue;
        edit.write(config, value);
        // An invalid QVariant equals no control's value, so the next Store writes this setting
        // again and HasChanges stays true until Load.
        edit.loaded.clear();
    }
    bracket.Finish();
}

bool SettingEdits::HasChanges() const
{
    return std::ranges::any_of(m_edits, [](const Edit &edit) { return edit.get() != edit.loaded; });
}

// The returned function holds pointers into m_edits and a reference to config. Both objects must
// outlive it, and adding a control in between could move the entries.
std::function<void()> SettingEdits::Remember(IVakConfigNat &config) const
{
    std::vector<std::pair<const Edit *, QVariant>> former;
    // A key that does not exist is kept as an invalid value, so that putting back deletes it
    // instead of storing its default.
    for (const Edit &edit : m_edits)
        former.emplace_back(&edit, config.KeyExists(edit.key) ? edit.read(config) : QVariant());
    return [&config, former] {
        ConfigCache cache(config);
        for (const auto &[edit, value] : former)
            value.isValid() ? edit->write(config, value) : config.DeleteKey(edit->key);
        cache.Finish();
    };
}
