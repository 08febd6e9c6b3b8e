/*
 * Asks the library about a parts list and its entries, and turns the answers into Qt texts and
 * records. Texts go in through ApiText and come back in buffers held by ApiChars, so a buffer has
 * to live until its text has been copied out. The assembly in question is the last one of a
 * navigation path, or it is given by its key. Documents are looked for in a fixed order of places,
 * and from each place on through the chapters that its links open.
 */
#include "host/browsing/parts_list_info.h"

#include "host/library/plugin_library.h"

#include "db/api_records.h"
#include "ui/guarded.h"

#include <QMenu>

namespace
{
// Copies the text up to its terminating zero, so the buffer may be freed afterwards.
QString TakeText(const ApiChars &buffer)
{
    return QString::fromUtf16(buffer.get()).trimmed();
}

TVakRecords AskForLinks(const PluginLibrary &library, const DocumentLinkKey &key)
{
    HostBool ignored = 0;
    const HostRecordSet found =
        library.Call(HostCallback::GetDocumentLinks, ApiText(key.module.number), ApiText(key.module.version),
                     ApiText(key.part.number), ApiText(key.part.version), ApiText(key.language),
                     ApiText(key.node.number), ApiText(key.node.version), 0, &ignored);
    // The records are the library's and go back to it on every way out, also when the conversion
    // below throws. What is returned is a copy.
    const auto release = qScopeGuard([&] { library.Call(HostCallback::ReleaseRecords, found); });
    TVakRecords links;
    if (found)
        ApiTextsToRecords(found, links);
    return links;
}

// With those in the chapters that a link opens.
TVakRecords ReadAllLinks(const PluginLibrary &library, DocumentLinkKey key)
{
    TVakRecords documents;
    // A queue that grows while it is worked through, hence the loop by index: appending would
    // invalidate iterators. With A linking to chapter B and B back to A, it becomes {A, B}, both
    // are asked once, and the loop ends.
    QList<VersionedKey> chapters = {key.node};
    for (qsizetype i = 0; i < chapters.size(); ++i) {
        key.node = chapters[i];
        for (const TVakRecord &link : AskForLinks(library, key)) {
            // A link may bring a document, open a chapter or do both, so the two are tested
            // independently.
            if (!link.ValueOrEmpty(u"D_NR"_s).isEmpty())
                documents.Add(link);
            const VersionedKey chapter = link.GetKey(u"D_VKNOTEN"_s, u"D_VKNVER"_s);
            if (!chapter.IsEmpty() && !chapters.contains(chapter))
                chapters << chapter;
        }
    }
    return documents;
}
} // namespace

QStringList GetHeadingLines(const PluginLibrary &library, const TNavigationPath &path, const QString &language)
{
    char16_t *lists[3] = {};
    path.GetNullStringLists(lists[0], lists[1], lists[2]);
    const ApiChars modules(lists[0]), versions(lists[1]), runningNumbers(lists[2]);
    const VersionedKey assembly = path.GetModuleId(path.Count() - 1).module;
    const auto buffer = [] { return ApiChars(AllocApiWideBuffer(HostTextCapacity)); };
    QStringList lines;
    for (int i = 0; i < library.Call(HostCallback::GetHeadingCount); ++i) {
        const ApiChars group = buffer(), name = buffer(), groupCaption = buffer(), caption = buffer(), text = buffer();
        library.Call(HostCallback::GetHeadingInfo, i, group.get(), name.get(), groupCaption.get(), caption.get(),
                     ApiText(language), HostTextCapacity);
        // The name that the call above has filled in tells the library which heading's text is
        // wanted, so the order of the two calls matters.
        library.Call(HostCallback::GetHeadingText, 0, name.get(), modules.get(), versions.get(), runningNumbers.get(),
                     ApiText(assembly.number), ApiText(assembly.version), 0, 0, 0, text.get(), HostTextCapacity);
        const QString line = TakeText(text);
        // A range without limits is only its hyphen.
        if (std::any_of(line.begin(), line.end(), [](QChar ch) { return ch.isLetterOrNumber(); }))
            lines << TakeText(caption) + u": "_s + line;
    }
    return lines;
}

bool DrawingReference::LeadsAnywhere() const
{
    const VersionedKey assembly = path.GetModuleId(path.Count() - 1).module;
    const QString way = path.GetAsText();
    // The call takes a buffer for a text as well; here the answer alone counts.
    const ApiChars linkText(AllocApiWideBuffer(HostShortTextCapacity));
    return library.Call(HostCallback::CheckDestinationModule, u"", u"", ApiText(assembly.number),
                        ApiText(assembly.version), u"", ApiText(text), u"", linkText.get(), ApiText(way));
}

bool DrawingReference::Follow(VersionedKey &assembly) const
{
    const VersionedKey from = path.GetModuleId(path.Count() - 1).module;
    const QString way = path.GetAsText();
    const auto buffer = [] { return ApiChars(AllocApiWideBuffer(HostTextCapacity)); };
    const ApiChars number = buffer(), version = buffer(), extra = buffer();
    const bool found =
        library.Call(HostCallback::SelectDestinationModule, u"", u"", ApiText(from.number), ApiText(from.version), u"",
                     ApiText(text), u"", number.get(), version.get(), extra.get(), ApiText(way));
    // Written whatever the result is, so the caller has to look at the result before he uses the
    // assembly.
    assembly = {QString::fromUtf16(number.get()), QString::fromUtf16(version.get())};
    return found;
}

bool EntryDocuments::Exist() const
{
    if (part.IsEmpty() && inner.IsEmpty())
        return false;
    // Without a part the library would find those of the whole assembly.
    const VersionedKey place = part.IsEmpty() ? VersionedKey() : assembly;
    HostBool ignored = 0;
    return library.Call(HostCallback::HasDocuments, ApiText(place.number), ApiText(place.version), ApiText(part.number),
                        ApiText(part.version), ApiText(inner.number), ApiText(inner.version), ApiText(language), 0, 0,
                        &ignored);
}

TVakRecords EntryDocuments::GetLinks() const
{
    // In order of preference. A key without an assembly asks for the part's documents wherever it
    // is used, and the last one takes the inner assembly as the node itself, without a part.
    QList<DocumentLinkKey> places;
    if (!part.IsEmpty())
        places << DocumentLinkKey{language, assembly, part} << DocumentLinkKey{language, {}, part};
    if (!inner.IsEmpty())
        places << DocumentLinkKey{language, inner};
    for (const DocumentLinkKey &place : places) {
        // The first place with a document wins; those of later places are not added to it.
        if (TVakRecords links = ReadAllLinks(library, place); links.Count() > 0)
            return links;
    }
    return {};
}

void AddLibraryCommands(QMenu &menu, const PluginLibrary &library, const VersionedKey &assembly)
{
    using namespace HostCallback;
    for (int i = 0; i < library.Call(GetAssemblyCommandCount, 0, 0); ++i) {
        const ApiChars caption(AllocApiWideBuffer(HostTextCapacity));
        // A command stays disabled unless the library says that it is available.
        HostBool available = ToHostBool(false);
        library.Call(GetAssemblyCommandInfo, i, ApiText(assembly.number), ApiText(assembly.version), caption.get(),
                     HostTextCapacity, &available, 0);
        // The index and the assembly are copied, but the library is held by reference and must
        // outlive the menu.
        QAction *command = menu.addAction(TakeText(caption), &menu, Guarded([&library, i, assembly] {
                                              library.Call(ExecuteAssemblyCommand, i, ApiText(assembly.number),
                                                           ApiText(assembly.version));
                                          }));
        command->setEnabled(available);
    }
}
