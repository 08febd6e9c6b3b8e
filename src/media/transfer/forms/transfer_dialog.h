#pragma once

#include "media/transfer/web_client.h"
#include "ui/progress_dialogs.h"

// The window of a TCVWebClient: which file is on its way, how far it is, and how fast it comes.
class TCVInternetCopyDlg : public TCVRunWindow, public TransferDisplay
{
    Q_OBJECT

public:
    explicit TCVInternetCopyDlg(QObject *owner);

    void SetMode(TConnectionConfigType kind, const QString &url) override;

protected:
    void ShowPosition(const QString &text, qint64 position, qint64 max) override;

private:
    void ShowAmounts(qint64 position, qint64 max);

    QLabel *const m_fileName;
    QLabel *const m_size;
    QLabel *const m_rateCaption;
    QLabel *const m_rate;
    TCVProgressBar *const m_bar;
    TCVBiAutoProgress *const m_busy; // in its place while nobody knows the size
    bool m_isUpload = false;
    QElapsedTimer m_amountsShown;
    qint64 m_position = 0; // at that time
};

// Lets clients show it.
void InstallTransferDialog();
