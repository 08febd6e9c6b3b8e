#pragma once

#include "base/path_map.h"
#include "base/run_report.h"
#include "print/page_document.h"
#include "print/print_object.h"

#include <QHash>
#include <QSize>

#include <map>
#include <set>

class TPluginApiWrapper;
class TPrintPropertyTextDataField;
class TVakDbs;
class TVisObject;
struct TPageDataFlowValue;

// Page indexes of a run count from 0. The engine's page numbers are larger by one.

// The value of one element of a data text.
struct TPrintDatabaseTextValue {
    QString Text;
    QString FieldName; // "TABLE.FIELD" when the text is that of a database field

    void SetText(const QString &text) { *this = {text, {}}; }
};

// From where on pages are counted, and how.
struct TPageCntInfoObject {
    int StartPage = 0;
    quint8 Style = 0; // see PrintCounterStyleNames
    bool Restart = false;
    int FirstNumber = 1;
};

// Something that can only be printed when all pages exist, such as their number.
class TAfterPrintObject
{
public:
    explicit TAfterPrintObject(int page) : Page(page) {}
    virtual ~TAfterPrintObject() = default;
    virtual void PageMoved(int from, int to) { Page = MovedPageIndex(Page, from, to); }
    virtual void Execute(TPrintConfigBaseObject &config, TCVVPEngine &engine) = 0;

    int Page;
};

// What a page shows, for the index of pages.
struct TPrintPageInfoField {
    bool IsPageNumber = false;
    bool IsPageCount = false;
    TPrintDatabaseTextValue Value;
};
struct TPrintPageInfo {
    std::vector<TPrintPageInfoField> Fields;
    int Page = 0;
};

// A place in the data, so that a page that was thrown away can be printed again. Two are equal when nothing of the data
// has been printed between them.
class TPrintDataObjectDataStateObject
{
public:
    virtual ~TPrintDataObjectDataStateObject() = default;
    virtual bool IsEqual(const TPrintDataObjectDataStateObject &other) const { return true; }
};

// Values that texts can show besides those of the database.
struct TPrintFieldFunction {
    enum : quint8 { ForTexts = 0, ForFilters = 1 };

    QString Name;
    QString Caption;         // marked
    quint8 ConfigKinds = 7;  // which configurations offer it, a bit for each TPrintConfigBase::GetDataKind
    quint8 Group = ForTexts; // where it is offered
};
extern const std::vector<TPrintFieldFunction> PrintFieldFunctions;
QString PageNumberInStyle(int number, quint8 style);  // see PrintCounterStyleNames
QString GetPrintFunctionCaption(const QString &name); // translated; empty for an unknown name
// Fields of the customer's code are written "[TABLE].[FIELD]". False, and nothing set, for others.
bool SplitBracketedFieldName(const QString &text, QString &table, QString &field);

// The drawing as it is printed: the file itself or a temporary one of the run.
struct PrintDrawing {
    QString fileName;
    QSize size;     // in pixels, each of which counts as a tenth of a millimetre; empty when it cannot be read
    int turned = 0; // clockwise by so many degrees, when the page is painted
    QString error;
};

// What a run prints with, handed in by whoever starts it.
struct PrintServices {
    TVakDbs *dbs = nullptr;
    TVisObject *visObject = nullptr;
    TPluginApiWrapper *plugins = nullptr;
};

// The data source of one print run. It answers the questions of the print objects, keeps count of the pages and owns
// the run's temporary files. Descendants walk through a catalogue, a parts list or an order.
class TPrintDataObjectBase
{
public:
    explicit TPrintDataObjectBase(const PrintServices &services);
    virtual ~TPrintDataObjectBase();
    TPrintDataObjectBase(const TPrintDataObjectBase &) = delete;
    TPrintDataObjectBase &operator=(const TPrintDataObjectBase &) = delete;

    TVakDbs &GetDbs() const;
    TVisObject &GetVisObject() const;
    TPluginApiWrapper *GetPlugins() const { return m_services.plugins; }
    // The configuration that prints with this data; it sets this itself.
    TPrintConfigBaseObject *PrintConfig = nullptr;

    // The data
    // A placeholder has the usual width of the value; layouts are shown with it.
    virtual QString GetFunctionValue(const QString &name, bool placeholder) = 0;
    virtual QStringList GetLanguages() { return {}; }
    virtual QString GetViewerLanguage();
    virtual QString GetDrawingFileName() = 0;
    virtual QString GetPluginFieldValue(const QString &table, const QString &field) = 0;
    virtual QString GetLanguageCode(const QString &number) = 0;
    QString GetLanguageCodeByNumber(int number) { return GetLanguageCode(QString::number(number)); }
    virtual void FillFieldValues(const std::vector<TPrintPropertyTextDataField *> &fields) = 0;
    virtual void PrepareData() = 0; // once, when the run begins
    virtual void SettingsChanged() {}
    virtual bool PageFlowAllows(const TPageDataFlowValue &dataFlow) { return true; }
    virtual bool HasDrawings() { return false; }
    // On which page an entry was printed; contents are made of those that ask for it.
    virtual void NotePageOfEntry(int entry, int page, bool forContents) {}
    virtual int GetCurrentEntry() { return 0; }
    virtual std::unique_ptr<TPrintDataObjectDataStateObject> CreateDataState();
    virtual void RestoreDataState(const TPrintDataObjectDataStateObject &state) {}

    // Texts that the caller of the run sets.
    QString GetNamedValue(const QString &name) const { return m_namedValues.value(name); }
    void SetNamedValue(const QString &name, const QString &text) { m_namedValues[name] = text; }
    // Which rows the first columns of a wide table have shown, by the class of the table: all of one class, on whatever
    // page, print the same list.
    struct RowRange {
        int first = 0;
        int end = 0;
    };
    std::map<QString, RowRange> WideTableRows;
    // Those that the run has loaded; see LoadDrawingForPrint.
    std::map<QString, PrintDrawing> Drawings;
    // Deleted with this object.
    void AddTempFile(const QString &fileName) { m_tempFiles << fileName; }
    // What messages call a temporary file; others have their own name, as people write it.
    void SetShownName(const QString &fileName, const QString &name) { m_shownNames[fileName] = name; }
    QString GetShownName(const QString &fileName) const
    {
        return m_shownNames.value(fileName, PathMap::ToNative(fileName));
    }
    void DeleteTempFiles();

    // Progress. Whoever reads the report may end the run; it lives longer than the run.
    void SetReport(RunReport &report) { m_report = &report; }
    RunReport &GetReport() const { return *m_report; }
    bool CheckAbort() { return m_report->Cancelled(); }
    void SetProgress(const QString &text, int position, int count);
    void SetStatusText(const QString &text); // shown at once
    // Where nothing may be lost, as on orders: texts that grow and stand at the start of a list take whole pages, and
    // the list waits for them.
    bool KeepsWholeTexts = false;
    // Then also whether a line with the field must not be cut at its end, as that of an address can.
    virtual bool NeedsWholeLine(const TPrintPropertyTextDataField &field) const { return false; }
    QStringList CutTexts;    // the kinds of those that have no room all the same
    int ContinuedTexts = 0;  // how many parts were printed, which tells whether anything got further
    int UnfinishedTexts = 0; // that go on on the next page

    // Pages
    int GetActPage() const { return m_actPage; } // -1 before the first
    int GetMaxPage() const { return m_maxPage; }
    void SetActPage(int index);
    void SelectEnginePage(int index, TCVVPEngine &engine) const;
    // From the next page on.
    void AddPageCounter(quint8 style, bool restart, int firstNumber);
    void AddUncountedPage(int index) { m_uncountedPages.insert(index); }
    int CountNumberedPages(int last, int first) const;
    QString GetPageNumberText(int index) const;
    QString GetPageCountText(int index) const; // final when all pages exist
    void FillPageNumberFields(const std::vector<TPrintPropertyTextDataField *> &fields, int index) const;
    virtual void DeletePages(int first, int last, bool keepPageInfos, TCVVPEngine &engine);
    virtual void MovePage(int from, int to, TCVVPEngine &engine);

    void AddAfterPrintObject(std::unique_ptr<TAfterPrintObject> object);
    virtual void RunAfterPrintObjects(TPrintConfigBaseObject &config, TCVVPEngine &engine);

    std::function<void()> OnPageInfoAdded;
    void AddPageInfo(const TPrintPageInfo &info); // in place of one of the same page
    void FillPageNumbers(int index);
    const std::vector<TPrintPageInfo> &GetPageInfos() const { return m_pageInfos; }

private:
    struct PageCounting {
        int number;
        int total;
        int firstNumber;
        quint8 style;
    };
    PageCounting GetPageCounting(int index) const;

    const PrintServices m_services;
    QStringList m_tempFiles;
    QHash<QString, QString> m_shownNames;
    QHash<QString, QString> m_namedValues;
    RunReport *m_report = &RunReport::None();
    int m_progressCount = 0; // of the step that is shown
    std::vector<std::unique_ptr<TAfterPrintObject>> m_afterPrintObjects;
    std::vector<TPageCntInfoObject> m_pageCounters; // by their start
    std::set<int> m_uncountedPages;
    std::vector<TPrintPageInfo> m_pageInfos;
    int m_actPage = -1;
    int m_maxPage = -1;
};
