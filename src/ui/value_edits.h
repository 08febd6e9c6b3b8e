#pragma once

#include "ui/field_edit.h"

#include "db/model/type_config.h"

class QLabel;
class QLineEdit;
class QStringListModel;
class TVakConfig;

// A text in one line, as it is stored; the base of all edits in which something is typed. They differ in how they show
// a value and read it back. What nobody has changed comes out exactly as it was put in.
class TextFieldEdit : public FieldEdit
{
    Q_OBJECT

public:
    explicit TextFieldEdit(QWidget *parent = nullptr);

    QString GetValue() const override;
    void SetValue(const QString &value) override;
    bool IsValid() const override;
    // A longer value that is there already stays whole.
    void SetMaxLength(int length) override;

    // As people see it. Setting it counts as typed.
    QString GetText() const;
    void SetText(const QString &text);
    using FieldEdit::AddButton;
    // Texts to pick from, in a list that F4 opens.
    void SetChoices(const QStringList &texts);

    // For what a value needs that this class does not know.
    QLineEdit &GetLine() const { return *m_line; }

    // As people see a value, and what they mean by a text that has no error.
    virtual QString TextOfValue(const QString &value) const { return value; }
    virtual QString ValueOfText(const QString &text) const { return text; }

protected:
    // Says why a text that was typed is no value.
    virtual QString GetError(const QString &text) const { return {}; }
    bool HandleKey(QKeyEvent &event) override;
    void FocusLeft() override;

private:
    QString FindError() const;
    void TextEdited(const QString &text);
    void ApplyMaxLength(const QString &text);

    QLineEdit *const m_line;
    QString m_value; // as it was set last
    QString m_shown; // the text for it
};

// Offers texts below the edit while the user types, and all that there are for an empty edit when it is clicked or Down
// is pressed.
class TCVStringEditAutoComplete : public TextFieldEdit
{
    Q_OBJECT

public:
    explicit TCVStringEditAutoComplete(QWidget *parent = nullptr);

    // Gives the texts that fit; false when nothing is to be shown. Called with every key, so it must be quick.
    std::function<bool(QStringList &list, const QString &text)> OnGetList;
    // Opens the list of all texts, as F4 does.
    void AddListButton();

protected:
    bool HandleKey(QKeyEvent &event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool FillList(const QString &text);
    void ShowList(const QString &text);

    QStringListModel *const m_texts;
};

// A whole number of 32 bits. Nothing else can be typed.
class TCVIntegerEdit : public TextFieldEdit
{
    Q_OBJECT

public:
    explicit TCVIntegerEdit(QWidget *parent = nullptr);

    // Otherwise no number is 0. Sets that value.
    void SetAllowEmpty(bool allowEmpty);
    void SetValue(const QString &value) override;

protected:
    QString GetError(const QString &text) const override;
    QString ValueOfText(const QString &text) const override;

private:
    QString EmptyValue() const { return m_allowEmpty ? QString() : u"0"_s; }

    bool m_allowEmpty = false;
};

// Names of pictures; the button lets the user choose one.
class TCVPictureEdit : public TextFieldEdit
{
    Q_OBJECT

public:
    explicit TCVPictureEdit(QWidget *parent = nullptr);

    // Changes the names; false when the user cancels. Without it there is no button.
    static std::function<bool(QWidget *owner, const QString &table, const QString &field, QString &names)>
        SelectPicture;
    void SetField(const QString &table, const QString &field);

private:
    QString m_table;
    QString m_field;
};

// A price as its field is configured, with the currency beside it.
class TCVPriceEdit : public TextFieldEdit
{
    Q_OBJECT

public:
    explicit TCVPriceEdit(QWidget *parent = nullptr);

    // The configuration must outlive the edit.
    void Init(const QString &table, const QString &field, TVakConfig &config);
    void SetValue(const QString &value) override;
    void SetMaxLength(int) override {} // the settings of the field say how many digits there can be

protected:
    QString TextOfValue(const QString &value) const override;
    QString GetError(const QString &text) const override;
    QString ValueOfText(const QString &text) const override;

private:
    QString WithoutCurrency(const QString &text) const;
    QString ValidateAndFormat(const QString &text, QChar separator) const;

    QLabel *const m_currency;
    TVakConfig *m_config = nullptr;
    TPriceTypeConfig m_price;
};

// The name of a file or folder. People see and type native paths; the value has the stored form. Web addresses stay as
// they are.
class PathEdit : public TextFieldEdit
{
    Q_OBJECT

public:
    enum Kind { File, Folder };
    explicit PathEdit(Kind kind, QWidget *parent = nullptr);

    // How the dialog behind the button opens.
    struct Dialog {
        QString title;
        QString filter; // descriptions and patterns in turn, separated by "|"
        int filterIndex = 0;
        QString initialDir; // while the edit is empty
    };
    void SetDialog(const Dialog &dialog) { m_dialog = dialog; }

protected:
    QString TextOfValue(const QString &value) const override;
    QString ValueOfText(const QString &text) const override;

private:
    void Choose();

    const Kind m_kind;
    Dialog m_dialog;
};
