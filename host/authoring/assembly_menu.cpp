/*
 * Fills a menu with the commands for the assembly in view, and a second one for the parts list
 * that shares two of the actions. The commands open a modal editor, a choice or a deletion, and
 * when that succeeds, the view is told what to show. What is enabled is worked out when either
 * menu opens; when it closes, the actions with shortcuts are enabled again. A command started by
 * its key therefore has to check for itself whether there is anything to work on.
 */
#include "host/authoring/assembly_menu.h"

#include "host/authoring/assembly_editor.h"
#include "host/authoring/key_search.h"
#include "host/authoring/record_deletion.h"
#include "host/authoring/record_editor.h"
#include "host/browsing/catalogue_form.h"
#include "host/catalogue.h"

#include "ui/guarded.h"

#include "base/translation.h"
#include "base/user_interaction.h"

#include <QMenu>

namespace
{
// An empty key creates an assembly, and the view then moves to it. Otherwise the view gets the key
// from the editor instead of the one passed in, because the number may have been changed there.
void EditAssembly(Catalogue &catalogue, CatalogueForm &view, const VersionedKey &assembly)
{
    AssemblyEditor editor(&catalogue.FormOwner(), assembly,
                          assembly.IsEmpty() ? QString() : view.GetAssemblyView().GetSelectedEntry());
    if (!editor.ShowModal())
        return;
    if (assembly.IsEmpty())
        view.ShowAssembly(editor.GetAssembly());
    else
        view.ShowChanges(editor.GetAssembly());
}

void OpenAssembly(CatalogueForm &view)
{
    VersionedKey assembly;
    if (ChooseAssembly(view, assembly))
        view.ShowAssembly(assembly);
}

// The shortcut works without a selection, hence the test for an empty part. GetAssembly is
// dereferenced untested: the action made by add runs only while an assembly is shown.
void EditPart(CatalogueForm &view)
{
    VersionedKey part = view.GetSelectedPart();
    if (!part.IsEmpty() && EditMaterial(view, part))
        view.ShowChanges(*view.GetAssembly());
}
} // namespace

void AddAssemblyMenu(QMenu &menu, Catalogue &catalogue, CatalogueForm &view)
{
    QMenu *partsListMenu = new QMenu(&menu);
    // Wraps a command that needs an assembly: without one it does nothing. The key is copied,
    // because the command may make the view show something else while it still uses the key.
    const auto add = [&](const QString &caption, auto run, bool alsoInPartsList, const QKeySequence &key = {}) {
        QAction *action = menu.addAction(caption, &view, Guarded([run, &view] {
                                             if (const VersionedKey *assembly = view.GetAssembly())
                                                 run(VersionedKey(*assembly));
                                         }));
        action->setShortcut(key);
        if (alsoInPartsList)
            partsListMenu->addAction(action);
        return action;
    };
    QAction *edit = add(
        u"!!&Baugruppe bearbeiten..."_s, [&](const VersionedKey &assembly) { EditAssembly(catalogue, view, assembly); },
        true, Qt::CTRL | Qt::Key_E);
    QAction *part = add(
        u"!!&Material bearbeiten..."_s, [&](const VersionedKey &) { EditPart(view); }, true, Qt::CTRL | Qt::Key_M);
    // Not made with add, as it needs no assembly in view. It tests for an open catalogue itself,
    // since its key stays enabled.
    QAction *open = menu.addAction(u"!!Baugruppe ö&ffnen..."_s, &view, Guarded([&] {
                                       if (catalogue.IsOpen())
                                           OpenAssembly(view);
                                   }));
    open->setShortcut(Qt::CTRL | Qt::SHIFT | Qt::Key_O);
    QAction *create =
        menu.addAction(u"!!&Neue Baugruppe..."_s, &view, Guarded([&] { EditAssembly(catalogue, view, {}); }));
    QAction *remove = add(
        u"!!Baugruppe &löschen..."_s,
        [&](const VersionedKey &assembly) {
            // The assembly is gone, so the view gets an empty key in place of the old one.
            if (DeleteAssembly(catalogue.Database(), assembly))
                view.ShowChanges({});
        },
        false);
    QAction *removePart = menu.addAction(u"!!Ma&terial löschen..."_s, &view, Guarded([&] { DeletePart(view); }));
    QAction *removeDrawing =
        menu.addAction(u"!!&Zeichnung löschen..."_s, &view, Guarded([&] {
                           if (DeleteDrawing(view))
                               view.ShowChanges(view.GetAssembly() ? *view.GetAssembly() : VersionedKey());
                       }));
    // Outlives this function, so the action pointers are copied; catalogue and view are references
    // and must live as long as the connections.
    const auto update = [=, &catalogue, &view] {
        const VersionedKey *assembly = view.GetAssembly();
        for (QAction *action : {open, create, removePart, removeDrawing})
            action->setEnabled(catalogue.IsOpen());
        edit->setEnabled(assembly);
        remove->setEnabled(assembly && !assembly->IsRoot());
        part->setEnabled(!view.GetSelectedPart().IsEmpty());
    };
    QObject::connect(&menu, &QMenu::aboutToShow, &view, update);
    QObject::connect(partsListMenu, &QMenu::aboutToShow, &view, update);
    // A disabled action ignores its shortcut. Had the menu last been opened without a selected
    // part, Ctrl+M would stay dead after one was selected, until a menu opened again.
    const auto allowKeys = [=] { // which should not depend on what was selected when a menu was open
        for (QAction *action : {edit, part, open})
            action->setEnabled(true);
    };
    QObject::connect(&menu, &QMenu::aboutToHide, &view, allowKeys);
    QObject::connect(partsListMenu, &QMenu::aboutToHide, &view, allowKeys);
    view.SetPartsListMenu(partsListMenu);
    view.AddAssemblyCommand(edit);
}
