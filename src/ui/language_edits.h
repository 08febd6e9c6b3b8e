#pragma once

#include "ui/value_edits.h"

class QPlainTextEdit;

// A text of several lines, shown in one. The button opens it in a window of its own.
class TCVMemoEdit : public TextFieldEdit
{
    Q_OBJECT

public:
    explicit TCVMemoEdit(QWidget *parent = nullptr);

    // The window only shows the text; the line itself can still be changed.
    void SetLinesReadOnly(bool readOnly);

protected:
    void UpdateReadOnly() override;

private:
    void EditLines();

    QToolButton *m_open;
    bool m_linesReadOnly = false;
};

// A text of several lines, all in view. Their ends are CR LF.
class LinesEdit : public FieldEdit
{
    Q_OBJECT

public:
    explicit LinesEdit(QWidget *parent = nullptr);

    QString GetValue() const override;
    void SetValue(const QString &value) override;
    bool IsValid() const override { return FindError().isEmpty(); }

protected:
    bool HandleKey(QKeyEvent &event) override;
    void FocusLeft() override { MarkInvalid(FindError()); }

private:
    class Lines;

    QString FindError() const;

    Lines *const m_lines;
    QString m_value; // as it was set last
};

enum TCVSprachEditorType { EditCtrl, MemoCtrl, FileEditCtrl, DirEditCtrl };

// A text in several languages, one of which is shown. Up, Down and F4 go to another one. The value of the edit is the
// text in the shown language.
class TCVSprachEdit : public FieldEdit
{
    Q_OBJECT

public:
    // With multiLine the editor of EditCtrl is a LinesEdit.
    explicit TCVSprachEdit(TCVSprachEditorType editorType = EditCtrl, bool multiLine = false,
                           QWidget *parent = nullptr);

    // The texts that are edited. The languages stay those that the value has; without one nothing can be entered. The
    // shown language stays where it can.
    void AssignValue(const TVakMultiSprache &value);
    const TVakMultiSprache &GetMultiSprache() const { return m_texts; }
    void SetLanguageText(const QString &language, const QString &text); // also adds a language
    QString GetLanguageText(const QString &language) const { return m_texts.GetText(language); }

    QString GetLanguage() const; // the shown one
    // One that there is not selects EN or else the first.
    void SelectLanguage(const QString &language);

    QString GetValue() const override { return GetLanguageText(GetLanguage()); }
    void SetValue(const QString &value) override;
    bool IsValid() const override { return m_editor->IsValid(); }
    void SetMaxLength(int length) override { m_editor->SetMaxLength(length); }
    void SetCharCase(EditCharCase charCase) override;

    // What can be typed is restricted to the characters of file names, or of folders with their drive.
    void SetUseFilenameChar(bool use);
    void SetUseDirectoryChar(bool use);

    // For what depends on the type of the editor, such as the filter of a PathEdit.
    FieldEdit &GetEditor() const { return *m_editor; }

protected:
    TVakMultiSprache m_texts;

    // After languages or texts were changed by program.
    void ShowTexts();
    void UpdateReadOnly() override;
    bool HandleKey(QKeyEvent &event) override;

private:
    class Languages;

    void ShowLanguageText();
    QString FindOtherText() const; // of the first language that has one

    const TCVSprachEditorType m_editorType;
    FieldEdit *const m_editor;
    Languages *const m_languages;
    bool m_updating = false;
};

// The same for a text that can be reusable, see ui/reusable_texts.h. The menu behind the text assigns such a text,
// makes one of it or an own text again.
class TCVSprachEditWithTextId : public TCVSprachEdit
{
    Q_OBJECT

public:
    explicit TCVSprachEditWithTextId(TCVSprachEditorType editorType = EditCtrl, bool multiLine = false,
                                     QWidget *parent = nullptr);

    // The text can only come from a reusable one.
    void SetIsOnlyTextIdAllowed(bool only);
    bool IsEditTextIdAllowed = true; // in the search for a text

    void AssignTextId();
    void ClearTexts();
    void RemoveTextId();
    void SetNewTextId();

protected:
    void UpdateReadOnly() override;

private:
    bool HasTextId() const;
    void TextIdChanged();

    QToolButton *const m_button;
    bool m_onlyTextId = false;
};
