/*
 * Two helpers for forms: one ties the text of an edit to its enabled state, the other checks
 * selected files and tells what is wrong.
 */
#include "ui/edit_helpers.h"

#include "base/translation.h"
#include "base/user_interaction.h"

void EnableEditWithText(FieldEdit &edit, bool enabled, const QString &text)
{
    edit.setEnabled(enabled);
    edit.SetValue(enabled ? text : QString());
}

bool CheckFileSelection(TCVMultiFileEdit &edit, bool requireOne, RunReport *report)
{
    const QStringList missing = edit.GetMissingFiles();
    // Emptiness decides focus and message before missing files do.
    const bool isEmpty = requireOne && edit.FilledFileCount() == 0;
    if (missing.isEmpty() && !isEmpty)
        return true;
    if (isEmpty)
        edit.setFocus();
    else
        edit.FocusFirstMissingFile();
    const QString message =
        TranslateText(isEmpty ? u"!!Bitte wählen Sie mindestens eine Datei aus!"_s : u"!!Datei nicht gefunden:"_s);
    // With a report no message box opens; the missing files follow the error one by one.
    if (report) {
        report->Message(message, mlError, true);
        for (const QString &file : missing)
            report->Message(file);
    } else if (isEmpty) {
        ShowErrorMessage(message);
    } else {
        ShowMessageWithList(message, missing);
    }
    return false;
}
