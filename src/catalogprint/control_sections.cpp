/*
 * Carries out steering steps at their place in the print order, by changing the shared catalogue
 * data object or its configuration. One section can add unprinted rows to the keyword index,
 * rewind it and hand over its own sort and grouping, which take effect when the index is next
 * built. Another prints its content repeatedly and swaps the first print language each time. The
 * page numbering section just sets up its properties and caption here.
 */
#include "catalogprint/control_sections.h"

#include "catalogprint/catalogue_config.h"
#include "catalogprint/parts_list_sections.h"

#include "base/translation.h"

void TPrintDataControlSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    DisableProperties({Font, POffset, PageCounter, MainIndexData, Filter});
    StichWortRewind =
        &AddProperty<TPrintPropertyBool>(u"StichWortRewind"_s, u"!!Stichwortverzeichnis erneut drucken"_s);
    StichWortReReadAllItems = &AddProperty<TPrintPropertyBool>(
        u"StichWortReReadAllItems"_s, u"!!Daten für das Stichwortverzeichnis komplett neu ermitteln"_s);
    StichWortSort = &AddProperty<TPrintPropertySort>(u"StichWortSort"_s, u"!!Sortierung des Stichwortverzeichnisses"_s);
    StichWortSort->AllowHigherLevel = true;
    StichWortGrouping =
        &AddProperty<TPrintPropertyGrouping>(u"StichWortGrouping"_s, u"!!Gruppierung des Stichwortverzeichnisses"_s);
    StichWortSort->Tables = StichWortGrouping->Fields.Tables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s};
}

QString TPrintDataControlSection::GetTypeCaption() const
{
    return TranslateText(u"!!Steuerungsabschnitt"_s) + u' ' + Name->Value;
}

bool TPrintDataControlSection::PrintObject()
{
    // The cast is unchecked, so this section has to stand in a layout whose data object is a
    // catalogue.
    auto &data = static_cast<TPrintDataObjectCatalog &>(*GetDataObject());
    // Independent of the rewind: the rows are added even when the method returns right after.
    if (StichWortReReadAllItems->Value)
        data.BuildKeywordIndex();
    if (!StichWortRewind->Value)
        return true;
    // After a complete index the cursor stands behind the last group and KeywordsDone is true;
    // without the reset a second index would find nothing to print.
    data.ResetKeywordGroup();
    TPrintConfig &config = *data.GetPrintConfig();
    config.SetSort(*StichWortSort);
    config.SetGrouping(*StichWortGrouping);
    return true;
}

void TPrintPageNumberConfigSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    // PageCounter is left enabled here, unlike in the other two sections.
    DisableProperties({Font, POffset, MainIndexData, Filter});
}

QString TPrintPageNumberConfigSection::GetTypeCaption() const
{
    return TranslateText(u"!!Steuerungsabschnitt Seitennummerierung"_s);
}

void TPrintMultiLanguageSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    DisableProperties({Font, POffset, MainIndexData, PageCounter, Filter});
    MultiLangCount = &AddProperty<TPrintPropertyInteger>(u"multilangcount"_s, u"!!Anzahl Sprachen"_s);
}

QString TPrintMultiLanguageSection::GetTypeCaption() const
{
    return TranslateText(u"!!Steuerungsabschnitt Sprachwiederholungen"_s);
}

bool TPrintMultiLanguageSection::PrintObject()
{
    auto &data = static_cast<TPrintDataObjectCatalog &>(*GetDataObject());
    const QStringList languages = data.GetLanguages();
    // SetFirstPrintLanguage writes to element 0, which an empty list does not have.
    if (languages.isEmpty())
        return false;
    // languages is a copy from before the loop, so its first element is still the original one,
    // and the guard puts it back however the method is left.
    const auto restore = qScopeGuard([&] { data.SetFirstPrintLanguage(languages.first()); });
    bool printed = false;
    // With three languages a count of 5 gives three rounds; zero or a negative count gives none,
    // and the result is false.
    for (const QString &language : languages.first(std::clamp<qsizetype>(MultiLangCount->Value, 0, languages.size()))) {
        data.SetFirstPrintLanguage(language);
        printed = TPrintSection::PrintObject();
    }
    return printed;
}
