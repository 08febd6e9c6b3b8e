/*
 * Passes questions about texts, files and choices to the current UserInteraction and hands its
 * answers back to the caller. PrepareSaveDialog asks nothing itself: it fills a request that the
 * caller can complete and pass on. The translating variant prepares its texts and then goes
 * through the plain one.
 */
#include "ui/message_dialogs.h"

#include "base/file_system.h"
#include "base/translation.h"

bool ExecuteInputQuery(const QString &caption, const QString &prompt, QString &value)
{
    return UserInteraction::Current().InputText(caption, prompt, value);
}

void ShowInputDialog(const QString &caption, const QString &prompt, const QString &defaultValue, QString &value)
{
    // The answer goes into a copy, so neither the default nor a half-finished entry reaches value
    // when the user cancels.
    QString entered = defaultValue;
    if (ExecuteInputQuery(caption, prompt, entered))
        value = entered;
}

bool ExecuteOpenFileDialog(const QString &defaultExt, const QString &filter, const QString &initialDir,
                           const QString &title, QString &fileName)
{
    return UserInteraction::Current().ChooseFile(
        {.open = true, .title = title, .filter = filter, .defaultExt = defaultExt, .initialDir = initialDir}, fileName);
}

bool ExecuteSaveFileDialog(const QString &defaultExt, const QString &filter, const QString &initialDir,
                           const QString &title, QString &fileName, int filterIndex)
{
    return UserInteraction::Current().ChooseFile({.open = false,
                                                  .title = title,
                                                  .filter = filter,
                                                  .filterIndex = filterIndex,
                                                  .defaultExt = defaultExt,
                                                  .initialDir = initialDir},
                                                 fileName);
}

FileRequest PrepareSaveDialog(const QString &fileName)
{
    // A bare name such as "a.txt" has no folder: nothing is created then, and initialDir stays
    // empty. Otherwise the folder is made before anything is asked, so it remains even if the user
    // cancels later.
    const QString folder = UniExtractFileDir(fileName);
    if (!folder.isEmpty())
        UniForceDirectories(folder); // otherwise the dialog begins elsewhere
    return {.open = false, .title = TranslateText(u"!!Speichern unter"_s), .initialDir = folder};
}

int ChooseCommandLink(const QString &instruction, const QStringList &items, const QList<bool> &enabled)
{
    return UserInteraction::Current().ChooseCommandLink(instruction, items, enabled, {}, nullptr);
}

int ChooseTranslatedCommandLink(const QString &instruction, const QStringList &items, const QList<bool> &enabled)
{
    QStringList translated;
    // The lookup comes first, with the "&" still in the text, and only its result loses the mark.
    // The order of the items is kept, so the returned index fits the caller's list and enabled.
    for (const QString &item : items)
        translated << TranslateText(item).remove(u'&');
    return ChooseCommandLink(TranslateText(instruction), translated, enabled);
}

int ChooseFromList(const QString &caption, const QString &text, const QStringList &items, const QString &selected)
{
    return UserInteraction::Current().ChooseFromList(caption, text, items, selected);
}

bool EditMultiLineText(const QString &caption, QString &text, bool wordWrap, bool readOnly)
{
    return UserInteraction::Current().EditMultiLineText(caption, text, wordWrap, readOnly);
}
