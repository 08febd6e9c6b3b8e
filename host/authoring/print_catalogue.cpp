/*
 * Asks for the extent, the layout and the languages in turn, then lays out the document and opens
 * the preview if Print succeeds. Giving up at any of these questions ends it before anything is
 * laid out. A catalogue without a layout raises CVException, but only after the extent has been
 * settled.
 */
#include "host/authoring/print_catalogue.h"

#include "base/translation.h"
#include "catalogprint/forms/catalogue_print.h"
#include "print/forms/print_languages.h"
#include "print/print_tree.h"
#include "ui/message_dialogs.h"
#include "ui/vak_form.h"

namespace
{
// Null when the user chose none.
TPrintConfigBase *ChooseLayout(const TPrintConfigList &layouts)
{
    QStringList names;
    for (int i = 0; i < layouts.GetConfigCount(); ++i)
        names << layouts.GetConfigItem(i).Name->Value;
    if (names.isEmpty())
        throw CVException(TranslateText(u"!!Dieser Katalog hat kein Drucklayout für Kataloge."_s));
    // A single layout is taken without a question. A negative answer means that the user gave up.
    const int chosen = names.size() == 1 ? 0
                                         : ChooseFromList(TranslateText(u"!!Katalog drucken"_s),
                                                          TranslateText(u"!!Drucklayout"_s), names, names.first());
    return chosen < 0 ? nullptr : &layouts.GetConfigItem(chosen);
}
} // namespace

void PrintCatalogue(const TVakForm &form, const VersionedKey *open)
{
    // This key stands for the whole catalogue and stays unless the user picks the open assembly,
    // which is offered only when it is not the root.
    VersionedKey assembly = {u"0"_s};
    if (open && !open->IsRoot()) {
        const QStringList items = {TranslateText(u"!!Der ganze Katalog"_s),
                                   TranslateText(u"!!Nur \"%1\" mit allen Baugruppen darunter"_s).arg(open->number)};
        const int chosen = ChooseCommandLink(TranslateText(u"!!Was soll gedruckt werden?"_s), items);
        if (chosen < 0)
            return;
        if (chosen == 1)
            assembly = *open;
    }
    // Has to live until the end, since layout points to one of its items.
    const auto layouts = MakePrintObject<TPrintConfigList>();
    layouts->LoadList(form.GetConfig());
    TPrintConfigBase *layout = ChooseLayout(*layouts);
    if (!layout)
        return;
    const std::optional<QStringList> languages = ChoosePrintLanguages(form, std::max(1, layout->GetLanguageCount()));
    if (!languages)
        return;
    CatalogueDocument document(form, assembly, *languages);
    if (document.Print(*layout))
        document.Engine.Preview(true);
}
