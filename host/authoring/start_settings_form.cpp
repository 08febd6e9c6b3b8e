/*
 * Joins the options for starting the viewer with the selection of places, for one variant of the
 * configuration at a time. Choosing another variant loads its selection again, and OK checks the
 * current one and writes it to the chosen variant.
 */
#include "host/authoring/start_settings_form.h"

#include "media/forms/media_selection.h"
#include "serialstart/export_options.h"
#include "ui/dialog_frame.h"

#include <QScopedValueRollback>

StartSettingsForm::StartSettingsForm(QObject *owner)
    : TVakForm(owner), m_options(new TFormDlgExportStartOpt(this)),
      m_selections(new TMakeCDSelections(*this, *m_options))
{
    setObjectName(u"StartSettingsForm"_s);
    setWindowTitle(u"!!Start des Viewers"_s);
    auto *options = new QWidget;
    m_options->EmbedInto(options);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { Store(); };
    auto *content = new QHBoxLayout;
    content->addWidget(options, 1);
    content->addWidget(m_selections, 2);
    LayOutDialog(this, new TCVTitle(u"!!Wie soll der Katalog gestartet werden?"_s), buttons)->addLayout(content);
    PrepareLayout();
    ResizeToText(130, 36);

    // The options are loaded before the handlers are attached, then Load fills the selection once
    // for the variant that they name.
    m_options->LoadOptions(u"PELMAR\\Export\\CD"_s, false);
    m_options->OnConfigChange = [this] { Load(); };
    m_options->OnFilterChange = [this] { m_selections->RefreshSelection(); };
    Load();
}

void StartSettingsForm::Load()
{
    // The variant is switched just for this reading; the former one returns at the end, also after
    // an exception.
    const QScopedValueRollback variant(GetConfig().ReadVariant, m_options->GetSelectedVariant());
    m_selections->LoadSettings(GetConfig());
}

void StartSettingsForm::Store()
{
    QString message;
    // With an invalid selection nothing is written and the dialog stays open.
    if (!m_selections->GetCurrent().Validate(message)) {
        ShowErrorMessage(message);
        return;
    }
    TVakConfig &config = GetConfig();
    const QScopedValueRollback readVariant(config.ReadVariant, m_options->GetSelectedVariant());
    const QScopedValueRollback writeVariant(config.WriteVariant, m_options->GetSelectedVariant());
    // Declared after the two rollbacks and so destroyed before them: the cache ends while the
    // chosen variant is still set. Finish is not reached when saving raises.
    ConfigCache cache(config);
    m_selections->SaveSettings();
    cache.Finish();
    accept();
}
