#pragma once

#include "hostlink/host_link.h"
#include "hostlink/related_info.h"

// Panels of related information that the host makes and shows in its own windows.

class TDllRelatedInfoBase : public TRelatedInfoBase
{
    Q_OBJECT

public:
    using TRelatedInfoBase::TRelatedInfoBase;

    // The host keeps where the panel is shown.
    void SaveSettings(const QString &key) override { TRelatedInfoBase::SaveSettings({}); }
    void LoadSettings(const QString &key) override { SetSettingsKey(key); }

    // Show the form in a window of the host, or take it back for null. False when there is no such form.
    bool EmbedPanelForm(QWidget *parent) { return Embed(parent, &TRelatedInfoBase::CreatePanelForm, PanelForm); }
    bool EmbedDetailForm(QWidget *parent) { return Embed(parent, &TRelatedInfoBase::CreateDetailForm, DetailForm); }

private:
    bool Embed(QWidget *parent, TRelatedInfoBaseForm *(TRelatedInfoBase::*ensure)(),
               const QPointer<TRelatedInfoBaseForm> &form);
};

// Its content is the main panel of the form.
class TDllRelatedInfoBaseForm : public TRelatedInfoBaseForm
{
    Q_OBJECT

public:
    using TRelatedInfoBaseForm::TRelatedInfoBaseForm;

    void ShowRelatedInfo(const TRelInfoData &data) override;
    void NotifyHostContainer() override;
    void EmbedInto(QWidget *parent) override;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;
};

// The host's own view for related information, where it has one.
void SendRelatedInfoToHost(const TRelInfoData &data);
void RefreshAllRelInfoPanels();
void InstallRelInfoCallbacks(THostCallbackRecord &record);
