/*
 * Edits for texts of several lines and in several languages. TCVSprachEdit keeps all texts in
 * m_texts and shows one of them in an inner editor. What is typed goes through the editor's
 * OnChange into m_texts; what the program changes goes into m_texts first and then through
 * ShowTexts and ShowLanguageText to the editor, with m_updating keeping it from being written
 * back. TCVSprachEditWithTextId changes the same texts from a menu and ends each action in
 * TextIdChanged.
 */
#include "ui/language_edits.h"

#include "ui/choice_edits.h"
#include "ui/form_helpers.h"
#include "ui/reusable_texts.h"
#include "ui/vak_form.h"

#include "base/translation.h"
#include "imaging/named_pictures.h"

// "One\nTwo" gives "One..."; a text without a line feed comes back as it is.
static QString FirstLine(const QString &text)
{
    const qsizetype end = text.indexOf(u'\n');
    return end < 0 ? text : TrimRightText(text.left(end)) + u"..."_s;
}

TCVMemoEdit::TCVMemoEdit(QWidget *parent) : TextFieldEdit(parent)
{
    m_open = AddButton(u"ImgEdit"_s, u"!!Mehrzeiligen Text bearbeiten"_s, [this] { EditLines(); });
    connect(&GetLine(), &QLineEdit::textChanged, this, [this](const QString &text) { SetPlainHint(*this, text); });
}

void TCVMemoEdit::SetLinesReadOnly(bool readOnly)
{
    m_linesReadOnly = readOnly;
    UpdateReadOnly();
}

void TCVMemoEdit::UpdateReadOnly()
{
    TextFieldEdit::UpdateReadOnly();
    const bool readOnly = IsReadOnly() || m_linesReadOnly;
    // Enabled after the base class has had its turn: a text that cannot be changed can still be
    // opened for reading, and only the icon tells the difference.
    m_open->setEnabled(true);
    m_open->setIcon(GetNamedPicture(readOnly ? u"ImgMemoReadOnly"_s : u"ImgEdit"_s).Icon());
}

void TCVMemoEdit::EditLines()
{
    QString text = GetText();
    const bool readOnly = IsReadOnly() || m_linesReadOnly;
    // The window works on a copy, so the text stays as it was unless the window is confirmed and
    // may change it.
    if (UserInteraction::Current().EditMultiLineText({}, text, true, readOnly) && !readOnly)
        SetText(CleanText(text));
}

class LinesEdit::Lines : public QPlainTextEdit
{
public:
    // Only keeps the reference, since the edit is still being constructed at this point.
    explicit Lines(const LinesEdit &edit) : m_edit(edit) { setTabChangesFocus(true); }

    QSize sizeHint() const override { return {QPlainTextEdit::sizeHint().width(), fontMetrics().lineSpacing() * 6}; }
    QSize minimumSizeHint() const override { return {0, fontMetrics().lineSpacing() * 3}; }

protected:
    // Pasted and dropped text does not come as keys, so HandleKey never sees it and it has to be
    // cleaned here.
    void insertFromMimeData(const QMimeData *source) override { insertPlainText(m_edit.CleanText(source->text())); }

private:
    const LinesEdit &m_edit;
};

LinesEdit::LinesEdit(QWidget *parent) : FieldEdit(parent), m_lines(new Lines(*this))
{
    AddControl(m_lines);
    connect(m_lines, &QPlainTextEdit::textChanged, this, [this] { Changed(); });
}

QString LinesEdit::GetValue() const
{
    const QString text = m_lines->toPlainText().replace(u'\n', "\r\n"_L1);
    // Showing a value must not change it. With "a\nb" set, both sides become "a\r\nb" and the
    // value returns with its own line end; only a real edit gives the text with CR LF.
    return text == QString(m_value).remove(u'\r').replace(u'\n', "\r\n"_L1) ? m_value : text;
}

void LinesEdit::SetValue(const QString &value)
{
    // Has to come before the text is set: that reports a change at once, and whoever then asks for
    // the value is compared with m_value.
    m_value = value;
    m_lines->setPlainText(value);
}

QString LinesEdit::FindError() const
{
    const QString value = GetValue();
    // A value that was already too long when it was set is no error until somebody changes it.
    return value == m_value ? QString() : GetLengthError(value);
}

bool LinesEdit::HandleKey(QKeyEvent &event)
{
    // Without a result the key is left to the base class. An empty one still uses up the key, so
    // nothing else inserts the character.
    const std::optional<QString> clean = CleanKey(event);
    if (!clean)
        return FieldEdit::HandleKey(event);
    m_lines->insertPlainText(*clean);
    return true;
}

// The codes; its list also shows how each text begins.
class TCVSprachEdit::Languages : public DropDownList
{
public:
    explicit Languages(TCVSprachEdit &edit) : m_edit(edit)
    {
        setFocusPolicy(Qt::ClickFocus); // the text is what Tab goes to
        setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
        setSizeAdjustPolicy(AdjustToContents);
        setMinimumContentsLength(0);
        // The second column holds the beginnings of the texts and stays empty until showPopup
        // fills it.
        setModel(new QStandardItemModel(0, 2, this));
        auto *list = new QTreeView;
        list->setHeaderHidden(true);
        list->setRootIsDecorated(false);
        list->setItemsExpandable(false);
        list->setUniformRowHeights(true);
        list->header()->setMinimumSectionSize(0);
        setView(list);
    }

    void Fill(const QStringList &codes)
    {
        // Clearing and adding move the current index, so ShowTexts blocks the signals around this
        // call.
        clear();
        addItems(codes);
    }

    // Qt would keep the one from before there were languages.
    QSize minimumSizeHint() const override { return sizeHint(); }

    void showPopup() override
    {
        // Read anew at each opening, so the list needs no care while texts are being edited.
        for (int i = 0; i < count(); ++i)
            model()->setData(model()->index(i, 1), FirstLine(m_edit.GetLanguageText(itemText(i))));
        static_cast<QTreeView *>(view())->resizeColumnToContents(0);
        view()->setMinimumWidth(m_edit.width());
        QComboBox::showPopup();
    }

private:
    const TCVSprachEdit &m_edit;
};

static FieldEdit *NewEditor(TCVSprachEditorType type, bool multiLine)
{
    switch (type) {
    case MemoCtrl:
        return new TCVMemoEdit;
    case FileEditCtrl:
        return new PathEdit(PathEdit::File);
    case DirEditCtrl:
        return new PathEdit(PathEdit::Folder);
    default:
        if (multiLine)
            return new LinesEdit;
        return new TextFieldEdit;
    }
}

TCVSprachEdit::TCVSprachEdit(TCVSprachEditorType editorType, bool multiLine, QWidget *parent)
    : FieldEdit(parent), m_editorType(editorType), m_editor(NewEditor(editorType, multiLine)),
      m_languages(new Languages(*this))
{
    m_texts.SetFileMode(editorType == FileEditCtrl || editorType == DirEditCtrl);
    AddControl(m_editor);
    AddControlInFront(m_languages);
    layout()->setAlignment(m_languages, Qt::AlignTop);
    m_editor->OnChange = [this] {
        // SetText would add a language that is not there, so what arrives without a valid one is
        // dropped.
        if (m_updating || !m_texts.HasLanguage(GetLanguage()))
            return;
        m_texts.SetText(GetLanguage(), m_editor->GetValue());
        Changed();
    };
    // A handler from outside comes first; only a key that it leaves goes on to HandleKey.
    m_editor->OnKeyDown = [this](QKeyEvent &event) { return (OnKeyDown && OnKeyDown(event)) || HandleKey(event); };
    connect(m_languages, &QComboBox::currentIndexChanged, this, &TCVSprachEdit::ShowLanguageText);
    ShowTexts();
}

void TCVSprachEdit::AssignValue(const TVakMultiSprache &value)
{
    m_texts = value;
    ShowTexts();
    Changed();
}

void TCVSprachEdit::SetLanguageText(const QString &language, const QString &text)
{
    m_texts.SetText(language, text);
    ShowTexts();
    Changed();
}

void TCVSprachEdit::SetValue(const QString &value)
{
    if (!GetLanguage().isEmpty())
        SetLanguageText(GetLanguage(), value);
}

QString TCVSprachEdit::GetLanguage() const
{
    return m_languages->currentText();
}

void TCVSprachEdit::SelectLanguage(const QString &language)
{
    int index = m_languages->findText(UpperCaseText(language));
    // With DE and FR, asking for IT finds neither it nor EN, and -1 becomes 0, which is DE.
    if (index < 0)
        index = std::max(0, m_languages->findText(u"EN"_s));
    m_languages->setCurrentIndex(index);
}

void TCVSprachEdit::ShowTexts()
{
    const QString shown = GetLanguage();
    {
        // Blocked until the box is settled, so that the text is shown once and not for each
        // language passed on the way. The shown language is looked up by its code because its
        // place may have moved; if it is gone, the first one follows.
        const QSignalBlocker blocker(m_languages);
        m_languages->Fill(m_texts.GetLanguages());
        m_languages->setCurrentIndex(std::max(0, int(m_texts.GetLanguages().indexOf(shown))));
    }
    ShowLanguageText();
}

void TCVSprachEdit::ShowLanguageText()
{
    // Setting the editor's value can call its OnChange, which must neither store the text again
    // nor report a change.
    const QScopedValueRollback updating(m_updating, true);
    const QString text = GetLanguageText(GetLanguage());
    m_editor->SetValue(text);
    if (auto *line = qobject_cast<TextFieldEdit *>(m_editor)) // what has no text here may have one elsewhere
        line->GetLine().setPlaceholderText(text.isEmpty() ? FirstLine(FindOtherText()) : QString());
    UpdateReadOnly();
}

QString TCVSprachEdit::FindOtherText() const
{
    for (const QString &language : m_texts.GetLanguages()) {
        if (const QString text = GetLanguageText(language); !text.isEmpty())
            return text;
    }
    return {};
}

void TCVSprachEdit::UpdateReadOnly()
{
    m_editor->SetReadOnly(IsReadOnly() || m_texts.LanguageCount() == 0);
}

bool TCVSprachEdit::HandleKey(QKeyEvent &event)
{
    if (event.key() == Qt::Key_F4) {
        m_languages->showPopup();
        return true;
    }
    if (event.key() == Qt::Key_F2) { // the button of the editor comes first
        // In a plain edit F2 presses button 0 and Shift+F2 button 1. The other types have a button
        // in the editor itself, so F2 gives -1 and is left to it, while Shift+F2 presses button 0.
        const int index = (event.modifiers() == Qt::ShiftModifier ? 1 : 0) - (m_editorType == EditCtrl ? 0 : 1);
        return index >= 0 && PressButton(index);
    }
    const int step = event.key() == Qt::Key_Up ? -1 : event.key() == Qt::Key_Down ? 1 : 0;
    // In a text of several lines Up and Down have to move the cursor.
    if (step == 0 || event.modifiers() != Qt::NoModifier || m_editor->GetValue().contains(u'\n'))
        return false;
    const int index = m_languages->currentIndex() + step;
    if (index >= 0 && index < m_languages->count())
        m_languages->setCurrentIndex(index);
    // Also at the first and last language, where the key is used up without effect.
    return true;
}

void TCVSprachEdit::SetCharCase(EditCharCase charCase)
{
    FieldEdit::SetCharCase(charCase);
    m_editor->SetCharCase(charCase);
}

static bool IsFileNameChar(QChar ch)
{
    constexpr auto others = " !#$%&()+,-.;=[]^_{}~@`"_L1;
    // The limit of 128 keeps out letters such as "ä", which isLetterOrNumber alone would accept.
    return (ch.unicode() < 128 && ch.isLetterOrNumber()) || others.contains(ch);
}

static bool IsFolderChar(QChar ch)
{
    return IsFileNameChar(ch) || ch == u':' || ch == u'\\' || ch == u'/'; // native or stored
}

void TCVSprachEdit::SetUseFilenameChar(bool use)
{
    // The type of the editor outweighs the setter: a folder edit accepts folder characters from
    // both, a file edit those of file names. There is one filter, so the last call counts, and
    // false removes it whichever setter it came from.
    m_editor->SetCharFilter(!use ? nullptr : m_editorType == DirEditCtrl ? IsFolderChar : IsFileNameChar);
}

void TCVSprachEdit::SetUseDirectoryChar(bool use)
{
    m_editor->SetCharFilter(!use ? nullptr : m_editorType == FileEditCtrl ? IsFileNameChar : IsFolderChar);
}

TCVSprachEditWithTextId::TCVSprachEditWithTextId(TCVSprachEditorType editorType, bool multiLine, QWidget *parent)
    : TCVSprachEdit(editorType, multiLine, parent), m_button(AddButton({}, u"!!Wiederverwendbarer Text"_s))
{
    m_button->setPopupMode(QToolButton::InstantPopup);
    auto *menu = new QMenu(m_button);
    const auto add = [&](const QString &name, const QString &caption, void (TCVSprachEditWithTextId::*run)()) {
        QAction *action = menu->addAction(caption);
        action->setObjectName(name);
        connect(action, &QAction::triggered, this, Guarded(this, run));
        return action;
    };
    QAction *assign =
        add(u"miAssignTextId"_s, u"!!Wiederverwendbaren Text zuweisen"_s, &TCVSprachEditWithTextId::AssignTextId);
    QAction *clear = add(u"miClearTexts"_s, u"!!Texte leeren"_s, &TCVSprachEditWithTextId::ClearTexts);
    QAction *remove = add(u"miRemoveTextId"_s, u"!!In normalen Text wandeln"_s, &TCVSprachEditWithTextId::RemoveTextId);
    QAction *make =
        add(u"miSetTextId"_s, u"!!In wiederverwendbaren Text wandeln"_s, &TCVSprachEditWithTextId::SetNewTextId);
    // The states are worked out at each opening, so nothing has to keep them up to date in
    // between. Assigning needs the form, because the search and the database come from it.
    connect(menu, &QMenu::aboutToShow, this, [=, this] {
        TranslateComponentTree(menu);
        assign->setEnabled(!IsReadOnly() && TVakForm::FindForm(this));
        clear->setEnabled(!IsReadOnly());
        remove->setEnabled(!IsReadOnly() && !m_onlyTextId);
        make->setEnabled(!IsReadOnly() && !HasTextId());
    });
    m_button->setMenu(menu);
    // While the base class was being constructed, only its own UpdateReadOnly could run; the
    // button gets its caption here.
    UpdateReadOnly();
}

bool TCVSprachEditWithTextId::HasTextId() const
{
    return !TrimText(m_texts.GetTextId()).isEmpty();
}

void TCVSprachEditWithTextId::SetIsOnlyTextIdAllowed(bool only)
{
    m_onlyTextId = only;
    UpdateReadOnly();
}

void TCVSprachEditWithTextId::UpdateReadOnly()
{
    TCVSprachEdit::UpdateReadOnly();
    // After the base class, which would otherwise make the editor writable again.
    if (m_onlyTextId)
        GetEditor().SetReadOnly(true);
    if (auto *memo = qobject_cast<TCVMemoEdit *>(&GetEditor()))
        memo->SetLinesReadOnly(HasTextId());
    m_button->setText(HasTextId() ? u"ID"_s : u"id"_s);
}

void TCVSprachEditWithTextId::TextIdChanged()
{
    // Ends in UpdateReadOnly, which also brings the caption of the button and the memo's window in
    // line with the new id.
    ShowTexts();
    Changed();
}

void TCVSprachEditWithTextId::AssignTextId()
{
    TVakForm *form = TVakForm::FindForm(this);
    const QString id = ShowReusableTextSearch(*form, GetCharCase(), IsEditTextIdAllowed);
    TVakMultiSprache reusable;
    // If no text is read for the id, the old texts and the old id stay.
    if (form->GetDbs().ReadMultiSpracheByTextId(reusable, id)) {
        m_texts.ClearTexts();
        m_texts.SetTextId(id);
        m_texts.UpdateExistingLanguages(reusable);
    }
    setFocus();
    TextIdChanged();
}

void TCVSprachEditWithTextId::ClearTexts()
{
    m_texts.ClearTexts();
    m_texts.SetTextId({});
    TextIdChanged();
}

void TCVSprachEditWithTextId::RemoveTextId()
{
    // The texts stay and from now on belong to this edit alone.
    m_texts.SetTextId({});
    TextIdChanged();
}

void TCVSprachEditWithTextId::SetNewTextId()
{
    // The present texts stay and get an id of their own.
    m_texts.SetTextId(NewGuidText());
    TextIdChanged();
}

#include "moc_language_edits.cpp"
