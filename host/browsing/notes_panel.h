#pragma once

#include "ui/panels.h"

#include "db/catalogue_db.h"

class QTextEdit;

// The notes that users have on an assembly and on one of its parts, to be read. Hidden where there are none.
class NotesPanel : public TCVAdvancedPanel
{
    Q_OBJECT

public:
    NotesPanel();

    // The part may be empty.
    void Show(TVakDbs &database, const QString &language, const VersionedKey &assembly, const VersionedKey &part);

private:
    QTextEdit *const m_text;
};
