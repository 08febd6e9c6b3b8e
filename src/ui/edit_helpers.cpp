#include "ui/edit_helpers.h"

#include "base/translation.h"
#include "base/user_interaction.h"

void EnableEditWithText(FieldEdit &edit, bool enabled, const QString &text)
{
    edit.setEnabled(enabled);
    edit.SetValue(enabled ? text : QString());
}

bool CheckFileSelection(TCVMultiFileEdit &edit, bool requireOne, const LogLine &log)
{
    const QStringList missing = edit.GetMissingFiles();
    const bool isEmpty = requireOne && edit.FilledFileCount() == 0;
    if (missing.isEmpty() && !isEmpty)
        return true;
    if (isEmpty)
        edit.setFocus();
    else
        edit.FocusFirstMissingFile();
    const QString message =
        TranslateText(isEmpty ? u"!!Bitte wählen Sie mindestens eine Datei aus!"_s : u"!!Datei nicht gefunden:"_s);
    if (log) {
        log(message, 2, true);
        for (const QString &file : missing)
            log(file, 0, false);
    } else if (isEmpty) {
        ShowErrorMessage(message);
    } else {
        ShowMessageWithList(message, missing);
    }
    return false;
}
