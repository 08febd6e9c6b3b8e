#pragma once

#include "host/browsing/assembly_view.h"

#include "catalog/catalogue_node.h"

// A drawing of the pool while it is edited.
struct EditedDrawing {
    TPoolEntry entry;
    bool isNew = false;
    size_t file = 0;                        // of the entry's files the one that is shown
    std::map<size_t, QString> newFiles;     // to be stored in place of the old ones
    std::map<size_t, PoolDrawing> contents; // read when they are asked for

    TPoolZeichnung &GetFile() { return entry.GetDrawings().at(file); }
    bool HasFile() { return file < entry.GetDrawings().size(); }
};

// An assembly while it is edited, with the drawings on its sheets. The database stays as it is until Save, which writes
// all or nothing. Nothing may be edited after that.
class AssemblyEdit
{
public:
    // An empty key is a new assembly.
    AssemblyEdit(TVakDbs &database, const VersionedKey &assembly);

    TKatalogKnoten &GetNode() { return m_node; }
    bool IsNew() const { return m_node.IsNew(); }
    // Parts and sheets only: there is no row for its header.
    bool IsRoot() const { return m_node.GetHeader().IsRootZero() || m_node.GetHeader().IsRootDollar(); }
    // Takes the part that the header names now, with the values that it has. A new assembly can bring a part that does
    // not exist yet, with what was entered so far. Its number is that of the assembly, as most have, until the author
    // chooses another one.
    void TakePart();

    // Those on a sheet. From database version 3.6 on.
    EditedDrawing &GetDrawing(TKnotenZeichnung &sheet);
    const PoolDrawing &GetContent(EditedDrawing &drawing); // of the file that is shown
    // On a new sheet; the drawing is named after the file.
    void ImportSheet(const QString &fileName);
    // The drawing gets the hotspots that the file brings. When it has none, or an SVG drawing only texts that are no
    // positions while there are some, those that are there stay where they are seen, unless one of the two drawings is
    // a model. Raises CVException for a file that is no drawing.
    void ReplaceFile(EditedDrawing &drawing, const QString &fileName);
    // The same as a further file, for people who read that language. It begins with the hotspots of the one shown.
    void AddFile(EditedDrawing &drawing, const QString &language, const QString &fileName);
    // Sheets keep their numbers; the entries follow their drawing.
    void ExchangeSheets(int index, int other);

    bool IsModified();
    // The part had the assembly's number, and no other one has that which the assembly gets now.
    bool CanRenamePart();
    // The assembly has another number now, and documentation or circuit diagrams have the former one.
    bool CanRenameDocuments();
    // Raises CVException and changes nothing, here neither, when something cannot be saved, and EOthersChanges when
    // people must be asked. The messages are for them. Returns the number, which somebody else may have changed.
    struct SaveOptions {
        EOthersChanges::Answer othersChanges;
        bool renamePart = false; // it gets the assembly's new number, wherever it is used
        bool renameDocuments = false;
    };
    VersionedKey Save(QStringList &messages, const SaveOptions &options);
    int GetRefusedEntry() const { return m_refusedEntry; } // why the last Save has failed; -1 for other reasons

private:
    VersionedKey FindFreeDrawing(const QString &fileName);
    bool HasPosition(THotSpotListe &hotspots);
    static bool IsModified(EditedDrawing &drawing);
    void SaveDrawing(EditedDrawing &drawing, QStringList &messages);
    QStringList MergeOthersNumber(TKatalogKnoten &node, bool keepMine, VersionedKey &renamed);
    QStringList MergeOthersNumber(EditedDrawing &drawing, bool keepMine);
    void RequireDrawings(TKnotenZeichnungen &sheets) const;

    TVakDbs &m_database;
    TKatalogKnoten m_node;
    QString m_followedNumber; // that the part has got from a new assembly
    TMaterial m_newPart;      // as it was entered, while one is shown that exists
    int m_refusedEntry = -1;
    std::map<VersionedKey, EditedDrawing> m_drawings; // by the keys in the sheets; those of the entries may be new
};
