#pragma once

#include "host/authoring/assembly_edit.h"
#include "host/authoring/edit_field_panel.h"

class PartsListPage;
class SheetPage;

// Everything of one assembly: its header, its parts list and its sheets. OK saves it all, Abbruch leaves the catalogue
// as it was.
class AssemblyEditor : public FieldsForm
{
    Q_OBJECT

public:
    // An empty key is a new assembly. The entry is the running number of the one that is selected at first; empty for
    // any. Raises CVException when there is no assembly of that key.
    AssemblyEditor(QObject *owner, const VersionedKey &assembly, const QString &entry = {});
    ~AssemblyEditor() override;

    // The key may be another one than at the start.
    VersionedKey GetAssembly() const { return m_saved; }

    void reject() override;

protected:
    QWidget *GetShownFields() const override;

private:
    void AddHeaderPage();
    void TakePart();
    void CheckValues();
    void Save();
    void ShowEntry(int index); // of the parts list

    AssemblyEdit m_edit;
    VersionedKey m_saved;
    QTabWidget *const m_pages;
    EditFieldPanel *m_header = nullptr; // the root has none
    PartsListPage *m_entries = nullptr;
    SheetPage *m_sheets = nullptr;
};
