/*
 * Looks up readable names for physical tables and fields in one hash that is built on first use.
 * The rows of a constant array supply the table names and, cut at the blanks, the field names;
 * AddOrderFields then adds the numbered fields of the two order tables. Tables are stored under
 * their name alone and fields under "TABLE.FIELD", so both share the map without clashing. The two
 * public functions turn the wanted name into upper case to match the keys, and hand back their
 * argument as it came when there is no entry. Nothing changes the map once it is built.
 */
#include "db/model/logical_names.h"

#include "base/wide_text.h"

namespace
{
// One row for each table, made of string literals that live as long as the program, so the
// pointers need no owner. WEBPOOL has itself as alias, which still turns "webpool" into "WEBPOOL";
// a table without a row keeps its letters as given.
struct TableNames {
    // Must be in upper case, as must the fields: the lookup turns the wanted name into upper case
    // and then compares exactly, so a row in mixed case would not be found.
    const char *table;
    const char *alias;
    // Blanks part the words, so neither a field nor an alias may contain one. The number of words
    // must be even, because the loop in GetNames reads a pair at each step. Where the text runs
    // over several literals, a blank must stand at each seam: without it, "DrawingData" and
    // "P_IMGTYPE" would fuse into one word and the later pairs would be shifted. An empty text, as
    // for HISTORY, gives the table an alias but no fields.
    const char *fields; // fields and their aliases in turn
};

// The same role has the same name in every table.
const TableNames Names[] = {
    {"POOLENTRY", "TableDrawingVariants", "PE_IMAGES Drawing PE_VER DrawingVersion PE_BEM Remark T_STAMP TimeStamp"},
    {"POOL", "TableDrawings",
     "P_IMAGES Drawing P_VER DrawingVersion P_SPRACH LanguageAbbreviation P_USAGE DrawingUsage P_DATA DrawingData "
     "P_IMGTYPE DrawingType T_STAMP TimeStamp"},
    {"LINKS", "TableHotspots",
     "L_IMAGES Drawing L_VER DrawingVersion L_SPRACH LanguageAbbreviation L_USAGE DrawingUsage L_LFDNR UniqueNumber "
     "L_KOORD_L LeftHotspotPosition L_KOORD_O TopHotspotPosition L_KOORD_R RightHotspotPosition "
     "L_KOORD_U BottomHotspotPosition L_ART HotspotType L_TEXT HotspotText L_TEXTVER HotspotTextVersion "
     "L_EXTINFO AdditonalInfo T_STAMP TimeStamp"},
    {"IMAGES", "TableModuleDrawings",
     "I_TIFFNAME Module I_VER ModuleVersion I_BLATT SheetNumber I_IMAGES Drawing I_PVER DrawingVersion "
     "T_STAMP TimeStamp"},
    {"MAT", "TableMaterial",
     "M_MATNR Material M_VER MaterialVersion M_TEXTNR MaterialDenomination M_BESTNR MaterialOrderNumber "
     "M_BESTFLAG OrderIsAllowedFlag M_STATUS MaterialState T_STAMP TimeStamp"},
    {"SPRACHE", "TableLanguageTexts",
     "S_FELD DatabaseField S_SPRACH LanguageAbbreviation S_TEXTNR TextId S_BENENN Text T_STAMP TimeStamp"},
    {"KATALOG", "TableModuleStruct",
     "K_VARI ParentModule K_VER ParentModuleVersion K_LFDNR PlaceInParent K_SACH ChildModule "
     "K_SVER ChildModuleVersion K_MATNR ChildMaterialKey K_MVER ChildMaterialKeyVersion K_POS ItemNumber "
     "K_EBENE PartListType K_SEQNR SequenceNrInParent K_MENGE Quantity K_MENGEART QuantityUnit K_ART IsModuleFlag "
     "K_BESTFLAG OrderIsAllowedFlag T_STAMP TimeStamp"},
    {"DOKU", "TableDocuments",
     "D_SPRACH LanguageAbbreviation D_NR Docu D_VER DocuVersion D_TITEL DocuTitle D_FILE DocuFile "
     "D_NOFULTXT NoFullTextFlag T_STAMP TimeStamp"},
    {"KAPITEL", "TableDocumentStruct",
     "K_SPRACH ParentChapterLanguage K_KNOTEN ParentChapter K_KNVER ParentChapterVersion K_LFDNR PlaceInParent "
     "K_VSPRACH ChildChapterLanguage K_VKNOTEN ChildChapter K_VKNVER ChildChapterVersion K_TEXT ChildTitle "
     "K_KAP ChildIsChapterFlag K_SEQNR SequenceNrInParent K_DSPRACH DocuLanguage K_NR Docu K_NRVER DocuVersion "
     "K_SEITE DocuPage K_FETT ShowBoldFlag K_EXTVIEW ExternalViewFlag T_STAMP TimeStamp"},
    {"DOKULINK", "TableDocuOnParts",
     "D_KVARI Module D_KVER ModuleVersion D_MATNR Material D_MVER MaterialVersion D_SPRACH ParentChapterLanguage "
     "D_KNOTEN ParentChapter D_KNVER ParentChapterVersion D_LFDNR PlaceInParent D_SEQNR SequenceNrInParent "
     "D_VSPRACH ChildChapterLanguage D_VKNOTEN ChildChapter D_VKNVER ChildChapterVersion D_DSPRACH DocuLanguage "
     "D_NR Docu D_VER DocuVersion D_SEITE DocuPage D_TEXT ChildTitle D_KAP ChildIsChapterFlag "
     "D_EXTVIEW ExternalViewFlag T_STAMP TimeStamp"},
    {"NOTIZ", "TableNotes",
     "N_SPRACH LanguageAbbreviation N_TYP NoteType N_STATUS NoteState N_KVARI ReferenceNumber "
     "N_KVER ReferenceVersion N_DVER DocuVersion N_KLFDNR PlaceInParent N_LFDNR UniqueNumber N_TITEL NoteTitle "
     "N_TEXT NoteText N_CATEGORY NoteCategory N_ATTACH NoteAttachment T_STAMP TimeStamp"},
    {"BEST_H", "TableOrderHeader",
     "B_SATZID OrderNumber B_USER UserName B_BDATUM OrderDate B_DATUM DeliveryDate B_BETREFF Subject B_ART OrderType "
     "B_VERSAND Shipment B_BEMERK Remark B_EMPFADRID ReceiverAddressId B_RECHADRID BillAddrAddressId "
     "B_ABSADRID SenderAddressId B_LIEFADRID ShipAddrAddressId T_STAMP TimeStamp"},
    {"BESTELL", "TableOrder",
     "B_SATZID OrderNumber B_USER UserName B_KVARI Module B_KVER ModuleVersion B_KLFDNR PlaceInParent "
     "T_STAMP TimeStamp B_SCHEMA SchematicNo B_SCHEMAVER SchematicNoVersion B_ITEMTYPE ItemType B_ITEMID ItemId "
     "B_PARTNO PartNumber B_PARTVER PartNumberVersion B_QUANTITY Quantity B_PRICE Price B_WKZ Currency "
     "B_ADDDATA AdditionalData B_TYP OrderPosType"},
    {"SBDETAIL", "TableShopBasketDetail",
     "B_SATZID OrderNumber B_USER UserName B_LFDNR UniqueNumber B_KEY B_KEY B_VALUE B_VALUE T_STAMP TimeStamp"},
    {"SBADR", "TableShopBasketAddresses",
     "A_ID CustomerId A_NAME Name A_NAME2 NameLine2 A_CONTACT Contact A_STREET Street A_ZIP ZIP A_CITY City "
     "A_STATE State A_COUNTRY Country A_PHONE Phone A_FAX Fax A_EMAIL Email A_URL www T_STAMP TimeStamp"},
    {"PREISE", "TablePrices",
     "P_MATNR Material P_MVER MaterialVersion P_WKZ Currency P_PREIS Price P_IDKEY LanguageAbbreviation "
     "P_EORDERNO SchemaOrderNumber T_STAMP TimeStamp"},
    {"HISTORY", "TableHistory", ""},
    {"S_CHAIN", "TableSubstitutionChain",
     "SC_VARI Module SC_VER ModuleVersion SC_LFDNR PlaceInParent SC_MATNR Material SC_MVER MaterialVersion "
     "SC_ST_SOURCE SourceSet SC_ST_SOURCE_VER SourceSetVersion SC_BACKFLAG BackwardFlag SC_ST_DEST DestinationSet "
     "SC_ST_DEST_VER DestinationSetVersion SC_ST_DEST_SORT DestinationSetSort T_STAMP TimeStamp"},
    {"S_SET", "TableSubstitutionSet",
     "ST_ST_NR SubstitutionSet ST_VER SubstitutionSetVersion ST_BESTFLAG OrderIsAllowedFlag T_STAMP TimeStamp"},
    {"S_ITEMS", "TableSubstitutionItems",
     "SI_ST_NR SubstitutionSet SI_ST_VER SubstitutionSetVersion SI_LFDNR UniqueNumber SI_MATNR Material "
     "SI_MVER MaterialVersion SI_MENGE Quantity SI_MENGEART QuantityUnit T_STAMP TimeStamp"},
    {"STRUKT", "TableStructStartDialog",
     "S_KNOTEN ParentNode S_VER ParentNodeVersion S_LFDNR PlaceInParent S_VKNOTEN ChildNode S_VVER ChildNodeVersion "
     "S_TEXT NodeName S_TYP NodeType S_ICON Icon S_KVARI Module S_KVER ModuleVersion S_KLFDNR ModulePlaceInParent "
     "S_SEQNR SequenceNrInParent"},
    {"ICONS", "TableIcon",
     "I_ICON Icon I_DATA GraficData I_INETDATA InternetGraficData I_HINT IconHint I_DATAPRT PrintGraficData "
     "T_STAMP TimeStamp"},
    {"USERGROUP", "TableUserGroup",
     "U_UGID UserOrGroupId U_TYPE EntryType U_NAME Name U_INACTIVE InactiveFlag T_STAMP TimeStamp"},
    {"GROUPENTRY", "TableGroupEntries", "G_GID GroupId G_UID UserId T_STAMP TimeStamp"},
    {"GROUPFUNC", "TableGroupFunctions", "F_UGID UserOrGroupId F_FID FunctionId F_ALLOW AllowedFlag T_STAMP TimeStamp"},
    {"WEBPOOL", "WEBPOOL", ""},
    {"KEYVALUE", "TableKeyValues", "KV_KEY Key KV_VALUE Value T_STAMP TimeStamp"},
    {"CUSTPROP", "TableCustomProperties",
     "C_KVARI Module C_KVER ModuleVersion C_KLFDNR PlaceInParent C_MATNR Material C_MVER MaterialVersion C_KEY Key "
     "C_SPRACH LanguageAbbreviation C_TEXT Text C_DATATYPE DataType C_DATA Data T_STAMP TimeStamp"},
    {"TREEID", "TableTreeKeyId", "T_ID TreeId T_VARI Module T_VER ModuleVersion"},
    {"TREEMOD", "TableTreeModules", "T_PARENT ParentTreeId T_CHILD ChildTreeId"},
    {"ENUM", "TableEnumerations",
     "E_NAME EnumerationName E_TOKEN EnumerationToken E_TEXT EnumerationText E_ICONDATA GraficData "
     "E_SHOWICON ShowGraficFlag T_STAMP TimeStamp"},
    {"ENUMLINK", "TableEnumToFieldLink",
     "E_FELD DatabaseField E_VALUE EnumerationName E_DEFAULT DefaultToken T_STAMP TimeStamp"},
    {"ESTRUCT", "SchematicStruct",
     "ES_KEY ParentNode ES_KEYVER ParentNodeVersion ES_LFDNR PlaceInParent ES_KEYDEST ChildNode "
     "ES_KEYDESTVER ChildNodeVersion ES_DESTSCHEMAENTRY SchematicEntry ES_DESTSCHEMAENTRYVER SchematicEntryVersion "
     "ES_TITLE Title T_STAMP TimeStamp"},
    {"ESCHEMAENTRY", "SchematicEntries",
     "EH_SCHEMAENTRY SchematicEntry EH_SCHEMAENTRYVER SchematicEntryVersion EH_LANG LanguageAbbreviation "
     "EH_SCHEMA SchematicNo EH_SCHEMAVER SchematicNoVersion T_STAMP TimeStamp"},
    {"ESCHEMAHEAD", "SchematicHead",
     "EH_SCHEMA SchematicNo EH_SCHEMAVER SchematicNoVersion EH_TITLE Title EH_DATAVER DataVersion EH_LANGS Languages "
     "T_STAMP TimeStamp"},
    {"ETRANS", "SchematicTranslation",
     "ET_SCHEMA SchematicNo ET_SCHEMAVER SchematicNoVersion ET_TEXTID TextId ET_LANG LanguageAbbreviation "
     "ET_TEXT Text T_STAMP TimeStamp"},
    {"ETREE", "SchematicTree",
     "ET_SCHEMA SchematicNo ET_SCHEMAVER SchematicNoVersion ET_KEY ParentNode ET_LFDNR PlaceInParent "
     "ET_DESTKEY ChildNode ET_DESTSHEET DestinationSheet ET_TITLE Title T_STAMP TimeStamp"},
    {"ESHEET", "SchematicSheets",
     "ES_SCHEMA SchematicNo ES_SCHEMAVER SchematicNoVersion ES_SHEET Sheet ES_TITLE Title ES_TYPE SheetType "
     "ES_NAME Name ES_DATA GraficData T_STAMP TimeStamp"},
    {"EHOTSPOT", "SchematicHotspots",
     "EH_SCHEMA SchematicNo EH_SCHEMAVER SchematicNoVersion EH_SHEET Sheet EH_LFDNR UniqueNumber "
     "EH_LEFT LeftHotspotPosition EH_TOP TopHotspotPosition EH_RIGHT RightHotspotPosition "
     "EH_BOTTOM BottomHotspotPosition EH_ID HotspotId EH_ITEMTYPE ItemType EH_ITEMID ItemId EH_LINKTYPE LinkType "
     "EH_DESTSHEET DestinationSheet EH_DESTZOOM DestinationZoom EH_DESTTOP DestinationTop "
     "EH_DESTLEFT DestinationLeft EH_DESCRIPTION Description T_STAMP TimeStamp"},
    {"EITEMS", "SchematicItems",
     "EI_SCHEMA SchematicNo EI_SCHEMAVER SchematicNoVersion EI_ITEMTYPE ItemType EI_ITEMID ItemId EI_SORT SortKey "
     "EI_PARENTTYPE ParentItemType EI_PARENTID ParentItemId EI_MAINSHEET MainSheet EI_MAINID MainHotspotId "
     "EI_NAME Name EI_NODECAPTION NodeCaption EI_DESCRIPTION Description EI_ISSUBITEM IsSubItemFlag "
     "T_STAMP TimeStamp"},
    {"EITEMDATA", "SchematicItemData",
     "ED_SCHEMA SchematicNo ED_SCHEMAVER SchematicNoVersion ED_ITEMTYPE ItemType ED_ITEMID ItemId ED_KEY Key "
     "ED_VALUE Value ED_SORT SortKey T_STAMP TimeStamp"},
    {"ELINKS", "SchematicLinks",
     "EL_SCHEMA SchematicNo EL_SCHEMAVER SchematicNoVersion EL_ITEMTYPE ItemType EL_ITEMID ItemId "
     "EL_LFDNR UniqueNumber EL_DESTSHEET DestinationSheet EL_DESTID DestinationHotspotId T_STAMP TimeStamp"},
    {"ECONNECTIONS", "SchematicConnections",
     "EC_SCHEMA SchematicNo EC_SCHEMAVER SchematicNoVersion EC_ITEMTYPE ItemType EC_ITEMID ItemId "
     "EC_LFDNR UniqueNumber EC_DESTTYPE DestinationItemType EC_DESTITEM DestinationItemId T_STAMP TimeStamp"},
    {"EMECHLINK", "SchematicMechanicLink",
     "EM_SCHEMA SchematicNo EM_SCHEMAVER SchematicNoVersion EM_LFDNR UniqueNumber EM_KVARI Module "
     "EM_KVER ModuleVersion T_STAMP TimeStamp"},
    {"EPARTLINK", "SchematicPartLinks",
     "EP_SCHEMA SchematicNo EP_SCHEMAVER SchematicNoVersion EP_ITEMTYPE ItemType EP_ITEMID ItemId "
     "EP_LFDNR UniqueNumber EP_PARTNO PartNumber EP_PARTVER PartNumberVersion EP_QUANT Quantity T_STAMP TimeStamp"},
    {"EPARTS", "SchematicParts",
     "EP_SCHEMA SchematicNo EP_SCHEMAVER SchematicNoVersion EP_PARTNO PartNumber EP_PARTVER PartNumberVersion "
     "EP_VISIBLEPARTNO VisiblePartNumber EP_DESCRIPTION Description EP_LINKPARTNO Material "
     "EP_LINKPARTNOVER MaterialVersion EP_ORDERNO MaterialOrderNumber T_STAMP TimeStamp"},
    {"EPARTDATA", "SchematicPartData",
     "ED_SCHEMA SchematicNo ED_SCHEMAVER SchematicNoVersion ED_PARTNO PartNumber ED_PARTVER PartNumberVersion "
     "ED_KEY Key ED_VALUE Value ED_SORT SortKey T_STAMP TimeStamp"},
};

using NameMap = QHash<QString, QString>;

// Adds 100 entries: for each number from 1 to 20, one field of each of the four addresses in
// BEST_H and one B_FELD field in BESTELL. Up to 12 the number picks a fixed part, from 13 on it
// stays in the alias: B_EMPF1 becomes "ReceiverName", B_LIEF7 "ShipAddrCountry" and B_RECH13
// "BillAddrField13". The address ids, such as B_EMPFADRID, carry no number and stand in the array
// above.
void AddOrderFields(NameMap &names)
{
    // Each pair holds the start of a key, with table and dot already in it, and the start of its
    // alias. The keys must be in upper case here too.
    const std::pair<QString, QString> addresses[] = {{u"BEST_H.B_EMPF"_s, u"Receiver"_s},
                                                     {u"BEST_H.B_ABS"_s, u"Sender"_s},
                                                     {u"BEST_H.B_RECH"_s, u"BillAddr"_s},
                                                     {u"BEST_H.B_LIEF"_s, u"ShipAddr"_s}};
    // The position decides: entry 0 belongs to number 1 and entry 11 to number 12. Inserting or
    // moving an entry renames fields of all four addresses. A change in length also needs a new
    // limit in place of the 12 in the loop below: with fewer entries it would read past the end,
    // and further ones would stay unused.
    const char *const parts[] = {"Name",    "NameLine2", "Contact", "Street", "ZIP",  "City",
                                 "Country", "Phone",     "Fax",     "Email",  "wwww", "CustomerId"};
    for (int n = 1; n <= 20; ++n) {
        const QString number = QString::number(n);
        for (const auto &[field, name] : addresses)
            names.insert(field + number, name + (n <= 12 ? QString::fromLatin1(parts[n - 1]) : "Field"_L1 + number));
        names.insert("BESTELL.B_FELD"_L1 + number, "OrderPosField"_L1 + number);
    }
}

// Tables, and fields with their table, in upper case.
const NameMap &GetNames()
{
    // Built at the first call and kept until the program ends. The language lets one thread run
    // the initializer while others wait, and as the map is const afterwards, concurrent lookups
    // need no lock.
    static const NameMap map = [] {
        NameMap names;
        for (const TableNames &row : Names) {
            const QString table = QString::fromLatin1(row.table);
            names.insert(table, QString::fromLatin1(row.alias));
            // Skipping empty parts matters for tables without fields: splitting the empty text
            // would otherwise give one empty word, and the loop would read a second one that does
            // not exist.
            const QStringList fields = QString::fromLatin1(row.fields).split(u' ', Qt::SkipEmptyParts);
            // Takes two words at a time: for MAT, i = 0 stores "MAT.M_MATNR" as "Material" and i =
            // 2 stores "MAT.M_VER" as "MaterialVersion". The table belongs in the key because
            // names such as T_STAMP occur in many tables. An alias alone does not identify a field
            // either, since "Material" also stands for P_MATNR in PREISE.
            for (int i = 0; i < fields.size(); i += 2)
                names.insert(table + u'.' + fields[i], fields[i + 1]);
        }
        // Comes after the rows, and insert replaces an existing value, so a generated name would
        // win over one that a row gave to the same field.
        AddOrderFields(names);
        return names;
    }();
    return map;
}
} // namespace

QString GetTableDisplayAlias(const QString &table)
{
    // The default is the argument itself, not its upper-case form: "katalog" gives
    // "TableModuleStruct", but an unlisted "MyTable" stays "MyTable". A name with a dot would meet
    // the field keys, so pass the bare table name.
    return GetNames().value(UpperCaseText(table), table);
}

QString GetFieldDisplayAlias(const QString &table, const QString &field)
{
    // The table only helps to find the entry and is left out of the result. "katalog" with
    // "k_vari" is looked up as "KATALOG.K_VARI" and gives "ParentModule"; an unlisted field comes
    // back without its table, in the letters it was given.
    return GetNames().value(UpperCaseText(table + u'.' + field), field);
}
