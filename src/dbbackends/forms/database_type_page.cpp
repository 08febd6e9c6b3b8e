#include "dbbackends/forms/database_type_page.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/program_settings.h"
#include "db/model/database_types.h"
#include "dbbackends/native_database.h"

// Those of a database in files belong to this computer, not to another catalogue.
static bool HasServerSettings(const QString &id)
{
    const DatabaseType *type = FindDatabaseType(id);
    return type && !type->IsFiles() && GetConfigureForms().contains(id);
}

TFormDBConfiguration::TFormDBConfiguration(QObject *owner)
    : TPelmarOptForm(owner), m_typeBox(new QGroupBox(u"!!Typ"_s)), m_settings(new QPushButton(u"!!Einstellungen"_s)),
      m_info(new QPushButton(u"!!Info"_s)),
      m_createOnDelete(new QCheckBox(u"!!Tabellen neu erzeugen, anstatt alle Datensätze zu löschen"_s))
{
    setObjectName(u"FormDBConfiguration"_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    m_typeBox->setObjectName(u"rgrType"_s);
    m_settings->setObjectName(u"btnSettings"_s);
    m_info->setObjectName(u"btnInfo"_s);
    m_createOnDelete->setObjectName(u"cbxCreateOnDelete"_s);
    m_createOnDelete->setEnabled(false); // belongs to the open catalogue
    new QVBoxLayout(m_typeBox);

    auto *buttons = new QVBoxLayout;
    buttons->addWidget(m_settings);
    buttons->addWidget(m_info);
    buttons->addStretch();
    auto *types = new QHBoxLayout;
    types->addWidget(m_typeBox, 1);
    types->addLayout(buttons);
    auto *layout = new QVBoxLayout(panel);
    layout->addLayout(types);
    layout->addWidget(m_createOnDelete);
    layout->addStretch();
    SetMainPanel(panel);
    for (QPushButton *button : {m_settings, m_info})
        button->setAutoDefault(false);
    m_info->hide();
    PrepareLayout();
    connect(&m_types, &QButtonGroup::idToggled, this, [this] { UpdateButtons(); });
    connect(m_settings, &QPushButton::clicked, this, Guarded([this] { EditValues(); }));
    connect(m_info, &QPushButton::clicked, this, Guarded([this] { ShowMissingDrivers(); }));
    UpdateButtons();
}

void TFormDBConfiguration::FillTypes()
{
    qDeleteAll(m_types.buttons());
    QStringList names;
    GetDbs().GetDatabaseTypes(m_ids, names, false);
    m_info->hide();
    for (int i = 0; i < m_ids.size(); ++i) {
        auto *button = new QRadioButton(m_ids[i] + " ("_L1 + names[i] + u')');
        button->setObjectName(m_ids[i]);
        m_types.addButton(button, i);
        m_typeBox->layout()->addWidget(button);
        if (!IsDatabaseDriverInstalled(m_ids[i])) {
            button->setEnabled(false);
            m_info->show();
        }
    }
    m_createOnDelete->setChecked(GetConfig().Read(Settings::createOnDelete));
    if (ExcludeLocalTypes)
        DisableLocalTypes();
    UpdateButtons();
}

void TFormDBConfiguration::DisableLocalTypes()
{
    QStringList ids, names;
    GetDbs().GetDatabaseTypes(ids, names, true);
    for (const QString &id : ids) {
        if (QAbstractButton *button = m_types.button(int(m_ids.indexOf(id))))
            button->setEnabled(false);
    }
}

void TFormDBConfiguration::SelectType(const QString &id)
{
    m_types.setExclusive(false); // else one of them stays selected
    for (QAbstractButton *button : m_types.buttons())
        button->setChecked(button->objectName() == id);
    m_types.setExclusive(true);
}

QString TFormDBConfiguration::GetSelectedType() const
{
    return m_ids.value(m_types.checkedId());
}

void TFormDBConfiguration::EditValues()
{
    if (!HasServerSettings(GetSelectedType()))
        return;
    const auto backEnd = GetBackEndTypes().at(GetSelectedType()).create();
    backEnd->SetConfig(&GetConfig());
    const auto dialog = GetConfigureForms().at(GetSelectedType())(*backEnd, this);
    dialog->StoresSettings = false;
    dialog->OnEditLogin = OnEditLogin;
    for (int i = 0; i < DBConfigureValueCount; ++i)
        dialog->SetConfigureValue(TDBConfigureValue(i), Values[i]);
    if (!dialog->ShowModal())
        return;
    for (int i = 0; i < DBConfigureValueCount; ++i)
        Values[i] = dialog->GetConfigureValue(TDBConfigureValue(i));
}

void TFormDBConfiguration::UpdateButtons()
{
    m_settings->setEnabled(HasServerSettings(GetSelectedType()));
}

void TFormDBConfiguration::ShowMissingDrivers()
{
    QStringList lines = {
        TranslateText(u"!!Die folgenden Datenbanken sind aufgrund von fehlenden Treibern nicht verfügbar:"_s), {}};
    for (int i = 0; i < m_ids.size(); ++i) {
        if (!IsDatabaseDriverInstalled(m_ids[i]))
            lines << m_types.button(i)->text() + ":   "_L1 + GetDatabaseDriverError(m_ids[i]);
    }
    ShowInfoMessage(lines.join("\r\n"_L1));
}

#include "moc_database_type_page.cpp"
