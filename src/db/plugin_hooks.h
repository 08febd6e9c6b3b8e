#pragma once

#include "db/model/record.h"

#include <span>

class TNavigationPath;
class TVakMemoryConfig;

// What the customer's own code may say while records are filtered, printed, copied, imported or put on a medium. Every
// hook has a neutral answer, so that callers ask without knowing whether anybody replaces it.
//
// One object may serve several plug-ins; plugin counts from 0 to GetPluginCount() - 1. Names in texts are those of
// tables and fields; vari and ver name an assembly. Used from the user-interface thread only.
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

    // Print fields: virtual fields in virtual tables, offered beside those of the database. usage and configKind belong
    // to the print configuration that asks; fieldType and valueKind are 0 for texts and 1 for picture files. record is
    // a row of recordTable: "KATALOG", or "IMAGES" for drawings.
    virtual int GetTableCount(int plugin) { return 0; }
    virtual bool IsTableAvailable(int plugin, int fieldIndex, int usage, int fieldType, int configKind)
    {
        return false;
    }
    virtual void GetTableInfo(int plugin, int fieldIndex, QString &table, QString &field, QString &tableCaption,
                              QString &fieldCaption, const QString &language)
    {
    }
    virtual bool IsPluginField(int plugin, const QString &table, const QString &field);
    // The lines from firstLine to lastLine; -1 is the end.
    virtual QString GetFieldValue(int plugin, const QString &table, const QString &field, int valueKind, int configKind,
                                  const QString &recordTable, const TVakRecord &record, const QString &language,
                                  int firstLine, int lastLine)
    {
        return {};
    }
    virtual int GetFieldLineCount(int plugin, const QString &table, const QString &field, int valueKind, int configKind,
                                  const QString &recordTable, const TVakRecord &record, const QString &language)
    {
        return 1;
    }
    // Whether the value depends on the drawing, which is known only when the page is complete.
    virtual bool IsImageDependentField(int plugin, const QString &table, const QString &field) { return false; }

    // Footnotes of a printed assembly, counted from 0.
    virtual int GetFootNoteCount(int plugin, const QString &vari, const QString &ver) { return 0; }
    virtual QString GetFootNoteText(int plugin, const QString &table, const QString &field, const QString &vari,
                                    const QString &ver, const QString &language, int footNote, int firstLine,
                                    int lastLine)
    {
        return {};
    }
    // How many lines it takes.
    virtual int GetFootNoteRow(int plugin, const QString &vari, const QString &ver, int footNote) { return 0; }

    // The course of a print run. row is the drawing sheet that follows.
    virtual void BeginPrintModule(int plugin, const QString &vari, const QString &ver) {}
    virtual void PrintRowChanged(int plugin, const QString &vari, const QString &ver, int row) {}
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

    // The value of a heading field that the database does not describe.
    virtual QString GetHeaderText(const QString &table, const QString &field, const QString &vari, const QString &ver,
                                  int sheet, const QString &columnLanguage, const QString &headingLanguage,
                                  const TNavigationPath &path)
    {
        return {};
    }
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
    // Copies the file itself and sets handled, or leaves it to the caller, who then ignores the answer.
    virtual bool CopyDocumentFile(const QString &language, const QString &number, const QString &version,
                                  const QString &source, const QString &target, const QString &storedFile,
                                  QStringList &messages, const QString &password, bool &handled)
    {
        return true;
    }
    // Told once a document file was copied.
    virtual bool ConfirmTableImport(const QString &source, const QString &target, const QString &storedFile,
                                    QStringList &messages, const QString &password)
    {
        return true;
    }

    // Creation of a medium. -1 is no opinion; the last plug-in that has one decides.
    virtual int ConfirmCreateMedia(int plugin, int step, int argument) { return -1; }
    // Told to one plug-in after the other until one answers true.
    virtual bool NotifyNamedValue(int plugin, const QString &name, const QString &value) { return false; }
    virtual bool AcceptCDFile(const QString &fileName) { return true; }
    // Adds what it copied to files.
    virtual bool CopyPluginDataToCD(const QString &targetFolder, QStringList &files) { return true; }

    // Whether an entry of the navigation structure may be ticked; hint explains it to the user.
    virtual bool IsStructNodeCheckable(const QString &node, const QString &version, const QString &runningNumber,
                                       const QString &parent, const QString &parentVersion, QString &hint)
    {
        return true;
    }
    virtual bool ValidateRecord(const QString &purpose, const TVakRecord &record) { return false; }
};

// A print field of the customer.
struct TPluginPrintFieldDef {
    QString table;
    QString field;
    QString tableCaption;
    QString fieldCaption;
    int fieldType = 0;      // 0 text, 1 picture file
    quint8 configKinds = 0; // bit n: offered by print configurations of kind n
};

// Fills the host's buffers of maxChars characters each; with empty texts when there is no such field.
void GetPluginPrintFieldTexts(std::span<const TPluginPrintFieldDef> fields, int index, char16_t *table, char16_t *field,
                              char16_t *tableCaption, char16_t *fieldCaption, int maxChars);
bool PluginPrintFieldApplies(std::span<const TPluginPrintFieldDef> fields, int index, int usage, int fieldType,
                             int configKind);
