/*
 * Builds the tree that describes a printout: a list of configurations with sections, pages and
 * devices, whose setups are kept as Base64 text. CreateProperties gives an object its settings,
 * while AcceptsChildClass and CanAddTo decide what may go below it. A request for device names or
 * a setup file climbs from an object to its configuration and runs down from there through the
 * device lists to the setups. TPrintConfigList loads and saves the whole tree. SaveEdits relies on
 * the state that LoadToEdit has kept, and merges the changes into what is stored by then.
 */
#include "print/print_tree.h"

#include "base/base64.h"
#include "base/file_system.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "db/plugin_filter.h"
#include "print/page_engine.h"
#include "print/whole_subtree.h"

namespace
{
const QString noDevice = u"   "_s;

template <typename Class>
bool HasChildOfClass(const TPrintConfigBaseObject &object)
{
    return !object.ChildrenOfClass<Class>().empty();
}

// The setups of all devices below a device of a configuration, with the names that people see.
std::vector<const TPrintPropertySetup *> GetSetups(const TPrintConfigBaseObject &device)
{
    std::vector<const TPrintPropertySetup *> setups;
    for (const TPrintConfigBaseObject *entry : device.ChildrenOfClass<TPrintConfigBaseObject>()) {
        for (int i = 0; i < entry->GetPropertyCount(); ++i) {
            if (const auto *setup = dynamic_cast<const TPrintPropertySetup *>(&entry->GetProperty(i)))
                setups.push_back(setup);
        }
    }
    return setups;
}

} // namespace

TPrintConfigBase *GetPrintConfigBase(TPrintConfigBaseObject &object)
{
    auto *config = dynamic_cast<TPrintConfigBase *>(&object);
    return config ? config : object.FindParentOfClass<TPrintConfigBase>();
}

void ResolveFilterFields(TPrintDataObjectBase &data, TPrintPropertyRowFilter &filter)
{
    if (const std::vector<TPrintPropertyTextDataField *> fields = filter.GetFields(); !fields.empty())
        data.FillFieldValues(fields);
}

void TPrintPropertyObject::CreateProperties()
{
    Name = &AddProperty<TPrintPropertyString>(u"Name"_s, u"!!Name"_s);
}

void TPrintPropertyObject::GetDeviceNames(QStringList &names) const
{
    names.clear();
    if (const auto *config = FindParentOfClass<TPrintConfigBase>())
        config->GetDeviceNames(names);
}

QString TPrintPropertyObject::WriteDeviceSetupFile(const QString &deviceName) const
{
    const auto *config = FindParentOfClass<TPrintConfigBase>();
    return config ? config->WriteDeviceSetupFile(deviceName) : QString();
}

QString TPrintPropertySpecialPrinter::GetDisplayText() const
{
    return Value.isEmpty() ? noDevice : Value;
}

QStringList TPrintPropertySpecialPrinter::FillChoices() const
{
    TPrintConfigBase *config = GetOwner() ? GetPrintConfigBase(*GetOwner()) : nullptr;
    if (!config)
        return {};
    QStringList names;
    config->GetDeviceNames(names);
    names.prepend(noDevice);
    return names;
}

void TPrintPropertySpecialPrinter::SetChoice(int index)
{
    // The list is built anew and must have the order it had when it was shown, with the blank
    // entry at index 0. That index and one past the end both give an empty value, which means no
    // device.
    Value = index > 0 ? FillChoices().value(index) : QString();
}

void TPrintConfigBase::CreateProperties()
{
    TPrintPropertyObject::CreateProperties();
    Name->Visible = false;
    MassSystem = &AddProperty<TPrintPropertyMassSystem>(u"MassSystem"_s, u"!!Maßeinheit"_s);
    Font = &AddProperty<TPrintPropertyFont>(u"Font"_s, u"!!Schriftart"_s);
    POffset = &AddProperty<TPrintPropertyOffset>(u"POffset"_s, u"!!Seitenränder"_s);
    QuerDruck = &AddProperty<TPrintPropertyBoolWithParent>(u"QuerDruck"_s, u"!!Querdruck"_s);
    PageSize = &AddProperty<TPrintPropertyPageSize>(u"PageSize"_s, u"!!Seitengröße"_s);
    Duplex = &AddProperty<TPrintPropertyBool>(u"Duplex"_s, u"!!Duplexdruck"_s);
    TPluginApiWrapper *plugins = GetFilterWrapper();
    for (const QString &name : plugins ? plugins->GetPrintPropertyNames(u"TPrintConfigBase"_s) : QStringList())
        m_pluginProperties.push_back(&AddProperty<TPrintPropertyPlugin>(name, plugins->GetPrintPropertyInfo(name)));
}

void TPrintConfigBase::SetDataObject(TPrintDataObjectBase *data)
{
    m_data = data;
    if (data)
        data->PrintConfig = this;
}

void TPrintConfigBase::SetSort(const TPrintPropertySort &sort)
{
    m_sort.Assign(sort);
    if (m_data)
        m_data->SettingsChanged();
}

void TPrintConfigBase::SetGrouping(const TPrintPropertyGrouping &grouping)
{
    m_grouping.Assign(grouping);
    if (m_data)
        m_data->SettingsChanged();
}

void TPrintConfigBase::PluginsBeforePrint()
{
    for (TPrintPropertyPlugin *property : m_pluginProperties)
        property->BeforePrint(u"TPrintConfigBase"_s);
}

void TPrintConfigBase::PluginsAfterPrint()
{
    for (TPrintPropertyPlugin *property : m_pluginProperties)
        property->AfterPrint(u"TPrintConfigBase"_s);
}

TVakConfig &TPrintConfigBase::GetConfig() const
{
    return m_config ? *m_config : TPrintPropertyObject::GetConfig();
}

quint8 TPrintConfigBase::GetMassSystem() const
{
    // Until CreateProperties has added the property, centimetres are assumed.
    return MassSystem ? MassSystem->Value : quint8(msCentimetres);
}

bool TPrintConfigBase::ActPageIsRight() const
{
    // Page 0 is a right one, page 1 a left one. For -1 the remainder is -1, not 0, which gives
    // false.
    return m_data && m_data->GetActPage() % 2 == 0; // pages from 0; -1 is none
}

QString TPrintConfigBase::GetTypeCaption() const
{
    return Name->Value.isEmpty() ? u"!!Print Konfiguration"_s : Name->Value;
}

void TPrintConfigBase::GetDeviceNames(QStringList &names) const
{
    // Cleared once here, because the lists below only append.
    names.clear();
    for (const TPrintDeviceList *list : ChildrenOfClass<TPrintDeviceList>())
        list->GetDeviceNames(names);
}

QString TPrintConfigBase::WriteDeviceSetupFile(const QString &deviceName) const
{
    for (const TPrintDeviceList *list : ChildrenOfClass<TPrintDeviceList>()) {
        if (const QString file = list->WriteDeviceSetupFile(deviceName); !file.isEmpty())
            return file;
    }
    return {};
}

bool TPrintConfigBase::AcceptsChildClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintSection>(registeredName) ||
           IsRegisteredPrintClassOf<TPrintDeviceList>(registeredName);
}

void TPrintSection::CreateProperties()
{
    TPrintPropertyObject::CreateProperties();
    Font = &AddProperty<TPrintPropertyFont>(u"Font"_s, u"!!Schriftart"_s);
    POffset = &AddProperty<TPrintPropertyOffset>(u"POffset"_s, u"!!Seitenränder"_s);
    PageCounter = &AddProperty<TPrintPropertyPageCounter>(u"PageCounter"_s, u"!!Seitennummerierung"_s);
    MainIndexData = &AddProperty<TPrintPropertyMainIndexData>(u"MainIndexData"_s, u"!!Text im Inhaltsverzeichnis"_s);
    // Looked up once, so the section must already hang in its tree when the properties are
    // created.
    MainIndexData->Visible = TPrintPropertyObject::FindParentOfClass(u"TPrintConfig"_s);
    Filter = &AddProperty<TPrintPropertyRowFilter>(u"Filter"_s, u"!!Filter"_s);
}

QString TPrintSection::GetTypeCaption() const
{
    return TranslateText(u"!!Abschnitt"_s) + u' ' + Name->Value;
}

bool TPrintSection::AcceptsChildClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintPage>(registeredName);
}

void TPrintSection::PageMoved(int fromPage, int toPage)
{
    TPrintPropertyObject::PageMoved(fromPage, toPage);
    FirstPage = MovedPageIndex(FirstPage, fromPage, toPage);
    LastPage = MovedPageIndex(LastPage, fromPage, toPage);
}

void TPrintPage::CreateProperties()
{
    TPrintPropertyObject::CreateProperties();
    // True when the nearest section of that class is the direct parent. The second test keeps out
    // a page without a parent, where both sides of the comparison are null.
    const bool isPartsList =
        TPrintPropertyObject::FindParentOfClass(u"TPrintStkLstTypSection"_s) == GetParent() && GetParent();
    const auto addBool = [&](const QString &name, const QString &caption, bool visible = true) {
        auto &property = AddProperty<TPrintPropertyBool>(name, caption);
        property.Visible = visible;
        return &property;
    };
    Font = &AddProperty<TPrintPropertyFont>(u"Font"_s, u"!!Schriftart"_s);
    AutoA3 = &AddProperty<TPrintPropertyAutoA3Old>(u"AutoA3"_s, u"!!Mischdruck A4/A3"_s);
    // Hidden, since LoadFromConfig turns its value into a limit of AutoPageSize.
    AutoA3->Visible = false;
    AutoPageSize =
        &AddProperty<TPrintPropertyAutoPageSize>(u"AutoPageSize"_s, u"!!Seite bei diesen Zeichnungsgrößen drucken"_s);
    SpecialPrinter =
        &AddProperty<TPrintPropertySpecialPrinter>(u"SpecialPrinter"_s, u"!!spezieller Drucker für diese Seite"_s);
    const TPrintConfigBase *config = FindParentOfClass<TPrintConfigBase>();
    // Shown for a page without a parent, and otherwise only where the configuration can hold a
    // list of devices.
    SpecialPrinter->Visible = !GetParent() || (config && config->AcceptsChildClass(u"TPrintDeviceList"_s));
    Filter = &AddProperty<TPrintPropertyRowFilter>(u"Filter"_s, u"!!Filter"_s);
    UseDataState = addBool(u"UseDataState"_s, u"!!Seite auslassen, falls keine Daten anliegen"_s);
    PageDataFlow = &AddProperty<TPrintPropertyPageDataFlow>(u"PageDataFlow"_s, u"!!Seitensteuerung datenabhängig"_s);
    OnlyDrawingExists = addBool(u"OnlyDrawingExists"_s,
                                u"!!Seite auslassen, falls die Baugruppe keine Zeichnungen enthält"_s, isPartsList);
    NotInContentList =
        addBool(u"NotInContentList"_s, u"!!Die Seite hat keine Auswirkung auf das Inhaltsverzeichnis"_s, isPartsList);
    NotInPageNumbers = addBool(u"NotInPageNumbers"_s, u"!!Die Seite wird bei der Seitennummerierung ignoriert"_s);
    BroschuerenFuellseite = &AddProperty<TPrintPropertyBroschuerendruck>(u"BroschuerenFuellseite"_s,
                                                                         u"!!Füllseite für den Broschürendruck"_s);
    PageAtEnd = &AddProperty<TPrintPropertyPageAtEnd>(u"PageAtEnd"_s, u"!!Seitensteuerung"_s);
    PrintOnPages = &AddProperty<TPrintPropertySatz>(u"PrintOnPages"_s, u"!!Auf diesen Seiten drucken"_s);
    QuerDruck = &AddProperty<TPrintPropertyBoolWithParent>(u"QuerDruck"_s, u"!!Querdruck"_s);
    PageSize = &AddProperty<TPrintPropertyPageSize>(u"PageSize"_s, u"!!Seitengröße"_s);
    StkPageType = &AddProperty<TPrintPropertyStkPageType>(u"StkPageType"_s, u"!!Seitenart"_s);
    StkPageType->Visible = isPartsList;
    PageIndexData = &AddProperty<TPrintPropertyPageIndexData>(u"PageIndexData"_s, u"!!Inhalte im Seitenverzeichnis"_s);
    PageIndexData->Tables = {u"KATALOG"_s, u"MAT"_s, u"IMAGES"_s};
    NotPrintAsEndPage =
        &AddProperty<TPrintPropertyPageNotPrintAsEndPage>(u"NotPrintAsEndPage"_s, u"!!Seitensteuerung erweitert"_s);
    NotPrintAsEndPage->Visible = isPartsList;
}

int TPrintPage::GetPrintWidth() const
{
    const TPageSizeValue &size = PageSize->PageSize;
    // The size is held upright. QuerDruck swaps the sides here and in GetPrintHeight alike, so A4
    // becomes 2970 wide and 2100 high.
    return int(RoundCommercial(QuerDruck->Value ? size.GetHeight() : size.GetWidth()));
}

int TPrintPage::GetPrintHeight() const
{
    const TPageSizeValue &size = PageSize->PageSize;
    return int(RoundCommercial(QuerDruck->Value ? size.GetWidth() : size.GetHeight()));
}

QPoint TPrintPage::GetPageOffset(bool back) const
{
    for (const TPrintConfigBaseObject *object = this; object; object = object->GetParent()) {
        // The nearest object with this property decides alone, even with offsets of zero; nothing
        // is added up. The offset of a section thus hides that of the configuration.
        const auto *property = dynamic_cast<const TPrintPropertyOffset *>(object->FindProperty(u"POffset"_s));
        if (!property)
            continue;
        const TPrintOffset &offset = property->Offset;
        return {int(RoundCommercial(back ? offset.BackX : offset.FrontX)),
                int(RoundCommercial(back ? offset.BackY : offset.FrontY))};
    }
    return {};
}

QString TPrintPage::GetTypeCaption() const
{
    return TranslateText(u"!!Seite"_s) + u' ' + Name->Value;
}

bool TPrintPage::AcceptsChildClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintPageObject>(registeredName);
}

void TPrintPage::PageMoved(int fromPage, int toPage)
{
    TPrintPropertyObject::PageMoved(fromPage, toPage);
    for (int &page : m_fillerPages)
        page = MovedPageIndex(page, fromPage, toPage);
}

void TPrintPage::ObjectRemoved(const TPrintConfigBaseObject &object)
{
    TPrintPropertyObject::ObjectRemoved(object);
    const auto *setup = dynamic_cast<const TPrintDevSetup *>(&object);
    // The page knows its device only by name, so the name has to go with the setup, or the page
    // would go on asking for a device that is gone.
    if (setup && setup->GetSetupName() == SpecialPrinter->Value)
        SpecialPrinter->Value.clear();
}

void TPrintPage::LoadFromConfig(TVakConfig &config, const QString &path)
{
    // The properties must be read first, because the former value and KeyWasMissing are both taken
    // from them below.
    TPrintPropertyObject::LoadFromConfig(config, path);
    const quint8 former = std::exchange(AutoA3->Value, 0); // stored on, it would come back when both sizes are cleared
    // Only when the key of AutoPageSize was missing is the former value taken over: 1 sets ToSize
    // to 1, 2 sets FromSize to 1, and others leave both alone. Reading the flag also resets it for
    // the next load.
    if (!std::exchange(AutoPageSize->KeyWasMissing, false))
        return;
    constexpr quint8 upToA4 = 1;
    constexpr quint8 aboveA4 = 2;
    if (former == upToA4)
        AutoPageSize->ToSize = 1;
    else if (former == aboveA4)
        AutoPageSize->FromSize = 1;
}

void TPrintDevSetup::CreateProperties()
{
    TPrintDeviceObject::CreateProperties();
    Name->Visible = false;
    Setup = &AddProperty<TPrintPropertySetup>(u"Setup"_s, u"!!Druckereinstellung "_s);
}

QString TPrintDevSetup::GetTypeCaption() const
{
    return TranslateText(u"!!Einstellung"_s) + u' ' + GetSetupName();
}

void TPrintDeviceList::CreateProperties()
{
    TPrintPropertyObject::CreateProperties();
    Name->Visible = false;
}

bool TPrintDeviceList::AcceptsChildClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintPaperDevice>(registeredName);
}

bool TPrintDeviceList::CanAddTo(const TPrintConfigBaseObject &target) const
{
    // Walks from the target up to the root, so that a list is refused below a configuration that
    // already has one, at whatever depth the target lies.
    for (const TPrintConfigBaseObject *object = &target; object; object = object->GetParent()) {
        if (dynamic_cast<const TPrintConfigBase *>(object) && HasChildOfClass<TPrintDeviceList>(*object))
            return false;
    }
    return true;
}

void TPrintDeviceList::GetDeviceNames(QStringList &names) const
{
    for (const TPrintPaperDevice *device : ChildrenOfClass<TPrintPaperDevice>())
        device->GetDeviceNames(names);
}

QString TPrintDeviceList::WriteDeviceSetupFile(const QString &deviceName) const
{
    // Printers for paper come first.
    std::vector<TPrintPaperDevice *> devices = ChildrenOfClass<TPrintPaperDevice>();
    // Stable, so within each of the two groups the devices keep their order in the tree. The first
    // device that knows the name wins, so a PDF device is used only when no other has it.
    std::ranges::stable_partition(devices, [](auto *device) { return !dynamic_cast<TPrintPDFDevice *>(device); });
    for (const TPrintPaperDevice *device : devices) {
        if (const QString file = device->WriteDeviceSetupFile(deviceName); !file.isEmpty())
            return file;
    }
    return {};
}

void TPrintPaperDevice::CreateProperties()
{
    TPrintPropertyObject::CreateProperties();
    Name->Visible = false;
}

bool TPrintPaperDevice::AcceptsChildClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintDeviceObject>(registeredName);
}

bool TPrintPaperDevice::CanAddTo(const TPrintConfigBaseObject &target) const
{
    // Compares the exact class: a device and one of a derived class count as two kinds and may
    // stand side by side in a list.
    const auto isOfSameKind = [this](const TPrintPaperDevice *device) { return typeid(*device) == typeid(*this); };
    for (const TPrintConfigBaseObject *object = &target; object; object = object->GetParent()) {
        if (dynamic_cast<const TPrintDeviceList *>(object) &&
            std::ranges::any_of(object->ChildrenOfClass<TPrintPaperDevice>(), isOfSameKind))
            return false;
    }
    return true;
}

void TPrintPaperDevice::GetDeviceNames(QStringList &names) const
{
    // WriteDeviceSetupFile compares the same text, so what is listed here can be found again
    // there.
    for (const TPrintPropertySetup *setup : GetSetups(*this))
        names << setup->GetDisplayText();
}

QString TPrintPaperDevice::WriteDeviceSetupFile(const QString &deviceName) const
{
    QString fileName;
    // Goes through all setups even after a match. With equal names they share one temporary file,
    // and the last one with content remains in it.
    for (const TPrintPropertySetup *setup : GetSetups(*this)) {
        if (setup->GetDisplayText() != deviceName)
            continue;
        if (fileName.isEmpty())
            fileName = MakeTempFileName(u"prs"_s);
        WriteBase64File(setup->Value.DeviceModeB64, fileName);
    }
    return fileName;
}

bool TPrintConfigList::CanHoldClass(const QString &registeredName) const
{
    const TPrintRegisteredClass *registered = GetRegisteredPrintClass(registeredName);
    // The kind can only be asked of an object, so one is made for the question and dropped again.
    // An unknown name is refused.
    return registered && registered->create()->GetConfigKind() <= 0;
}

int TPrintConfigList::GetConfigCount() const
{
    return int(ChildrenOfClass<TPrintConfigBase>().size());
}

TPrintConfigBase &TPrintConfigList::GetConfigItem(int index) const
{
    // The index counts configurations only, not all children, and one that is out of range raises
    // an exception.
    return *ChildrenOfClass<TPrintConfigBase>().at(index);
}

TPrintConfigBase *TPrintConfigList::FindConfig(const QString &name) const
{
    const std::vector<TPrintConfigBase *> configs = ChildrenOfClass<TPrintConfigBase>();
    // Searched from the end: of several configurations with the same name, the last one is found.
    const auto found =
        std::find_if(configs.rbegin(), configs.rend(), [&](auto *config) { return config->Name->Value == name; });
    return found == configs.rend() ? nullptr : *found;
}

void TPrintConfigList::SortByName()
{
    const auto upperName = [this](int index) {
        const auto *config = dynamic_cast<const TPrintConfigBase *>(&GetChild(index));
        // Children that are no configuration count as having an empty name and come to the front.
        return config ? UpperCaseText(config->Name->Value) : QString();
    };
    // After each round the largest name stands at the end of the part still to be sorted. Only a
    // strictly smaller name is exchanged, so equal names keep their order: b, A, a becomes A, a,
    // b.
    for (int end = GetChildCount(); end > 1; --end) {
        for (int i = 1; i < end; ++i) {
            if (upperName(i) < upperName(i - 1))
                ExchangeChildren(i - 1, i);
        }
    }
}

void TPrintConfigList::LoadList(TVakConfig &config)
{
    // The list keeps the pointer, so the configuration has to stay alive as long as the list uses
    // it.
    m_config = &config;
    // Pointers to the former entries, such as those in m_edited, are no longer valid after this.
    FreeChildren();
    LoadFromConfig(config, u"PRINT"_s);
    SortByName();
}

void TPrintConfigList::SaveList(TVakConfig &config)
{
    SortByName();
    SavePrintTree(*this, config, u"PRINT"_s);
}

void TPrintConfigList::LoadToEdit(TVakConfig &config)
{
    const ConfigCache latest(config); // also what others have saved in the last seconds
    LoadList(config);
    auto loaded = MakePrintObject<TPrintConfigList>();
    // A second, separate tree keeps the state before editing. Both are loaded and sorted alike, so
    // m_edited[i] and child i of m_loaded stand for the same entry; SaveEdits depends on this.
    loaded->LoadList(config);
    m_loaded = std::move(loaded);
    m_edited.clear();
    // Pointers rather than indexes, because entries can be renamed or moved before they are saved.
    for (int i = 0; i < GetChildCount(); ++i)
        m_edited.push_back(&GetChild(i));
}

// Merges three states: what was loaded, what the user has made of it, and what is stored now. An
// entry the user left alone stays as it is in the store. For a changed one the old version is
// taken out of the store and the new one added. If the user changes A and somebody else B, both
// changes are kept. If both change A, the stored A no longer equals the old one, so it stays and
// the user's A is added beside it.
void TPrintConfigList::SaveEdits(TVakConfig &config)
{
    // Taken before the store is read and held until it is written; the merge below is only right
    // if the store does not change in between.
    const auto turn = HoldPrintSettings(config);
    ConfigCache latest(config); // also what others have saved in the last seconds
    const auto stored = MakePrintObject<TPrintConfigList>();
    stored->LoadList(config);
    // Takes the entry out of the stored list and hands it over. The call below does not keep the
    // result, which deletes the entry.
    const auto takeStored = [&](const TPrintConfigBaseObject &wanted) {
        for (int i = 0; i < stored->GetChildCount(); ++i) {
            if (stored->GetChild(i).IsEqual(wanted))
                return stored->TakeChild(stored->GetChild(i));
        }
        return std::unique_ptr<TPrintConfigBaseObject>(); // somebody else has changed it
    };
    QSet<const TPrintConfigBaseObject *> unchanged;
    for (size_t i = 0; i < m_edited.size(); ++i) {
        const TPrintConfigBaseObject &former = m_loaded->GetChild(int(i));
        const int place = IndexOfComponent(*m_edited[i]);
        if (place >= 0 && GetChild(place).IsEqual(former))
            unchanged << m_edited[i];
        else
            takeStored(former);
    }
    for (int i = 0; i < GetChildCount(); ++i) {
        // Changed and new entries alike. They are cloned, so that this list keeps its own objects.
        if (!unchanged.contains(&GetChild(i)))
            GetChild(i).CloneInto(*stored);
    }
    stored->SaveList(config);
    latest.Finish();
}

QString ReadFileBase64(const QString &fileName)
{
    QFile file(PathMap::ToNative(fileName));
    return file.open(QIODevice::ReadOnly) ? QString::fromLatin1(EncodeBase64(file.readAll())) : QString();
}

void WriteBase64File(const QString &text, const QString &fileName)
{
    // An empty text writes nothing, so a file that already exists keeps its content.
    if (!text.isEmpty() && !fileName.isEmpty())
        ReplaceAtomically(fileName, DecodeBase64(text.toLatin1()));
}
