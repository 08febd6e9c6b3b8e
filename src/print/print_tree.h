#pragma once

#include "print/font_property.h"
#include "print/geometry_properties.h"
#include "print/list_properties.h"
#include "print/print_layout.h"
#include "print/row_filter.h"
#include "print/special_properties.h"

// A print configuration is a tree: sections, in each its page templates, on each its texts, pictures, tables and bands.
// Printing walks through it, see print_run.cpp.

class TPrintPropertyObject : public TPrintConfigBaseObject
{
public:
    // The printers that pages may ask for by name, and the settings file of one; empty when there is none.
    virtual void GetDeviceNames(QStringList &names) const;
    virtual QString WriteDeviceSetupFile(const QString &deviceName) const;

    TPrintPropertyString *Name = nullptr;

protected:
    void CreateProperties() override;
};

// The name of a printer of the configuration.
class TPrintPropertySpecialPrinter : public PrintValueProperty<TPrintPropertySpecialPrinter, QString>
{
public:
    TPrintPropertySpecialPrinter() { EditKind = ByChoice; }
    QString GetClassName() const override { return u"TPrintPropertySpecialPrinter"_s; }
    bool IsDefault() const override { return Value.isEmpty(); }
    void LoadFromConfig(TVakConfig &config, const QString &key) override { Value = config.ReadString(key, Value); }
    void SaveToConfig(TVakConfig &config, const QString &key) const override { config.WriteString(key, Value); }
    QString GetDisplayText() const override;
    QStringList FillChoices() const override; // the first one is none
    void SetChoice(int index) override;
};

// One configuration. Settings, data and engine are given to it before it is used; it owns none of them.
class TPrintConfigBase : public TPrintPropertyObject
{
public:
    void SetConfig(TVakConfig &config) { m_config = &config; }
    void SetDataObject(TPrintDataObjectBase *data);
    void SetEngine(TCVVPEngine *engine) { m_engine = engine; }
    const TPrintPropertySort &GetSort() const { return m_sort; }
    const TPrintPropertyGrouping &GetGrouping() const { return m_grouping; }
    void SetSort(const TPrintPropertySort &sort);
    void SetGrouping(const TPrintPropertyGrouping &grouping);
    void PluginsBeforePrint();
    void PluginsAfterPrint();

    TPrintDataObjectBase *GetDataObject() const override { return m_data; }
    TCVVPEngine *GetEngine() const override { return m_engine; }
    TVakConfig &GetConfig() const override;
    quint8 GetMassSystem() const override;
    bool ActPageIsRight() const override;
    QString GetTypeCaption() const override;
    void GetDeviceNames(QStringList &names) const override;
    QString WriteDeviceSetupFile(const QString &deviceName) const override;
    bool AcceptsChildClass(const QString &registeredName) const override;
    // The whole run. False after an abort, and when nothing was printed.
    bool PrintObject() override;

    // What the kind of configuration offers.
    virtual bool SupportsLanguages() const { return false; }
    virtual int GetMaxPrintLanguages() const { return 0; }
    virtual bool AllowsControlFileFields() const { return false; }
    virtual bool AllowsPartPropertyFields() const { return false; }
    virtual bool GetDataTextOption() const { return false; }
    virtual quint8 GetDataKind() const = 0;
    // Lets the user choose a field, beginning with the current one; empty when none was chosen. fieldTypes is what
    // GetTextDataCode answers for the text that shows it, level its GetInheritedValue.
    virtual QString EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                                      int level) = 0;

    TPrintPropertyMassSystem *MassSystem = nullptr;
    TPrintPropertyFont *Font = nullptr;
    TPrintPropertyOffset *POffset = nullptr;
    TPrintPropertyBoolWithParent *QuerDruck = nullptr;
    TPrintPropertyPageSize *PageSize = nullptr;
    TPrintPropertyBool *Duplex = nullptr;

protected:
    void CreateProperties() override;
    // All pages of the document; false when there is none.
    virtual bool PrintContent() { return TPrintPropertyObject::PrintObject(); }

private:
    bool PrintPages();

    TVakConfig *m_config = nullptr;
    TPrintDataObjectBase *m_data = nullptr;
    TCVVPEngine *m_engine = nullptr;
    TPrintPropertySort m_sort;
    TPrintPropertyGrouping m_grouping;
    std::vector<TPrintPropertyPlugin *> m_pluginProperties;
};

class TPrintPage;

// Prints the children in their order, and after each one the pages among them again that have something left. False
// after an abort.
bool PrintChildPages(TPrintConfigBaseObject &parent);

class TPrintSection : public TPrintPropertyObject
{
public:
    QString GetClassName() const override { return u"TPrintSection"_s; }
    QString GetTypeCaption() const override;
    bool AcceptsChildClass(const QString &registeredName) const override;
    void PageMoved(int fromPage, int toPage) override;
    bool PrintObject() override;

    TPrintPropertyFont *Font = nullptr;
    TPrintPropertyOffset *POffset = nullptr;
    TPrintPropertyPageCounter *PageCounter = nullptr;
    TPrintPropertyMainIndexData *MainIndexData = nullptr;
    TPrintPropertyRowFilter *Filter = nullptr;

    // Of the last run; -1 when nothing was printed.
    int FirstPage = 0;
    int LastPage = 0;

protected:
    void CreateProperties() override;
    virtual bool PrintChildren() { return PrintChildPages(*this); } // false after an abort
};

// A page template.
class TPrintPage : public TPrintPropertyObject
{
public:
    QString GetClassName() const override { return u"TPrintPage"_s; }
    int GetPrintWidth() const; // as it is fed: exchanged for landscape
    int GetPrintHeight() const;
    QPoint GetPageOffset(bool back) const; // of the nearest object that has one
    TPrintPageInfo FillPageInfo() const;

    QString GetTypeCaption() const override;
    bool AcceptsChildClass(const QString &registeredName) const override;
    void PageMoved(int fromPage, int toPage) override;
    void BeginPrintRun() override;
    bool HasPendingOutput() const override;
    bool HasPendingItems() const override;
    bool HasPendingRows() const override;
    void ObjectRemoved(const TPrintConfigBaseObject &object) override;
    void LoadFromConfig(TVakConfig &config, const QString &path) override;
    void LayoutChildren() override;
    bool PrintObject() override;
    void FinishPages() override;

    TPrintPropertyFont *Font = nullptr;
    TPrintPropertyAutoA3Old *AutoA3 = nullptr;
    TPrintPropertyAutoPageSize *AutoPageSize = nullptr;
    TPrintPropertySpecialPrinter *SpecialPrinter = nullptr;
    TPrintPropertyRowFilter *Filter = nullptr;
    TPrintPropertyBool *UseDataState = nullptr;
    TPrintPropertyPageDataFlow *PageDataFlow = nullptr;
    TPrintPropertyBool *OnlyDrawingExists = nullptr;
    TPrintPropertyBool *NotInContentList = nullptr;
    TPrintPropertyBool *NotInPageNumbers = nullptr;
    TPrintPropertyBroschuerendruck *BroschuerenFuellseite = nullptr;
    TPrintPropertyPageAtEnd *PageAtEnd = nullptr;
    TPrintPropertySatz *PrintOnPages = nullptr;
    TPrintPropertyBoolWithParent *QuerDruck = nullptr;
    TPrintPropertyPageSize *PageSize = nullptr;
    TPrintPropertyStkPageType *StkPageType = nullptr;
    TPrintPropertyPageIndexData *PageIndexData = nullptr;
    TPrintPropertyPageNotPrintAsEndPage *NotPrintAsEndPage = nullptr;

    TPrintLayoutManager LayoutManager;
    // The longer side of the largest drawing for the current record; the drawings raise it.
    int MaxDrawingSize = 0;
    // No page takes the table row that is too high for this one: it is printed as far as there is room.
    bool CutsHighRows = false;

protected:
    void CreateProperties() override;

private:
    friend bool PrintPendingPages(TPrintDataObjectBase &data, const std::vector<TPrintPage *> &pages, bool isEnd,
                                  const std::function<bool(TPrintPage &)> &print);
    bool NeedsFillerPage() const;
    bool PrintPageOnce();
    bool IsSkipped();
    void StartPage();
    void SetupEnginePage(int pageIndex);
    void SelectSpecialPrinter();
    bool IsUnwantedEndPage();

    std::vector<int> m_fillerPages;
    PrintDataState m_dataState;
    bool m_suppressed = false;   // its filter failed at the last attempt
    bool m_wasTakenBack = false; // the last attempt gave a page that was unwanted as the last one
    bool m_keepEndPage = false;
};

// Prints pages again while they have something left, always the first of them first. A page that was repeated without
// anything getting further has no room for what is left: it is given up with a message. isEnd: no other page follows
// that could take what these leave; then pages that were taken back as unwanted end pages are printed after all, and
// rows that are higher than any page are cut. print
// does it for one page and says whether something was printed. False after an abort.
bool PrintPendingPages(TPrintDataObjectBase &data, const std::vector<TPrintPage *> &pages, bool isEnd,
                       const std::function<bool(TPrintPage &)> &print = &TPrintPage::PrintObject);
// Tells the user that the object cannot show its data.
void ReportNoRoom(const TPrintConfigBaseObject &object);

// Anything that stands on a page or in a band.
class TPrintPageObject : public TPrintPropertyObject
{
public:
    // Whether filter and side of the sheet let it print; a band decides for what is in it.
    bool ShouldPrint();
    // One pass: docking to the free area, then telling how much of it was used.
    virtual void BeginPlacement();
    virtual void EndPlacement();

    // In tenths of a millimetre from the corner of the page, and from that of the container.
    virtual QRectF GetPrintRect(bool useMaxHeight) const;
    virtual QRectF GetPrintRectRelative() const;
    QRectF GetDesignRect() const;
    QRectF GetDesignRectRelative() const;
    // With the margins of the page's side; here objects are drawn.
    QRectF GetPageClippedPosition() const;
    TPrintLayoutManager *GetParentLayoutManager() const; // null in no page or band
    void ApplyLayout(TPrintLayoutManager &manager) override;

    virtual void PaintLayout(const TPrintPainter &painter) const;
    virtual std::optional<Qt::CursorShape> GetResizeCursor(const TPrintPainter &painter, QPoint point) const;
    // Which corner of the selected object is at the point: 0 none, 1 top left, 2 top right, 3 bottom left, 4 bottom
    // right.
    int HitCorner(const TPrintPainter &painter, QPoint point) const;

    TPrintPropertyPosition *Pos = nullptr;
    TPrintPropertyAlign *Align = nullptr;
    TPrintPropertyRowFilter *Filter = nullptr;
    TPrintPropertySatz *PrintOnPages = nullptr;

    TPrintPosition WorkPosition; // of the current pass

protected:
    void CreateProperties() override;
    void DrawLayoutFrame(const TPrintPainter &painter) const;
    void DrawLayoutCaption(const QString &text, const TPrintPainter &painter) const;
    QRect GetLayoutPixelRect(const TPrintPainter &painter) const;

    bool m_placed = false;
    bool m_filtered = false; // its own filter failed at the last attempt
};

// Page objects that are printed as one block.
class TPrintBand : public TPrintPageObject
{
public:
    QString GetClassName() const override { return u"TPrintBand"_s; }
    QString GetTypeCaption() const override;
    bool AcceptsChildClass(const QString &registeredName) const override;
    bool HasPendingOutput() const override;
    bool HasPendingItems() const override;
    bool HasPendingRows() const override;
    void ResetPrintState() override;
    void RenderObject() override;
    bool PrintObject() override;
    void CalculatePosition() override;
    void LayoutChildren() override;
    QPointF GetContainerRect() const override;
    QPointF GetContainerInnerRect() const override;
    QRectF GetUsedRect() const override;
    QRectF GetUsedRectInner() const override;
    void PaintLayout(const TPrintPainter &painter) const override;
    std::optional<Qt::CursorShape> GetResizeCursor(const TPrintPainter &painter, QPoint point) const override;

    TPrintPropertyFont *Font = nullptr;
    TPrintPropertyBandDataControl *BandDataControl = nullptr;

    void UseWholePage(); // whatever its greatest height is

    TPrintLayoutManager LayoutManager;
    // Whether it was printed before, and now only goes on with texts that had no room.
    bool OnlyGoesOn = false;

protected:
    void CreateProperties() override;
    bool IsWanted();                              // for the data
    bool WasPrinted() const { return m_printed; } // on the current page, where there was room

private:
    // How high it may get; nothing when there is not enough room.
    std::optional<double> GetHeightLimit(double height);
    bool WasPrintedBefore() const; // on a former page

    bool m_pendingAtListEnd = false; // it waits for a page with enough room
    bool m_printed = false;          // on the current page
    int m_firstPage = -1;            // of those on which it was printed in this list
};

// Printers that pages ask for by name: at most one list in a configuration, at most one device of each kind in it.
class TPrintDeviceObject : public TPrintPropertyObject
{
};

// One printer with its settings.
class TPrintDevSetup : public TPrintDeviceObject
{
public:
    QString GetClassName() const override { return u"TPrintDevSetup"_s; }
    virtual QString GetSetupName() const { return Setup->Value.PrinterName; }
    QString GetTypeCaption() const override;

    TPrintPropertySetup *Setup = nullptr;

protected:
    void CreateProperties() override;
};

class TPrintDeviceList : public TPrintPropertyObject
{
public:
    QString GetClassName() const override { return u"TPrintDeviceList"_s; }
    QString GetTypeCaption() const override { return u"!!Ausgabegeräte"_s; }
    bool AcceptsChildClass(const QString &registeredName) const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override;
    void GetDeviceNames(QStringList &names) const override;
    QString WriteDeviceSetupFile(const QString &deviceName) const override;

protected:
    void CreateProperties() override;
};

class TPrintPaperDevice : public TPrintPropertyObject
{
public:
    QString GetClassName() const override { return u"TPrintPaperDevice"_s; }
    QString GetTypeCaption() const override { return u"!!Papier-Drucker"_s; }
    bool AcceptsChildClass(const QString &registeredName) const override;
    bool CanAddTo(const TPrintConfigBaseObject &target) const override; // also for the kind below
    void GetDeviceNames(QStringList &names) const override;
    QString WriteDeviceSetupFile(const QString &deviceName) const override;

protected:
    void CreateProperties() override;
};

class TPrintPDFDevice : public TPrintPaperDevice
{
public:
    QString GetClassName() const override { return u"TPrintPDFDevice"_s; }
    QString GetTypeCaption() const override { return u"!!PDF-Drucker"_s; }
};

// All configurations of a catalogue, below "PRINT", by their upper-case names.
class TPrintConfigList : public TPrintConfigBaseObject
{
public:
    QString GetClassName() const override { return u"TPrintConfigList"_s; }
    // Layouts for catalogues: those for orders have other data.
    bool CanHoldClass(const QString &registeredName) const override;
    int GetConfigCount() const;
    TPrintConfigBase &GetConfigItem(int index) const;
    TPrintConfigBase *FindConfig(const QString &name) const; // the exact name; null when there is none
    void SortByName();
    void LoadList(TVakConfig &config); // which lives longer than this list
    // The stored configurations are the old ones or the new ones, also after a failure in the middle.
    void SaveList(TVakConfig &config);
    // For editors: only the configurations that were changed here since the loading are exchanged, so that what others
    // have saved meanwhile stays. Of one that they have changed, too, both versions are kept.
    void LoadToEdit(TVakConfig &config);
    void SaveEdits(TVakConfig &config);
    TVakConfig &GetConfig() const override { return m_config ? *m_config : TPrintConfigBaseObject::GetConfig(); }

private:
    TVakConfig *m_config = nullptr;
    std::unique_ptr<TPrintConfigBaseObject> m_loaded;     // the list as it was loaded to be edited
    std::vector<const TPrintConfigBaseObject *> m_edited; // what its children have become
};

// Configuration itself, or the one above it; null when there is none.
TPrintConfigBase *GetPrintConfigBase(TPrintConfigBaseObject &object);
// Gives the fields of a filter their current values.
void ResolveFilterFields(TPrintDataObjectBase &data, TPrintPropertyRowFilter &filter);

// Printer settings as text, as configurations keep them. Empty for a missing file; nothing is written for an empty
// text.
QString ReadFileBase64(const QString &fileName);
void WriteBase64File(const QString &text, const QString &fileName);

// All classes of this folder that can be stored; for the start of the program.
void RegisterPrintClasses();
