#pragma once

#include "db/model/record.h"

#include <optional>
#include <span>

class TNavigationPath;
class TVakMemoryConfig;

// A print field of the customer: a virtual field in a virtual table, offered beside those of the database.
struct TPluginPrintFieldDef {
    QString table;
    QString field;
    QString tableCaption;
    QString fieldCaption;
    int fieldType = 0;      // 0 text, 1 picture file
    quint8 configKinds = 0; // bit n: offered by print configurations of kind n
};

// Which value of a print field is asked for.
struct PluginFieldRequest {
    QString table;
    QString field;
    int valueKind = 0;                  // 0 text, 1 picture file
    int configKind = 0;                 // of the print configuration that asks
    QString recordTable = u"KATALOG"_s; // or "IMAGES" for drawings
    const TVakRecord &record;           // a row of it
    QString language;
    int firstLine = 0;
    int lastLine = -1; // -1 is the end
};

// Which part of a footnote is asked for.
struct FootNoteRequest {
    VersionedKey assembly;
    int footNote = 0; // counted from 0
    QString table;    // the print field that shows it
    QString field;
    QString language;
    int firstLine = 0;
    int lastLine = -1; // -1 is the end
};

// A heading field that the database does not describe.
struct HeaderTextRequest {
    QString table;
    QString field;
    VersionedKey assembly;
    int sheet = 0;
    QString columnLanguage;
    QString headingLanguage;
    const TNavigationPath &path; // to the assembly
};

// A document file on its way into a copy of the catalogue.
struct DocumentFileCopy {
    QString language;
    VersionedKey document;
    QString source;
    QString target;
    QString storedFile; // as the catalogue names it
    QString password;
};

// What the customer's own code may say while records are filtered, printed, copied, imported or put on a medium. Every
// hook has a neutral answer, so that callers ask without knowing whether anybody replaces it.
//
// One object may serve several plug-ins; plugin counts from 0 to GetPluginCount() - 1. Names in texts are those of
// tables and fields. Used from the user-interface thread only.
class TPluginApiWrapper
{
public:
    virtual ~TPluginApiWrapper() = default;

    virtual int GetPluginCount() { return 0; }

    // Record filter. PassesFilter is asked for each record that is read while IsFilterActive, so it must be quick.
    virtual void FilterChanged() {}
    virtual bool IsFilterActive() { return false; }
    virtual bool PassesFilter(const QString &table, const TVakRecord &record) { return false; }
    // Adds the fields that the filter tests, as "TABLE.FIELD".
    virtual bool GetFilterFields(int plugin, QStringList &fields) { return false; }

    // Print fields. usage and configKind belong to the print configuration that asks; fieldType is 0 for texts and 1
    // for picture files.
    virtual int GetTableCount(int plugin) { return 0; }
    virtual bool IsTableAvailable(int plugin, int fieldIndex, int usage, int fieldType, int configKind)
    {
        return false;
    }
    // With captions in that language.
    virtual TPluginPrintFieldDef GetTableInfo(int plugin, int fieldIndex, const QString &language) { return {}; }
    virtual bool IsPluginField(int plugin, const QString &table, const QString &field);
    virtual QString GetFieldValue(int plugin, const PluginFieldRequest &request) { return {}; }
    virtual int GetFieldLineCount(int plugin, const PluginFieldRequest &request) { return 1; }
    // Whether the value depends on the drawing, which is known only when the page is complete.
    virtual bool IsImageDependentField(int plugin, const QString &table, const QString &field) { return false; }

    // Footnotes of a printed assembly.
    virtual int GetFootNoteCount(int plugin, const VersionedKey &assembly) { return 0; }
    virtual QString GetFootNoteText(int plugin, const FootNoteRequest &request) { return {}; }
    // How many lines it takes.
    virtual int GetFootNoteRow(int plugin, const VersionedKey &assembly, int footNote) { return 0; }

    // The course of a print run. row is the drawing sheet that follows.
    virtual void BeginPrintModule(int plugin, const VersionedKey &assembly) {}
    virtual void PrintRowChanged(int plugin, const VersionedKey &assembly, int row) {}
    virtual void PrintDataDestroyed() {}

    // Print settings of the customer's own, kept in the print configuration.
    virtual QStringList GetPrintPropertyNames(const QString &configClassName) { return {}; }
    virtual QString GetPrintPropertyInfo(const QString &property) { return {}; } // the caption
    virtual QString GetPropertyText(const QString &property, const TVakMemoryConfig &settings) { return {}; }
    // Shows a dialog at a point of the screen; 1 when the user confirmed it.
    virtual int EditProperty(int x, int y, const QString &property, TVakMemoryConfig &settings) { return 0; }
    enum TransferDirection { tdBeforePrint = 1, tdAfterPrint = 2 };
    virtual void TransferProperty(const QString &property, TVakMemoryConfig &settings, const QString &data,
                                  TransferDirection direction)
    {
    }

    virtual QString GetHeaderText(const HeaderTextRequest &request) { return {}; }
    virtual void AdjustPrintLanguages(QStringList &languages) {}

    // Updates. What they add to messages is shown, also when they succeed.
    virtual bool BeforeUpdateImport(const QString &archive, QStringList &messages) { return true; } // false stops it
    virtual bool AfterUpdateImport(const QString &folder, QStringList &messages) { return true; }   // it is unpacked
    virtual bool AfterUpdateFinished(const QString &folder, QStringList &messages) { return true; }
    virtual QString GetNamedValue(const QString &name) { return {}; }
    virtual bool SetNamedValue(const QString &name, const QString &value) { return true; }
    virtual int ExecuteCommand(int code, int argument) { return -1; }
    // Whether the proxy for downloads is given as named values.
    virtual bool ProvidesUpdateDownload() { return false; }

    // Copies of the catalogue. The copy tells which tables the customer's code wants to complete, and writes the
    // records that it adds, each into the table of the same place in tables.
    virtual void SetCopyDBActive(bool active) {}
    virtual void GetCopyDBTables(QStringList &dependentTables, QStringList &wholeTables) {}
    virtual bool CopyTableRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                  QStringList &tables, TVakRecords &records)
    {
        return false;
    }
    virtual bool FilterCopyRecords(const QString &table, QStringList &tables, TVakRecords &records) { return false; }
    // Whether the customer's code has copied the file; no answer leaves that to the caller.
    virtual std::optional<bool> CopyDocumentFile(const DocumentFileCopy &file, QStringList &messages) { return {}; }
    // Told once a document file was copied.
    virtual bool ConfirmTableImport(const DocumentFileCopy &file, QStringList &messages) { return true; }

    // Creation of a medium. -1 is no opinion; the last plug-in that has one decides.
    virtual int ConfirmCreateMedia(int plugin, int step, int argument) { return -1; }
    // Told to one plug-in after the other until one answers true.
    virtual bool NotifyNamedValue(int plugin, const QString &name, const QString &value) { return false; }
    virtual bool AcceptCDFile(const QString &fileName) { return true; }
    // Copies the customer's own data there, and adds messages for who creates the medium.
    virtual bool CopyPluginDataToCD(const QString &targetFolder, QStringList &messages) { return true; }

    // Whether an entry of the navigation structure may be ticked: the one with that running number in the node, which
    // opens another. For the whole structure node and number are empty. The hint explains it to the user.
    virtual bool IsStructNodeCheckable(const VersionedKey &node, const QString &runningNumber,
                                       const VersionedKey &openedNode, QString &hint)
    {
        return true;
    }
    virtual bool ValidateRecord(const QString &purpose, const TVakRecord &record) { return false; }
};

// Fills the host's buffers of maxChars characters each; with empty texts when there is no such field.
void GetPluginPrintFieldTexts(std::span<const TPluginPrintFieldDef> fields, int index, char16_t *table, char16_t *field,
                              char16_t *tableCaption, char16_t *fieldCaption, int maxChars);
bool PluginPrintFieldApplies(std::span<const TPluginPrintFieldDef> fields, int index, int usage, int fieldType,
                             int configKind);
