#include "media/updates/update_list.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/shared_file.h"
#include "base/text_table.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "db/db_base.h"
#include "import/table_readers.h"

#include <QLocale>

namespace
{
const QString tableName = u"\\update.txt"_s;
const QString separator = u"\t"_s;
constexpr int requiredColumns = 7;
// The last extra column. Former versions read the first two, and leave others as they are.
const QString timeMark = u"ContentTime="_s;
constexpr int timeColumn = 10;
// Behind the captions, where the list no more has the update that was published under the highest number.
const QString publishedMark = u"LastPublished="_s;
const QString lastNumberKey = u"LastUpdateNumber"_s;

TDateTime ReadUpdateDate(const QString &text)
{
    const QLocale locale;
    for (const QString &format : {ShortDateFormat() + u' ' + LongTimeFormat(), ShortDateFormat() + u" hh:mm"_s}) {
        if (const QDateTime time = locale.toDateTime(text, format); time.isValid())
            return ToDateTime(time);
    }
    const QDate date =
        IsCompactDate(text) ? QDate::fromString(text, u"yyyyMMdd"_s) : locale.toDate(text, ShortDateFormat());
    return date.isValid() ? ToDateTime(date) : Now();
}

bool ReadAvailable(const QString &text)
{
    return !text.isEmpty() && u"1JTWXYjtwxy"_s.contains(text[0]);
}

std::unique_ptr<TVakUpdateItem> ReadItem(const QStringList &cells)
{
    auto item = std::make_unique<TVakUpdateItem>();
    item->UpdNr = cells.value(0);
    item->Katalogkennung = cells.value(1);
    item->Datum = ReadUpdateDate(cells.value(2));
    item->Beschreibung = cells.value(3);
    item->Zipdatei = cells.value(4);
    item->Verfuegbar = ReadAvailable(cells.value(5));
    item->Typ = cells.value(6).isEmpty() ? UpdateTypes::data : cells.value(6);
    item->Groesse = cells.value(7);
    item->ExtCols = cells.mid(8);
    for (const QString &cell : item->ExtCols.filter(timeMark)) {
        item->ContentTime = cell.mid(timeMark.size());
        item->ExtCols.removeOne(cell);
    }
    while (!item->ExtCols.isEmpty() && item->ExtCols.last().isEmpty())
        item->ExtCols.removeLast();
    return item;
}

using UpdateItems = std::vector<std::unique_ptr<TVakUpdateItem>>;

// 0 when none is a number.
qint32 FindHighest(const QStringList &numbers)
{
    qint32 highest = 0;
    for (const QString &number : numbers)
        highest = std::max(highest, number.toInt());
    return highest;
}

// The highest number of those that are available, or were: their files are still in the folder.
qint32 FindLastPublished(const UpdateItems &items, const QString &folder)
{
    QStringList numbers;
    for (const auto &item : items) {
        if (item->Verfuegbar || IsExistingFile(folder + u'\\' + item->GetZipFileName()))
            numbers << item->UpdNr;
    }
    return FindHighest(numbers);
}

// Also tells whether the table has all columns. lastPublished rises to the highest number that it knows as such.
UpdateItems ReadTable(const QString &fileName, bool &isComplete, qint32 &lastPublished)
{
    TCVExcel table;
    table.SetAsciiOptions({.Separator = separator, .RemoveQuotes = true});
    table.Open(fileName);
    UpdateItems items;
    QStringList cells;
    table.GetRow(0, table.ColCount(), cells);
    for (const QString &cell : cells.filter(publishedMark))
        lastPublished = std::max(lastPublished, cell.mid(publishedMark.size()).toInt());
    for (int row = 1; row < table.RowCount(); ++row) {
        if (table.GetRow(row, table.ColCount(), cells))
            items.push_back(ReadItem(cells));
    }
    lastPublished = std::max(lastPublished, FindLastPublished(items, UniExtractFileDir(fileName)));
    isComplete = table.RowCount() > 0 && table.ColCount() >= requiredColumns;
    return items;
}

// A cell cannot hold what ends it. Readers take a quotation mark in front for that of a quoted cell.
QString CellText(QString text)
{
    text.replace(u"\r\n"_s, u" "_s);
    for (const QChar mark : {u'\t', u'\r', u'\n'})
        text.replace(mark, u' ');
    return text.startsWith(u'"') ? UniQuotedStr(text, u'"') : text;
}

QStringList RowCells(TVakUpdateItem &item)
{
    QStringList cells{item.UpdNr,        item.Katalogkennung,   DateToCompactText(item.Datum),
                      item.Beschreibung, item.GetZipFileName(), BoolToDigitText(item.Verfuegbar),
                      item.Typ,          item.Groesse};
    cells += item.ExtCols;
    if (!item.ContentTime.isEmpty()) {
        cells.resize(std::max<qsizetype>(cells.size(), timeColumn));
        cells << timeMark + item.ContentTime;
    }
    for (QString &cell : cells)
        cell = CellText(cell);
    return cells;
}

// Other programs expect the ANSI code page; only a text that it cannot hold makes the file one in UTF-16.
QByteArray FileContent(const QString &text)
{
    const QByteArray ansi = TextToAnsi(text);
    if (AnsiToText(ansi) == text)
        return ansi;
    return "\xFF\xFE" + QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
}
} // namespace

QString TVakUpdateItem::GetZipFileName()
{
    static const QHash<QString, QString> prefixes{{UpdateTypes::data, u"update_"_s},
                                                  {UpdateTypes::program, u"progupd_"_s},
                                                  {UpdateTypes::configuration, u"configup_"_s}};
    if (Zipdatei.isEmpty() && prefixes.contains(Typ))
        Zipdatei = prefixes.value(Typ) + UpdNr + u".zip"_s;
    return Zipdatei;
}

bool TVakUpdateItem::IsBuilt() const
{
    return Typ == UpdateTypes::data || Typ == UpdateTypes::program || Typ == UpdateTypes::configuration;
}

qint64 TVakUpdateItem::GetSizeInBytes() const
{
    return TVakUpdates::ParseZipSize(Groesse);
}

// The first extra column has them, the second their sizes.
QStringList GetPackageLanguages(const TVakUpdateItem &update)
{
    return update.Typ == UpdateTypes::data ? update.ExtCols.value(0).split(u',', Qt::SkipEmptyParts) : QStringList();
}

TVakUpdateItem &TVakUpdates::Items(int index) const
{
    if (index < 0 || index >= Count())
        throw EListError(u"List index out of bounds (%1)"_s.arg(index));
    return *m_items[size_t(index)];
}

void TVakUpdates::Delete(int index)
{
    Items(index);
    m_items.erase(m_items.begin() + index);
}

TVakUpdateItem &TVakUpdates::Add(const QStringList &taken)
{
    auto item = std::make_unique<TVakUpdateItem>();
    item->UpdNr = NextUpdNr(taken);
    item->Datum = Now();
    item->Verfuegbar = true;
    return *m_items.emplace_back(std::move(item));
}

TVakUpdateItem &TVakUpdates::Insert(int index)
{
    if (index != Count())
        Items(index);
    return **m_items.insert(m_items.begin() + index, std::make_unique<TVakUpdateItem>());
}

bool TVakUpdates::IsNumberNew(int index, const QStringList &taken) const
{
    return Items(index).UpdNr.toInt() > std::max(m_lastPublished, FindHighest(taken));
}

void TVakUpdates::MakeNewest(int index, const QStringList &taken)
{
    if (IsNumberNew(index, taken))
        return;
    TVakUpdateItem &item = Items(index);
    m_items.insert(m_items.begin() + index++, std::make_unique<TVakUpdateItem>(item));
    if (CanBeInstalled(item))
        item = {.Katalogkennung = item.Katalogkennung, .Datum = Now(), .Typ = item.Typ};
    item.Zipdatei.clear(); // has the former number in its name
    item.Verfuegbar = false;
    Renumber(index, taken);
    Save(); // or somebody else could take the number, and with it the name of the archive
}

void TVakUpdates::Renumber(int index, const QStringList &taken)
{
    Items(index).UpdNr = NextUpdNr(taken);
    std::rotate(m_items.begin() + index, m_items.begin() + index + 1, m_items.end());
}

bool TVakUpdates::CanBeInstalled(TVakUpdateItem &update) const
{
    return update.Verfuegbar && (!update.ContentTime.isEmpty() || GetZipFileSize(update.GetZipFileName()) >= 0);
}

int TVakUpdates::IndexOfUpdNr(const QString &number) const
{
    const auto found = std::ranges::find(m_items, number, [](const auto &item) { return item->UpdNr; });
    return found == m_items.end() ? -1 : int(found - m_items.begin());
}

QString TVakUpdates::NextUpdNr(QStringList taken) const
{
    for (const auto &item : m_items)
        taken << item->UpdNr;
    qint64 last = std::max(m_lastPublished, FindHighest(taken));
    if (last == 0 && !m_items.empty()) // all have names
        last = 9999;
    return QString::number(last + 1).rightJustified(5, u'0');
}

QString TVakUpdates::GetFolder() const
{
    return StripTrailingDelimiters(Folder, true);
}

bool TVakUpdates::Load()
{
    const QString fileName = GetFolder() + tableName;
    bool isComplete = false;
    m_lastPublished = Catalogue ? Catalogue->ReadKeyValue(lastNumberKey).toInt() : 0;
    m_items = IsExistingFile(fileName) ? ReadTable(fileName, isComplete, m_lastPublished) : UpdateItems();
    RememberStored();
    return isComplete;
}

void TVakUpdates::LoadToEdit()
{
    if (!Load() && IsExistingFile(GetFolder() + tableName))
        throw CVException(TranslateWideText(u"!!Updatedatei hat falsches Format!"_s));
}

void TVakUpdates::RememberStored()
{
    m_stored.clear();
    for (const auto &item : m_items)
        m_stored.insert(item->UpdNr, *item);
}

void TVakUpdates::MergeOthersChanges()
{
    const QString fileName = GetFolder() + tableName;
    bool isComplete = false;
    qint32 lastPublished = m_lastPublished;
    UpdateItems others = IsExistingFile(fileName) ? ReadTable(fileName, isComplete, lastPublished) : UpdateItems();
    // Somebody can have published that one since this list was read, and deleted it.
    const qint32 lastGone = lastPublished > FindLastPublished(others, GetFolder()) ? lastPublished : 0;
    QHash<QString, TVakUpdateItem> stored;
    for (const auto &other : others)
        stored.insert(other->UpdNr, *other);
    UpdateItems late; // the new ones whose number others have given meanwhile
    for (auto &item : m_items) {
        const qint32 number = item->UpdNr.toInt();
        const bool isTaken = stored.contains(item->UpdNr) || (number > m_lastPublished && number <= lastGone);
        if (isTaken && !m_stored.contains(item->UpdNr))
            late.push_back(std::move(item));
    }
    std::erase(m_items, nullptr);
    m_lastPublished = lastPublished;
    std::erase_if(m_items, [&](const auto &item) {
        const auto former = m_stored.constFind(item->UpdNr);
        return former != m_stored.cend() && !stored.contains(item->UpdNr) && *item == *former;
    });
    for (auto &other : others) {
        const int index = IndexOfUpdNr(other->UpdNr);
        const auto former = m_stored.constFind(other->UpdNr);
        if (index < 0 && former == m_stored.cend())
            m_items.push_back(std::move(other));
        else if (index >= 0 && former != m_stored.cend() && Items(index) == *former)
            Items(index) = *other;
    }
    for (auto &item : late) {
        item->UpdNr = NextUpdNr();
        if (item->IsBuilt())
            item->Zipdatei.clear(); // has the number in its name
        m_items.push_back(std::move(item));
    }
    m_stored = std::move(stored);
}

void TVakUpdates::Save()
{
    const QString fileName = GetFolder() + tableName;
    UniForceDirectories(GetFolder());
    auto lock = LockWithTimeOut(fileName, FileLock::Exclusive, false);
    MergeOthersChanges();

    QStringList captions = GetUpdateListCaptions(u"EN"_s);
    const qsizetype fixedColumns = captions.size();
    QString text;
    for (const auto &item : m_items) {
        const QStringList cells = RowCells(*item);
        while (captions.size() < cells.size())
            captions << u"ExtCol"_s + QString::number(captions.size() - fixedColumns + 1);
        text += cells.join(separator) + u"\r\n"_s;
    }
    const qint32 lastInList = FindLastPublished(m_items, GetFolder());
    m_lastPublished = std::max(m_lastPublished, lastInList);
    if (m_lastPublished > lastInList)
        captions << publishedMark + QString::number(m_lastPublished);
    ReplaceAtomically(fileName, FileContent(captions.join(separator) + u"\r\n"_s + text));
    RememberStored();
    lock.reset(); // others need not wait for the catalogue, too
    try {
        if (Catalogue && m_lastPublished > Catalogue->ReadKeyValue(lastNumberKey).toInt())
            Catalogue->WriteKeyValue(lastNumberKey, QString::number(m_lastPublished));
    } catch (const std::exception &e) { // whoever may only read can publish all the same
        qWarning("The number of the last update is not noted: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

bool TVakUpdates::HasOstrelEntry() const
{
    return std::ranges::any_of(m_items, [](const auto &item) { return item->Typ == UpdateTypes::sync; });
}

bool TVakUpdates::HasExtraColumns() const
{
    return std::ranges::any_of(m_items, [](const auto &item) { return !item->ExtCols.isEmpty(); });
}

qint64 TVakUpdates::GetZipFileSize(const QString &fileName) const
{
    return QueryFileSize(GetFolder() + u'\\' + fileName);
}

QString TVakUpdates::FormatZipSize(qint64 bytes)
{
    return u"["_s + QString::number(bytes / 1024) + u" KByte]"_s;
}

qint64 TVakUpdates::ParseZipSize(const QString &text)
{
    return text.mid(text.indexOf(u'[') + 1).section(u' ', 0, 0).toLongLong() * 1024;
}

void TVakUpdates::RefreshZipSizes()
{
    for (const auto &item : m_items)
        item->Groesse = FormatZipSize(GetZipFileSize(item->Zipdatei));
}

void TVakUpdates::SetShowZipSize(bool value)
{
    m_showZipSize = value;
    if (value)
        RefreshZipSizes();
}

void TVakUpdates::MarkAvailable(int index)
{
    TVakUpdateItem &item = Items(index);
    const bool wasAvailable = std::exchange(item.Verfuegbar, true);
    if (m_showZipSize || HasExtraColumns() || !wasAvailable)
        Save();
}

QStringList GetUpdateListCaptions(const QString &language)
{
    QStringList captions{u"!!UpdNr"_s,    u"!!Katalogkennung"_s, u"!!Datum"_s, u"!!Beschreibung"_s,
                         u"!!Zipdatei"_s, u"!!verfügbar"_s,      u"!!Typ"_s,   u"!!Größe"_s};
    for (QString &caption : captions)
        caption = TranslateWideText(caption, language);
    return captions;
}

void WriteUpdateList(TVakConfig &config, QStringList &numbers)
{
    SortStringsNatural(numbers);
    ConfigCache cache(config);
    config.Write(Settings::installedUpdates, numbers);
    cache.Finish();
}

bool IsUpdateMarksEnabled(TVakConfig &config)
{
    if (config.Read(userChoosesUpdateMarks) && config.KeyExists(userUpdateMarks.key))
        return config.Read(userUpdateMarks);
    return config.ReadBool(u"PELMAR\\Update\\MitUpdateMarks"_s, false);
}

void RemoveListEntriesByFileName(QStringList &files, std::initializer_list<QString> names)
{
    files.removeIf([&](const QString &file) {
        return std::ranges::find(names, UniExtractFileName(file).toLower()) != names.end();
    });
}
