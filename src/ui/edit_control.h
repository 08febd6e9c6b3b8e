#pragma once

#include "ui/field_edit.h"

class QLabel;
class TStuecklistenFeld;
class TVakDataBaseField;
class TVakDbs;
class TVisObject;

// What an edit is made for; it decides between the edits that a field can have.
enum EditControlMode : quint8 {
    emRecord,        // a row of the database
    emSearch,        // a search mask; nothing entered means any value
    emSearchNoLists, // the same, with drop-down lists only
    emText,          // a row, with texts in one language only
    emDetail,        // the same for one row of a list of names and values
    emFilter         // a condition of a filter
};

struct EditControlOptions {
    EditControlMode mode = emRecord;
    QString language;         // of the texts; empty: that of the database
    QString value;            // shown at first
    bool multiSelect = false; // several tokens of an enumeration
};

// The edit that suits a field of the database. It belongs to its parent and can go before this object.
class TCVEditControl
{
public:
    // Raises CVException for a blob.
    TCVEditControl(TVakDbs &dbs, TVisObject &vis, const QString &table, const QString &field,
                   const EditControlOptions &options, QWidget *parent);

    const QString &GetTable() const { return m_table; }
    const QString &GetField() const { return m_field; }
    // Null once its parent has gone.
    FieldEdit *GetEdit() const { return m_edit; }
    // Of a field with texts in several languages they are different things: the number of the texts goes in, the text
    // in the control's language comes out. TCVSprachEdit has them all.
    QString GetValue() const;
    void SetValue(const QString &value);
    QStringList GetValues(const QString &format = {}) const;

    // Gives the values that are offered for what has been typed; false for none. Asked only where the catalogue has
    // completion switched on.
    using AutoCompleteHandler =
        std::function<bool(QStringList &list, const QString &table, const QString &text, const QString &field)>;
    void SetAutoCompleteHandler(const AutoCompleteHandler &handler);

private:
    using NewEdit = std::unique_ptr<FieldEdit>;
    NewEdit NewSpecialEdit(const EditControlOptions &options);
    NewEdit NewEditOfType(const EditControlOptions &options);
    NewEdit NewTextEdit(EditControlMode mode);
    NewEdit NewLanguageEdit();
    NewEdit NewDateEdit();
    NewEdit NewFulltextEdit(EditControlMode mode);
    NewEdit NewBooleanEdit(EditControlMode mode);
    NewEdit NewEnumEdit(const TVakDataBaseField &field, const EditControlOptions &options);
    void ApplyFieldSize(EditControlMode mode);
    TVakMultiSprache ReadMultiLanguageValue(const QString &textNumber) const;

    TVakDbs &m_dbs;
    TVisObject &m_vis;
    const QString m_table;
    const QString m_field;
    const QString m_language;
    QPointer<FieldEdit> m_edit;
};

// One field of a search mask.
struct TEditControl {
    int Key = -1;
    QString Name;
    QPointer<QLabel> Label;
    std::unique_ptr<TCVEditControl> Control;
};

// The fields of a search mask.
class TEditControls
{
public:
    void Add(TEditControl entry) { m_entries.push_back(std::move(entry)); }
    int Count() const { return int(m_entries.size()); }
    void Clear() { m_entries.clear(); }
    void ClearAll(); // with labels and edits
    // The first one with that key; null when there is none.
    TCVEditControl *FindByKey(int key) const;
    const std::vector<TEditControl> &GetEntries() const { return m_entries; }

private:
    std::vector<TEditControl> m_entries;
};

// A condition of a search is a column and, at the same place of the other list, the value that it must have.
struct SearchConditionOptions {
    quint8 wildcardFlags = 0; // SearchWildcardFlag
    bool singleValue = false; // several tokens of an enumeration are one condition, although the column asks for more
    TVisObject *vis = nullptr;
    // May replace the value, by returning true. With restore the edit gets back what was entered.
    std::function<bool(const QString &table, const QString &field, const QString &text, QString &value, bool &restore)>
        adjustValue;
};
// Adds what has been entered for a column. False, and nothing added, for an empty edit.
bool AddSearchConditions(TStuecklistenFelder &columns, QStringList &values, const TStuecklistenFeld &column,
                         TCVEditControl &control, quint8 fieldType, const SearchConditionOptions &options = {});
