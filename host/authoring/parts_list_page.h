#pragma once

#include "host/authoring/assembly_edit.h"

class DataGrid;
class EditFieldPanel;
class QSplitter;

// The entries of the assembly as a list, and beside it the fields of those that are selected.
class PartsListPage : public QWidget
{
    Q_OBJECT

public:
    PartsListPage(TVakForm &form, AssemblyEdit &edit);

    // With the columns of the list's type, which may have changed. The page must be in its form, which has the
    // pictures.
    void ShowList();
    // Raises CVException while something in the fields cannot be taken.
    void CheckValues();
    void SelectEntry(int index);
    void ShowEntry(const QString &number); // the same without the focus; nothing happens when there is none
    // Those in which nothing was typed.
    void RemoveBlankEntries();
    // The first one that is new or changed and lacks a value that the catalogue requires; -1 when there is none.
    int FindIncompleteEntry() const;
    void RequireValues(int index) const; // raises CVException for such an entry

private:
    void MakeFields(); // as the type of the list has them
    TStueckliste &GetList() const { return m_edit.GetNode().GetPartsList(); }
    const QString &CellText(int row, int column);
    void ReadTexts(int shownRow); // and those of the rows around it, which are mostly shown, too
    QString GetTextOfAnyLanguage(const TStueckListenEntry &entry, const TStuecklistenFeld &field) const;
    void ListChanged(const QList<int> &selected); // other entries, or another order
    void ShowSelected();
    void RemoveEntries(const QSet<int> &rows);
    void AddEntry();
    void DeleteEntries();
    void MoveEntries(int offset);
    void FieldChanged();
    void AddSearch(const QStringList &keyFields, bool (*choose)(TVakForm &, VersionedKey &));
    VersionedKey GetShownKey(const QStringList &keyFields) const;
    void SetKey(const QStringList &keyFields, const VersionedKey &key);
    void SetKinds();
    void NoteParts();
    void CompleteKeys(); // the assembly of a part that was entered, or the part of an assembly
    void TakeAssemblyOfPart();
    void TakePartOfAssembly(const VersionedKey &assembly);
    bool IsAssemblyToOpen(const VersionedKey &part);
    bool LeadsHere(const VersionedKey &assembly);

    TVakForm &m_form;
    AssemblyEdit &m_edit;
    TStuecklistenFelder m_columns;
    std::vector<QStringList> m_texts;  // by row, read when it is shown
    QList<int> m_shownRows;            // in the fields
    bool m_appends = false;            // nobody has chosen the row yet
    QStringList m_enteredKey;          // its fields, until the rest follows
    QList<VersionedKey> m_formerParts; // of the shown rows, before another is entered
    DataGrid *const m_grid;
    QSplitter *const m_parts;
    QString m_type; // of the list, to which the fields belong
    EditFieldPanel *m_fields = nullptr;
    QAction *m_delete = nullptr;
    QAction *m_moveUp = nullptr;
    QAction *m_moveDown = nullptr;
};
