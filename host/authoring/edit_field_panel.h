#pragma once

#include "db/data_record.h"
#include "ui/vak_form.h"

#include <QScrollArea>

class FieldEdit;
class TStuecklistenFelder;

// The fields of a row that is edited, each with its caption and the edit that suits it. What people enter is in the row
// at once; whoever has the row saves it. Several rows can be edited together: a field that differs between them is
// shown empty, and what is entered there is then the same in all.
class EditFieldPanel : public QScrollArea
{
    Q_OBJECT

public:
    // The visible ones of the fields that the database has, see db/edit_fields.h. The form gives the catalogue.
    EditFieldPanel(TVakForm &form, const TStuecklistenFelder &fields);

    // They must live until others are shown. Without any nothing can be entered. Call it again after the rows have
    // changed.
    void ShowRecords(const QList<TVakDatenSatz *> &records);
    void ShowRecord(TVakDatenSatz &record) { ShowRecords({&record}); }
    // Null when the panel does not show the field. The edit's OnChange belongs to the panel.
    FieldEdit *GetEdit(const QString &field) const;
    // The captions of these, named as "TABLE.FIELD". Those that the catalogue requires are bold, too.
    void ShowBold(const QStringList &fields);
    // Whether everything that was entered is a value of its field. Ask before the rows are saved or others are shown.
    bool IsValid() const;
    // Raises CVException, with the edit in focus, when it is not.
    void CheckValues();
    // The caption of a field that the catalogue requires and the row lacks; empty when there is none. Ask it of rows
    // that are new or changed: others may be older than the rule.
    QString FindMissingValue(const TVakDatenSatz &record) const;
    // Raises CVException for such a row.
    void RequireValues(const TVakDatenSatz &record) const;

    std::function<void(const QString &field)> OnChange; // the user has entered something

private:
    struct Entry {
        QString table;
        QString field;
        QString caption;
        FieldEdit *edit;
        bool isRequired;
    };
    // In any language, not only in the one that is shown.
    bool FindTooLongText(const Entry &entry, QString &language) const;
    void Show(const Entry &entry);
    void TakeOver(const Entry &entry);

    QList<Entry> m_entries;
    QList<TVakDatenSatz *> m_records;
    bool m_isShowing = false;
};

// A form for values that people type one after the other: Enter goes to the next field, and only the button saves.
class FieldsForm : public TVakForm
{
protected:
    using TVakForm::TVakForm;

    void keyPressEvent(QKeyEvent *event) override;
    virtual QWidget *GetShownFields() const = 0; // that Enter does not leave
};
