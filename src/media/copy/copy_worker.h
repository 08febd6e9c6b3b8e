#pragma once

#include "media/copy/copy_assemblies.h"
#include "media/copy/copy_chapters.h"
#include "media/copy/copy_schematics.h"
#include "media/copy/copy_structure.h"

#include <QScopedValueRollback>

// Copies a part of the catalogue into a target. Each kind of content has a copier of its own beside this one; the
// worker runs them in their order. It serves one run, in the thread of the user interface.
class TVakCopyDBWorker
{
public:
    TVakCopyDBWorker(const CopySettings &settings, const CopySelection &selection, RunReport &report);
    virtual ~TVakCopyDBWorker() = default;

    // False when the user cancelled, the target cannot be opened or the full-text index failed. After an exception the
    // target is empty.
    bool Execute();

protected:
    // The last step within the target's transaction; also of a run without data.
    virtual void AfterCopy() {}

private:
    void WriteUpdateConfiguration();
    void ShowCatalogId();
    void CopyData();
    void CompareAll();
    void CopySubstitutions();
    void CopyFlaggedTables();
    void CopyFullText();

    bool m_hasFullText = true;                     // or needs none
    const QScopedValueRollback<QString> m_variant; // the copiers read their settings in it

protected:
    CopySelection m_selection; // grows by what the structure leads to
    RecordCopier m_records;
    StructureCopier m_structure;
    DocumentCopier m_documents;
    PartCopier m_parts;
    AssemblyCopier m_assemblies;
    ChapterCopier m_chapters;
    SchematicCopier m_schematics;
};
