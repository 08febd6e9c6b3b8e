/*
 * Brings notes of an old system, one in each file, into the database. The name of a file tells
 * what its note belongs to: a layout, a function of a machine or a part. LoadOldNotes finds the
 * files, reads them and looks up their targets without storing anything; it also returns the notes
 * that it could not assign. ImportRecognisedNotes then stores the others in one transaction and
 * leaves out those that are there already.
 */
#include "import/old_notes.h"

#include "base/file_types.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "catalog/directory_import.h"
#include "db/module_heading.h"

#include <QRegularExpression>

namespace
{
const QString noteTable = u"NOTIZ"_s;
const QString noText = u"-"_s;

// Turns one file into a note with its target. It keeps references to all that it is given, so
// these must outlive it.
class OldNoteReader
{
public:
    OldNoteReader(TVakDbs &database, TVisObject &values, const OldNoteLanguages &languages)
        : m_database(database), m_values(values), m_languages(languages)
    {
    }

    OldNoteFile Read(const QString &file)
    {
        OldNoteFile note;
        for (const QString &line : ReadTextLines(file))
            note.text += line + "\r\n"_L1;
        const QString name = StripFileExtension(file, true);
        if (name.startsWith("LAY"_L1))
            FindLayout(note, name);
        else if (name.startsWith("STL"_L1))
            FindFunction(note, name);
        else
            FindPart(note, name);
        // A caption found on the way is dropped when the target does not exist: the name of the
        // file then helps more to find it.
        if (!note.isRecognised || note.caption.isEmpty())
            note.caption = name;
        if (!note.isRecognised)
            note.targetText = noText;
        return note;
    }

private:
    void FindLayout(OldNoteFile &note, const QString &name)
    {
        const qsizetype underscore = name.indexOf(u'_');
        const qsizetype hash = name.indexOf(u'#');
        // Covers a missing hash too, since -1 is less than the place of the underscore.
        if (underscore < 0 || hash < underscore)
            return;
        const QString version = name.mid(underscore + 1, hash - underscore - 1);
        // "LAY_M1#B7" has the underscore at 3 and the hash at 6: the version is the two characters
        // from 4, "M1", and the number is "B7".
        note.target = {name.mid(hash + 1), version};
        note.isRecognised = m_database.BaugruppeExists(note.target);
        note.caption = GetHeading({version});
        note.targetText = GetHeading(note.target);
    }

    void FindFunction(OldNoteFile &note, const QString &name)
    {
        QStringList parts = name.split(u'_');
        if (parts.size() != 3)
            return;
        // The number follows the three letters of the prefix. Without one toInt gives 0, which
        // counts as the first machine.
        const int number = std::max(1, parts[0].mid(3).toInt());
        // File names write a small p for a dot and a hyphen for a slash: "STL2_M1p5_A-B" means the
        // second machine of model "M1.5" and the function "A / B". The number has been read
        // before, and the replacement changes the function as well.
        parts.replaceInStrings(u"p"_s, u"."_s);
        const QString function = parts[2].replace(u'-', " / "_L1);
        note.target = FindFunctionAssembly(parts[1], function, number);
        note.isRecognised = !note.target.IsEmpty();
        note.caption = GetHeading({parts[1]}) + ", "_L1 + function;
        note.targetText = GetHeading(note.target);
    }

    void FindPart(OldNoteFile &note, const QString &name)
    {
        note.isOfPart = true;
        // The version stays empty, so a part is recognised when it is stored without one.
        note.target = {name};
        note.isRecognised = m_database.RecordExists(u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, note.target.Values());
        note.caption = name;
        note.targetText = m_database.GetMaterialText(note.target, m_languages.database, true);
    }

    // The version is the number of the machine: the one at this place, counted from 1, among those of the model.
    VersionedKey FindFunctionAssembly(const QString &model, const QString &function, int number)
    {
        TVakRecords machines;
        m_database.GetRecords(machines, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, {model, {}});
        // The number in the file name is a place in this order, so without sorting it could lead
        // to another machine.
        machines.SortByFieldKinds({u"K_SERIEVON"_s}, {feAutomatic});
        for (const TVakRecord &row : machines) {
            // Headings are passed over before the number is lowered, so they do not count. For
            // number 2 the first machine lowers it to 1 and is skipped, the second lowers it to 0
            // and is taken.
            if (TVakDbs::IsBaugruppenKopf(row) || --number > 0)
                continue;
            const QString machine = row.ValueOrEmpty(u"K_SACH"_s);
            TVakRecord entry;
            if (!m_database.GetRecord(entry, u"KATALOG"_s, {u"K_VER"_s, u"K_SVER"_s, u"K_FUNKTION"_s},
                                      {machine, machine, function}))
                return {};
            return {entry.ValueOrEmpty(u"K_SACH"_s), machine};
        }
        return {};
    }

    QString GetHeading(const VersionedKey &assembly)
    {
        return GetModuleHeadingLine(m_database, m_values, nullptr, {}, assembly, m_languages.database,
                                    m_languages.viewer, true);
    }

    TVakDbs &m_database;
    TVisObject &m_values;
    const OldNoteLanguages &m_languages;
};

// False when the same note is there already.
bool ImportOldNote(TVakDbs &database, const QString &language, const OldNoteFile &note, QStringList &warnings)
{
    const QString type = note.isOfPart ? u"M"_s : u"S"_s;
    TVakRecord row = {{u"N_SPRACH"_s, language},
                      {u"N_TYP"_s, type},
                      {u"N_KVARI"_s, note.target.number},
                      {u"N_KVER"_s, note.target.version}};
    TVakRecords notes;
    // The row holds just the language, the type and the target so far and serves as the search
    // key. The number, title and text must be added afterwards, or notes that are there would no
    // longer be found.
    database.GetRecords(notes, noteTable, row.Names(), row.Values());
    const auto isSame = [&](const TVakRecord &other) { return other.ValueOrEmpty(u"N_TEXT"_s) == note.text; };
    if (std::any_of(notes.begin(), notes.end(), isSame))
        return false;
    row.SetValue(u"N_LFDNR"_s, database.GetNextNotizLfdNr(language, type, note.target, {}, {}));
    row.SetValue(u"N_TITEL"_s, TranslateWideText(u"!!Notiz aus Altsystem"_s));
    row.SetValue(u"N_TEXT"_s, note.text);
    database.InsertRecord(noteTable, row, &warnings);
    return true;
}

// A link can lead to the whole disk, as it does in the folders of Windows programs on Linux.
QStringList FindNoteFiles(const QString &folder)
{
    // The slash at the end keeps names apart that merely begin alike: "/a/bc/" is not above
    // "/a/b/".
    const QString start = QFileInfo(PathMap::ToNative(folder)).canonicalFilePath() + u'/';
    QStringList files;
    TDirectoryParserBreadthFirst search;
    search.OnFilterDirectory = [&start](const QString &path) {
        const QString target = QFileInfo(PathMap::ToNative(path)).canonicalFilePath();
        // Leaves out folders that lead back to the start or to one above it, where the search
        // would go round in circles or over the whole disk. From "/a/b/" a link to "/a" is not
        // followed. A broken link has an empty path, which becomes "/" and is left out as well.
        return !start.startsWith(target.endsWith(u'/') ? target : target + u'/');
    };
    search.OnFilterFile = [&files](const QString &path) {
        if (IsExtInList(UniExtractFileExt(path), {"NOTIZ"_L1}))
            files << path;
        return false;
    };
    search.Parse(folder, RunReport::None());
    return files;
}
} // namespace

std::vector<OldNoteFile> LoadOldNotes(TVakDbs &database, TVisObject &values, const OldNoteLanguages &languages,
                                      const QString &folder)
{
    OldNoteReader reader(database, values, languages);
    std::vector<OldNoteFile> notes;
    for (const QString &file : FindNoteFiles(folder))
        notes.push_back(reader.Read(file));
    // Notes of parts come first; within both groups the order of the search stays.
    std::ranges::stable_partition(notes, &OldNoteFile::isOfPart);
    return notes;
}

OldNoteResult ImportRecognisedNotes(TVakDbs &database, const QString &language, const std::vector<OldNoteFile> &notes)
{
    OldNoteResult result;
    DbTransaction transaction(database);
    for (const OldNoteFile &note : notes) {
        // Notes without a target are neither stored nor counted. If two files hold the same text
        // for the same target, the second finds the row just inserted and counts as known.
        if (note.isRecognised)
            ++(ImportOldNote(database, language, note, result.warnings) ? result.imported : result.known);
    }
    // An exception before this point undoes all notes of the call, so it can be repeated as a
    // whole.
    transaction.Commit();
    return result;
}
