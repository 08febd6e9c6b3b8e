/*
 * Makes a catalogue with about a million rows in parts lists out of the sample catalogue, and
 * keeps it on disk for later runs. Rows takes one sample row for each kind of entry and writes
 * many like it, with only the given fields changed. The steps share a numbering scheme: the names
 * made from the levels and the seven-digit part numbers appear as parts, in the parts lists and as
 * machines, so they have to change together. LargeDatabase runs the steps if the folder isn't
 * there yet, and the constructor of LargeCatalogue passes that folder on.
 */
#include "large_catalogue.h"

#include "support/java_test.h"

#include <filesystem>

namespace
{
// Like the tables below, made before main starts. A LargeCatalogue must therefore not be a static
// object of another file, which could be made earlier.
const QString projectFile = u"catalogue.cvk"_s;
constexpr int partCount = 200'000;
constexpr int groupCount = 20;

// The machines and, below them, the assemblies. Those of one level lie in parts lists of the level above.
struct Level {
    QString name;
    int count;
    int assemblies; // in each parts list
    int parts;
};
// The assemblies of one level have to fill at least the count of the next, or some would lie in no
// list: 2,000 machines with 12 each give 24,000 places for 4,000 assemblies, so each is used six
// times. The last level must have none, as nothing lies below it.
const Level levels[] = {{u"M"_s, 2000, 12, 0}, {u"A"_s, 4000, 6, 14}, {u"B"_s, 12'000, 3, 17}, {u"C"_s, 32'000, 0, 20}};

const std::pair<QString, QString> partNames[] = {{u"Sechskantschraube"_s, u"Hexagon screw"_s},
                                                 {u"Dichtring"_s, u"Sealing ring"_s},
                                                 {u"Kugellager"_s, u"Ball bearing"_s},
                                                 {u"Filtereinsatz"_s, u"Filter element"_s},
                                                 {u"Schlauch"_s, u"Hose"_s},
                                                 {u"Druckfeder"_s, u"Spring"_s},
                                                 {u"Ventil"_s, u"Valve"_s},
                                                 {u"Halter"_s, u"Bracket"_s},
                                                 {u"Welle"_s, u"Shaft"_s},
                                                 {u"Kabelbaum"_s, u"Wiring harness"_s}};

// Pads with zeros but never cuts: M, 7 and 4 digits give M0007, while C, 12345 and 4 digits give
// C12345.
QString Numbered(const QString &name, int number, int digits)
{
    return name + QString::number(number).rightJustified(digits, u'0');
}

// New rows that are like one of the sample but for some fields.
class Rows
{
public:
    Rows(TVakDbsBase &database, const QString &table, const TVakRecord &like, const QStringList &fields)
        : m_database(database), m_table(table), m_fields(fields)
    {
        // Replaces the few fields of the search by the complete row of the sample, whose other
        // values all new rows inherit.
        if (!database.GetRecord(m_like, table, like.Names(), like.Values()))
            throw CVException(u"The sample has no such row: "_s + like.GetAsText());
        // The positions are looked up once here, as Add runs for a million rows.
        for (const QString &field : fields)
            m_places << m_like.IndexOfField(field);
    }

    // Values come in the order of the fields given to the constructor. Fewer values leave the
    // remaining fields as they are in the sample; more would reach past the list of places.
    void Add(const QStringList &values)
    {
        TVakRecord row = m_like;
        for (qsizetype i = 0; i < values.size(); ++i)
            row.SetValueAt(m_places.at(i), values.at(i));
        m_rows.Add(row);
        // Keeps memory bounded. What is left below this number is not written by itself, so each
        // user has to call Write at the end.
        if (m_rows.Count() == 50'000)
            Write();
    }
    void Write()
    {
        m_database.InsertRecords(m_table, m_rows, nullptr);
        m_rows.Clear();
    }

private:
    TVakDbsBase &m_database;
    const QString m_table;
    const QStringList m_fields;
    TVakRecord m_like;
    QList<int> m_places;
    TVakRecords m_rows;
};

void AddParts(TVakDbsBase &database)
{
    Rows parts(database, u"MAT"_s, {{u"M_MATNR"_s, u"1010300"_s}}, {u"M_MATNR"_s, u"M_BESTNR"_s, u"M_TEXTNR"_s});
    Rows texts(database, u"SPRACHE"_s, {{u"S_FELD"_s, u"MAT.M_TEXTNR"_s}, {u"S_SPRACH"_s, u"DE"_s}},
               {u"S_TEXTNR"_s, u"S_SPRACH"_s, u"S_BENENN"_s});
    // The part number also serves as the number of its text, which ties the MAT row to its German
    // and English rows in SPRACHE.
    const auto add = [&](const QString &number, const QString &german, const QString &english) {
        parts.Add({number, number, number});
        texts.Add({number, u"DE"_s, german});
        texts.Add({number, u"EN"_s, english});
    };
    for (int i = 0; i < partCount; ++i) {
        const auto &[german, english] = partNames[i % std::size(partNames)];
        // Ten parts in a row share a size and differ in name: part 0000123 becomes "Filtereinsatz
        // 12".
        const QString size = u' ' + QString::number(i / 10);
        add(Numbered({}, i, 7), german + size, english + size);
    }
    // Assemblies and machines need a part of their own too, since the parts lists enter them with
    // their name as K_MATNR.
    for (const Level &level : levels) {
        for (int i = 0; i < level.count; ++i) {
            const QString number = QString::number(i);
            add(Numbered(level.name, i, 4), u"Baugruppe "_s + level.name + number,
                u"Assembly "_s + level.name + number);
        }
    }
    parts.Write();
    texts.Write();
}

void AddAssemblies(TVakDbsBase &database)
{
    const QString table = u"KATALOG"_s;
    const QStringList fields = {u"K_VARI"_s, u"K_LFDNR"_s, u"K_SEQNR"_s,    u"K_POS"_s,
                                u"K_SACH"_s, u"K_MATNR"_s, u"K_SERIEVON"_s, u"K_SERIEBIS"_s};
    // The row in which an assembly names itself, with the same value in K_VARI and K_SACH. Each
    // list gets one.
    Rows heads(database, table, {{u"K_VARI"_s, u"HY-110"_s}, {u"K_SACH"_s, u"HY-110"_s}},
               {fields[0], fields[4], fields[5]});
    Rows assemblies(database, table, {{u"K_VARI"_s, u"HY-100"_s}, {u"K_SACH"_s, u"HY-110"_s}}, fields);
    Rows parts(database, table, {{u"K_VARI"_s, u"HY-110"_s}, {u"K_POS"_s, u"1"_s}}, fields);
    const auto add = [](Rows &rows, const QString &vari, int position, const QString &sach, const QString &matNr) {
        const QString number = QString::number(position);
        // Every tenth entry fits a part of the machines only.
        const bool limited = position % 10 == 9;
        rows.Add({vari, Numbered({}, position, 5), number, number, sach, matNr, limited ? u"1"_s : QString(),
                  limited ? u"299"_s : QString()});
    };
    // Runs on through all levels. The 900,000 places for parts go round the 200,000 parts four and
    // a half times, so each part is used four or five times.
    int nextPart = 0;
    for (size_t depth = 0; depth < std::size(levels); ++depth) {
        const Level &level = levels[depth];
        // Runs on from list to list and starts again at the count of the level below: A0000 takes
        // B0000 to B0005, A0001 goes on with B0006, and A2000 is back at B0000.
        int nextAssembly = 0;
        for (int i = 0; i < level.count; ++i) {
            const QString vari = Numbered(level.name, i, 4);
            heads.Add({vari, vari, vari});
            // Only the machines lie in the list LT. AddMachines uses the same numbers from 1000
            // for their nodes, so the two must stay in step.
            if (depth == 0)
                add(assemblies, u"LT"_s, 1000 + i, vari, vari);
            for (int position = 1; position <= level.assemblies + level.parts; ++position) {
                if (position <= level.assemblies) {
                    // Within the array only because the last level has no assemblies and doesn't
                    // get here.
                    const Level &below = levels[depth + 1];
                    const QString child = Numbered(below.name, nextAssembly++ % below.count, 4);
                    add(assemblies, vari, position, child, child);
                } else {
                    // An empty K_SACH marks an entry without a parts list of its own.
                    add(parts, vari, position, {}, Numbered({}, nextPart++ % partCount, 7));
                }
            }
        }
    }
    for (Rows *rows : {&heads, &assemblies, &parts})
        rows->Write();
}

void AddMachines(TVakDbsBase &database)
{
    Rows groups(database, u"U_PRODUCTS"_s, {{u"P_KEY"_s, u"RADLADER"_s}}, {u"P_PARID"_s, u"P_KEYID"_s, u"P_KEY"_s});
    Rows products(database, u"U_PRODUCTS"_s, {{u"P_KEY"_s, u"RL.40"_s}},
                  {u"P_PARID"_s, u"P_KEYID"_s, u"P_KEY"_s, u"P_MODNO"_s});
    Rows productTexts(database, u"U_PRODTEXT"_s, {{u"P_KEY"_s, u"RL.40"_s}}, {u"P_KEY"_s, u"P_TEXT"_s});
    Rows texts(database, u"SPRACHE"_s, {{u"S_FELD"_s, u"U_PRODTEXT.P_TEXT"_s}, {u"S_SPRACH"_s, u"DE"_s}},
               {u"S_TEXTNR"_s, u"S_BENENN"_s});
    Rows serials(database, u"U_SERNO"_s, {{u"U_MODNO"_s, u"RL.40"_s}}, {u"U_SERNO"_s, u"U_MODNO"_s});
    Rows nodes(database, u"STRUKT"_s, {{u"S_KNOTEN"_s, u"LT"_s}, {u"S_VKNOTEN"_s, u"RL.40"_s}},
               {u"S_LFDNR"_s, u"S_VKNOTEN"_s});
    Rows starts(database, u"STRUKT"_s, {{u"S_KNOTEN"_s, u"RL.40"_s}, {u"S_TYP"_s, u"K"_s}},
                {u"S_KNOTEN"_s, u"S_KVARI"_s});
    // The key doubles as the number of the text. Only a German row is made, as the sample row has
    // the language DE.
    const auto addText = [&](const QString &key) {
        productTexts.Add({key, key});
        texts.Add({key, u"Maschine "_s + key});
    };
    for (int i = 0; i < groupCount; ++i) {
        const QString group = Numbered(u"GROUP"_s, i, 2);
        // Groups get the keys 100 to 119, and the machines below refer to them as their parent.
        groups.Add({u"2"_s, QString::number(100 + i), group}); // below the loaders
        addText(group);
    }
    for (int i = 0; i < levels[0].count; ++i) {
        const QString machine = Numbered(levels[0].name, i, 4);
        // Spreads the machines evenly, 100 to a group: M0045 gets the key 1045 and lies below 105,
        // which is GROUP05. Keys of machines start at 1000, clear of those of the groups.
        products.Add({QString::number(100 + i % groupCount), QString::number(1000 + i), machine, machine});
        addText(machine);
        for (const QString &serial : {u"0100"_s, u"0500"_s})
            serials.Add({machine + serial, machine});
        nodes.Add({Numbered({}, 1000 + i, 5), machine});
        starts.Add({machine, machine});
    }
    for (Rows *rows : {&groups, &products, &productTexts, &texts, &serials, &nodes, &starts})
        rows->Write();
}

QString LargeDatabase()
{
    const QString folder = QStringLiteral(BUILD_DIR "/large_catalogue");
    // A folder of this name is always complete, because it gets the name only in the last step.
    // After a change to the data made here it has to be deleted by hand, or the old one stays in
    // use.
    if (QFile::exists(folder))
        return folder;
    puts("Making the large catalogue");
    const QString unfinished = folder + u".new"_s;
    // What an interrupted run has left behind would otherwise mix with the new copy.
    std::filesystem::remove_all(unfinished.toStdString());
    SampleCatalogue catalogue;
    const BulkWriting writing(catalogue.database);
    AddParts(catalogue.database);
    AddAssemblies(catalogue.database);
    AddMachines(catalogue.database);
    // Closes the database before its files are copied, so that nothing is still waiting to be
    // written.
    catalogue.database.SetConnected(false);
    std::filesystem::copy(catalogue.folder.Native().toStdString(), unfinished.toStdString(),
                          std::filesystem::copy_options::recursive);
    // Both names lie in the same directory, so this is a single step that can't leave half a
    // catalogue under the final name.
    std::filesystem::rename(unfinished.toStdString(), folder.toStdString());
    return folder;
}
} // namespace

LargeCatalogue::LargeCatalogue() : TestCatalogue(LargeDatabase(), projectFile) {}
