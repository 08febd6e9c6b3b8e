#include "catalogprint/viewer_parts_list.h"

#include "catalogprint/page_markers.h"

#include "base/translation.h"
#include "print/print_forms.h"
#include "print/whole_subtree.h"

namespace
{
const QString viewerPartsListKey = u"VIEWER\\Print\\Stueckliste"_s;
} // namespace

void TPrintConfigStkListe::CreateProperties()
{
    TPrintConfigBase::CreateProperties();
    for (TPrintProperty *fixed : std::initializer_list<TPrintProperty *>{Font, PageSize, Duplex}) {
        fixed->Visible = false;
        fixed->Stored = false;
    }
    Font->PrintFont = {.Size = 8, .Name = GetDefaultTextFontName(), .UseSystemFont = true};
    PageSize->PageSize.SetPageType(TPageSizeValue::PrinterDefault);
    ResetDefaults();
}

void TPrintConfigStkListe::ResetDefaults()
{
    FreeChildren();
    QuerDruck->Value = true;
    POffset->Offset = {};
}

void TPrintConfigStkListe::LoadFromConfig(TVakConfig &config, const QString &path)
{
    ResetDefaults();
    if (config.KeyExists(path)) // else portrait format would be read, which is not written
        TPrintConfigBase::LoadFromConfig(config, path);
}

void TPrintConfigStkListe::LoadFromConfigKey(TVakConfig &config)
{
    SetConfig(config);
    LoadFromConfig(config, viewerPartsListKey);
}

void TPrintConfigStkListe::SaveToConfigKey(TVakConfig &config) const
{
    SavePrintTree(*this, config, viewerPartsListKey);
}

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
