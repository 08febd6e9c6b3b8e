#include "print/drawing_object.h"
#include "print/table_object.h"

void RegisterPrintClasses()
{
    RegisterPrintClass<TPrintSection>(u"TPrintSection"_s);
    RegisterPrintClass<TPrintPage>(u"TPrintPage"_s);
    RegisterPrintClass<TPrintBand>(u"TPrintBand"_s);
    RegisterPrintClass<TPrintDeviceList>(u"TPrintDeviceList"_s);
    RegisterPrintClass<TPrintPaperDevice>(u"TPrintPaperDevice"_s);
    RegisterPrintClass<TPrintPDFDevice>(u"TPrintPDFDevice"_s);
    RegisterPrintClass<TPrintDevSetup>(u"TPrintDevSetup"_s);
    RegisterPrintClass<TPrintDataTextObject>(u"TPrintDataTextObject"_s);
    RegisterPrintClass<TPrintDataTextFormularObject>(u"TPrintDataTextFormularObject"_s);
    RegisterPrintClass<TPrintStaticDrawingObject>(u"TPrintStaticDrawingObject"_s);
    RegisterPrintClass<TPrintTableObjectRows>(u"TPrintTableObjectRows"_s, InNoLayout); // its table makes it
    RegisterPrintClass<TPrintTableObjectRow>(u"TPrintTableObjectRow"_s);
    RegisterPrintClass<TPrintTableObjectCell>(u"TPrintTableObjectCell"_s);
}
