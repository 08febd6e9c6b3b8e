/*
 * Repeats a save until it succeeds or the user cancels, and shows the warnings of a save once
 * each.
 */
#include "ui/saving.h"

#include "base/translation.h"
#include "base/user_interaction.h"

bool SaveWithOthersChanges(const std::function<void(const EOthersChanges::Answer &)> &save)
{
    // The first call gets an empty answer. Each further conflict replaces the lines and asks
    // again; other exceptions go to the caller.
    for (EOthersChanges::Answer answer;;) {
        try {
            save(answer);
            return true;
        } catch (const EOthersChanges &e) {
            answer.lines = e.Lines;
        }
        const TMsgDlgBtn button =
            MessageDialogWithLines(TranslateText(u"!!Inzwischen hat jemand anders diese Werte gespeichert. Sollen sie "
                                                 "gelten? Ihre übrigen Änderungen bleiben."_s),
                                   answer.lines, mtConfirmation, {mbYes, mbNo, mbCancel}, mbYes);
        // Yes takes the values of the others, No keeps one's own.
        if (button != mbYes && button != mbNo)
            return false;
        answer.keepMine = button == mbNo;
    }
}

void ShowSaveWarnings(QStringList warnings)
{
    warnings.removeDuplicates();
    if (!warnings.isEmpty())
        MessageDialogWithLines(TranslateText(u"!!Warnungen beim Speichern."_s), warnings, mtWarning, {mbOK}, mbOK);
}
