#pragma once

#include "db/model/versioned_key.h"

class TFormSimpleSelectSearchGrid;
class TVakForm;

// What a search goes through: the first field is searched, all are shown.
void SetSearchedTable(TFormSimpleSelectSearchGrid &search, const QString &table, const QStringList &fields);

// These let the user look for something of the catalogue by its number or its name. False, and the key as it was, when
// the user cancels. Assemblies and documents are all listed at first.
bool ChoosePart(TVakForm &owner, VersionedKey &part, const QString &title = u"!!Material"_s);
bool ChooseOrMakePart(TVakForm &owner, VersionedKey &part);
bool ChooseAssembly(TVakForm &owner, VersionedKey &assembly);
// Of the pool.
bool ChooseDrawing(TVakForm &owner, VersionedKey &drawing, const QString &title = u"!!Zeichnung"_s);
// Among those of the language.
bool ChooseDocument(TVakForm &owner, const QString &language, VersionedKey &document);
