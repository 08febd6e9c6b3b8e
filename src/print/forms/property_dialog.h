#pragma once

#include "print/forms/text_field_editor.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

// Base of the dialogs that edit a property. They show and change a copy, which OK gives back.
template <typename Property>
class PropertyDialog : public TVakForm
{
public:
    using EditedProperty = Property;

    PropertyDialog(Property &property, const QString &name, const QString &title)
        : TVakForm(GetMainForm()), m_property(property), m_root(GetPrintRoot(property)),
          m_ownCopy(property.CreateCopy()), m_copy(static_cast<Property &>(*m_ownCopy))
    {
        SetConfig(&m_root.GetConfig());
        setObjectName(name);
        setWindowTitle(title);
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] {
            TakeControls();
            m_property.Assign(m_copy);
            accept();
        };
        m_buttons = buttons;
        m_layout = LayOutDialog(this, nullptr, buttons);
        AskBeforeLoss([this] {
            TakeControls();
            return !m_copy.IsEqual(*m_shown);
        });
    }

protected:
    void showEvent(QShowEvent *event) override
    {
        if (!m_shown) {
            TakeControls(); // they may round what they show
            m_shown = m_copy.CreateCopy();
        }
        TVakForm::showEvent(event);
    }

    virtual void TakeControls() {} // what was not taken with each change

    Property &m_property;
    TPrintConfigBase &m_root;

private:
    const std::unique_ptr<TPrintProperty> m_ownCopy; // of the same class, which can be one derived from Property
    std::unique_ptr<TPrintProperty> m_shown;         // what the dialog opened with

protected:
    Property &m_copy;
    TCVButtonPanel *m_buttons;
    QVBoxLayout *m_layout;
};

// Lets the properties of a class be edited in a dialog.
template <typename Dialog, typename Property = typename Dialog::EditedProperty>
void RegisterPropertyDialog()
{
    RegisterPropertyEditor(Property().GetClassName(), [](TPrintProperty &property, QPoint) {
        return Dialog(static_cast<Property &>(property)).ShowModal();
    });
}
