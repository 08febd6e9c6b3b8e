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
    RegisterPrintClass<TPrintConfig>(u"TPrintConfig"_s);
    RegisterPrintClass<TPrintStkLstSection>(u"TPrintStkLstSection"_s);
    RegisterPrintClass<TPrintStkLstTypSection>(u"TPrintStkLstTypSection"_s);
    RegisterPrintClass<TPrintDataControlSection>(u"TPrintDataControlSection"_s);
    RegisterPrintClass<TPrintPageNumberConfigSection>(u"TPrintPageNumberConfigSection"_s);
    RegisterPrintClass<TPrintMultiLanguageSection>(u"TPrintMultiLanguageSection"_s);
    RegisterPrintClass<TPrintPageIndexSection>(u"TPrintPageIndexSection"_s);
    RegisterPrintClass<TPrintPageIndexTable>(u"TPrintPageIndexTable"_s);
    RegisterPrintClass<TPrintInhaltObject>(u"TPrintInhaltObject"_s);
    RegisterPrintClass<TPrintStichWortObject>(u"TPrintStichWortObject"_s);
    RegisterPrintClass<TPrintFootNodeTable>(u"TPrintFootNodeTable"_s);
    RegisterPrintClass<TPrintStkLstObject>(u"TPrintStkLstObject"_s);
    RegisterPrintClass<TPrintStkDrawingObject>(u"TPrintStkDrawingObject"_s);
    RegisterPrintClass<TPrintPartsImagesObject>(u"TPrintPartsImagesObject"_s);
    RegisterPrintClass<TPrintDataObjectStkListeViewerSection>(u"TPrintDataObjectStkListeViewerSection"_s);
    RegisterPrintClass<TPrintViewerDrawingObject>(u"TPrintViewerDrawingObject"_s);
    RegisterPrintClass<TPrintViewerStkLstObject>(u"TPrintViewerStkLstObject"_s);
    RegisterPrintClass<TPrintViewerStkLstAutoObject>(u"TPrintViewerStkLstAutoObject"_s);
    RegisterPrintClass<TPrintViewerStkLstHeading>(u"TPrintViewerStkLstHeading"_s);
}
