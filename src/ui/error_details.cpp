/*
 * Shows the collected lines in a read-only text window and writes them to a file on request.
 * Display and saving both read the request copied at construction, so changes to the caller's
 * details cannot reach an open window.
 */
#include "ui/error_details.h"

#include "ui/dialog_frame.h"
#include "ui/message_dialogs.h"

#include "base/paths.h"
#include "base/string_lists.h"
#include "base/text_files.h"
#include "base/translation.h"

TFormCVErrorDetails::TFormCVErrorDetails(QObject *owner, const DetailsRequest &details)
    : TVakForm(owner), m_details(details)
{
    setObjectName(u"FormCVErrorDetails"_s);
    setWindowTitle(details.caption.isEmpty() ? u"!!Fehlerdetails"_s : details.caption);
    auto *lines = new QPlainTextEdit(details.lines.join(u'\n'));
    lines->setObjectName(u"Memo"_s);
    lines->setReadOnly(true);
    auto *buttons = new TCVButtonPanel(dsWizard, {btSchliessen});
    buttons->SetCustomButtonsLeft(true);
    buttons->AddCustomButton(u"btnSave"_s, u"!!Speichern..."_s, [this] { SaveLines(); });
    LayOutDialog(this, nullptr, buttons)->addWidget(lines);
    ResizeToText(100, 25);
    PrepareLayout();
}

// The round trip tells whether ANSI can hold the text: a character without a place there comes
// back changed and the comparison fails.
static bool FitsAnsi(const QString &text)
{
    return AnsiToText(TextToAnsi(text)) == text;
}

void TFormCVErrorDetails::SaveLines()
{
    QString fileName = m_details.fileName;
    const QString filter = JoinTranslatedTexts({u"!!Log Datei (*.log)|*.log"_s, u"!!Alle Dateien(*.*)|*.*"_s});
    if (!ExecuteSaveFileDialog(u".log"_s, filter, m_details.defaultFolder, {}, fileName))
        return;
    const QString text = JoinLines(m_details.lines);
    const bool unicode = HasConfig() && GetConfig().IsUnicodeLogFile();
    // The configured Unicode setting wins. Otherwise ANSI is used as long as nothing gets lost,
    // and UTF-8 takes the texts that do not fit.
    SaveTextToFile(fileName, text, unicode ? ekUtf16Le : FitsAnsi(text) ? ekAnsi : ekUtf8Bom);
}

#include "moc_error_details.cpp"
