#pragma once

#include "serialstart/filter_values.h"

#include "ui/vak_form.h"

class FieldEdit;
class QListView;
class QPushButton;
class QStringListModel;
class TVakFilterTyp;

// The list of the values by which one criterion selects: typed one by one or loaded from a text file. It has no cancel:
// whatever closes it, its list counts.
class TFormEdFilter : public TVakForm
{
    Q_OBJECT

public:
    TFormEdFilter(QObject *owner, const TVakFilterTyp &criterion);

    const QStringList &GetValues() const { return m_values; }
    QString InitialDir; // for loading
    QString FileName;   // loaded last

private:
    void AddValue();
    void ChangeValue();
    void DeleteValue();
    void DeleteSelected();
    void DeleteAll();
    void Load();

    // Empty, after a message, when it is none.
    QString GetEnteredValue();
    void ResetEntry();
    void ShowValues(qsizetype selected = -1);
    int GetSelected() const;

    QStringList m_values;
    const FilterValueTexts m_texts;
    FieldEdit *const m_entry;
    QListView *const m_list;
    QStringListModel *const m_shown;
    QPushButton *m_change;
    QPushButton *m_delete;
};
