/*
 * Offers German or English as fallback language, in a dialog and on a page of the start dialog.
 * Both hold the same pair of radio buttons and end in SetBrannokFallbackLanguage, which puts the
 * language into a filter criterion and into the setting. The dialog applies the choice on OK, the
 * page at each click, and ApplyChoice then announces the change of the filter. The buttons take
 * their state from the setting when the dialog is built or when the page gets its start
 * parameters, which therefore has to come before FillFilterExtra.
 */
#include "serialstart/fallback_language.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

#include "base/translation.h"
#include "config/user_settings.h"
#include "db/record_filter.h"

namespace
{
// Null when the catalogue names none.
TVakFilterTyp *FindCriterion(TVakConfig &config, TVakFilter &filter)
{
    const QString name = config.Read(Settings::fallbackLanguageFilter);
    return name.isEmpty() ? nullptr : filter.FindByName(name);
}

bool HasAddressForUpdates(TVakConfig &config)
{
    const QString key = UserSettings::GetDownloadKey(config);
    const QStringList addresses = {u"Http\\URL"_s, u"Ftp\\Server"_s, u"File\\Folder"_s};
    return std::ranges::any_of(
        addresses, [&](const QString &address) { return !config.ReadString(ChildKey(key, address)).isEmpty(); });
}
} // namespace

// The criterion is written even when the language stays the same, so that a filter handed in gets
// it too; the setting and the hint need a real change. From "DE" to "EN": the criterion holds just
// "EN" and is active, the setting is written and the hint may follow. "EN" once more: the
// criterion is set again and the method ends at the comparison.
void SetBrannokFallbackLanguage(TVakConfig &config, const QString &language, TVakFilter *filter)
{
    const QString former = GetBrannokFallbackLanguage(config);
    TVakFilter own;
    if (!filter)
        own.LoadFromConfig(config, nullptr);
    if (TVakFilterTyp *criterion = FindCriterion(config, filter ? *filter : own)) {
        // AddValue adds to the list, so the former language has to go first, or the criterion
        // would hold both.
        criterion->FilterValue.clear();
        criterion->AddValue(language);
        criterion->FilterAktiv = true;
    }
    if (!filter)
        own.SaveStateToConfig(config);
    if (language == former)
        return;
    config.Write(Settings::fallbackLanguage, language);
    if (!config.GetPelmarIstRunning())
        ShowUpdateHint(config);
}

void ShowUpdateHint(TVakConfig &config)
{
    if (!HasAddressForUpdates(config))
        return;
    ShowInfoMessage(TranslateText(u"!!Durch die Änderung der Rückfallsprache/Rücksetzen der Benutzereinstellungen ist "
                                  "es nötig nach Aktualisierungen zu suchen."_s) +
                    "\r\n"_L1 + TranslateText(u"!!Bitte führen Sie den Menüpunkt \"Optionen/Aktualisierung\" aus"_s));
}

// Puts the choice into force.
static void ApplyChoice(const TVakForm &form, const FallbackLanguageChoice &choice)
{
    SetBrannokFallbackLanguage(form.GetConfig(), choice.GetLanguage(), nullptr);
    form.GetDbs().NotifyFilterChanged();
}

FallbackLanguageChoice::FallbackLanguageChoice(QWidget *parent)
    : QWidget(parent), m_german(Named(u"rgrGerman"_s, new QRadioButton(u"!!Deutsch"_s))),
      m_english(Named(u"rgrEnglish"_s, new QRadioButton(u"!!Englisch"_s)))
{
    setObjectName(u"pnlLanguage"_s);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    for (QRadioButton *button : {m_german, m_english}) {
        layout->addWidget(button);
        // clicked comes from the user and not from setChecked, so SetLanguage does not run
        // OnChoose. Whether OnChoose is set is tested at each click, because the owner sets it
        // after construction or not at all.
        connect(button, &QRadioButton::clicked, this, Guarded([this] {
                    if (OnChoose)
                        OnChoose();
                }));
    }
}

void FallbackLanguageChoice::SetLanguage(const QString &language)
{
    (language == "DE"_L1 ? m_german : m_english)->setChecked(true);
}

QString FallbackLanguageChoice::GetLanguage() const
{
    // With neither button checked, as before the first SetLanguage, the answer is "EN".
    return m_german->isChecked() ? u"DE"_s : u"EN"_s;
}

TFormFallBackLanguage::TFormFallBackLanguage(QObject *owner) : TVakForm(owner)
{
    setObjectName(u"FormFallBackLanguage"_s);
    setWindowTitle(u"!!Rückfallsprache für Dokumentation einstellen"_s);
    auto *choice = new FallbackLanguageChoice;
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    QVBoxLayout *layout =
        LayOutDialog(this, new TCVTitle(u"!!Bitte wählen Sie Ihre Rückfallsprache für die Dokumentation"_s), buttons);
    layout->addWidget(choice);
    layout->addStretch();
    PrepareLayout();

    choice->SetLanguage(GetBrannokFallbackLanguage(GetConfig()));
    buttons->OnClickOk = [this, choice] {
        ApplyChoice(*this, *choice);
        accept();
    };
}

void ShowFallbackLanguageDialog(QObject *mainWindow)
{
    TFormFallBackLanguage(mainWindow).ShowModal();
}

TFormStartConfigurationDialog::TFormStartConfigurationDialog(QObject *owner)
    : TFormDetailStartFormBase(owner), m_choice(new FallbackLanguageChoice)
{
    setObjectName(u"FormStartConfigurationDialog"_s);
    auto *panel = Named(u"pnlMain"_s, new QWidget);
    auto *group = Named(u"gbxLanguage"_s, new QGroupBox(u"!!Rückfallsprache"_s));
    (new QVBoxLayout(group))->addWidget(m_choice);
    auto *layout = new QVBoxLayout(panel);
    layout->addWidget(group);
    layout->addStretch();
    SetMainPanel(panel);
    PrepareLayout();
    m_choice->OnChoose = [this] { ApplyChoice(*this, *m_choice); };
}

void TFormStartConfigurationDialog::SetStartParameters(const QString &, const QString &)
{
    m_choice->SetLanguage(GetBrannokFallbackLanguage(GetConfig()));
}

// After a click on the page the setting already holds the language, so this fills the filter
// without a second hint.
void TFormStartConfigurationDialog::FillFilterExtra(TVakFilter &filter)
{
    SetBrannokFallbackLanguage(GetConfig(), m_choice->GetLanguage(), &filter);
}

#include "moc_fallback_language.cpp"
