/*
 * Registers the print classes of catalogues and parts lists under their names, each with flags for
 * the layouts it belongs to. The flags can be combined, as for the footnote table and the drawing
 * objects that serve both kinds. A new class of this kind needs its own line here.
 */
#include "catalogprint/catalogue_config.h"
#include "catalogprint/control_sections.h"
#include "catalogprint/footnote_table.h"
#include "catalogprint/index_tables.h"
#include "catalogprint/page_index.h"
#include "catalogprint/parts_list_pictures.h"
#include "catalogprint/parts_list_sections.h"
#include "catalogprint/parts_list_table.h"
#include "catalogprint/viewer_parts_list_objects.h"

void RegisterCataloguePrintClasses()
{
    // The name is the same text that TPrintConfig::GetClassName returns, so the two have to stay
    // alike. InNoLayout sets it apart from the sections and objects below.
    RegisterPrintClass<TPrintConfig>(u"TPrintConfig"_s, InNoLayout);
    RegisterPrintClass<TPrintStkLstSection>(u"TPrintStkLstSection"_s, InCatalogues);
    RegisterPrintClass<TPrintStkLstTypSection>(u"TPrintStkLstTypSection"_s, InCatalogues);
    RegisterPrintClass<TPrintDataControlSection>(u"TPrintDataControlSection"_s, InCatalogues);
    // Passes no flags, so the default of RegisterPrintClass applies.
    RegisterPrintClass<TPrintPageNumberConfigSection>(u"TPrintPageNumberConfigSection"_s);
    RegisterPrintClass<TPrintMultiLanguageSection>(u"TPrintMultiLanguageSection"_s, InCatalogues);
    RegisterPrintClass<TPrintPageIndexSection>(u"TPrintPageIndexSection"_s, InCatalogues);
    RegisterPrintClass<TPrintPageIndexTable>(u"TPrintPageIndexTable"_s, InCatalogues);
    RegisterPrintClass<TPrintInhaltObject>(u"TPrintInhaltObject"_s, InCatalogues);
    RegisterPrintClass<TPrintStichWortObject>(u"TPrintStichWortObject"_s, InCatalogues);
    RegisterPrintClass<TPrintFootNodeTable>(u"TPrintFootNodeTable"_s, InCatalogues | InPartsLists);
    RegisterPrintClass<TPrintStkLstObject>(u"TPrintStkLstObject"_s, InCatalogues);
    RegisterPrintClass<TPrintStkDrawingObject>(u"TPrintStkDrawingObject"_s, InCatalogues | InPartsLists);
    RegisterPrintClass<TPrintPartsImagesObject>(u"TPrintPartsImagesObject"_s, InCatalogues | InPartsLists);
    // From here on the classes are registered for parts lists alone, without InCatalogues.
    RegisterPrintClass<TPrintDataObjectStkListeViewerSection>(u"TPrintDataObjectStkListeViewerSection"_s, InPartsLists);
    RegisterPrintClass<TPrintViewerDrawingObject>(u"TPrintViewerDrawingObject"_s, InPartsLists);
    RegisterPrintClass<TPrintViewerStkLstObject>(u"TPrintViewerStkLstObject"_s, InPartsLists);
    RegisterPrintClass<TPrintViewerStkLstAutoObject>(u"TPrintViewerStkLstAutoObject"_s, InPartsLists);
    RegisterPrintClass<TPrintViewerStkLstHeading>(u"TPrintViewerStkLstHeading"_s, InPartsLists);
}
