#pragma once

#include "serialstart/start_dialog.h"

// The customer's start dialog.
class TFormBrannokStartDlgEinstiegMain : public TFormMultiPageStart
{
    Q_OBJECT

public:
    explicit TFormBrannokStartDlgEinstiegMain(QObject *owner = nullptr);

    void LanguageChanged() override;

protected:
    void PagesChanged() override {}
    void hideEvent(QHideEvent *event) override;
};

inline TFormMultiPageStart *NewBrannokStartForm(QObject *owner)
{
    return new TFormBrannokStartDlgEinstiegMain(owner);
}

// The authoring program shows what the viewer will show.
void PreviewStartDialog(QObject *mainWindow);
