#pragma once

#include "db/catalogue_db.h"

class TVisObject;

// Notes that users wrote in the documentation system before this one: a file for each, whose name says what the note is
// about.
//
//     LAY_4711#12-34      the assembly 12-34 in the version 4711
//     STL2_12p5_1p2-3     the function 1.2 / 3 of the second machine of the model 12.5
//     27-0815             a part

struct OldNoteFile {
    bool isOfPart = false;
    bool isRecognised = false; // the catalogue has the target
    VersionedKey target;       // as far as the name tells it
    QString caption;           // of the part, the model or the file
    QString targetText;
    QString text; // each line ends with CR LF
};

struct OldNoteLanguages {
    QString viewer;
    QString database; // of the notes, too
};

// All in the folder and below it, those of parts first.
std::vector<OldNoteFile> LoadOldNotes(TVakDbs &database, TVisObject &values, const OldNoteLanguages &languages,
                                      const QString &folder);

struct OldNoteResult {
    int imported = 0;
    int known = 0;        // they were there already
    QStringList warnings; // texts that had to be cut
};
// Stores all recognised notes or, when it raises, none.
OldNoteResult ImportRecognisedNotes(TVakDbs &database, const QString &language, const std::vector<OldNoteFile> &notes);
