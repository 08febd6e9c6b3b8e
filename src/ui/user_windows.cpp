/*
 * Answers the program's requests to the user with real windows: messages, lists, texts, files,
 * folders and progress. InstallUserWindows sets the main window and installs the object that does
 * this. Most requests run a modal dialog that lives within the call and give back the choice,
 * while progress and lock displays are handed to the caller. For files, the helpers turn filter
 * texts into Qt's form and keep the extension in step with the chosen type.
 */
#include "ui/error_details.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/progress_dialogs.h"
#include "ui/small_dialogs.h"
#include "ui/task_dialog.h"

#include "base/path_map.h"
#include "base/translation.h"

namespace
{
struct ButtonKind {
    TMsgDlgBtn button;
    QString name;
    QString caption;
};

// From left to right. Help is never shown.
const std::vector<ButtonKind> &MessageButtons()
{
    static const std::vector<ButtonKind> buttons = {
        {mbYes, u"btnYes"_s, u"!!&Ja"_s},
        {mbNo, u"btnNo"_s, u"!!&Nein"_s},
        {mbOK, u"btnOk"_s, u"!!OK"_s},
        {mbCancel, u"btnCancel"_s, u"!!Abbrechen"_s},
        {mbAbort, u"btnAbort"_s, u"!!&Abbruch"_s},
        {mbRetry, u"btnRetry"_s, u"!!&Wiederholen"_s},
        {mbIgnore, u"btnIgnore"_s, u"!!&Ignorieren"_s},
        {mbAll, u"btnAll"_s, u"!!&Alle"_s},
        {mbNoToAll, u"btnNoToAll"_s, u"!!&Alle Nein"_s},
        {mbYesToAll, u"btnYesToAll"_s, u"!!A&lle Ja"_s},
    };
    return buttons;
}

// Whether one of the types to choose from has such names.
bool HasType(const QFileDialog &dialog, const QString &name)
{
    const QStringList filters = dialog.nameFilters();
    return std::any_of(filters.begin(), filters.end(), [&name](const QString &filter) {
        // Takes the patterns from the last pair of brackets: "Catalogue (*.cvk *.cvx)" gives *.cvk
        // and *.cvx. The filter must end with the closing bracket, as ToNameFilters makes it. A
        // type with the pattern * matches any name.
        const qsizetype start = filter.lastIndexOf(u'(') + 1;
        return QDir::match(filter.sliced(start).chopped(1).split(u' '), name);
    });
}

// The extension follows the type that is chosen, unless all files are.
void TakeType(QFileDialog &dialog, const QString &nameFilter)
{
    // Finds the first extension in the last brackets, cvk in "Catalogue (*.cvk *.cvx)". For "(*)"
    // there is none, and suffix and name stay as they are.
    static const QRegularExpression firstExtension(uR"re(\(\*\.(\w+)[^()]*\)$)re"_s);
    const QString extension = firstExtension.match(nameFilter).captured(1);
    if (extension.isEmpty())
        return;
    dialog.setDefaultSuffix(extension);
    const QString name = QFileInfo(dialog.selectedFiles().value(0)).fileName();
    // Replaces the ending if the name fits one of the types: with cvk chosen, "Plan.cvx" becomes
    // "Plan.cvk". In "Motor 2.5" the part after the dot stays, as long as no type matches the
    // name.
    if (const qsizetype dot = name.lastIndexOf(u'.'); dot > 0 && HasType(dialog, name))
        dialog.selectFile(name.left(dot + 1) + extension);
}

// Qt takes what follows any dot for the type, as in "Motor 2.5".
class FileDialog : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;

protected:
    void accept() override
    {
        const QFileInfo file(selectedFiles().value(0));
        // The name is that of the field in Qt's own dialog. If there is no such field, the base
        // class alone decides.
        auto *field = findChild<QLineEdit *>(u"fileNameEdit"_s); // selectFile() spares it while people type
        // With the suffix cvk, "Motor 2.5" is saved as "Motor 2.5.cvk". Folders are left alone,
        // because accepting one opens it. The text must be set before the base class runs, which
        // reads the field again.
        if (field && acceptMode() == AcceptSave && !defaultSuffix().isEmpty() && !file.isDir() &&
            !file.fileName().isEmpty() && !HasType(*this, file.fileName()))
            field->setText(field->text() + u'.' + defaultSuffix());
        QFileDialog::accept();
    }
};

// "Catalogue (*.cvk)|*.cvk;*.cvx" becomes "Catalogue (*.cvk *.cvx)".
QStringList ToNameFilters(const QString &filter)
{
    static const QRegularExpression patternsInText(u"\\s*\\([^()]*\\)\\s*$"_s);
    const QStringList parts = filter.split(u'|', Qt::SkipEmptyParts);
    QStringList filters;
    // Text and patterns come in pairs; a last part without its partner is dropped.
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        QStringList patterns = parts.at(i + 1).split(u';', Qt::SkipEmptyParts);
        patterns.replaceInStrings(u"*.*"_s, u"*"_s); // names need no dot
        // Patterns that already stand in the text are removed first, or they would appear twice.
        filters << QString(parts.at(i)).remove(patternsInText) + " ("_L1 + patterns.join(u' ') + u')';
    }
    return filters;
}

// The overrides are private, so callers reach them through UserInteraction.
class UserWindows : public UserInteraction
{
    TMsgDlgBtn Ask(const MessageRequest &request) override
    {
        TCVTaskDialog dialog(request.owner, request.type, request.message);
        std::vector<std::pair<ButtonKind, QString>> shown;
        for (const ButtonKind &kind : MessageButtons()) {
            if (!request.buttons.Contains(kind.button))
                continue;
            // The number of buttons gathered so far is the index of the caption, so captions count
            // the buttons shown and not all kinds. For Yes, No and Cancel with the captions
            // "Save", "" and "Back", No keeps its translated default. Captions missing at the end
            // do so too.
            const QString caption = request.captions.value(qsizetype(shown.size()));
            shown.emplace_back(kind, caption.isEmpty() ? TranslateText(kind.caption) : caption);
        }
        // Captions are counted forwards but buttons are added from the last to the first; turning
        // this loop round would reverse their order.
        for (auto entry = shown.rbegin(); entry != shown.rend(); ++entry)
            dialog.AddButton(entry->first.button, entry->first.name, entry->second,
                             entry->first.button == request.defaultButton);
        dialog.SetVerificationText(request.verificationText);
        const int answer = dialog.Execute();
        // Reported whatever button was pressed. Callers that do not ask for it pass null.
        if (request.verificationChecked)
            *request.verificationChecked = dialog.GetVerificationChecked();
        return TMsgDlgBtn(answer);
    }

    void ShowWithDetails(const QString &message, TMsgDlgType type, const DetailsRequest &details) override
    {
        TCVTaskDialog dialog(nullptr, type, message);
        dialog.AddButton(mbOK, u"btnOk"_s, TranslateText(u"!!OK"_s), true);
        dialog.AddButton(mbNo, u"btnDetails"_s, TranslateText(u"!!Details..."_s)); // what Escape presses
        dialog.setWindowFlag(Qt::WindowCloseButtonHint, false);                    // it would open them too
        // Every answer other than OK leads to the details, so a further button would need a test
        // of its own.
        if (dialog.Execute() != mbOK)
            TFormCVErrorDetails(TVakForm::GetMainForm(), details).ShowModal();
    }

    int ChooseCommandLink(const QString &instruction, const QStringList &items, const QList<bool> &enabled,
                          const QString &verificationText, bool *verificationChecked) override
    {
        // Link i has the id 200 + i, so the answer 202 means item 2. Ids of ordinary buttons must
        // stay below 200, since anything lower counts as cancelled and gives -1.
        constexpr int firstId = 200;
        TCVTaskDialog dialog(nullptr, mtConfirmation, instruction);
        for (int i = 0; i < items.size(); ++i)
            dialog.AddCommandLink(firstId + i, items.at(i), enabled.value(i, true));
        dialog.AddButton(mbCancel, u"btnCancel"_s, TranslateText(u"!!Abbrechen"_s));
        dialog.SetVerificationText(verificationText);
        const int answer = dialog.Execute();
        if (answer < firstId)
            return -1;
        // After a cancel this is not reached, and the caller's variable keeps its value.
        if (verificationChecked)
            *verificationChecked = dialog.GetVerificationChecked();
        return answer - firstId;
    }

    int ChooseFromList(const QString &caption, const QString &text, const QStringList &items,
                       const QString &selected) override
    {
        TFormListDialog dialog(nullptr, caption, text, items, selected);
        // Gives -1 when the dialog is cancelled.
        return dialog.ShowModal() ? dialog.GetSelected() : -1;
    }

    bool InputText(const QString &caption, const QString &prompt, QString &value) override
    {
        TInputDialog dialog(nullptr, caption, prompt, value);
        if (!dialog.ShowModal())
            return false;
        // Written after a confirmation alone, so that cancelling leaves the caller's text as it
        // was.
        value = dialog.GetValue();
        return true;
    }

    bool EditMultiLineText(const QString &caption, QString &text, bool wordWrap, bool readOnly) override
    {
        TDlgMultilineEditForm dialog(nullptr, caption, text, wordWrap, readOnly);
        dialog.PlaceAtCursor();
        if (!dialog.ShowModal())
            return false;
        text = dialog.GetText();
        return true;
    }

    bool ChooseFile(const FileRequest &request, QString &fileName) override
    {
        FileDialog dialog(QApplication::activeWindow(), request.title);
        dialog.setAcceptMode(request.open ? QFileDialog::AcceptOpen : QFileDialog::AcceptSave);
        dialog.setFileMode(request.open ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
        const QStringList filters = ToNameFilters(request.filter);
        dialog.setNameFilters(filters);
        // The index counts from one, and 0 leaves the choice to Qt. The filters must be set
        // before, as the type is looked up among them.
        if (request.filterIndex > 0)
            dialog.selectNameFilter(filters.value(request.filterIndex - 1));
        // Counts until the user picks another type, when TakeType puts that type's extension in
        // its place.
        dialog.setDefaultSuffix(request.defaultExt);
        if (!request.initialDir.isEmpty())
            dialog.setDirectory(PathMap::ToNative(request.initialDir));
        // Paths are converted on the way in here and back in Run, so callers keep to their own
        // form.
        if (!fileName.isEmpty())
            dialog.selectFile(PathMap::ToNative(fileName));
        if (!request.open)
            QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog,
                             [&](const QString &type) { TakeType(dialog, type); });
        return Run(dialog, fileName);
    }

    bool ChooseFolder(const QString &title, QString &folder) override
    {
        QFileDialog dialog(QApplication::activeWindow(), title, PathMap::ToNative(folder));
        dialog.setFileMode(QFileDialog::Directory);
        dialog.setOption(QFileDialog::ShowDirsOnly);
        return Run(dialog, folder);
    }

    // Shared by files and folders. The path changes when something was chosen, and on cancel it
    // stays untouched.
    static bool Run(QFileDialog &dialog, QString &path)
    {
        const QSize size(TextWidth(dialog, 130), dialog.fontMetrics().lineSpacing() * 35);
        dialog.resize(size.boundedTo(dialog.screen()->availableSize() * 0.9));
        // The name belongs to the list in Qt's own dialog, and the pointer is null where there is
        // none. Columns 2 and 3 of its file model are type and date.
        if (auto *files = dialog.findChild<QTreeView *>(u"treeView"_s)) { // else the dates are cut
            for (const int column : {2, 3})
                files->setColumnWidth(column, TextWidth(dialog, 24));
        }
        const UsualCursor cursor;
        if (!dialog.exec() || dialog.selectedFiles().isEmpty())
            return false;
        path = PathMap::FromNative(dialog.selectedFiles().constFirst());
        return true;
    }

    // Returns while the display goes on. The caller owns it, and its life ends with the returned
    // pointer.
    std::unique_ptr<RunReport> StartProgress(const QString &title, bool showCancel, bool delayed) override
    {
        auto dialog = std::make_unique<TCVFortDLG>();
        dialog->Start(title, showCancel, true, delayed);
        return dialog;
    }

    std::unique_ptr<LockWaitDisplay> StartLockWait(const QString &title, const QString &message, int timeoutMs) override
    {
        auto dialog = std::make_unique<TCVTimeoutDLG>();
        // Set before the start, so that the display has its text from the beginning.
        dialog->SetMessage(message);
        dialog->Start(title, timeoutMs);
        return dialog;
    }

    // Qt keeps these cursors on a stack. Calls may be nested, but each push needs its own pop, or
    // the wait cursor stays.
    void PushWaitCursor() override { QApplication::setOverrideCursor(Qt::WaitCursor); }
    void PopWaitCursor() override { QApplication::restoreOverrideCursor(); }
    void ShowMinimizedTitle(const QString &title) override { SetApplicationTitleWhenMinimized(title); }
    // Without the leading colons the method would call itself without end.
    void UpdateMainFormNow() override { ::UpdateMainFormNow(); }

    void RequestClose(const QString &) override
    {
        constexpr int exitCode = 3;
        // The main window may still save what was changed, or refuse.
        QMetaObject::invokeMethod(
            qApp,
            [] {
                if (!GetMainWindow() || GetMainWindow()->close())
                    QCoreApplication::exit(exitCode);
            },
            Qt::QueuedConnection);
    }
};
} // namespace

void InstallUserWindows(QWidget *mainWindow)
{
    // Comes first, so that a request to close finds the main window as soon as requests can arrive
    // here.
    SetMainWindow(mainWindow);
    UserInteraction::Install(std::make_unique<UserWindows>());
}
