/*
 * Checks that an exported medium holds the rows its selection needs and no others. The lists ways
 * and needs describe how rows of one table lead to rows of another; Contents reads the tables they
 * name into memory and walks along these references. For each selection the test collects the
 * needed rows from the source, creates the medium, reads it the same way and compares both sets in
 * both directions. Rows are compared by table and primary key, not by their other fields.
 */
#include "media_test.h"

namespace
{
// Rows lead to others: those that have these values in their fields. An empty field name stands for an empty value.
struct Reference {
    QString table;
    // Paired by position with targetFields, so both lists need the same length and order:
    // S_VKNOTEN is compared with S_KNOTEN, S_VVER with S_VER.
    QStringList fields;
    QString targetTable;
    QStringList targetFields;
    QString condition; // "FIELD=value" of the first row
};
// Between the nodes of trees.
const std::vector<Reference> ways = {
    {u"STRUKT"_s, {u"S_VKNOTEN"_s, u"S_VVER"_s}, u"STRUKT"_s, {u"S_KNOTEN"_s, u"S_VER"_s}, {}},
    {u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s}, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, u"S_TYP=K"_s},
    {u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s}, u"KAPITEL"_s, {u"K_KNOTEN"_s, u"K_KNVER"_s}, u"S_TYP=D"_s},
    {u"STRUKT"_s, {u"S_KVARI"_s, u"S_KVER"_s}, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s}, u"S_TYP=E"_s},
    {u"KATALOG"_s, {u"K_SACH"_s, u"K_SVER"_s}, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, u"K_ART="_s},
    {u"KAPITEL"_s,
     {u"K_VSPRACH"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s},
     u"KAPITEL"_s,
     {u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s},
     {}},
    {u"ESTRUCT"_s, {u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s}, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s}, {}},
};
// To what a row needs.
const std::vector<Reference> needs = {
    {u"KATALOG"_s, {u"K_MATNR"_s, u"K_MVER"_s}, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, {}},
    {u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, {}},
    {u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, u"CUSTPROP"_s, {u"C_KVARI"_s, u"C_KVER"_s}, {}},
    {u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, u"DOKULINK"_s, {u"D_KVARI"_s, u"D_KVER"_s}, {}},
    {u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, u"S_CHAIN"_s, {u"SC_VARI"_s, u"SC_VER"_s}, {}},
    {u"IMAGES"_s, {u"I_IMAGES"_s, u"I_PVER"_s}, u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s}, {}},
    {u"IMAGES"_s, {u"I_IMAGES"_s, u"I_PVER"_s}, u"POOL"_s, {u"P_IMAGES"_s, u"P_VER"_s}, {}},
    {u"IMAGES"_s, {u"I_IMAGES"_s, u"I_PVER"_s}, u"LINKS"_s, {u"L_IMAGES"_s, u"L_VER"_s}, {}},
    {u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s, {}}, u"CUSTPROP"_s, {u"C_MATNR"_s, u"C_MVER"_s, u"C_KVARI"_s}, {}},
    {u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s, {}}, u"DOKULINK"_s, {u"D_MATNR"_s, u"D_MVER"_s, u"D_KVARI"_s}, {}},
    {u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s, {}}, u"S_CHAIN"_s, {u"SC_MATNR"_s, u"SC_MVER"_s, u"SC_VARI"_s}, {}},
    {u"S_CHAIN"_s, {u"SC_ST_DEST"_s, u"SC_ST_DEST_VER"_s}, u"S_SET"_s, {u"ST_ST_NR"_s, u"ST_VER"_s}, {}},
    {u"S_SET"_s, {u"ST_ST_NR"_s, u"ST_VER"_s}, u"S_CHAIN"_s, {u"SC_ST_SOURCE"_s, u"SC_ST_SOURCE_VER"_s}, {}},
    {u"S_SET"_s, {u"ST_ST_NR"_s, u"ST_VER"_s}, u"S_ITEMS"_s, {u"SI_ST_NR"_s, u"SI_ST_VER"_s}, {}},
    {u"S_ITEMS"_s, {u"SI_MATNR"_s, u"SI_MVER"_s}, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, {}},
    {u"DOKULINK"_s, {u"D_DSPRACH"_s, u"D_NR"_s, u"D_VER"_s}, u"DOKU"_s, {u"D_SPRACH"_s, u"D_NR"_s, u"D_VER"_s}, {}},
    {u"KAPITEL"_s, {u"K_DSPRACH"_s, u"K_NR"_s, u"K_NRVER"_s}, u"DOKU"_s, {u"D_SPRACH"_s, u"D_NR"_s, u"D_VER"_s}, {}},
    {u"ESTRUCT"_s,
     {u"ES_DESTSCHEMAENTRY"_s, u"ES_DESTSCHEMAENTRYVER"_s},
     u"ESCHEMAENTRY"_s,
     {u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s},
     {}},
    {u"ESCHEMAENTRY"_s, {u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s}, u"DOKU"_s, {u"D_NR"_s, u"D_VER"_s}, {}},
    {u"ESCHEMAENTRY"_s, {u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s}, u"ESHEET"_s, {u"ES_SCHEMA"_s, u"ES_SCHEMAVER"_s}, {}},
    {u"ESCHEMAENTRY"_s, {u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s}, u"EITEMS"_s, {u"EI_SCHEMA"_s, u"EI_SCHEMAVER"_s}, {}},
};

// Keeps a reference to the description that belongs to the configuration of the database, so that
// has to outlive this object. The rows themselves are held in memory.
class Contents
{
public:
    // The rows of the tables that the references name. Each table is read once.
    explicit Contents(TVakDbs &database) : m_description(*database.GetConfig().GetDataBaseDescription())
    {
        for (const auto *references : {&ways, &needs}) {
            for (const Reference &reference : *references) {
                // The index operator creates the entry while the table is read, so a table named
                // by several references is found here the next time, even if it has no rows.
                // Tables that are the start of a reference are also the target of some other one;
                // without that, the lookup in Follow would throw.
                if (!m_tables.contains(reference.targetTable))
                    database.GetAllRecords(m_tables[reference.targetTable], reference.targetTable);
            }
        }
    }

    using Rows = QSet<QString>; // "TABLE key"

    Rows GetAll() const
    {
        Rows all;
        for (const auto &[table, rows] : m_tables) {
            for (const TVakRecord &row : rows)
                all.insert(NameOf(table, row));
        }
        return all;
    }
    // Those with these values, and all to which they lead.
    void Follow(const QString &table, const QStringList &fields, const QStringList &values,
                std::initializer_list<const std::vector<Reference> *> references, Rows &found) const
    {
        // The number decides, the version may be empty: KM.10 with an empty version is followed,
        // an empty number is no reference and ends here. Otherwise it would match rows whose
        // fields happen to be empty.
        if (values.first().isEmpty())
            return;
        for (const TVakRecord &row : m_tables.at(table)) {
            if (row.GetValueList(fields) != values || found.contains(NameOf(table, row)))
                continue;
            // Has to come before the descent. References form circles, such as S_SET to S_CHAIN
            // and back, and the recursion ends because a row already found is skipped.
            found.insert(NameOf(table, row));
            for (const auto *list : references) {
                for (const Reference &next : *list) {
                    if (next.table == table && Applies(next, row))
                        Follow(next.targetTable, next.targetFields, ValuesOf(row, next.fields), references, found);
                }
            }
        }
    }
    // What the rows of the other catalogue need that are there without being reached. They must lead to one that is:
    // people find what was chosen on the way from the root.
    void FollowWays(const Contents &medium, const Rows &reached, Rows &found) const
    {
        for (const QString &table : {u"KATALOG"_s, u"KAPITEL"_s, u"ESTRUCT"_s}) {
            const QStringList key = m_description.GetPrimaryKeyFields(table);
            for (const TVakRecord &row : medium.m_tables.at(table)) {
                if (reached.contains(NameOf(table, row)))
                    continue;
                // Begins empty for each row, since a set shared by several would cut the walk
                // short at rows that an earlier one had found.
                Rows below;
                Follow(table, key, row.GetValueList(key), {&ways}, below);
                EXPECT_TRUE(below.intersects(reached)) << NameOf(table, row).toStdString();
                // Also adds the row itself, as Follow enters its starting row. With needs alone,
                // the other rows on its way are not allowed by this call.
                Follow(table, key, row.GetValueList(key), {&needs}, found);
            }
        }
    }

private:
    QString NameOf(const QString &table, const TVakRecord &row) const
    {
        // For a table T with the key fields a and b this gives "T a,b". Sets from two databases
        // can be compared because both build their names this way.
        return table + u' ' + row.GetValueList(m_description.GetPrimaryKeyFields(table)).join(u',');
    }
    static bool Applies(const Reference &reference, const TVakRecord &row)
    {
        // In "S_TYP=K" the sign is at 5: the first 5 characters name the field, and what follows
        // from 6 is the value. "K_ART=" thus asks for an empty value, and a condition without the
        // sign applies to any row.
        const qsizetype equals = reference.condition.indexOf(u'=');
        return equals < 0 || row.ValueOrEmpty(reference.condition.left(equals)) == reference.condition.mid(equals + 1);
    }
    static QStringList ValuesOf(const TVakRecord &row, const QStringList &fields)
    {
        QStringList values;
        // The empty name lets MAT lead just to those rows of CUSTPROP, DOKULINK and S_CHAIN that
        // have no K_VARI value in their own field for it.
        for (const QString &field : fields)
            values << (field.isEmpty() ? QString() : row.ValueOrEmpty(field));
        return values;
    }

    const TVakDataBaseDescription &m_description;
    std::map<QString, TVakRecords> m_tables;
};

QString Join(const Contents::Rows &rows)
{
    QStringList list(rows.begin(), rows.end());
    // A set has no fixed order; sorted, the rows that a failed comparison prints are easier to
    // read.
    list.sort();
    return list.join(u'\n');
}
} // namespace

// By nodes of the structure, and by a place in the parts catalogue, the documentation or the circuit diagrams.
TEST_F(MediaTest, HoldsWhatTheSelectionNeedsAndNothingElse)
{
    const struct {
        QString nodes;
        QString assembly;
        QString chapter;
        QString schematic;
    } cases[] = {{u"KM.10"_s, {}, {}, {}}, {u"HL.25 KM.10"_s, {}, {}, {}}, {{}, u"KM.10"_s, {}, {}},
                 {{}, {}, u"KM.10"_s, {}}, {{}, {}, {}, u"STROM"_s},       {{}, u"HL.20"_s, u"HL.20"_s, u"STROM"_s}};
    const Contents all(source.database);
    for (const auto &[nodes, assembly, chapter, schematic] : cases) {
        SCOPED_TRACE((nodes + u'|' + assembly + u'|' + chapter + u'|' + schematic).toStdString());
        Contents::Rows needed;
        const auto follow = [&](const QString &table, const QStringList &fields, const QString &number) {
            // The second value is the empty version. Parts of a case left empty pass an empty
            // number, for which Follow returns at once.
            all.Follow(table, fields, {number, {}}, {&ways, &needs}, needed);
        };
        order.nodes.clear();
        for (const QString &node : nodes.split(u' ', Qt::SkipEmptyParts)) {
            order.nodes << VersionedKey{node};
            follow(u"STRUKT"_s, {u"S_KNOTEN"_s, u"S_VER"_s}, node);
        }
        TDokuKapitelPosition chapterPosition;
        chapterPosition.SetPosition(u"DE"_s, {chapter}, {});
        TEDocuPosition schematicPosition;
        schematicPosition.SetPosition({schematic}, {});
        order.start.SetParts(!assembly.isEmpty(), {assembly});
        order.start.SetDoku(!chapter.isEmpty(), &chapterPosition);
        order.start.SetEDocu(!schematic.isEmpty(), &schematicPosition);
        follow(u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, assembly);
        follow(u"KAPITEL"_s, {u"K_KNOTEN"_s, u"K_KNVER"_s}, chapter);
        follow(u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s}, schematic);
        // With nothing needed, the check for missing rows would pass whatever the medium holds.
        ASSERT_FALSE(needed.isEmpty());

        ASSERT_TRUE(Create()) << report.messages.join(u'\n').toStdString();
        Medium medium(order.targetFolder);
        const Contents copy(medium.database);
        const Contents::Rows held = copy.GetAll();
        EXPECT_EQ(Join(needed - held), QString());
        Contents::Rows allowed = needed;
        // Called on the source with the copy as argument: the copy says which rows are there, the
        // source what they need.
        all.FollowWays(copy, needed, allowed);
        // The chosen nodes hang below the root, beside that of all documentation.
        Contents::Rows surplus = held - allowed;
        // The comma belongs to the prefix, so that the node 0 is exempt but not one whose number
        // merely begins with 0.
        surplus.removeIf(
            [](const QString &row) { return row.startsWith("STRUKT 0,"_L1) || row.startsWith("STRUKT DOKU,"_L1); });
        EXPECT_EQ(Join(surplus), QString());
    }
}
