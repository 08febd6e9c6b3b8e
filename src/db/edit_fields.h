#pragma once

#include "db/db_base.h"

// Which columns the edit dialogs of the authoring program show, and the small rules of their fields.

// The columns for editing a row of the table: those that are configured, else the usual ones, and hidden behind them
// what the dialog needs of the key.
TStuecklistenFelder BuildEditFields(const QString &table, TVakConfig &config);
inline TStuecklistenFelder BuildChapterEditFields(TVakConfig &config)
{
    return BuildEditFields(u"KAPITEL"_s, config);
}
inline TStuecklistenFelder BuildDokuLinkEditFields(TVakConfig &config)
{
    return BuildEditFields(u"DOKULINK"_s, config);
}
TStuecklistenFelder BuildPoolEntryEditFields(TVakConfig &config);
TStuecklistenFelder BuildSubstSetItemEditFields(TVakConfig &config);
TStuecklistenFelder BuildMatrixDialogDefaultColumns(TVakConfig &config);

// Whether the field does not belong to the key by which dialogs find the row.
bool IsNonKeyField(const QString &table, const QString &field);
// Offered for editing when nothing is configured: the user's own fields and a few of each table.
bool IsStandardEditField(TVakConfig &config, const QString &table, const QString &field);
bool IsUserTableField(TVakConfig &config, const QString &table, const QString &field);

// One field for each column, named without its table, from the current row of a query that selects the columns in their
// order.
void ReadQueryRowIntoRecord(TVakDbsBase &database, const TStuecklistenFelder &columns, DbQuery query,
                            TVakRecord &record);

// Fields whose values come from a list that is neither an enumeration nor configured for the field.
bool HasFixedValueList(const QString &table, const QString &field);
bool IsLevelField(const QString &table, const QString &field);
bool IsOrderDateField(const QString &table, const QString &field);
// Replaces the list by these values, each once; by none for other fields.
void FillFixedValueList(TVakConfig &config, const QString &table, const QString &field, QStringList &list);
// "--" stands for no language.
QString GetFieldDisplayValue(const QString &value, const QString &table, const QString &field);

// The folder of the documents that belong to the catalogue.
QString GetDocumentPoolPath(TVakDbsBase &database);
bool DocumentPoolExists(TVakDbsBase &database);
// Whether documents can be written there; otherwise error says why.
bool CheckDocumentPool(TVakDbsBase &database, QString *error = nullptr);

QString FitCharCase(const QString &text, EditCharCase charCase);
// The text with the suffix, at most length characters: the suffix then replaces the end of the text.
QString FitSuffixIntoLength(const QString &text, const QString &suffix, int length);

// Makes a temporary PNG file of an image file; the caller deletes it. pngFile stays as it is when there is no source.
// False when the source is no picture; then error says so. Raises CVException when the file cannot be written.
bool ConvertImageToInternalPng(const QString &sourceFile, QString &pngFile, QString *error = nullptr);
