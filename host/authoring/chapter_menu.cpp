#include "host/authoring/chapter_menu.h"

#include "host/authoring/chapter_editor.h"
#include "host/browsing/catalogue_form.h"
#include "host/catalogue.h"

#include "base/translation.h"

namespace
{
void Edit(Catalogue &catalogue, CatalogueForm &view, ChapterClipboard &clipboard, std::unique_ptr<TDokuKnoten> root,
          const QString &caption)
{
    ChapterEditor editor(&catalogue.FormOwner(), std::move(root), caption, clipboard);
    editor.ShowModal();
    if (editor.HasChanged())
        view.ShowChanges(view.GetAssembly() ? *view.GetAssembly() : VersionedKey());
}

void EditChapters(Catalogue &catalogue, CatalogueForm &view, ChapterClipboard &clipboard)
{
    auto chapters = std::make_unique<TKapitelKnoten>();
    chapters->InitEmpty(catalogue.Database());
    Edit(catalogue, view, clipboard, std::move(chapters), TranslateText(u"!!gesamte Dokumentation"_s));
}

void EditLinks(Catalogue &catalogue, CatalogueForm &view, ChapterClipboard &clipboard, const VersionedKey &assembly,
               const VersionedKey &part)
{
    auto links = std::make_unique<TDokuLinkKnoten>();
    links->InitEmpty(catalogue.Database());
    links->SetOwner(assembly, part);
    const QString caption = assembly.IsEmpty() ? TranslateText(u"!!Dokumente des Materials %1"_s).arg(part.number)
                                               : TranslateText(u"!!Dokumente der Baugruppe %1"_s).arg(assembly.number);
    Edit(catalogue, view, clipboard, std::move(links), caption);
}
} // namespace

void AddChapterMenu(QMenu &menu, Catalogue &catalogue, CatalogueForm &view)
{
    const auto clipboard = std::make_shared<ChapterClipboard>();
    QObject::connect(&catalogue, &Catalogue::Changed, &view, [clipboard] { *clipboard = {}; });
    QAction *chapters = menu.addAction(u"!!&Dokumentation..."_s, &view,
                                       Guarded([&, clipboard] { EditChapters(catalogue, view, *clipboard); }));
    QAction *ofAssembly = menu.addAction(
        u"!!D&okumente der Baugruppe..."_s, &view,
        Guarded([&, clipboard] { EditLinks(catalogue, view, *clipboard, VersionedKey(*view.GetAssembly()), {}); }));
    QAction *ofPart =
        menu.addAction(u"!!Do&kumente des Materials..."_s, &view,
                       Guarded([&, clipboard] { EditLinks(catalogue, view, *clipboard, {}, view.GetSelectedPart()); }));
    QObject::connect(&menu, &QMenu::aboutToShow, &view, [=, &catalogue, &view] {
        chapters->setEnabled(catalogue.IsOpen());
        ofAssembly->setEnabled(view.GetAssembly() && !view.GetAssembly()->IsRoot());
        ofPart->setEnabled(!view.GetSelectedPart().IsEmpty());
    });
}
