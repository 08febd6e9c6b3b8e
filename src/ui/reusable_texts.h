#pragma once

#include "db/model/partslist_columns.h"

class TVakForm;

// Texts that many records share: those of the table SPRACHE that have a text id.

// Lets the user search one by its wording; with allowEdit also change one. A new one can always be made. Returns the
// text id, empty when the user cancels.
QString ShowReusableTextSearch(TVakForm &owner, EditCharCase charCase, bool allowEdit);

// These edit a text in all languages of the database; false when the user cancels.
bool CreateReusableText(TVakForm &owner, EditCharCase charCase, const QString &initialText, QString &newTextId);
bool EditReusableText(TVakForm &owner, EditCharCase charCase, const QString &textId);
