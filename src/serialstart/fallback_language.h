#pragma once

#include "ui/start_page.h"

#include "db/fallback_language.h"

class QRadioButton;

// Where a document is missing in the user's language, that of the fallback language is shown, "DE" or "EN". The choice
// is a setting of the user; a criterion of the record filter, named by the catalogue, carries it so that these
// documents pass the filter.

// Into the given filter, which the caller saves, or into that of the configuration.
void SetBrannokFallbackLanguage(TVakConfig &config, const QString &language, TVakFilter *filter);
// Documents that were not delivered before may now be missing: tells the user to update, where there are updates.
void ShowUpdateHint(TVakConfig &config);

class FallbackLanguageChoice : public QWidget
{
public:
    explicit FallbackLanguageChoice(QWidget *parent = nullptr);

    void SetLanguage(const QString &language);
    QString GetLanguage() const;

    std::function<void()> OnChoose; // the user has

private:
    QRadioButton *const m_german;
    QRadioButton *const m_english;
};

class TFormFallBackLanguage : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormFallBackLanguage(QObject *owner = nullptr);
};

// The command of the menus.
void ShowFallbackLanguageDialog(QObject *mainWindow);

// The page of the start dialog with the same choice, which takes effect at once.
class TFormStartConfigurationDialog : public TFormDetailStartFormBase
{
    Q_OBJECT

public:
    explicit TFormStartConfigurationDialog(QObject *owner = nullptr);

    void SetStartParameters(const QString &parameter1, const QString &parameter2) override;
    void FillFilterExtra(TVakFilter &filter) override;

private:
    FallbackLanguageChoice *const m_choice;
};
