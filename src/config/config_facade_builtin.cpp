/*
 * Builds the default description of a catalogue database for a given version out of one constant
 * list of tables. The list is data only: each table carries a range of versions, and so does each
 * field and index in it. FillDefaultDataBaseDescription walks the list in order, leaves out
 * whatever the version excludes, and passes on the rest table by table: first the table itself,
 * then its fields by way of AddFields, then its indexes. A change of layout is therefore made by
 * editing the ranges in the list, not the loops. The last step touches the configuration instead
 * and sets its stored type for the price field.
 */
#include "config/config_facade.h"

// The tables that every catalogue database has, in the order in which they are made.

namespace
{
// The database versions that have something: from since on, and no longer in before.
struct Versions {
    // Inclusive, so something that starts with 3.2 is already there in version 3.2. The default of
    // 0 lets in every version that is not negative.
    double since = 0;
    // Exclusive, so something that ends with 3.2 is last seen in the version before it. 1000
    // serves as an open end; a version of 1000 or more would fall outside even Always.
    double before = 1000;

    // The range is half open so that neighbouring ranges can share a bound without overlapping.
    // With {2.7, 3.2}, version 2.7 gives true and 3.2 gives false. The comparison is exact on
    // doubles: a version that was calculated and came out a hair under 3.2 counts as older than
    // the literal 3.2. Versions are also ordered as decimal numbers, so 5.10 is the same as 5.1
    // and lies before 5.9.
    bool Contain(double version) const { return version >= since && version < before; }
};
// Takes both bounds from the member defaults, 0 and 1000, and is itself the default range of
// fields and indexes.
constexpr Versions Always;
// The counterpart of Below: for one and the same number exactly one of the two contains a given
// version from 0 up to 1000. Replacing an index at version 3.2 thus takes one entry with
// Below(3.2) and one with From(3.2), and no version gets both or neither.
constexpr Versions From(double version)
{
    // Sets since alone and leaves before at its default of 1000. This depends on since being the
    // first member.
    return {version};
}
// For something that was dropped or replaced: Below(3.6) still contains 3.5 but no longer 3.6.
constexpr Versions Below(double version)
{
    // The 0 has to be written out because the members are filled by position; {version} alone
    // would set since and give the opposite range.
    return {0, version};
}

// The storage side of a field, kept apart from its caption and flags so that many fields can share
// it. Changing one of the constants below changes each field that uses it, in all tables and for
// all versions. Constants are brace initialised, so a type code that does not fit in a quint8
// stops the compilation instead of being cut off.
struct Kind {
    // One of the dt codes; it decides how the value is stored, for example as text with dtString
    // or as a number with dtInteger.
    quint8 type;
    // One of the lt codes. It goes to AddField separately from the type, so two kinds may agree in
    // type and size and still differ here, as Guid and Text(38) do.
    quint8 lengthType;
    // Reaches AddField ahead of the two codes, although it comes last in this struct.
    int size;
};
// The kind to use wherever a field holds such a number or refers to one. Fields that are joined,
// such as M_MATNR in MAT and K_MATNR in KATALOG, share this constant so that their type and length
// cannot drift apart.
constexpr Kind MatNr{dtString, ltMatNr, 24};
constexpr Kind LongText{dtString, ltTextLang, 50};
constexpr Kind ShortText{dtString, ltTextKurz, 10};
// Same length type and size as Order, but dtString instead of dtInteger. Values compare as text,
// in which "10" comes before "9", so a field that has to sort by number needs Order.
constexpr Kind Number{dtString, ltInteger, 10}; // kept as text
constexpr Kind FileName{dtString, ltFileName, 50};
constexpr Kind Version{dtString, ltVersion, 5};
constexpr Kind Language{dtString, ltSprkrzl, 3};
constexpr Kind Lfdnr{dtString, ltLfdnr, 5};
// A single character kept as text. It shares ltBool and the size 1 with Boolean and differs from
// it only in the type, so the two are easily confused but are not interchangeable in the
// description.
constexpr Kind Letter{dtString, ltBool, 1};
constexpr Kind Guid{dtString, ltGUID, 38};
constexpr Kind EDocuID{dtString, ltEDocuID, 50};
constexpr Kind Memo{dtMemo, ltUserDefined, 10};
constexpr Kind Blob{dtBlob, ltUserDefined, 10};
constexpr Kind Boolean{dtBoolean, ltBool, 1};
// A true integer, used here for the fields whose names end in SEQNR, where the numeric order
// counts.
constexpr Kind Order{dtInteger, ltInteger, 10};
constexpr Kind Id{dtInteger, ltUserDefined, 4};
// Like Picture below, it has the length type and size of MatNr and differs only in the type.
// FillDefaultDataBaseDescription compares the configured type of P_PREIS with the same dtPrice, so
// the two places belong together.
constexpr Kind Price{dtPrice, ltMatNr, 24};
constexpr Kind Picture{dtPicture, ltMatNr, 24};
// For text whose size belongs to one field and not to a shared kind. The length type is
// ltUserDefined, so such a field is not tied to the lengths of the other kinds: Text(8) gives
// {dtString, ltUserDefined, 8}.
constexpr Kind Text(int size)
{
    return {dtString, ltUserDefined, size};
}

// The sets of flags that the list uses, each made of the dff bits that AddField receives.
// dffBuiltIn is in all of them, since each field here belongs to the default layout. The
// underlying quint8 is fixed, so a combination that does not fit is refused by the compiler.
enum FieldFlags : quint8 {
    // The loosest set, with neither the type nor the size fixed and without dffSystem. In the list
    // only K_MENGEART has it.
    Free = dffBuiltIn,
    // Has a fixed type but lacks dffSystem, which is the whole difference from Inner.
    Shown = dffBuiltIn | dffFixedType,
    // The reverse of Shown: it has dffSystem but leaves the type open. In the list only D_FILE has
    // it.
    Retypable = dffBuiltIn | dffSystem,
    // The default of Field::flags, so an entry that names no flags gets a fixed type and
    // dffSystem.
    Inner = dffBuiltIn | dffFixedType | dffSystem,
    // The strictest set, and the only one with dffFixedSize: type and size both stay as listed.
    Fixed = Inner | dffFixedSize,
    // The added 0x10 keeps this value distinct. Without it the value would equal Shown, and the
    // comparison in AddFields would report every Shown field as translated. The comparison looks
    // at the whole value and not at the bit, so a further combination that contains 0x10 would not
    // be recognised by it.
    Translated = Shown | 0x10 // the only ones that hold a text number
};

// An entry of a table's field list, filled by position. Flags come before versions, so a field
// with a version range must spell out its flags even if they are the default, as in "Inner,
// From(3.6)". An entry usually becomes one field of the description, or twenty if its name ends
// with "#".
struct Field {
    // The "#" is recognised only at the very end and never reaches the description: B_FELD#
    // becomes B_FELD1 to B_FELD20.
    const char *name; // one that ends with "#" stands for the fields 1 to 20
    Kind kind;
    // Null, written as Address, is meant for names with "#" and makes AddFields take the captions
    // from AddressCaptions. The leading "!!" is passed on untouched.
    const char *caption; // followed by the number when there are 20
    FieldFlags flags = Inner;
    // Checked only after the range of the table has been, so it need not repeat that one. The
    // fields of POOLENTRY, for example, are all Always although the table itself starts with 3.6.
    Versions versions = Always;
};
// Shared so that the field is the same in each table that has it; TREEID and TREEMOD are the two
// without it. It is an ordinary entry, and its place in a list decides when it is added, which in
// some tables is before later additions such as K_SEQNR.
constexpr Field Stamp{"T_STAMP", Text(8), "!!Zeitstempel-Feld", Fixed};

// The caption of 20 address fields, which have these and then the last one.
constexpr const char *Address = nullptr;
// The order is part of the layout, because the position is what ties a caption to a field number:
// "!!Straße" is fourth and so belongs to B_EMPF4, B_ABS4 and so on. Inserting a caption in the
// middle would relabel the fields after it. The last one also covers all numbers beyond the end of
// the array, here 14 to 20.
constexpr const char *AddressCaptions[] = {"!!Name",     "!!Name Zeile 2", "!!Kontakt",   "!!Straße", "!!Postleitzahl",
                                           "!!Ort",      "!!Land",         "!!Telefon",   "!!Fax",    "!!E-Mail",
                                           "!!Homepage", "!!Kundennummer", "!!Zusatzfeld"};

// One value per index, so an index is either unique or upper case but not both. For each version
// in which a table exists, the list gives it exactly one Unique index, and a new range has to keep
// to that.
enum IndexKind { Plain, Unique, UpperCase };
// An entry of a table's index list. An index whose fields change with a version is not edited but
// split into entries with adjoining ranges, as DOKULINK does with Below(2.7), {2.7, 3.2} and
// From(3.2), so that older databases keep their description.
struct Index {
    // Names separated by commas, without blanks, since they are split at the comma and not
    // trimmed. The order is the order of the columns in the index. A "#" is not expanded here, so
    // a numbered field would have to be named in full.
    const char *fields;
    IndexKind kind = Plain;
    // Has to lie within the range of each field the index names, because the names are passed on
    // without a look at the fields. The index on S_TEXTID therefore starts with 5.4, just as the
    // field does.
    Versions versions = Always;
};

// One table with all its states over the versions, so that the history of a table can be read in
// one place. The entries are filled by position and the struct has to remain an aggregate: the two
// lists merely refer to arrays, and those live as long as Tables because they are initialised in
// place. A constructor taking the lists, or a function returning a Table built inside it, could
// leave them pointing to arrays that are gone.
struct Table {
    const char *name;
    const char *caption;
    quint8 flags; // DbTableFlag; the other bits say nothing
    // Has no default, unlike in Field and Index, so each table states its range. If it does not
    // contain the version, fields and indexes are not looked at.
    Versions versions;
    // Goes into the description in this order. A field that was replaced stays in the list with
    // Below, as D_KLFDNR does next to its successors D_MATNR and D_MVER.
    std::initializer_list<Field> fields;
    // Written after the fields and also added after them, so that the fields an index names are
    // already described.
    std::initializer_list<Index> indexes;
};

// clang-format off
constexpr Table Tables[] = {
    {"MAT", "!!Materialstamm", 15, Always,
     {
         {"M_MATNR", MatNr, "!!Materialnummer", Shown},
         {"M_VER", Version, "!!Material Version"},
         {"M_TEXTNR", MatNr, "!!Benennung", Translated},
         {"M_BESTNR", MatNr, "!!Bestellnummer", Shown},
         {"M_BESTFLAG", Boolean, "!!Bestellbar", Fixed},
         {"M_STATUS", Letter, "!!Status", Fixed},
         Stamp,
     },
     {{"M_MATNR,M_VER", Unique},
      {"M_TEXTNR"},
      {"M_BESTNR"}}},
    {"KATALOG", "!!Stücklistendaten", 15, Always,
     {
         {"K_VARI", MatNr, "!!Baugruppe"},
         {"K_VER", Version, "!!Baugruppe Version"},
         {"K_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"K_SACH", MatNr, "!!Sachnummer"},
         {"K_SVER", Version, "!!Sachnummer Version"},
         {"K_ART", Letter, "!!Art"},
         {"K_POS", MatNr, "!!Pos", Shown},
         {"K_EBENE", MatNr, "!!Stücklistentyp"},
         {"K_MATNR", MatNr, "!!Material"},
         {"K_MVER", Version, "!!Material Version"},
         {"K_MENGE", Number, "!!Menge", Shown},
         {"K_MENGEART", ShortText, "!!Mengeneinheit", Free},
         {"K_BESTFLAG", Boolean, "!!Bestellbar", Fixed, From(3)},
         Stamp,
         {"K_SEQNR", Order, "!!Reihenfolgenummer", Fixed, From(4.6)},
     },
     {{"K_VARI,K_VER,K_LFDNR", Unique},
      {"K_SACH,K_SVER"},
      {"K_VARI,K_VER,K_SACH,K_SVER"},
      {"K_MATNR,K_MVER"}}},
    {"SPRACHE", "!!Fremdsprachentexte", 5, Always,
     {
         {"S_FELD", Text(20), "!!Datenbankfeld", Fixed},
         {"S_SPRACH", Language, "!!Sprachkürzel"},
         {"S_TEXTNR", MatNr, "!!Textnummer"},
         {"S_BENENN", LongText, "!!Benennung"},
         Stamp,
         {"S_TEXTID", Text(50), "!!Text-ID", Fixed, From(5.4)},
     },
     {{"S_FELD,S_TEXTNR,S_SPRACH", Unique},
      {"S_TEXTNR,S_FELD,S_SPRACH"},
      {"S_BENENN", UpperCase},
      {"S_TEXTID", Plain, From(5.4)}}},
    {"IMAGES", "!!Zeichnungsreferenz", 15, Always,
     {
         {"I_TIFFNAME", MatNr, "!!Baugruppe"},
         {"I_VER", Version, "!!Baugruppe Version"},
         {"I_BLATT", Number, "!!Blattnummer"},
         {"I_IMAGES", MatNr, "!!Zeichnungsnummer"},
         {"I_PVER", Version, "!!Zeichnungsversion"},
         Stamp,
     },
     {{"I_TIFFNAME,I_VER,I_BLATT", Unique},
      {"I_IMAGES,I_PVER"}}},
    {"POOLENTRY", "!!Zeichnungsnummer", 5, From(3.6),
     {
         {"PE_IMAGES", MatNr, "!!Zeichnungsnummer"},
         {"PE_VER", Version, "!!Zeichnungsversion"},
         {"PE_BEM", LongText, "!!Bemerkung", Shown},
         Stamp,
     },
     {{"PE_IMAGES,PE_VER", Unique}}},
    {"POOL", "!!Zeichnungspool", 7, Always,
     {
         {"P_IMAGES", MatNr, "!!Zeichnungsnummer"},
         {"P_VER", Version, "!!Zeichnungsversion"},
         {"P_SPRACH", Language, "!!Sprache", Inner, From(3.6)},
         {"P_USAGE", Lfdnr, "!!Verwendung", Inner, From(3.6)},
         {"P_DATA", Blob, "!!Zeichnungsdaten"},
         {"P_DATAWEB", Blob, "!!Zeichnungsdaten (QXV)", Inner, Below(3.4)},
         {"P_WEBINFO", Text(50), "!!Zeichnungsdaten (QXV)", Inner, Below(3.4)},
         {"P_BEM", LongText, "!!Bemerkung", Shown, Below(3.6)},
         {"P_IMGTYPE", Lfdnr, "!!Zeichnungstyp", Inner, From(2.9)},
         Stamp,
     },
     {{"P_IMAGES,P_VER", Unique, Below(3.6)},
      {"P_IMAGES,P_VER,P_SPRACH,P_USAGE", Unique, From(3.6)}}},
    {"LINKS", "!!Hotspotdaten", 5, Always,
     {
         {"L_IMAGES", MatNr, "!!Zeichnungsnummer"},
         {"L_VER", Version, "!!Zeichnungsversion"},
         {"L_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"L_SPRACH", Language, "!!Sprache", Inner, From(3.6)},
         {"L_USAGE", Lfdnr, "!!Verwendung", Inner, From(3.6)},
         {"L_KOORD_L", Number, "!!Hotspot Position links"},
         {"L_KOORD_O", Number, "!!Hotspot Position oben"},
         {"L_KOORD_R", Number, "!!Hotspot Position rechts"},
         {"L_KOORD_U", Number, "!!Hotspot Position unten"},
         {"L_ART", Letter, "!!Typ"},
         {"L_TEXT", ShortText, "!!Text"},
         {"L_TEXTVER", Version, "!!Textversion", Inner, From(3.6)},
         {"L_EXTINFO", Memo, "!!Zusatzinfos", Inner, From(3.6)},
         Stamp,
     },
     {{"L_IMAGES,L_VER,L_LFDNR", Unique, Below(3.6)},
      {"L_IMAGES,L_VER,L_TEXT", Plain, Below(3.6)},
      {"L_IMAGES,L_VER,L_SPRACH,L_USAGE,L_LFDNR", Unique, From(3.6)},
      {"L_IMAGES,L_VER,L_TEXT,L_SPRACH,L_USAGE", Plain, From(3.6)}}},
    {"DOKU", "!!Dokumentenpool", 15, Always,
     {
         {"D_SPRACH", Language, "!!Dokumentensprache"},
         {"D_NR", MatNr, "!!Dokumentennummer"},
         {"D_VER", Version, "!!Dokumentenversion", Inner, From(3.2)},
         {"D_TITEL", LongText, "!!Titel"},
         {"D_FILE", FileName, "!!Datei", Retypable},
         {"D_NOFULTXT", Boolean, "!!Kennung für keine Volltextindizierung", Inner, From(4.1)},
         Stamp,
     },
     {{"D_SPRACH,D_NR", Unique, Below(3.2)},
      {"D_SPRACH,D_NR,D_VER", Unique, From(3.2)}}},
    {"KAPITEL", "!!Kapitelhierarchie", 15, Always,
     {
         {"K_SPRACH", Language, "!!Sprache Kapitelverweis"},
         {"K_KNOTEN", MatNr, "!!Kapitelverweis"},
         {"K_KNVER", Version, "!!Kapitelversionsverweis", Inner, From(3.2)},
         {"K_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"K_TEXT", LongText, "!!Titel"},
         {"K_NR", MatNr, "!!Dokumentennummer"},
         {"K_NRVER", Version, "!!Dokumentenversion", Inner, From(3.2)},
         {"K_DSPRACH", Language, "!!Dokumentensprache", Inner, From(3.2)},
         {"K_KAP", Boolean, "!!Kapitelflag", Inner, From(3.2)},
         {"K_SEITE", Number, "!!Seitennummer"},
         {"K_VKNOTEN", MatNr, "!!Kapitel"},
         {"K_VKNVER", Version, "!!Kapitelversion", Inner, From(3.2)},
         {"K_VSPRACH", Language, "!!Sprache Kapitel", Inner, From(3.2)},
         {"K_FETT", Boolean, "!!Fett"},
         {"K_EXTVIEW", Boolean, "!!Externe Anzeige", Fixed, From(3.1)},
         {"K_SEQNR", Order, "!!Reihenfolgenummer", Fixed, From(4.6)},
         Stamp,
     },
     {{"K_SPRACH,K_KNOTEN,K_LFDNR", Unique, Below(3.2)},
      {"K_SPRACH,K_NR", Plain, Below(3.2)},
      {"K_SPRACH,K_VKNOTEN", Plain, Below(3.2)},
      {"K_SPRACH,K_KNOTEN,K_KNVER,K_LFDNR", Unique, From(3.2)},
      {"K_DSPRACH,K_NR,K_NRVER", Plain, From(3.2)},
      {"K_VSPRACH,K_VKNOTEN,K_VKNVER", Plain, From(3.2)}}},
    {"DOKULINK", "!!Dokumentenverlinkung", 15, Always,
     {
         {"D_KVARI", MatNr, "!!Baugruppe"},
         {"D_KVER", Version, "!!Baugruppe Version"},
         {"D_KLFDNR", Lfdnr, "!!Laufende Nummer", Inner, Below(2.7)},
         {"D_MATNR", MatNr, "!!Materialnummer", Inner, From(2.7)},
         {"D_MVER", Version, "!!Materialversion", Inner, From(2.7)},
         {"D_SPRACH", Language, "!!Sprache Kapitelverweis"},
         {"D_KNOTEN", MatNr, "!!Kapitelverweis"},
         {"D_KNVER", Version, "!!Kapitelversionsverweis", Inner, From(3.2)},
         {"D_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"D_TEXT", LongText, "!!Titel"},
         {"D_NR", MatNr, "!!Dokumentennummer"},
         {"D_VER", Version, "!!Dokumentenversion", Inner, From(3.2)},
         {"D_DSPRACH", Language, "!!Dokumentensprache", Inner, From(3.2)},
         {"D_SEITE", Number, "!!Seitennummer"},
         {"D_VKNOTEN", MatNr, "!!Kapitel"},
         {"D_VKNVER", Version, "!!Kapitelversion", Inner, From(3.2)},
         {"D_VSPRACH", Language, "!!Sprache Kapitel", Inner, From(3.2)},
         {"D_KAP", Letter, "!!Kapitelflag", Inner, From(3.2)},
         {"D_EXTVIEW", Boolean, "!!Externe Anzeige", Fixed, From(3.1)},
         {"D_SEQNR", Order, "!!Reihenfolgenummer", Fixed, From(4.6)},
         Stamp,
     },
     {{"D_KVARI,D_KVER,D_KLFDNR,D_SPRACH,D_KNOTEN,D_LFDNR", Unique, Below(2.7)},
      {"D_KVARI,D_KVER,D_KLFDNR,D_SPRACH,D_VKNOTEN", Plain, Below(2.7)},
      {"D_KVARI,D_KVER,D_MATNR,D_MVER,D_SPRACH,D_KNOTEN,D_LFDNR", Unique, {2.7, 3.2}},
      {"D_KVARI,D_KVER,D_MATNR,D_MVER,D_SPRACH,D_VKNOTEN", Plain, {2.7, 3.2}},
      {"D_KVARI,D_KVER,D_MATNR,D_MVER,D_SPRACH,D_KNOTEN,D_KNVER,D_LFDNR", Unique, From(3.2)},
      {"D_KVARI,D_KVER,D_MATNR,D_MVER,D_VSPRACH,D_VKNOTEN,D_VKNVER", Plain, From(3.2)},
      {"D_MATNR,D_MVER", Plain, From(3.2)}}},
    {"NOTIZ", "!!Notizen", 5, Always,
     {
         {"N_SPRACH", Language, "!!Sprache"},
         {"N_TYP", Letter, "!!Notiztyp"},
         {"N_STATUS", Letter, "!!Status Notiz (rückgemeldet)"},
         {"N_KVARI", MatNr, "!!Referenz-Nummer"},
         {"N_KVER", ShortText, "!!Referenz-Version"},
         {"N_DVER", Version, "!!Dokumentenversion", Inner, From(3.2)},
         {"N_KLFDNR", Lfdnr, "!!Laufende Nummer Katalog"},
         {"N_LFDNR", Lfdnr, "!!Laufende Nummer Notiz"},
         {"N_TITEL", LongText, "!!Notiztitel"},
         {"N_TEXT", Memo, "!!Notiztext"},
         {"N_CATEGORY", LongText, "!!Kategorie", Inner, From(3.7)},
         {"N_ATTACH", Blob, "!!Anhang an Notiz", Inner, From(2.8)},
         Stamp,
     },
     {{"N_SPRACH,N_TYP,N_KVARI,N_KVER,N_KLFDNR,N_LFDNR", Unique, Below(3.2)},
      {"N_SPRACH,N_TYP,N_KVARI,N_KVER,N_DVER,N_KLFDNR,N_LFDNR", Unique, From(3.2)},
      {"N_TYP,N_KVARI,N_KVER,N_DVER,N_KLFDNR,N_LFDNR", Plain, From(3.2)}}},
    {"BEST_H", "!!Bestellangaben", 7, Always,
     {
         {"B_SATZID", Lfdnr, "!!Bestellungsnummer"},
         {"B_USER", FileName, "!!Aktueller Username", Inner, From(2.6)},
         {"B_BDATUM", LongText, "!!Bestelldatum", Inner, From(2.6)},
         {"B_EMPF#", LongText, Address},
         {"B_ABS#", LongText, Address},
         {"B_RECH#", LongText, Address, Inner, From(2.6)},
         {"B_LIEF#", LongText, Address, Inner, From(2.6)},
         {"B_DATUM", LongText, "!!Lieferdatum"},
         {"B_BETREFF", LongText, "!!Betreff"},
         {"B_ART", LongText, "!!Bestellart"},
         {"B_VERSAND", LongText, "!!Versand"},
         {"B_BEMERK", LongText, "!!Bemerkung"},
         {"B_EMPFADRID", Lfdnr, "!!Empfängeradresse", Inner, From(4.9)},
         {"B_RECHADRID", Lfdnr, "!!Rechnungsadresse", Inner, From(4.9)},
         {"B_ABSADRID", Lfdnr, "!!Absenderadresse", Inner, From(4.9)},
         {"B_LIEFADRID", Lfdnr, "!!Lieferadresse", Inner, From(4.9)},
         Stamp,
     },
     {{"B_SATZID", Unique, Below(2.6)},
      {"B_USER,B_SATZID", Unique, From(2.6)}}},
    {"BESTELL", "!!Bestellpositionen", 7, Always,
     {
         {"B_SATZID", Lfdnr, "!!Bestellungsnummer"},
         {"B_USER", FileName, "!!Aktueller Username", Inner, From(2.6)},
         {"B_LFDNR", Lfdnr, "!!Laufende Nummer Warenkorbeintrag"},
         {"B_KVARI", MatNr, "!!Baugruppennummer"},
         {"B_KVER", Version, "!!Baugruppennummer-Version"},
         {"B_KLFDNR", Lfdnr, "!!Laufende Nummer"},
         Stamp,
         {"B_FELD#", LongText, "!!Bestellung Spalte", Inner, Below(5.3)},
         {"B_SCHEMA", MatNr, "!!Schaltplannummer", Inner, From(4.9)},
         {"B_SCHEMAVER", Version, "!!Schaltplannummerversion", Inner, From(4.9)},
         {"B_ITEMTYPE", Letter, "!!Typ", Inner, From(4.9)},
         {"B_ITEMID", MatNr, "!!ID Element", Inner, From(4.9)},
         {"B_PARTNO", MatNr, "!!Artikelnummer", Inner, From(4.9)},
         {"B_PARTVER", Version, "!!Artikelnummerversion", Inner, From(4.9)},
         {"B_QUANTITY", Number, "!!Menge", Inner, From(4.9)},
         {"B_PRICE", Price, "!!Preis", Inner, From(4.9)},
         {"B_WKZ", ShortText, "!!Währungskürzel", Inner, From(4.9)},
         {"B_ADDDATA", Memo, "!!Zusatzdaten", Inner, From(4.9)},
         {"B_TYP", Version, "!!Bestelltyp", Inner, From(4.9)},
         {"B_MANPART", Letter, "!!Manueller Eintrag", Inner, From(5.2)},
         {"B_UPDATEDFROMPLUGIN", Letter, "!!Vom Plug-in geänderter Eintrag", Inner, From(5.2)},
         {"B_PATH", Memo, "!!Pfad", Inner, From(5.3)},
     },
     {{"B_SATZID,B_LFDNR", Unique, Below(2.6)},
      {"B_USER,B_SATZID,B_LFDNR", Unique, From(2.6)}}},
    {"SBDETAIL", "!!Warenkorb Detaildaten", 5, From(4.9),
     {
         {"B_SATZID", Lfdnr, "!!Bestellungsnummer"},
         {"B_USER", FileName, "!!Aktueller Username"},
         {"B_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"B_KEY", Text(50), "!!Schlüssel"},
         {"B_VALUE", Text(50), "!!Wert"},
         Stamp,
     },
     {{"B_USER,B_SATZID,B_LFDNR,B_KEY", Unique}}},
    {"SBADR", "!!Warenkorb Adressen", 1, From(4.9),
     {
         {"A_ID", Guid, "!!Kundennummer"},
         {"A_NAME", LongText, "!!Name"},
         {"A_NAME2", LongText, "!!Name Zeile 2"},
         {"A_CONTACT", LongText, "!!Kontakt"},
         {"A_STREET", LongText, "!!Straße"},
         {"A_ZIP", Text(10), "!!Postleitzahl"},
         {"A_CITY", LongText, "!!Ort"},
         {"A_COUNTRY", LongText, "!!Land"},
         {"A_PHONE", LongText, "!!Telefon"},
         {"A_FAX", LongText, "!!Fax"},
         {"A_EMAIL", LongText, "!!E-Mail"},
         {"A_URL", LongText, "!!Homepage"},
         {"A_ADRESSID", LongText, "!!Adressen-ID"},
         Stamp,
     },
     {{"A_ID", Unique}}},
    {"PREISE", "!!Preisdaten", 15, Always,
     {
         {"P_MATNR", MatNr, "!!Materialnummer"},
         {"P_MVER", Version, "!!Materialversion"},
         {"P_WKZ", ShortText, "!!Währungskürzel"},
         {"P_PREIS", Price, "!!Preis"},
         {"P_IDKEY", Text(10), "!!Länderkürzel", Fixed, From(3.1)},
         {"P_EORDERNO", EDocuID, "!!Bestellnummer Schaltplan", Inner, From(4.9)},
         Stamp,
     },
     {{"P_MATNR,P_MVER,P_WKZ", Unique, Below(3.1)},
      {"P_MATNR,P_MVER,P_WKZ,P_IDKEY", Unique, {3.1, 4.9}},
      {"P_MATNR,P_MVER,P_WKZ,P_IDKEY,P_EORDERNO", Unique, From(4.9)}}},
    {"HISTORY", "!!Bauteilhistorie", 7, Always,
     {
         {"H_MATNR_A", MatNr, "!!Materialnummer alt"},
         {"H_MVER_A", Version, "!!Materialversion alt"},
         {"H_MATNR_N", MatNr, "!!Materialnummer neu"},
         {"H_MVER_N", Version, "!!Materialversion neu"},
         {"H_BESTFLAG", Boolean, "!!Bestellung möglich", Fixed, From(3.6)},
         {"H_MENGE", Number, "!!Bestellmenge History", Inner, From(3.6)},
         {"H_BACKFLAG", Boolean, "!!Ältere Teile anzeigen", Fixed, From(3.7)},
         {"H_TYPE", Letter, "!!Typ", Inner, From(3.7)},
         Stamp,
     },
     {{"H_MATNR_A,H_MVER_A,H_MATNR_N,H_MVER_N", Unique},
      {"H_MATNR_N,H_MVER_N"}}},
    {"WEBPOOL", "!!interne QXV-Tabelle WEBPOOL", 5, From(3.4),
     {
         {"WP_IMAGES", MatNr, "!!Zeichnungsnummer"},
         {"WP_VER", Version, "!!Zeichnungsversion"},
         {"WP_SPRACH", Language, "!!Sprache", Inner, From(3.6)},
         {"WP_USAGE", Lfdnr, "!!Verwendung", Inner, From(3.6)},
         {"WP_TYPE", Text(30), "!!Zeichnungstyp", Inner, From(3.5)},
         {"WP_DATAWEB", Blob, "!!Zeichnungsdaten"},
         {"WP_WEBINFO", Text(50), "!!Bemerkung"},
         Stamp,
     },
     {{"WP_IMAGES,WP_VER,WP_SPRACH,WP_USAGE,WP_TYPE", Unique, From(3.6)},
      {"WP_IMAGES,WP_VER,WP_TYPE", Unique, {3.5, 3.6}},
      {"WP_IMAGES,WP_VER", Unique, {3.4, 3.5}}}},
    {"USERSETTINGS", "!!Katalog Online Usersettings", 5, From(5.9),
     {
         {"US_USERID", Text(38), "!!Userkennung"},
         {"US_SETTINGS", Blob, "!!Einstellungen"},
         Stamp,
     },
     {{"US_USERID", Unique}}},
    {"TREEID", "!!Baugruppen-ID", 5, From(4.3),
     {
         {"T_ID", Id, "!!Interne ID"},
         {"T_VARI", MatNr, "!!Baugruppe"},
         {"T_VER", Version, "!!Baugruppe Version"},
     },
     {{"T_ID", Unique},
      {"T_VARI,T_VER"}}},
    {"TREEMOD", "!!Baugruppen-Suchindex", 5, From(4.3),
     {
         {"T_PARENT", Id, "!!Übergeordnete ID"},
         {"T_CHILD", Id, "!!Interne ID"},
     },
     {{"T_PARENT,T_CHILD", Unique},
      {"T_CHILD"}}},
    {"S_CHAIN", "!!Substitution", 7, From(5.1),
     {
         {"SC_VARI", MatNr, "!!Baugruppe"},
         {"SC_VER", Version, "!!Baugruppe Version"},
         {"SC_LFDNR", Lfdnr, "!!Baugruppe Laufende Nummer", Inner, From(5.7)},
         {"SC_MATNR", MatNr, "!!Materialnummer"},
         {"SC_MVER", Version, "!!Materialversion"},
         {"SC_ST_SOURCE", MatNr, "!!Source Set"},
         {"SC_ST_SOURCE_VER", Version, "!!Source Set Ver"},
         {"SC_BACKFLAG", Boolean, "!!Ersetzungsrichtung", Fixed},
         {"SC_ST_DEST", MatNr, "!!Ziel Set"},
         {"SC_ST_DEST_VER", Version, "!!Ziel Set Ver"},
         {"SC_ST_DEST_SORT", Number, "!!Sortierung"},
         Stamp,
     },
     {{"SC_VARI,SC_VER,SC_MATNR,SC_MVER,SC_ST_SOURCE,SC_ST_SOURCE_VER,SC_BACKFLAG,SC_ST_DEST,SC_ST_DEST_VER", Unique, {5.1, 5.7}},
      {"SC_VARI,SC_VER,SC_LFDNR,SC_MATNR,SC_MVER,SC_ST_SOURCE,SC_ST_SOURCE_VER,SC_BACKFLAG,SC_ST_DEST,SC_ST_DEST_VER", Unique, From(5.7)},
      {"SC_ST_DEST,SC_ST_DEST_VER"}}},
    {"S_SET", "!!Substitutions Set", 7, From(5.1),
     {
         {"ST_ST_NR", MatNr, "!!Set Nummer"},
         {"ST_VER", Version, "!!Set Version"},
         {"ST_BESTFLAG", Boolean, "!!Bestellbar", Fixed},
         Stamp,
     },
     {{"ST_ST_NR,ST_VER", Unique}}},
    {"S_ITEMS", "!!Substitutions Items", 7, From(5.1),
     {
         {"SI_ST_NR", MatNr, "!!Set Nummer"},
         {"SI_ST_VER", Version, "!!Set Version"},
         {"SI_LFDNR", Number, "!!Set Laufende Nummer"},
         {"SI_MATNR", MatNr, "!!Materialnummer"},
         {"SI_MVER", Version, "!!Materialversion"},
         {"SI_MENGE", Number, "!!Menge", Shown},
         {"SI_MENGEART", ShortText, "!!Mengeneinheit", Shown},
         {"SI_SEQNR", Order, "!!Reihenfolgenummer", Fixed, From(5.7)},
         Stamp,
     },
     {{"SI_ST_NR,SI_ST_VER,SI_LFDNR", Unique},
      {"SI_MATNR,SI_MVER"}}},
    {"STRUKT", "!!Katalogstruktur", 15, Always,
     {
         {"S_KNOTEN", MatNr, "!!Strukturknoten"},
         {"S_VER", Version, "!!Strukturknoten Version"},
         {"S_LFDNR", Lfdnr, "!!Strukturknoten lfd. Nummer"},
         {"S_VKNOTEN", MatNr, "!!Verweisknoten"},
         {"S_VVER", Version, "!!Verweisknoten Version"},
         {"S_TEXT", MatNr, "!!Struktur Knotenname", Translated},
         {"S_TYP", Letter, "!!Struktur Knotentyp"},
         {"S_ICON", Picture, "!!Stuktureinstieg Grafikname"},
         {"S_KVARI", MatNr, "!!Baugruppe"},
         {"S_KVER", Version, "!!Baugruppe Version"},
         {"S_SEQNR", Order, "!!Reihenfolgenummer", Fixed, From(4.6)},
         {"S_KLFDNR", Lfdnr, "!!Laufende Nummer Kapitel", Inner, From(4.8)},
         Stamp,
     },
     {{"S_KNOTEN,S_VER,S_LFDNR", Unique},
      {"S_VKNOTEN,S_VVER"},
      {"S_KVARI,S_KVER"}}},
    {"ICONS", "!!Zusatzgrafiken", 5, Always,
     {
         {"I_ICON", FileName, "!!Zusatzgrafik Name"},
         {"I_DATA", Blob, "!!Zusatzgrafik"},
         {"I_INETDATA", Blob, "!!Zusatzgrafik (QXV)"},
         {"I_HINT", MatNr, "!!Zusatzgrafik Hinweis", Translated, From(3.9)},
         {"I_DATAPRT", Blob, "!!Zusatzgrafik für Druck", Inner, From(4.4)},
         Stamp,
     },
     {{"I_ICON", Unique}}},
    {"ENUM", "!!Aufzählung", 5, From(4),
     {
         {"E_NAME", MatNr, "!!Aufzählung Name"},
         {"E_TOKEN", ShortText, "!!Aufzählung Wert"},
         {"E_TEXT", MatNr, "!!Aufzählung Text", Translated},
         {"E_ICONDATA", Blob, "!!Aufzählung Grafik", Fixed},
         {"E_SHOWICON", ShortText, "!!Aufzählung Darstellung", Fixed},
         Stamp,
     },
     {{"E_NAME,E_TOKEN", Unique}}},
    {"ENUMLINK", "!!Aufzählungslinks", 5, From(4),
     {
         {"E_FELD", MatNr, "!!Aufzählung Verweis", Fixed},
         {"E_VALUE", MatNr, "!!Aufzählung Name", Fixed},
         {"E_DEFAULT", ShortText, "!!Default", Fixed, From(4.1)},
         Stamp,
     },
     {{"E_FELD", Unique}}},
    {"USERGROUP", "!!Benutzer/Gruppen", 1, From(3.3),
     {
         {"U_UGID", Guid, "!!Benutzer-/Gruppen-ID"},
         {"U_TYPE", Letter, "!!Typ des Eintrags"},
         {"U_NAME", LongText, "!!Name"},
         Stamp,
         {"U_INACTIVE", Boolean, "!!Inaktiv", Fixed, From(5.8)},
     },
     {{"U_UGID", Unique},
      {"U_TYPE"}}},
    {"GROUPENTRY", "!!Gruppeneinträge", 1, From(3.3),
     {
         {"G_GID", Guid, "!!Gruppen-ID"},
         {"G_UID", Guid, "!!Benutzer-ID"},
         Stamp,
     },
     {{"G_GID,G_UID", Unique}}},
    {"GROUPFUNC", "!!Funktionsfreigaben", 1, From(3.3),
     {
         {"F_UGID", Guid, "!!Gruppen-ID"},
         {"F_FID", Guid, "!!Funktions-ID"},
         {"F_ALLOW", Letter, "!!Erlaubt"},
         Stamp,
     },
     {{"F_UGID,F_FID", Unique}}},
    {"KEYVALUE", "!!Key-Value", 1, From(3.5),
     {
         {"KV_KEY", Text(50), "!!Schlüssel"},
         {"KV_VALUE", Text(50), "!!Wert"},
         Stamp,
     },
     {{"KV_KEY", Unique}}},
    {"CUSTPROP", "!!Eigenschaften", 5, From(3.8),
     {
         {"C_KVARI", MatNr, "!!Baugruppe"},
         {"C_KVER", Version, "!!Baugruppe Version"},
         {"C_KLFDNR", Lfdnr, "!!Laufende Nummer"},
         {"C_MATNR", MatNr, "!!Materialnummer"},
         {"C_MVER", Version, "!!Materialversion"},
         {"C_KEY", Version, "!!Schlüssel"},
         {"C_SPRACH", Language, "!!Sprache"},
         {"C_TEXT", Memo, "!!Text"},
         {"C_DATATYPE", Lfdnr, "!!Datentyp"},
         {"C_DATA", Blob, "!!(Binär-)Daten"},
         Stamp,
     },
     {{"C_KVARI,C_KVER,C_KLFDNR,C_MATNR,C_MVER,C_KEY,C_SPRACH", Unique}}},
    {"ESTRUCT", "!!Schaltpläne Struktur", 15, From(4.8),
     {
         {"ES_KEY", MatNr, "!!Strukturknoten"},
         {"ES_KEYVER", Version, "!!Strukturknotenversion"},
         {"ES_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"ES_KEYDEST", MatNr, "!!Strukturknoten Verweis"},
         {"ES_KEYDESTVER", Version, "!!Strukturknotenversion Verweis"},
         {"ES_DESTSCHEMAENTRY", EDocuID, "!!Verweis Schaltplan"},
         {"ES_DESTSCHEMAENTRYVER", Version, "!!Verweis Schaltplanversion"},
         {"ES_TITLE", MatNr, "!!Titel", Translated},
         Stamp,
     },
     {{"ES_KEY,ES_KEYVER,ES_LFDNR", Unique}}},
    {"ESCHEMAENTRY", "!!Schaltpläne Pläne", 5, From(4.8),
     {
         {"EH_SCHEMAENTRY", EDocuID, "!!Schaltplannummer"},
         {"EH_SCHEMAENTRYVER", Version, "!!Schaltplannummerversion"},
         {"EH_LANG", Language, "!!Sprache"},
         {"EH_SCHEMA", EDocuID, "!!Verweis einzelner Plan"},
         {"EH_SCHEMAVER", Version, "!!Verweis einzelner Planversion"},
         Stamp,
     },
     {{"EH_SCHEMAENTRY,EH_SCHEMAENTRYVER,EH_LANG", Unique}}},
    {"ESCHEMAHEAD", "!!Schaltpläne einzelner Plan", 5, From(4.8),
     {
         {"EH_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EH_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EH_TITLE", LongText, "!!Titel"},
         {"EH_DATAVER", Text(3), "!!Datenversion", Fixed, From(5.6)},
         {"EH_LANGS", Text(50), "!!Sprachen", Fixed, From(5.6)},
         Stamp,
     },
     {{"EH_SCHEMA,EH_SCHEMAVER", Unique}}},
    {"ETREE", "!!Schaltpläne Planstruktur", 5, From(4.8),
     {
         {"ET_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"ET_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"ET_KEY", EDocuID, "!!Kapitelnummer"},
         {"ET_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"ET_DESTKEY", EDocuID, "!!Kapitelnummer Verweis"},
         {"ET_DESTSHEET", EDocuID, "!!Schaltplanblatt Verweis"},
         {"ET_TITLE", LongText, "!!Titel"},
         Stamp,
     },
     {{"ET_SCHEMA,ET_SCHEMAVER,ET_KEY,ET_LFDNR", Unique}}},
    {"ESHEET", "!!Schaltpläne Seite", 5, From(4.8),
     {
         {"ES_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"ES_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"ES_SHEET", EDocuID, "!!Schaltplanblatt"},
         {"ES_TITLE", LongText, "!!Titel"},
         {"ES_TYPE", ShortText, "!!Typ"},
         {"ES_NAME", LongText, "!!Bezeichnung"},
         {"ES_DATA", Blob, "!!Grafikdaten"},
         Stamp,
     },
     {{"ES_SCHEMA,ES_SCHEMAVER,ES_SHEET", Unique}}},
    {"EHOTSPOT", "!!Schaltpläne Hotspots", 5, From(4.8),
     {
         {"EH_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EH_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EH_SHEET", EDocuID, "!!Schaltplanblatt"},
         {"EH_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"EH_LEFT", Number, "!!Position links"},
         {"EH_TOP", Number, "!!Position oben"},
         {"EH_RIGHT", Number, "!!Position rechts"},
         {"EH_BOTTOM", Number, "!!Position unten"},
         {"EH_ID", EDocuID, "!!ID Hotspot"},
         {"EH_ITEMTYPE", Letter, "!!Typ"},
         {"EH_ITEMID", EDocuID, "!!ID Element"},
         {"EH_LINKTYPE", Letter, "!!Linktyp", Inner, From(5.5)},
         {"EH_DESTSHEET", EDocuID, "!!Ziel: Blatt", Inner, From(5.5)},
         {"EH_DESTZOOM", Number, "!!Ziel: Zoomfaktor", Inner, From(5.5)},
         {"EH_DESTTOP", Number, "!!Ziel: Oben", Inner, From(5.5)},
         {"EH_DESTLEFT", Number, "!!Ziel: Links", Inner, From(5.5)},
         {"EH_DESCRIPTION", ShortText, "!!Hotspotbeschreibung", Shown, From(5.5)},
         Stamp,
     },
     {{"EH_SCHEMA,EH_SCHEMAVER,EH_SHEET,EH_LFDNR", Unique}}},
    {"EITEMS", "!!Schaltpläne Elemente", 5, From(4.8),
     {
         {"EI_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EI_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EI_ITEMTYPE", Letter, "!!Typ"},
         {"EI_ITEMID", EDocuID, "!!ID Element"},
         {"EI_SORT", EDocuID, "!!Sortierfeld"},
         {"EI_PARENTTYPE", Letter, "!!Typ Elternelement"},
         {"EI_PARENTID", EDocuID, "!!ID Elternelement"},
         {"EI_MAINSHEET", EDocuID, "!!Blatt des Haupteinbauortes"},
         {"EI_MAINID", EDocuID, "!!Hotspot-ID des Haupteinbauortes"},
         {"EI_NAME", ShortText, "!!Name", Shown},
         {"EI_NODECAPTION", ShortText, "!!Name im Baum"},
         {"EI_DESCRIPTION", LongText, "!!Beschreibung", Shown},
         {"EI_ISSUBITEM", Boolean, "!!Kennzeichen Unterelement", Fixed},
         Stamp,
     },
     {{"EI_SCHEMA,EI_SCHEMAVER,EI_ITEMTYPE,EI_ITEMID", Unique},
      {"EI_SCHEMA,EI_SCHEMAVER,EI_PARENTTYPE,EI_PARENTID"}}},
    {"EITEMDATA", "!!Schaltpläne Elementeeigenschaften", 5, From(4.8),
     {
         {"ED_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"ED_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"ED_ITEMTYPE", Letter, "!!Typ"},
         {"ED_ITEMID", EDocuID, "!!ID Element"},
         {"ED_KEY", ShortText, "!!Schlüssel"},
         {"ED_VALUE", LongText, "!!Wert"},
         {"ED_SORT", Lfdnr, "!!Sortierfeld"},
         Stamp,
     },
     {{"ED_SCHEMA,ED_SCHEMAVER,ED_ITEMTYPE,ED_ITEMID,ED_KEY", Unique}}},
    {"ELINKS", "!!Schaltpläne Verlinkung", 5, From(4.8),
     {
         {"EL_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EL_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EL_ITEMTYPE", Letter, "!!Typ"},
         {"EL_ITEMID", EDocuID, "!!ID Element"},
         {"EL_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"EL_DESTSHEET", EDocuID, "!!Blatt Ziel"},
         {"EL_DESTID", EDocuID, "!!Hotspot Ziel"},
         Stamp,
     },
     {{"EL_SCHEMA,EL_SCHEMAVER,EL_ITEMTYPE,EL_ITEMID,EL_LFDNR", Unique}}},
    {"ECONNECTIONS", "!!Schaltpläne Verbindungen", 5, From(4.8),
     {
         {"EC_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EC_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EC_ITEMTYPE", Letter, "!!Typ Quelle"},
         {"EC_ITEMID", EDocuID, "!!ID Element Quelle"},
         {"EC_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"EC_DESTTYPE", EDocuID, "!!Typ Ziel"},
         {"EC_DESTITEM", EDocuID, "!!ID Element Ziel"},
         Stamp,
     },
     {{"EC_SCHEMA,EC_SCHEMAVER,EC_ITEMTYPE,EC_ITEMID,EC_LFDNR", Unique}}},
    {"EPARTLINK", "!!Schaltpläne Artikel Verweis", 5, From(4.8),
     {
         {"EP_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EP_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EP_ITEMTYPE", Letter, "!!Typ"},
         {"EP_ITEMID", EDocuID, "!!ID Element"},
         {"EP_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"EP_PARTNO", EDocuID, "!!Artikelnummer"},
         {"EP_PARTVER", Version, "!!Artikelnummerversion"},
         {"EP_QUANT", Number, "!!Menge", Shown},
         Stamp,
     },
     {{"EP_SCHEMA,EP_SCHEMAVER,EP_ITEMTYPE,EP_ITEMID,EP_LFDNR", Unique},
      {"EP_SCHEMA,EP_SCHEMAVER,EP_PARTNO,EP_PARTVER"}}},
    {"EPARTS", "!!Schaltpläne Artikel", 5, From(4.8),
     {
         {"EP_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EP_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EP_PARTNO", EDocuID, "!!Artikelnummer"},
         {"EP_PARTVER", Version, "!!Artikelnummerversion"},
         {"EP_VISIBLEPARTNO", EDocuID, "!!Angezeigte Artikelnummer", Shown},
         {"EP_DESCRIPTION", LongText, "!!Bezeichnung", Shown},
         {"EP_LINKPARTNO", MatNr, "!!Verweis mechanische Teilenummer"},
         {"EP_LINKPARTNOVER", Version, "!!Verweis mechanische Teilenummerversion"},
         {"EP_ORDERNO", MatNr, "!!Bestellnummer", Shown},
         Stamp,
     },
     {{"EP_SCHEMA,EP_SCHEMAVER,EP_PARTNO,EP_PARTVER", Unique},
      {"EP_SCHEMA,EP_SCHEMAVER,EP_LINKPARTNO,EP_LINKPARTNOVER"},
      {"EP_LINKPARTNO,EP_LINKPARTNOVER"}}},
    {"EPARTDATA", "!!Schaltpläne Artikeleigenschaften", 5, From(4.8),
     {
         {"ED_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"ED_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"ED_PARTNO", EDocuID, "!!Artikelnummer"},
         {"ED_PARTVER", Version, "!!Artikelnummerversion"},
         {"ED_KEY", ShortText, "!!Schlüssel"},
         {"ED_VALUE", LongText, "!!Wert"},
         {"ED_SORT", Lfdnr, "!!Sortierfeld"},
         Stamp,
     },
     {{"ED_SCHEMA,ED_SCHEMAVER,ED_PARTNO,ED_PARTVER,ED_KEY", Unique}}},
    {"EMECHLINK", "!!Schaltpläne Verlinkung zu Mechanik", 5, From(4.8),
     {
         {"EM_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"EM_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"EM_LFDNR", Lfdnr, "!!Laufende Nummer"},
         {"EM_KVARI", MatNr, "!!Baugruppe"},
         {"EM_KVER", Version, "!!Baugruppe Version"},
         Stamp,
     },
     {{"EM_SCHEMA,EM_SCHEMAVER,EM_LFDNR", Unique}}},
    {"ETRANS", "!!Schaltpläne Übersetzungen", 5, From(5.6),
     {
         {"ET_SCHEMA", EDocuID, "!!Schaltplannummer"},
         {"ET_SCHEMAVER", Version, "!!Schaltplannummerversion"},
         {"ET_TEXTID", Text(50), "!!Text-ID", Fixed},
         {"ET_LANG", Language, "!!Sprachkürzel"},
         {"ET_TEXT", LongText, "!!Text"},
         Stamp,
     },
     {{"ET_SCHEMA,ET_SCHEMAVER,ET_TEXTID,ET_LANG", Unique}}},
};
// clang-format on

void AddFields(TVakDataBaseDescription &description, const QString &table, const Field &field)
{
    // Holds what all the fields of one entry have in common, so that the single field and the
    // twenty numbered ones cannot come to differ in anything but name and caption. It captures by
    // reference and is called only before AddFields returns.
    const auto add = [&](const QString &name, const QString &caption) {
        // The order of the arguments is neither that of Field nor that of Kind. Size, type, flags
        // and length type are all integers or convert to one, so two of them swapped would still
        // compile and silently describe the field wrongly. The last argument is true for fields
        // such as M_TEXTNR, whose value is a number of a text.
        description.AddField(table, name, caption, field.kind.size, field.kind.type, field.flags, field.kind.lengthType,
                             field.flags == Translated);
    };
    // The captions contain umlauts and "ß", so the literals are read as UTF-8 throughout; this
    // requires the compiler to treat the source as UTF-8 too. The name is not const because the
    // "#" may be cut off below.
    QString name = QString::fromUtf8(field.name);
    // The usual case: no "#", one field, and the caption exactly as listed, without a number.
    if (!name.endsWith(u'#')) {
        add(name, QString::fromUtf8(field.caption));
        return;
    }
    // Must come before the loop, otherwise the names would read B_EMPF#1 instead of B_EMPF1.
    name.chop(1);
    // Counts from 1 because the number becomes part of the name. The count of 20 is fixed here for
    // all entries with "#", so changing it changes the address fields as well as B_FELD#.
    for (int i = 1; i <= 20; ++i) {
        const QString number = QString::number(i);
        // With a caption, the number is appended to it directly: B_FELD3 gets "!!Bestellung
        // Spalte3". Without one, the number selects an address caption. There are 13 of them, so 1
        // gives index 0, "!!Name", 13 gives index 12, "!!Zusatzfeld", and 14 to 20 are held at 13
        // and give index 12 again. The explicit size_t is needed because std::min does not accept
        // an int together with a size_t.
        add(name + number,
            field.caption ? QString::fromUtf8(field.caption) + number
                          : QString::fromUtf8(AddressCaptions[std::min<size_t>(i, std::size(AddressCaptions)) - 1]));
    }
}
} // namespace

// Adds to the description without emptying it first, so what the caller had in it stays. Version
// 3.5 shows the effect on WEBPOOL: the table exists since 3.4, WP_TYPE is in, WP_SPRACH and
// WP_USAGE are not yet, and of the three unique indexes only the one for {3.5, 3.6} is added. A
// version of 0 gives the oldest layout, a negative one no tables at all. The configuration may be
// written in either case.
void TVakConfig::FillDefaultDataBaseDescription(TVakDataBaseDescription &description, double version)
{
    // By reference, and in the order of the list, which is also the order in which the tables come
    // into the description.
    for (const Table &table : Tables) {
        if (!table.versions.Contain(version))
            continue;
        // Fields and indexes are attached by this name and not by a handle, so the same string
        // goes into all three kinds of call.
        const QString name = QString::fromUtf8(table.name);
        // Comes before the calls for fields and indexes, which refer to the table by name.
        description.AddTable(name, QString::fromUtf8(table.caption), table.flags);
        for (const Field &field : table.fields) {
            // Tested per entry and not per resulting field, so the twenty fields of a "#" entry
            // appear and disappear together: version 5.2 has B_FELD1 to B_FELD20, version 5.3 has
            // none of them.
            if (field.versions.Contain(version))
                AddFields(description, name, field);
        }
        // A separate pass after all fields are in, since an index may name a field from anywhere
        // in the list.
        for (const Index &index : table.indexes) {
            if (index.versions.Contain(version)) {
                // The kind is turned into two flags, unique first and upper case second: Unique
                // gives true and false, UpperCase false and true, and Plain false for both. A
                // single name without a comma comes out of the split as a list of one.
                description.AddIndex(name, QString::fromUtf8(index.fields).split(u','), index.kind == Unique,
                                     index.kind == UpperCase);
            }
        }
    }
    // Older projects have prices as texts.
    const QString priceType = u"DATABASE\\TABLES\\PREISE\\Felder\\P_PREIS\\Typ"_s;
    // Runs for every version and independently of the description filled above, where P_PREIS is a
    // Price already. A missing entry reads as 0. The value is read first so that the configuration
    // is written only if it differs. The path contains the names of the table and the field, so
    // renaming either in the list means changing it here too. B_PRICE in BESTELL has the same kind
    // but is not adjusted.
    if (ReadInteger(priceType, 0) != dtPrice)
        WriteInteger(priceType, dtPrice);
}
