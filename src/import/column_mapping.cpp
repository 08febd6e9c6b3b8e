/*
 * Maps the columns of imported rows to system fields and database fields. A mapping is loaded from
 * and saved to the settings column by column, and CheckMapping gathers its problems as texts for
 * the user. For one database table, MappedTable picks out the fields that belong to it and
 * remembers which cell each takes. For a row, NeedsLanguage tells whether a text lacks its
 * language, FillRecord sets the plain fields and StoreMappedTexts those in several languages.
 * Columns count from 0 here and from 1 in messages.
 */
#include "import/column_mapping.h"

#include "base/translation.h"
#include "config/config_facade.h"
#include "db/db_base.h"

namespace
{

// As they are stored.
const QStringList docuFieldTypes = {u"Property"_s,   u"VisiblePartNo"_s, u"Decription"_s,
                                    u"LinkPartNo"_s, u"LinkPartVer"_s,   u"OrderNo"_s};

QString ColumnKey(const QString &key, int column)
{
    return key + "\\Feld"_L1 + QString::number(column);
}

TEDocuMatUmsetzData LoadDocuField(TVakConfig &config, const QString &key)
{
    TEDocuMatUmsetzData data;
    // The position in docuFieldTypes is the number in FieldType, so the order of that list
    // matters. A missing or unknown name gives -1, which becomes 0, Property.
    data.FieldType = std::max(0, int(docuFieldTypes.indexOf(config.ReadString(key + "\\FieldType"_L1))));
    data.Languages = config.ReadStringList(key + "\\Languages"_L1);
    config.ReadMultiSprache(key + "\\Texts"_L1, data.Texts);
    return data;
}

void SaveDocuField(TVakConfig &config, const QString &key, const TEDocuMatUmsetzData &data)
{
    config.WriteString(key + "\\FieldType"_L1, docuFieldTypes.at(data.FieldType));
    config.WriteStringList(key + "\\Languages"_L1, data.Languages);
    config.WriteMultiSprache(key + "\\Texts"_L1, data.Texts);
}

// Older settings name texts of parts by system fields: "BezfremdEN" and, without a language, "Bezeichnung".
void ConvertOldTextFields(TExcelUmsetzFeld &column)
{
    // Moves a matching name from the system fields to the database fields. "BezfremdEN" has its
    // language at position 8 and becomes MAT.M_TEXTNR with "EN"; "Bezeichnung" gets an empty
    // language.
    column.SystemFields.removeIf([&](const QString &name) {
        const bool isForeign = name.startsWith("Bezfremd"_L1);
        if (!isForeign && name != "Bezeichnung"_L1)
            return false;
        column.DatabaseFields.push_back({u"MAT.M_TEXTNR"_s, isForeign ? name.mid(8, 2) : QString()});
        return true;
    });
}

TExcelUmsetzFeld LoadColumn(TVakConfig &config, const QString &key)
{
    TExcelUmsetzFeld column;
    column.SystemFields = config.ReadStringList(key + "\\SystemFelder"_L1);
    // Names and languages are two lists that belong together by position. If the second is
    // shorter, value() gives an empty language for the rest.
    const QStringList fields = config.ReadStringList(key + "\\DatenbankFelder"_L1);
    const QStringList languages = config.ReadStringList(key + "\\DatenbankFelderSprachen"_L1);
    for (qsizetype i = 0; i < fields.size(); ++i)
        column.DatabaseFields.push_back({fields.at(i), languages.value(i)});
    ConvertOldTextFields(column);
    column.PropertyName = config.ReadString(key + "\\PropertyName"_L1);
    column.PropertyLanguage = config.ReadString(key + "\\PropertySprache"_L1);
    const QString docuKey = key + "\\EDocuMat"_L1;
    for (const QString &name : config.ReadSubKeys(docuKey))
        column.EDocuMatFields.push_back(LoadDocuField(config, docuKey + u'\\' + name));
    return column;
}

void SaveColumn(TVakConfig &config, const QString &key, const TExcelUmsetzFeld &column)
{
    QStringList fields;
    QStringList languages;
    for (const MappedField &field : column.DatabaseFields) {
        // A blank name is left out of both lists, or the languages behind it would move to the
        // wrong fields.
        if (field.name.trimmed().isEmpty())
            continue;
        fields << field.name.trimmed();
        languages << field.language.trimmed();
    }
    config.WriteStringList(key + "\\SystemFelder"_L1, column.SystemFields);
    config.WriteStringList(key + "\\DatenbankFelder"_L1, fields);
    config.WriteStringList(key + "\\DatenbankFelderSprachen"_L1, languages);
    if (!column.PropertyName.isEmpty()) {
        config.WriteString(key + "\\PropertyName"_L1, column.PropertyName);
        config.WriteString(key + "\\PropertySprache"_L1, column.PropertyLanguage);
    }
    int number = 0;
    for (const TEDocuMatUmsetzData &data : column.EDocuMatFields)
        SaveDocuField(config, key + "\\EDocuMat\\Field"_L1 + QString::number(number++), data);
}

QString ErrorIn(const QString &source)
{
    return TranslateWideText(u"!!Fehler in"_s) + u' ' + TranslateWideText(source) + ": "_L1;
}

QString InQuotes(const QString &text)
{
    return u'"' + text + u'"';
}

// One line for each name, with its columns as people count them.
QStringList FindDuplicates(const TExcelUmsetzListe &mapping)
{
    QStringList lines;
    QSet<QString> found;
    const auto check = [&](const QString &name, const QString &language) {
        // FindColumns gives a column once for each assignment, so a name that stands twice in one
        // column counts as a duplicate too. Columns 0 and 2 are shown as "1,3". A name is reported
        // once, even if it is doubled in several languages.
        const QList<int> columns = mapping.FindColumns(name, language);
        if (columns.size() < 2 || name.trimmed().isEmpty() || found.contains(name))
            return;
        found << name;
        QStringList numbers;
        for (const int column : columns)
            numbers << QString::number(column + 1);
        lines << WideFormatText(u"%s (%s: %s)"_s, {mapping.GetSystemFieldCaption(name),
                                                   TranslateWideText(u"!!Spalte"_s), numbers.join(u',')});
    };
    for (const TExcelUmsetzFeld &column : mapping.Columns) {
        for (const QString &name : column.SystemFields)
            check(name, {});
        for (const MappedField &field : column.DatabaseFields)
            check(field.name, field.language);
    }
    return lines;
}

QStringList ListFieldsWithoutLanguage(TVakConfig &config, const TExcelUmsetzListe &mapping)
{
    QStringList names;
    // With a language column, each row brings the language for the texts that have none of their
    // own.
    if (mapping.FindColumn(LanguageColumn) >= 0)
        return names;
    const auto description = config.GetDataBaseDescription();
    for (const TExcelUmsetzFeld &column : mapping.Columns) {
        for (const MappedField &field : column.DatabaseFields) {
            // Null for an unknown field, which GetUnknownDatabaseFields reports instead.
            const TVakDataBaseField *described = description->FindFieldByFullName(field.name);
            if (field.language.isEmpty() && described && described->MehrSprachig)
                names << field.name;
        }
    }
    return names;
}
} // namespace

QString TExcelUmsetzListe::GetSystemFieldCaption(const QString &name) const
{
    const auto field = std::ranges::find(SystemFieldDefs, name, &AnzRec::Name);
    // Names without a definition come back as they are, so FindDuplicates can pass database fields
    // too.
    return field == SystemFieldDefs.end() ? name : TranslateWideText(field->Caption);
}

QList<int> TExcelUmsetzListe::FindColumns(const QString &name, const QString &language) const
{
    QList<int> found;
    for (int i = 0; i < Count(); ++i) {
        const TExcelUmsetzFeld &column = Columns[size_t(i)];
        // Adds the column as often as the name stands in it. A database field must match in name
        // and language.
        found.append(QList<int>(column.SystemFields.count(name), i));
        found.append(QList<int>(std::ranges::count(column.DatabaseFields, MappedField{name, language}), i));
    }
    return found;
}

int TExcelUmsetzListe::FindColumn(const QString &systemField) const
{
    // Searched from the end, so the last of several columns with this field wins.
    for (int i = Count() - 1; i >= 0; --i) {
        if (Columns[size_t(i)].SystemFields.contains(systemField))
            return i;
    }
    return -1;
}

QStringList TExcelUmsetzListe::GetUnknownDatabaseFields(TVakConfig &config) const
{
    const auto description = config.GetDataBaseDescription();
    QStringList unknown;
    for (const TExcelUmsetzFeld &column : Columns) {
        for (const auto &[name, language] : column.DatabaseFields) {
            if (!name.trimmed().isEmpty() && !description->FindFieldByFullName(name) && !unknown.contains(name))
                unknown << name;
        }
    }
    return unknown;
}

void TExcelUmsetzListe::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Columns.clear();
    // The subkeys are counted, not read by name, so the columns must be numbered from Feld0
    // without gaps.
    const qsizetype count = config.ReadSubKeys(key).size();
    for (int i = 0; i < count; ++i)
        Columns.push_back(LoadColumn(config, ColumnKey(key, i)));
}

void TExcelUmsetzListe::SaveToConfig(TVakConfig &config, const QString &key) const
{
    ConfigCache cache(config);
    // Old columns go first; a shorter mapping would otherwise keep the last ones of a longer one.
    config.DeleteSubKeys(key);
    int count = Count();
    // Empty columns are dropped at the end alone, since the number of a key is the position of its
    // column: with columns 0 and 3 of five in use, four are saved.
    while (count > 0 && Columns[size_t(count) - 1].IsEmpty())
        --count;
    for (int i = 0; i < count; ++i)
        SaveColumn(config, ColumnKey(key, i), Columns[size_t(i)]);
    cache.Finish();
}

void ReportNotAssigned(QStringList &problems, const QString &source, const QString &name,
                       const TExcelUmsetzListe &mapping)
{
    problems << ErrorIn(source) + TranslateWideText(u"!!Das Feld"_s) + u' ' +
                    InQuotes(mapping.GetSystemFieldCaption(name)) + u' ' +
                    TranslateWideText(u"!!wurde nicht zugeordnet!"_s);
}

// For two fields of which one is enough. Whether either is assigned is for the caller to test.
void ReportNotAssignedEither(QStringList &problems, const QString &source, const QString &name1, const QString &name2,
                             const TExcelUmsetzListe &mapping)
{
    problems << ErrorIn(source) + TranslateWideText(u"!!Das Feld"_s) + u' ' +
                    InQuotes(mapping.GetSystemFieldCaption(name1)) + u' ' + TranslateWideText(u"!!oder"_s) + u' ' +
                    InQuotes(mapping.GetSystemFieldCaption(name2)) + u' ' +
                    TranslateWideText(u"!!wurde nicht zugeordnet!"_s);
}

bool CheckMapping(TVakConfig &config, const TExcelUmsetzListe &mapping, QStringList &problems,
                  const QStringList &required, const QString &source)
{
    // The list may already hold problems from other checks, so success means that none were added.
    // No check stops the next, and the user sees them together.
    const qsizetype before = problems.size();
    for (const QString &name : required) {
        if (!mapping.IsAssigned(name))
            ReportNotAssigned(problems, source, name, mapping);
    }
    if (const QStringList duplicates = FindDuplicates(mapping); !duplicates.isEmpty()) {
        problems << ErrorIn(source) + TranslateWideText(u"!!Folgende Felder wurden mehrfach zugeordnet"_s);
        problems << duplicates;
    }
    if (const QStringList unknown = mapping.GetUnknownDatabaseFields(config); !unknown.isEmpty()) {
        problems << ErrorIn(source) + TranslateWideText(u"!!Folgende Felder sind nicht in Datenbank vorhanden"_s);
        problems << unknown;
    }
    const QString noLanguage = TranslateWideText(u"!!Fehler in %s: Dem Feld %s muß eine Sprache zugeordnet werden"_s);
    for (const QString &name : ListFieldsWithoutLanguage(config, mapping))
        problems << WideFormatText(noLanguage, {TranslateWideText(source), name});
    return problems.size() == before;
}

MappedTable::MappedTable(TVakConfig &config, const TExcelUmsetzListe &mapping, const QString &table)
    : m_table(table), m_languageColumn(mapping.FindColumn(LanguageColumn))
{
    const auto description = config.GetDataBaseDescription();
    for (int i = 0; i < mapping.Count(); ++i) {
        for (const auto &[fullName, language] : mapping.Columns[size_t(i)].DatabaseFields) {
            // "MAT.M_TEXTNR" splits at the first point into the table and the field name. Fields
            // of other tables are skipped, so one mapping can serve several tables.
            const QString name = fullName.section(u'.', 1);
            if (fullName.section(u'.', 0, 0) != table)
                continue;
            if (!description->IsMultiLanguageField(table, name)) {
                m_fields.emplace_back(name, i);
                continue;
            }
            // The languages of a field are gathered under one entry, so that StoreMappedTexts can
            // store them in one call.
            auto field = std::ranges::find(m_textFields, name, &TextField::name);
            if (field == m_textFields.end())
                field = m_textFields.insert(field, {name, {}});
            field->texts.emplace_back(language, i);
        }
    }
}

bool MappedTable::NeedsLanguage(const QStringList &cells) const
{
    // True if the language column exists but is empty in this row, while a text without a language
    // of its own has content. Without such a column the answer is false, as CheckMapping has
    // reported those fields already.
    if (m_languageColumn < 0 || !cells.value(m_languageColumn).isEmpty())
        return false;
    return std::ranges::any_of(m_textFields, [&](const TextField &field) {
        return std::ranges::any_of(
            field.texts, [&](const auto &text) { return text.first.isEmpty() && !cells.value(text.second).isEmpty(); });
    });
}

void MappedTable::FillRecord(const QStringList &cells, TVakRecord &record) const
{
    // A row may be shorter than the mapping; value() then gives an empty text, and the field is
    // set to that.
    for (const auto &[name, column] : m_fields)
        record.SetValue(name, cells.value(column));
}

void MappedTable::StoreMappedTexts(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues,
                                   const QStringList &cells, QStringList &warnings) const
{
    const QString languageOfRow = m_languageColumn < 0 ? QString() : cells.value(m_languageColumn);
    for (const TextField &field : m_textFields) {
        TVakMultiSprache texts;
        for (const auto &[language, column] : field.texts) {
            // With SharedTextLanguage the cell holds the id of a text, not the text itself.
            // Otherwise the language of the field goes before that of the row. Rows for which
            // NeedsLanguage is true should be sorted out before, as both are empty there.
            if (language == SharedTextLanguage)
                texts.SetTextId(cells.value(column));
            else
                texts.SetText(language.isEmpty() ? languageOfRow : language, cells.value(column));
        }
        database.StoreFieldMultiSprache(m_table, keyFields, keyValues, field.name, texts, &warnings);
    }
}

ImportMode ParseImportMode(const QString &text)
{
    static const QStringList names = {u"INSERT"_s, u"UPDATE"_s, u"DELETE"_s, u"DELETE_H"_s};
    // The order of the names must match the values of ImportMode. " update " becomes "UPDATE" and
    // gives 1; an unknown or empty text gives -1, which is raised to 0 and so means INSERT.
    return ImportMode(std::max(0, int(names.indexOf(UpperCaseText(text).trimmed()))));
}
