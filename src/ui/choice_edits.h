#pragma once

#include "ui/field_edit.h"

#include "db/model/multi_language_text.h"

#include <QComboBox>

class QCheckBox;
class QStandardItemModel;
class TVakConfig;
struct TBestellTypen;

// A drop-down list that never changes by the mouse wheel and opens as wide as its entries.
class DropDownList : public QComboBox
{
    Q_OBJECT

public:
    DropDownList();

    void showPopup() override;

protected:
    void wheelEvent(QWheelEvent *event) override;
};

// Base of the edits in which one of several entries is chosen. Each shows a text and stands for a token, which is the
// value.
class ChoiceEdit : public FieldEdit
{
    Q_OBJECT

public:
    void AddItem(const QString &token, const QString &text) { InsertItem(GetItemCount(), token, text); }
    void InsertItem(int index, const QString &token, const QString &text);
    virtual void Clear();
    int GetItemCount() const;
    QString GetToken(int index) const;            // empty for an index outside the list
    int IndexOfToken(const QString &token) const; // -1 when there is none

    QString GetValue() const override { return GetToken(GetIndex()); }
    // A token that the list lacks selects the first entry. With KeepUnlisted it becomes an entry, marked, until the
    // next value is set, and no value selects nothing.
    void SetValue(const QString &value) override;
    bool KeepUnlisted = false;

    virtual int GetIndex() const = 0; // -1 while nothing is chosen
    virtual void SetIndex(int index) = 0;

protected:
    explicit ChoiceEdit(QWidget *parent);
    // For what a value needs that is not in the list.
    int AddUnlisted(const QString &token);
    void RemoveUnlisted();

    QStandardItemModel *const m_items;
};

class TCVComboEdit : public ChoiceEdit
{
    Q_OBJECT

public:
    explicit TCVComboEdit(QWidget *parent = nullptr);

    int GetIndex() const override { return m_list->currentIndex(); }
    void SetIndex(int index) override { m_list->setCurrentIndex(index); }

private:
    DropDownList *const m_list;
};

// Tokens with marked texts.
class TCVComboTokenTextEdit : public TCVComboEdit
{
    Q_OBJECT

public:
    using TCVComboEdit::TCVComboEdit;

    enum Display { ShowToken, ShowText, ShowTokenAndText };
    // Raises CVException, and changes nothing, when the lists differ in length or a token comes twice.
    void SetItems(const QStringList &tokens, const QStringList &texts, const QString &language = {},
                  Display display = ShowText);
    void SetLanguage(const QString &language);

private:
    QString GetDisplayText(int index) const;

    QStringList m_texts;
    QString m_language;
    Display m_display = ShowText;
};

// The languages of documents. Other codes can be shown as well.
class TCVComboSprachEdit : public TCVComboTokenTextEdit
{
    Q_OBJECT

public:
    explicit TCVComboSprachEdit(QWidget *parent = nullptr);

    void FillLanguages(TVakConfig &config);
};

// The language of a drawing, which can have none.
class TCVComboSprachEditP_Sprach : public TCVComboSprachEdit
{
    Q_OBJECT

public:
    using TCVComboSprachEdit::TCVComboSprachEdit;

    void FillLanguages(TVakConfig &config);
    QString GetValue() const override;
    void SetValue(const QString &value) override;
};

// Types of order. The value is their number; one that does not exist selects the usual type.
class TCVComboNrSprachBox : public TCVComboEdit
{
    Q_OBJECT

public:
    using TCVComboEdit::TCVComboEdit;

    void SetTypes(const TBestellTypen &types, const QString &language);
    QString GetValue() const override; // "-1" while nothing is chosen
    void SetValue(const QString &value) override;

private:
    int m_checked = -1;
};

// Yes or no, "1" or "0"; with a blank entry also neither.
class TCVBooleanSelect : public TCVComboEdit
{
    Q_OBJECT

public:
    explicit TCVBooleanSelect(QWidget *parent = nullptr);

    // An empty language is that of the program.
    void SetLanguage(const QString &language, bool withBlank);
    void SetValue(const QString &value) override;
};

// "1" while it is ticked, else "0".
class CheckBoxEdit : public FieldEdit
{
    Q_OBJECT

public:
    explicit CheckBoxEdit(QWidget *parent = nullptr);

    QString GetValue() const override;
    void SetValue(const QString &value) override;

private:
    QCheckBox *const m_box;
};
