/*
 * Shows the two modal dialogs that edit a plant: one for its database and the viewer's login, one
 * for updates, identifier and type of medium. Each form fills its controls from the plant and
 * writes them back in its Save, which the OK button calls and which then closes the form.
 * EditPlantDatabase settles the name before it opens the first form and hands it over, so that the
 * name is stored together with the settings.
 */
#include "serialstart/plant_dialogs.h"

#include "serialstart/plant_variants.h"

#include "base/translation.h"
#include "dbbackends/forms/database_type_page.h"
#include "ui/dialog_frame.h"
#include "ui/message_dialogs.h"
#include "ui/small_dialogs.h"

namespace
{
// Empty when the user gives up.
QString AskPlantName(const TBrannokDBConfigList &list)
{
    // Declared outside the loop, so that a name that was refused is offered again for correction.
    QString name;
    while (ExecuteInputQuery(TranslateText(u"!!Werk"_s), TranslateText(u"!!Geben Sie das Werk ein"_s), name)) {
        // Confirming an empty name leaves the loop too, and the caller takes it as giving up.
        if (name.isEmpty() || list.IsUniquePlantName(name))
            return name;
        ShowErrorBox(TranslateText(u"!!Name des Werks existiert schon!"_s));
    }
    return {};
}

// A frame around the page TFormDBConfiguration, which does the editing. Save and EditViewerLogin
// dereference EditedItem, so SetEditItem has to be called before the form is shown.
class TFormDBConfigVariants : public TConfigItemEdit
{
public:
    TFormDBConfigVariants(TVakForm *owner, const QString &plantName)
        : TConfigItemEdit(owner), m_plantName(plantName), m_page(new TFormDBConfiguration(this))
    {
        setObjectName(u"FormDBConfigVariants"_s);
        setWindowTitle(u"!!Datenbankeinstellungen"_s);
        auto *title = new TCVTitle(u"!!Konfiguration Datenbank"_s);
        title->SetSubCaption(ShortenMiddle50(plantName));
        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] { Save(); };
        auto *place = new QWidget;
        LayOutDialog(this, title, buttons)->addWidget(place);
        // Set before SetEditItem calls FillTypes, so that it is in place when the types are
        // listed.
        m_page->ExcludeLocalTypes = true;
        // Passes the page's arguments on by reference, so that EditViewerLogin can hand the login
        // back through them.
        m_page->OnEditLogin = [this](auto &&...login) { return EditViewerLogin(login...); };
        m_page->EmbedInto(place);
        PrepareLayout();
    }

    void SetEditItem(TConfigItem &item) override
    {
        TConfigItemEdit::SetEditItem(item);
        const auto &plant = static_cast<const TBrannokDBConfigItem &>(item);
        // The types have to be listed before one of them can be selected.
        m_page->FillTypes();
        m_page->SelectType(plant.DatabaseType);
        m_page->Values = plant.DbSettings;
    }

private:
    bool EditViewerLogin(bool showNTSecurity, QString &user, QString &password, bool &useNTSecurity)
    {
        const auto &plant = static_cast<const TBrannokDBConfigItem &>(*EditedItem);
        // A login entered earlier in this dialog goes before the plant's, so that opening it a
        // second time shows the last entry, although the plant does not have it yet.
        Login login = m_login.value_or(Login{plant.LoginUser, plant.LoginPassword, plant.UseNTSecurity});
        // Giving up here changes neither m_login nor the page's arguments.
        if (!AskLoginInfos(showNTSecurity, login.user, login.password, login.useNTSecurity, this))
            return false;
        m_login = login;
        user = login.user;
        password = login.password;
        useNTSecurity = login.useNTSecurity;
        return true;
    }

    void Save()
    {
        auto &plant = static_cast<TBrannokDBConfigItem &>(*EditedItem);
        // A new plant gets its name only now; after cancelling it is still without one.
        plant.Werk = m_plantName;
        plant.DatabaseType = m_page->GetSelectedType();
        plant.DbSettings = m_page->Values;
        // Without an entry in this dialog the plant keeps its login, LoginAuto included.
        if (m_login) {
            plant.LoginUser = m_login->user;
            plant.LoginPassword = m_login->password;
            plant.UseNTSecurity = m_login->useNTSecurity;
            // The viewer uses no login that it is not told to use.
            plant.LoginAuto = plant.UseNTSecurity || !plant.LoginUser.isEmpty();
        }
        accept();
    }

    struct Login {
        QString user;
        QString password;
        bool useNTSecurity;
    };
    const QString m_plantName;
    TFormDBConfiguration *const m_page;
    std::optional<Login> m_login; // entered in this dialog
};

// Works on the plant by reference, so the plant has to outlive the form.
class TFormExtVariantsSettingsDlg : public TVakForm
{
public:
    TFormExtVariantsSettingsDlg(QObject *owner, TBrannokDBConfigItem &plant)
        : TVakForm(owner), m_plant(plant), m_updates(new QGroupBox(u"!!Updatemanager verwenden (ORVEN)"_s)),
          m_url(new QLineEdit(plant.UpdateURL)), m_key(new QLineEdit(plant.CDKey))
    {
        setObjectName(u"FormExtVariantsSettingsDlg"_s);
        setWindowTitle(u"!!Erweiterte Einstellungen"_s);
        m_updates->setObjectName(u"gbxUpdates"_s);
        m_url->setObjectName(u"edtUpdateURL"_s);
        m_key->setObjectName(u"edtCDKey"_s);
        // Clearing the check mark disables the URL field but keeps its text, and Save stores that
        // text in either case.
        m_updates->setCheckable(true);
        m_updates->setChecked(plant.UseUpdateManager);
        (new QFormLayout(m_updates))->addRow(u"!!Download-URL:"_s, m_url);
        auto *key = new QGroupBox(u"!!Eigene CD/DVD-Kennung"_s);
        (new QFormLayout(key))->addRow(u"!!Kennung:"_s, m_key);

        auto *products = new QGroupBox(u"!!CD-Typ"_s);
        auto *productLayout = new QVBoxLayout(products);
        for (const auto &[caption, hint] : {std::pair(u"!!ORVEN"_s, u"!!DVD als ORVEN erzeugen"_s),
                                            std::pair(u"!!KELDRIN"_s, u"!!DVD als KELDRIN erzeugen"_s)}) {
            auto *button = new QRadioButton(caption);
            // Cuts off the two exclamation marks: the button for !!ORVEN is named ORVEN.
            button->setObjectName(caption.mid(2));
            button->setToolTip(hint);
            productLayout->addWidget(button);
            // The number is the count of buttons before this one is added: 0 for ORVEN, 1 for
            // KELDRIN. These numbers are stored as ApplicationType, and GetCellText lists its
            // names in the same order, so a new button belongs at the end.
            m_products.addButton(button, int(m_products.buttons().size()));
        }
        // A type without a button leaves both unchecked, and Save turns that back into Neither.
        if (QAbstractButton *product = m_products.button(plant.ApplicationType))
            product->setChecked(true);

        auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
        buttons->OnClickOk = [this] { Save(); };
        QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(u"!!Erweiterte Einstellungen"_s), buttons);
        for (QGroupBox *box : {m_updates, key, products})
            layout->addWidget(box);
        layout->addStretch();
        PrepareLayout();
        ResizeToText(60, 16);
    }

private:
    void Save()
    {
        m_plant.UseUpdateManager = m_updates->isChecked();
        m_plant.UpdateURL = m_url->text();
        m_plant.CDKey = m_key->text();
        // checkedId is -1 while no button is checked.
        m_plant.ApplicationType = m_products.checkedId() < 0 ? TBrannokDBConfigItem::Neither : m_products.checkedId();
        accept();
    }

    TBrannokDBConfigItem &m_plant;
    QGroupBox *const m_updates;
    QLineEdit *const m_url;
    QLineEdit *const m_key;
    QButtonGroup m_products; // in the order of their numbers
};
} // namespace

bool EditPlantDatabase(TBrannokDBConfigItem &plant, const TBrannokDBConfigList &list, TVakForm *owner)
{
    // Only a plant without a name is asked for one. A plant that has one could not pass the test
    // for unique names, because it would meet itself in the list.
    const QString name = plant.Werk.isEmpty() ? AskPlantName(list) : plant.Werk;
    if (name.isEmpty())
        return false;
    TFormDBConfigVariants form(owner, name);
    form.SetEditItem(plant);
    return form.ShowModal();
}

bool EditVariantExtras(TBrannokDBConfigItem &plant, QObject *owner)
{
    // The temporary form lives until ShowModal has returned.
    return TFormExtVariantsSettingsDlg(owner, plant).ShowModal();
}
