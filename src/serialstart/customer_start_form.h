#pragma once

#include "serialstart/start_dialog.h"

// The customer's start dialog.
class TFormBrannokStartDlgEinstiegMain : public TFormMultiPageStart
{
    Q_OBJECT

public:
    explicit TFormBrannokStartDlgEinstiegMain(QObject *owner = nullptr);
    static TFormMultiPageStart *New(QObject *owner) { return new TFormBrannokStartDlgEinstiegMain(owner); }

    void LanguageChanged() override;

protected:
    void PagesChanged() override {}
};

// The authoring program shows what the viewer will show.
void PreviewStartDialog(QObject *mainWindow);
