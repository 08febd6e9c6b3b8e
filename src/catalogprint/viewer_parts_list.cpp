#include "catalogprint/viewer_parts_list.h"

#include "catalogprint/page_markers.h"

#include "base/translation.h"
#include "print/print_forms.h"

TPrintDataObjectStkListeViewerSection *TPrintConfigStkListe::FindViewerSection(const QString &type) const
{
    TPrintDataObjectStkListeViewerSection *found = nullptr;
    for (auto *section : ChildrenOfClass<TPrintDataObjectStkListeViewerSection>()) {
        if (!found || section->EbenenTyp->Value == type)
            found = section;
    }
    return found;
}

bool TPrintConfigStkListe::AcceptsChildClass(const QString &registeredName) const
{
    return registeredName == "TPrintSection"_L1 ||
           IsRegisteredPrintClassOf<TPrintDataObjectStkListeViewerSection>(registeredName);
}

QString TPrintConfigStkListe::EditDatabaseField(const QStringList &tables, const QString &current, quint16, int level)
{
    const quint16 allTypes = TPrintConfigBaseObject::GetTextDataCode({});
    return PrintForms::Call(&PrintForms::chooseField, *this, tables, current, allTypes, level);
}

void TPrintConfigStkListe::GetPageMarkerNames(QStringList &names) const
{
    names = GetPartsListMarkerNames();
}

QString TPrintConfigStkListe::GetPageMarkerCaption(const QString &name) const
{
    return GetPartsListMarkerCaption(name);
}

void TPrintDataObjectStkListeViewerSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    for (TPrintProperty *unused : std::initializer_list<TPrintProperty *>{Name, MainIndexData}) {
        unused->Visible = false;
        unused->Stored = false;
    }
    EbenenTyp = &AddProperty<TPrintPropertyString>(u"EbenenTyp"_s, u"!!Stücklistentyp"_s);
    StuecklistenSort =
        &AddProperty<TPrintPropertySort>(u"StuecklistenSort"_s, u"!!Sortierung der Stücklisteneinträge"_s);
    StuecklistenSort->Tables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s};
}

QString TPrintDataObjectStkListeViewerSection::GetTypeCaption() const
{
    return TranslateText(u"!!Stücklistentyp"_s) + u' ' + EbenenTyp->Value;
}

bool TPrintDataObjectStkListeViewerSection::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return dynamic_cast<const TPrintConfigStkListe *>(&target);
}
