/*
 * Defines the settings of a catalogue book and the hooks around its print run. CreateProperties
 * makes the properties and keeps pointers to them, which the data object later reads when it
 * collects and sorts the assemblies. The order of the contents is a property of its own that wraps
 * a nested sort, so owner, copying, comparing and storing are all passed on to that sort. At the
 * start of a run the keyword order and grouping are set, and at its end the PDF bookmarks are
 * built.
 */
#include "catalogprint/catalogue_config.h"

#include "catalogprint/catalogue_data.h"
#include "catalogprint/page_markers.h"

#include "base/translation.h"
#include "print/print_forms.h"

static const QStringList entryTables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s};

TPrintPropertySortInhalt::TPrintPropertySortInhalt()
{
    SortObject.Name = u"SortObject"_s;
    SortObject.Tables = entryTables;
}

void TPrintPropertySortInhalt::ResetSortInhalt()
{
    SameAsBaugruppe = SortWithStruct = true;
    SortObject.ClearFields();
}

void TPrintPropertySortInhalt::SetOwner(TPrintConfigBaseObject *owner)
{
    // The nested sort is a plain member and not made by AddProperty, so it gets its owner only
    // through this call.
    TPrintProperty::SetOwner(owner);
    SortObject.SetOwner(owner);
}

void TPrintPropertySortInhalt::Assign(const TPrintProperty &source)
{
    SameAsBaugruppe = Same(source).SameAsBaugruppe;
    SortWithStruct = Same(source).SortWithStruct;
    SortObject.Assign(Same(source).SortObject);
}

bool TPrintPropertySortInhalt::IsEqual(const TPrintProperty &other) const
{
    // While either side follows the assemblies, its own order has no effect and is not compared.
    // Two that both follow them are equal even if their SortObject fields differ.
    if (SameAsBaugruppe || Same(other).SameAsBaugruppe)
        return SameAsBaugruppe == Same(other).SameAsBaugruppe;
    return SortWithStruct == Same(other).SortWithStruct && SortObject.IsEqual(Same(other).SortObject);
}

void TPrintPropertySortInhalt::LoadFromConfig(TVakConfig &config, const QString &key)
{
    // Both flags are read with true as the default, the value the members start with and
    // ResetSortInhalt restores.
    SameAsBaugruppe = config.ReadBool(key + "\\SameAsBaugruppe"_L1, true);
    SortWithStruct = config.ReadBool(key + "\\SortWithStruct"_L1, true);
    SortObject.LoadFromConfig(config, key + "\\SortObject"_L1);
}

void TPrintPropertySortInhalt::SaveToConfig(TVakConfig &config, const QString &key) const
{
    config.WriteBool(key + "\\SameAsBaugruppe"_L1, SameAsBaugruppe);
    config.WriteBool(key + "\\SortWithStruct"_L1, SortWithStruct);
    SortObject.SaveToConfig(config, key + "\\SortObject"_L1);
}

QString TPrintPropertySortInhalt::GetDisplayText() const
{
    // The own order is named only when it is in use. The word in brackets then tells whether it
    // sorts within the structure.
    if (SameAsBaugruppe)
        return TranslateText(u"!!Wie Baugruppen"_s);
    return SortObject.GetDisplayText() + u" ("_s + TranslateText(SortWithStruct ? u"!!Ja"_s : u"!!Nein"_s) + u')';
}

void TPrintConfig::CreateProperties()
{
    // The base class makes its properties first, and those of the catalogue follow. The pointers
    // set below are null until this has run.
    TPrintConfigBase::CreateProperties();
    const auto addSort = [this](const QString &name, const QString &caption) {
        auto *sort = &AddProperty<TPrintPropertySort>(name, caption);
        sort->Tables = entryTables;
        return sort;
    };
    const auto addBool = [this](const QString &name, const QString &caption, bool value) {
        auto *property = &AddProperty<TPrintPropertyBool>(name, caption);
        // Value and default are set together, so a new property starts out at its default.
        property->Value = property->DefaultValue = value;
        return property;
    };
    // The two defaults differ: pages print a shared assembly once, while the contents list it
    // wherever it is used. BuildModuleList therefore makes a separate walk for the contents unless
    // both are set alike.
    RepeatBaugruppen = addBool(u"RepeatBaugruppen"_s, u"!!Baugruppen mehrfach drucken"_s, false);
    RepeatBaugruppenInInhalt =
        addBool(u"RepeatBaugruppenInInhalt"_s, u"!!Baugruppen in Inhaltsverzeichnis mehrfach drucken"_s, true);
    BaugruppenSort = addSort(u"BaugruppenSort"_s, u"!!Sortierung der Unterbaugruppen"_s);
    BaugruppenSortStruct =
        addBool(u"BaugruppenSortStruct"_s, u"!!Sortierung der Unterbaugruppen über die Struktur"_s, true);
    InhaltSort = &AddProperty<TPrintPropertySortInhalt>(u"InhaltSort"_s, u"!!Sortierung des Inhaltsverzeichnisses"_s);
    StichWortSort = addSort(u"StichWortSort"_s, u"!!Sortierung des Stichwortverzeichnisses"_s);
    StichWortSort->AllowHigherLevel = true;
    StichWortGrouping =
        &AddProperty<TPrintPropertyGrouping>(u"StichWortGrouping"_s, u"!!Gruppierung des Stichwortverzeichnisses"_s);
    StichWortGrouping->Fields.Tables = entryTables;
    StuecklistenSort = addSort(u"StuecklistenSort"_s, u"!!Sortierung der Stücklisteneinträge"_s);
    NichtAufzuloesendeTypen = &AddProperty<TPrintPropertyModuleFilterList>(u"NichtAufzuloesendeTypen"_s,
                                                                           u"!!Diese Baugruppen nicht drucken"_s);
    PDFBookMarks = &AddProperty<TPrintPropertyPDFBookMarks>(u"PDFBookMarks"_s, u"!!PDF-Lesezeichen"_s);
}

void TPrintConfig::BeginPrintRun()
{
    TPrintConfigBase::BeginPrintRun();
    SetSort(*StichWortSort);
    SetGrouping(*StichWortGrouping);
}

void TPrintConfig::FinishPrintRun()
{
    TPrintConfigBase::FinishPrintRun();
    // The cast gives null for another kind of data object, and then no bookmarks are built.
    if (auto *data = dynamic_cast<TPrintDataObjectCatalog *>(GetDataObject()))
        BuildPdfBookmarks(*this, *data, *GetEngine());
}

void TPrintConfig::GetPageMarkerNames(QStringList &names) const
{
    // Replaces whatever the caller had in the list.
    names = GetPartsListMarkerNames();
}

QString TPrintConfig::GetPageMarkerCaption(const QString &name) const
{
    return GetPartsListMarkerCaption(name);
}

QString TPrintConfig::EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                                        int level)
{
    return PrintForms::Call(&PrintForms::chooseField, *this, tables, current, fieldTypes, level);
}
