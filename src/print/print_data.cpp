#include "print/print_data.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/translation.h"
#include "db/catalogue_db.h"
#include "db/plugin_hooks.h"
#include "print/data_text.h"
#include "print/page_engine.h"

const std::vector<TPrintFieldFunction> PrintFieldFunctions = {
    {u"Page"_s, u"!!Seitennummer"_s},
    {u"AllPages"_s, u"!!Gesamtseiten"_s},
    {u"Date"_s, u"!!Datum"_s},
    {u"DateDay"_s, u"!!Datum (Tag)"_s},
    {u"DateDay2Digits"_s, u"!!Datum (Tag, Zweistellig)"_s},
    {u"DateMonth"_s, u"!!Datum (Monat)"_s},
    {u"DateMonth2Digits"_s, u"!!Datum (Monat, Zweistellig)"_s},
    {u"DateYear"_s, u"!!Datum (Jahr)"_s},
    {u"DateYearShort"_s, u"!!Datum (Jahr zweistellig)"_s},
    {u"Time"_s, u"!!Uhrzeit"_s},
    {u"Chapters"_s, u"!!Kapitelnummern"_s},
    {u"CD_Kennung"_s, u"!!Katalogkennung"_s},
    {u"CD_KennungLang"_s, u"!!CD/DVD Kennung (lang)"_s},
    {u"Hirarchy"_s, u"!!Hierarchieebene"_s, 1, TPrintFieldFunction::ForFilters}};

QString PageNumberInStyle(int number, quint8 style)
{
    switch (style) {
    case 1:
    case 2:
        return IntToColumnName(number, style == 2);
    case 3:
    case 4:
        return IntToRomanText(number, style == 4);
    }
    return QString::number(number);
}

QString GetPrintFunctionCaption(const QString &name)
{
    const auto function = std::ranges::find(PrintFieldFunctions, name, &TPrintFieldFunction::Name);
    return function == PrintFieldFunctions.end() ? QString() : TranslateText(function->Caption);
}

bool SplitBracketedFieldName(const QString &text, QString &table, QString &field)
{
    const auto isBracketed = [](const QString &name) {
        return name.size() > 2 && name.startsWith(u'[') && name.endsWith(u']');
    };
    const qsizetype point = text.indexOf(u'.');
    const QString first = text.left(point);
    const QString second = text.mid(point + 1);
    if (point < 0 || !isBracketed(first) || !isBracketed(second))
        return false;
    table = first.sliced(1, first.size() - 2);
    field = second.sliced(1, second.size() - 2);
    return true;
}

TPrintDataObjectBase::TPrintDataObjectBase(const PrintServices &services) : m_services(services) {}

TPrintDataObjectBase::~TPrintDataObjectBase()
{
    if (m_services.plugins)
        m_services.plugins->PrintDataDestroyed();
    DeleteTempFiles();
}

TVakDbs &TPrintDataObjectBase::GetDbs() const
{
    if (!m_services.dbs)
        throw CVException(u"Kann kein gültiges VakDbs-Object ermitteln"_s);
    return *m_services.dbs;
}

TVisObject &TPrintDataObjectBase::GetVisObject() const
{
    if (!m_services.visObject)
        throw CVException(u"Kann kein gültiges VisObject-Object ermitteln"_s);
    return *m_services.visObject;
}

QString TPrintDataObjectBase::GetViewerLanguage()
{
    return GetDbs().GetConfig().GetViewerLanguage();
}

std::unique_ptr<TPrintDataObjectDataStateObject> TPrintDataObjectBase::CreateDataState()
{
    return std::make_unique<TPrintDataObjectDataStateObject>();
}

void TPrintDataObjectBase::DeleteTempFiles()
{
    for (const QString &fileName : std::exchange(m_tempFiles, {}))
        UniDeleteFile(fileName);
}

void TPrintDataObjectBase::SetProgress(const QString &text, int position, int count)
{
    // Each step begins at 0 again, so that only a text in between leaves the bar where it is.
    if (std::exchange(m_progressCount, count) != count)
        m_report->Step(text, count);
    m_report->Position(position, [&] { return text; });
}

void TPrintDataObjectBase::SetStatusText(const QString &text)
{
    m_progressCount = 0;
    m_report->Step(text);
}

void TPrintDataObjectBase::SetActPage(int index)
{
    m_actPage = index;
    m_maxPage = std::max(m_maxPage, index);
}

void TPrintDataObjectBase::SelectEnginePage(int index, TCVVPEngine &engine) const
{
    engine.CurrentPage = index + 1;
}

void TPrintDataObjectBase::AddPageCounter(quint8 style, bool restart, int firstNumber)
{
    const int start = m_actPage + 1;
    const auto place = std::ranges::lower_bound(m_pageCounters, start, {}, &TPageCntInfoObject::StartPage);
    if (place != m_pageCounters.end() && place->StartPage == start)
        *place = {start, style, place->Restart || restart, firstNumber};
    else
        m_pageCounters.insert(place, {start, style, restart, firstNumber});
}

int TPrintDataObjectBase::CountNumberedPages(int last, int first) const
{
    if (last < first)
        return 0;
    const auto uncounted = std::distance(m_uncountedPages.lower_bound(first), m_uncountedPages.upper_bound(last));
    return last - first + 1 - int(uncounted);
}

TPrintDataObjectBase::PageCounting TPrintDataObjectBase::GetPageCounting(int index) const
{
    int start = 0;
    int end = m_maxPage;
    PageCounting counting{.number = 0, .total = 0, .firstNumber = 1, .style = 0};
    for (const TPageCntInfoObject &counter : m_pageCounters) {
        if (counter.StartPage > index) {
            if (counter.Restart) {
                end = counter.StartPage - 1;
                break;
            }
            continue;
        }
        counting.firstNumber = counter.FirstNumber;
        counting.style = counter.Style;
        if (counter.Restart)
            start = counter.StartPage;
    }
    counting.number = CountNumberedPages(index, start);
    counting.total = CountNumberedPages(end, start);
    return counting;
}

QString TPrintDataObjectBase::GetPageNumberText(int index) const
{
    const PageCounting counting = GetPageCounting(index);
    return PageNumberInStyle(counting.number + counting.firstNumber - 1, counting.style);
}

QString TPrintDataObjectBase::GetPageCountText(int index) const
{
    const PageCounting counting = GetPageCounting(index);
    return PageNumberInStyle(counting.total + counting.firstNumber - 1, counting.style);
}

void TPrintDataObjectBase::FillPageNumberFields(const std::vector<TPrintPropertyTextDataField *> &fields,
                                                int index) const
{
    for (TPrintPropertyTextDataField *field : fields) {
        if (field->IsPageNumber())
            field->DataValue.SetText(field->Value == "Page"_L1 ? GetPageNumberText(index) : GetPageCountText(index));
    }
}

void TPrintDataObjectBase::DeletePages(int first, int last, bool keepPageInfos, TCVVPEngine &engine)
{
    engine.DeletePages(first, last);
    m_maxPage = std::min(m_maxPage, engine.GetPageCount() - 1);
    m_actPage = std::min(m_actPage, m_maxPage);
    const auto isDeleted = [&](int page) { return page >= first && page <= last; };
    if (!keepPageInfos)
        std::erase_if(m_pageInfos, [&](const TPrintPageInfo &info) { return isDeleted(info.Page); });
    std::erase_if(m_afterPrintObjects, [&](const auto &object) { return isDeleted(object->Page); });
    std::erase_if(m_uncountedPages, isDeleted);
    // A range that began on a deleted page waits for the next page; else its section would lose its numbers.
    std::optional<TPageCntInfoObject> waiting;
    std::erase_if(m_pageCounters, [&](const TPageCntInfoObject &counter) {
        if (!isDeleted(counter.StartPage))
            return false;
        const bool restart = counter.Restart || (waiting && waiting->Restart);
        waiting = counter;
        waiting->Restart = restart;
        return true;
    });
    if (!waiting)
        return;
    waiting->StartPage = m_actPage + 1;
    const auto place = std::ranges::lower_bound(m_pageCounters, waiting->StartPage, {}, &TPageCntInfoObject::StartPage);
    if (place == m_pageCounters.end() || place->StartPage != waiting->StartPage)
        m_pageCounters.insert(place, *waiting);
}

void TPrintDataObjectBase::MovePage(int from, int to, TCVVPEngine &engine)
{
    engine.MovePage(from, to);
    for (TPrintPageInfo &info : m_pageInfos)
        info.Page = MovedPageIndex(info.Page, from, to);
    if (PrintConfig)
        PrintConfig->PageMoved(from, to);
    for (const auto &object : m_afterPrintObjects)
        object->PageMoved(from, to);
    // The range that begins on the moved page begins with the page that follows it.
    for (TPageCntInfoObject &counter : m_pageCounters)
        counter.StartPage = counter.StartPage == from && from < to ? from : MovedPageIndex(counter.StartPage, from, to);
    std::ranges::stable_sort(m_pageCounters, {}, &TPageCntInfoObject::StartPage);
    std::set<int> uncounted;
    for (const int page : m_uncountedPages)
        uncounted.insert(MovedPageIndex(page, from, to));
    m_uncountedPages = std::move(uncounted);
    for (int page = 1; page <= engine.GetPageCount(); ++page) {
        if (TPageAtEndObject *marker = engine.GetPageAtEndObject(page))
            marker->PageIndex = MovedPageIndex(marker->PageIndex, from, to);
    }
}

void TPrintDataObjectBase::AddAfterPrintObject(std::unique_ptr<TAfterPrintObject> object)
{
    m_afterPrintObjects.push_back(std::move(object));
}

void TPrintDataObjectBase::RunAfterPrintObjects(TPrintConfigBaseObject &config, TCVVPEngine &engine)
{
    config.FinishPages();
    const auto objects = std::exchange(m_afterPrintObjects, {});
    const QString text = TranslateText(u"!!Seitenzahlen werden eingefügt"_s);
    for (size_t i = 0; i < objects.size(); ++i) {
        SetProgress(text, int(i), int(objects.size()));
        if (CheckAbort())
            return;
        objects[i]->Execute(config, engine);
    }
}

void TPrintDataObjectBase::AddPageInfo(const TPrintPageInfo &info)
{
    bool known = false;
    for (TPrintPageInfo &other : m_pageInfos) {
        if (other.Page == info.Page) {
            other = info;
            known = true;
        }
    }
    if (known)
        return;
    m_pageInfos.push_back(info);
    if (OnPageInfoAdded)
        OnPageInfoAdded();
}

void TPrintDataObjectBase::FillPageNumbers(int index)
{
    for (TPrintPageInfo &info : m_pageInfos) {
        if (info.Page != index)
            continue;
        for (TPrintPageInfoField &field : info.Fields) {
            if (field.IsPageNumber)
                field.Value.SetText(GetPageNumberText(index));
            else if (field.IsPageCount)
                field.Value.SetText(GetPageCountText(index));
        }
    }
}
