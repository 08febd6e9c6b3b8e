/*
 * Shows the transfer of files in a window with name, amount, rate and progress, and lets the user
 * cancel it. InstallTransferDialog puts a factory into TransferDisplay::New, through which clients
 * get the window without knowing this class. SetMode has to come before the progress of each file,
 * as it resets the amounts and starts the timer. ShowPosition then moves the bar at every call,
 * but renews the texts through ShowAmounts only now and then.
 */
#include "media/transfer/forms/transfer_dialog.h"

#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"

TCVInternetCopyDlg::TCVInternetCopyDlg(QObject *owner)
    : TCVRunWindow(owner), m_fileName(Named(u"LabelFileName"_s, new QLabel)), m_size(Named(u"SizeLabel"_s, new QLabel)),
      m_rateCaption(Named(u"RateText"_s, new QLabel(u"!!Geschwindigkeit:"_s))),
      m_rate(Named(u"RateLabel"_s, new QLabel)), m_bar(new TCVProgressBar),
      m_busy(Named(u"Bar2"_s, new TCVBiAutoProgress))
{
    setObjectName(u"CVInternetCopyDlg"_s);
    m_bar->setObjectName(u"ProgressCtrl"_s);
    m_fileName->setTextFormat(Qt::PlainText);
    m_fileName->setWordWrap(true);
    m_fileName->setMinimumWidth(TextWidth(*this, 60));

    auto *buttons = new TCVButtonPanel(dsDialog, {btAbbrechen});
    // Only a clear yes cancels; after any other answer the transfer runs on.
    buttons->OnClickAbbrechen = [this] {
        if (MessageDialogOwned(TranslateText(u"!!Wollen Sie den Download wirklich abbrechen?"_s), mtConfirmation,
                               {mbYes, mbNo}, mbNo, this) == mbYes)
            Cancel();
    };
    QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
    auto *fields = new QFormLayout;
    fields->addRow(u"!!Datei:"_s, m_fileName);
    fields->addRow(u"!!Fortschritt:"_s, m_size);
    fields->addRow(m_rateCaption, m_rate);
    layout->addLayout(fields);
    layout->addWidget(m_bar);
    layout->addWidget(m_busy);
    PrepareLayout();
}

void TCVInternetCopyDlg::SetMode(TConnectionConfigType kind, const QString &url)
{
    m_isUpload = kind == umUpload;
    setWindowTitle(TranslateTitle(m_isUpload ? u"!!Upload..."_s : u"!!Download..."_s));
    m_rateCaption->setHidden(m_isUpload);
    m_rate->setHidden(m_isUpload);
    const QUrl address(url);
    const bool isFile = address.host().isEmpty();
    const QString file = isFile ? UniExtractFileName(url) : address.fileName();
    const QString place = isFile ? PathMap::ToNative(UniExtractFileDir(url)) : address.host();
    ShowText(*m_fileName, file + u' ' + TranslateText(m_isUpload ? u"!!wird gesendet an"_s : u"!!wird geladen von"_s) +
                              u' ' + place);
    m_rate->clear();
    // Sets m_position back to 0 and restarts the timer, so that the first rate of this file is not
    // reckoned from the end of the one before.
    ShowAmounts(0, 0);
    if (!isVisible())
        ShowNow();
}

void TCVInternetCopyDlg::ShowPosition(const QString &, qint64 position, qint64 max)
{
    constexpr int readableMs = 500;
    m_bar->ShowPosition(position, max);
    m_busy->setVisible(max <= 0);
    m_busy->SetEnableAnimation(max <= 0);
    // The texts change at most every 500 ms, so that they can be read. The end is exempt, or the
    // last amount could be missing.
    if (m_amountsShown.hasExpired(readableMs) || position == max)
        ShowAmounts(position, max);
    // Lets the window repaint and the cancel button react while the transfer keeps this thread
    // busy.
    ServeEvents();
}

void TCVInternetCopyDlg::ShowAmounts(qint64 position, qint64 max)
{
    // A download shows sizes, an upload of known size percentages: 50 of 200 bytes become 25
    // percent of 100 percent.
    const auto textOf = [&](qint64 amount) {
        return m_isUpload && max > 0
                   ? WideFormatText(u"%.2f %s"_s, {100.0 * double(amount) / double(max), TranslateText(u"!!Prozent"_s)})
                   : FormatFileSize(amount);
    };
    m_size->setText(max > 0 ? textOf(position) + u' ' + TranslateText(u"!!von"_s) + u' ' + textOf(max)
                            : textOf(position));
    // Bytes since the last display, times 1000, by milliseconds: 1,000,000 bytes in 500 ms are
    // 2,000,000 per second. This must come before the two members below are renewed. The first
    // call has position 0, so the timer is not read before it was started.
    if (position > m_position && m_amountsShown.elapsed() > 0)
        m_rate->setText(FormatFileSize((position - m_position) * 1000 / m_amountsShown.elapsed()) + "/sec"_L1);
    m_position = position;
    m_amountsShown.start();
}

void InstallTransferDialog()
{
    // The owner is looked up when a window is made, not at installation, so that it belongs to the
    // modal form that is on top then.
    TransferDisplay::New = [] {
        QObject *owner = TopModalForm();
        return std::make_unique<TCVInternetCopyDlg>(owner ? owner : GetMainWindow());
    };
}

#include "moc_transfer_dialog.cpp"
