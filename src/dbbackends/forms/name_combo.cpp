#include "dbbackends/forms/name_combo.h"

#include "base/user_interaction.h"

#include <QScopedValueRollback>
#include <QStandardItemModel>

void NameCombo::Forget()
{
    const QString name = currentText();
    clear();
    setEditText(name);
}

void NameCombo::showPopup()
{
    if (m_isLookingUp) // the login dialog is open
        return;
    const QScopedValueRollback lookingUp(m_isLookingUp, true);
    const QString name = currentText();
    if (count() == 0 && OnLookUp) {
        try {
            addItems(OnLookUp());
        } catch (const std::exception &e) {
            qWarning("Names cannot be looked up: %s", qUtf8Printable(GetExceptionTextW(e)));
            addItem(LookUpFailure);
            static_cast<QStandardItemModel *>(model())->item(0)->setEnabled(false);
        }
        setCurrentIndex(findText(name));
        setEditText(name);
    }
    DropDownList::showPopup();
}

#include "moc_name_combo.cpp"
