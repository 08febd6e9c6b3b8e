/*
 * Turns a typed machine number into a module and its node in the navigation structure, and
 * prepares a record filter for a serial number. FindMachine checks the length, looks the series up
 * and hands its module to FindStructureNode, which takes a row of STRUKT for it and, while records
 * are filtered, climbs towards a start node with FindWayToStart. A failed search comes back as a
 * MachineTarget with isFound false, usually with a text in problem. The functions for the filter
 * do not depend on the search.
 */
#include "serialstart/machine_search.h"

#include "base/translation.h"
#include "db/read_ahead.h"
#include "db/record_filter.h"

namespace
{
// Open means that a visible way reaches the top, Hidden that the filter took away all rows of some
// node on the way, Circular that the climb ran out of new nodes without either.
enum class WayToStart { Open, Hidden, Circular };

// Goes up from node to node; rows of STRUKT lie in S_KNOTEN and open S_VKNOTEN.
WayToStart FindWayToStart(TVakDbs &database, const VersionedKey &from)
{
    const QList<VersionedKey> startNodes = ReadStrukturRootNodes(database.GetConfig());
    // Nodes enter the queue once, which ends the climb in a circle: if A lies in B and B in A, the
    // climb from A queues B, meets A again and runs dry.
    QSet<VersionedKey> visited = {from};
    QList<VersionedKey> waiting = {from};
    bool hidden = false;
    while (!waiting.isEmpty()) {
        const VersionedKey node = waiting.takeFirst();
        TVakRecords rows;
        database.GetRecords(rows, u"STRUKT"_s, {u"S_VKNOTEN"_s, u"S_VVER"_s}, node.Values());
        // Counted before the filter is applied, because no rows at all means that nothing lies
        // above the node, while none left after filtering means that it is hidden. Such a top
        // counts even when it is not among the start nodes.
        if (rows.Count() == 0)
            return WayToStart::Open;
        ApplyDisplayFilter(database, u"STRUKT"_s, rows);
        if (rows.Count() == 0) {
            hidden = true;
            // Only this branch ends here; another one in the queue may still be open.
            continue;
        }
        // Tested after the filter, so a start node whose own rows are all hidden is no open way.
        if (startNodes.contains(node))
            return WayToStart::Open;
        for (const TVakRecord &row : rows) {
            const VersionedKey above = row.GetKey(u"S_KNOTEN"_s, u"S_VER"_s);
            if (!visited.contains(above)) {
                visited.insert(above);
                waiting << above;
            }
        }
    }
    return hidden ? WayToStart::Hidden : WayToStart::Circular;
}

QString HiddenText(const QString &module)
{
    return WideFormatText(TranslateWideText(u"!!%s ist durch den eingestellten Filter ausgeblendet."_s), {module});
}

// Some of the series that can be opened and whose module fits the mask, as people type them.
QStringList ReadSeries(TVakDbs &database, const QString &moduleMask)
{
    QStringList series;
    for (const int enough : {50, 0}) { // all only where none of the first can be opened: people go on typing
        TVakRecords products;
        database.GetRecordsMax(products, u"U_PRODUCTS"_s, {u"P_MODNO"_s}, {moduleMask}, enough);
        ApplyDisplayFilter(database, u"U_PRODUCTS"_s, products);
        ReadAhead::Run(database, [&] {
            // Every run of this body starts from an empty list instead of adding to what an
            // earlier one found.
            series.clear();
            for (const TVakRecord &product : products) {
                const VersionedKey module = product.GetKey(u"P_MODNO"_s, u"P_MODVER"_s);
                if (FindStructureNode(database, module).isFound) // media with some of the machines name all of them
                    series << QString(module.number).remove(u'.');
            }
        });
        if (!series.isEmpty())
            break;
    }
    // Versions of one module give the same text, since only the number is kept. They are removed
    // before the cut, so that they do not take up several of the eight places.
    series.removeDuplicates();
    series.sort();
    return series.mid(0, 8); // people read no more
}

// With the series that people can have meant: those that begin alike, or else any.
QString UnknownSeriesText(TVakDbs &database, const QString &series)
{
    const QString text =
        WideFormatText(TranslateWideText(u"!!Die Baureihe %s gibt es in diesem Katalog nicht."_s), {series});
    const QStringList similar = ReadSeries(database, UpperCaseText(series.first(2)) + u".??"_s);
    if (!similar.isEmpty())
        return text + u' ' + WideFormatText(TranslateWideText(u"!!Ähnliche Baureihen: %s"_s), {similar.join(u", "_s)});
    const QStringList known = ReadSeries(database, u"??.??"_s);
    if (known.isEmpty())
        return text;
    return text + u' ' + WideFormatText(TranslateWideText(u"!!Vorhandene Baureihen: %s"_s), {known.join(u", "_s)});
}
} // namespace

MachineTarget FindStructureNode(TVakDbs &database, const VersionedKey &module)
{
    MachineTarget target{.module = module};
    // An empty module is not found, and problem stays empty too.
    if (module.IsEmpty())
        return target;
    TVakRecords rows;
    database.GetRecords(rows, u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s}, module.Values());
    if (rows.Count() == 0) {
        // A catalogue that begins with its parts list needs no node on the way to a machine.
        const bool needsNode = HasStrukturRootNodes(database.GetConfig());
        target.isFound = !needsNode && database.BaugruppeExists(module);
        if (!target.isFound)
            target.problem = WideFormatText(
                TranslateWideText(needsNode ? u"!!%s hat keinen Startknoten in der Navigationsstruktur des Katalogs."_s
                                            : u"!!Die Baureihe %s gibt es in diesem Katalog nicht."_s),
                {module.number});
        return target;
    }
    const bool isFiltering = database.GetFilter().IsFiltering();
    ApplyDisplayFilter(database, u"STRUKT"_s, rows);
    // Set in advance for the case that the filter leaves no row or every way is hidden. A circular
    // way replaces it, and a hidden one found later does not bring it back.
    target.problem = HiddenText(module.number);
    for (const TVakRecord &row : rows) {
        const VersionedKey node = row.GetKey(u"S_KNOTEN"_s, u"S_VER"_s);
        // The climb queries the database for each node it visits, so without a filter the node of
        // the first row is taken at once.
        const WayToStart way = isFiltering ? FindWayToStart(database, node) : WayToStart::Open;
        if (way == WayToStart::Open)
            return {.isFound = true, .node = node, .module = module};
        if (way == WayToStart::Circular) {
            target.problem = WideFormatText(
                TranslateWideText(u"!!Die Navigationsstruktur des Katalogs ist fehlerhaft: Der Weg von %s zum "
                                  "Startknoten führt im Kreis."_s),
                {module.number});
        }
    }
    return target;
}

QString MakeMachineNumber(const QString &series, const QString &serialNumber)
{
    // 345 becomes 0345. Longer numbers are not cut: XY12 and 12345 give nine characters, which
    // FindMachine refuses by their length.
    return series + serialNumber.rightJustified(4, u'0');
}

MachineTarget FindMachine(TVakDbs &database, const QString &machineNumber)
{
    if (machineNumber.size() != 8) {
        const QStringList known = ReadSeries(database, u"??.??"_s);
        // The example in the message is a series of this catalogue where there is one, so that
        // people can try it.
        return {.problem = WideFormatText(TranslateWideText(u"!!Die Baureihe hat vier Zeichen, die Seriennummer "
                                                            "höchstens vier Ziffern, zum Beispiel %s und 345."_s),
                                          {known.isEmpty() ? u"XY12"_s : known.first()})};
    }
    // XY120345 gives XY.12, the form of the module numbers. The last four characters take no part
    // in the search.
    const QString typed = machineNumber.first(2) + u'.' + machineNumber.sliced(2, 2);
    // The spelling as typed goes first, so that a module with small letters in its number can be
    // found as well.
    for (const QString &number : {typed, UpperCaseText(typed)}) {
        const VersionedKey module = {number};
        TVakRecord product;
        const bool isProduct =
            database.GetRecord(product, u"U_PRODUCTS"_s, {u"P_MODNO"_s, u"P_MODVER"_s}, module.Values());
        // A hidden product ends the search: the series exists, so a text about an unknown one
        // would mislead.
        if (isProduct && !PassesDisplayFilter(database, u"U_PRODUCTS"_s, product))
            return {.problem = HiddenText(number)};
        // A module without a row in U_PRODUCTS is accepted when it exists as a Baugruppe.
        if (isProduct || database.BaugruppeExists(module))
            return FindStructureNode(database, module);
    }
    return {.problem = UnknownSeriesText(database, machineNumber.first(4))};
}

bool IsSerialNumber(const TVakFilterTyp &criterion)
{
    // One of the two fields at either end of one item is enough.
    const auto isRange = [](const TVakFilterItem &item) {
        const auto isLimit = [](const QString &field) { return field == "K_SERIEVON"_L1 || field == "K_SERIEBIS"_L1; };
        return isLimit(item.Von) || isLimit(item.Bis);
    };
    return std::any_of(criterion.Filteritems.begin(), criterion.Filteritems.end(), isRange);
}

void ApplySerialNumber(TVakFilter &filter, const QString &serialNumber)
{
    if (serialNumber.isEmpty())
        return;
    for (int i = 0; i < filter.Count(); ++i) {
        TVakFilterTyp &criterion = filter.GetFilterTyp(i);
        if (IsSerialNumber(criterion)) {
            // Replaces all earlier values of the criterion, and the next line switches it on even
            // if it was off.
            criterion.FilterValue = {serialNumber};
            criterion.FilterAktiv = true;
        }
    }
}

QStringList FindMissingFilterFields(TVakConfig &config, const TVakFilter &filter)
{
    const auto description = config.GetDataBaseDescription();
    QStringList missing;
    for (int i = 0; i < filter.Count(); ++i) {
        const TVakFilterTyp &criterion = filter.GetFilterTyp(i);
        if (!criterion.FilterAktiv)
            continue;
        for (const TVakFilterItem &item : criterion.Filteritems) {
            for (const QString &field : {item.Von, item.Bis}) {
                // An item may have only one of its two limits, so an empty field name is not
                // missing.
                if (!field.isEmpty() && !description->FindField(item.Tabelle, field))
                    missing << item.Tabelle + u'.' + field;
            }
        }
    }
    // Several criteria can test the same field; it is named once.
    missing.removeDuplicates();
    return missing;
}
