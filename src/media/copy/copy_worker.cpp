/*
 * Runs a whole copy: it opens the target, lets the copiers fill it within one transaction, then
 * commits and closes it. The structure comes first because it adds assemblies, chapters and
 * diagrams to the selection that the later copiers read. Comparing with the reference follows the
 * copying, and the full-text index comes last, when the list of copied documents is complete. All
 * copiers share one record copier, which holds the settings, the report and the counts.
 */
#include "media/copy/copy_worker.h"

#include "base/paths.h"
#include "base/translation.h"
#include "catalog/schematics.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "db/plugin_hooks.h"
#include "db/record_filter.h"
#include "db/renames.h"
#include "search/fulltext_run.h"
#include "search/fulltext_transfer.h"
#include "search/search_pages.h"

namespace
{
// The customer's code knows while it lives that a copy is made.
class CopyNotice
{
public:
    explicit CopyNotice(TPluginApiWrapper *wrapper) : m_wrapper(wrapper) { Tell(true); }
    // Runs on every way out of the scope, so the notice is also withdrawn after an exception.
    ~CopyNotice() { Tell(false); }
    Q_DISABLE_COPY_MOVE(CopyNotice)

private:
    void Tell(bool active)
    {
        if (m_wrapper)
            m_wrapper->SetCopyDBActive(active);
    }
    TPluginApiWrapper *const m_wrapper;
};
} // namespace

CopySelection::CopySelection(const QList<VersionedKey> &chosenNodes, const TVakViewerStartPoint &start)
    : nodes(chosenNodes)
{
    if (HoldAllMachines(nodes))
        nodes.prepend({u"ALL"_s}); // through which all are opened: the first row of a machine counts
    // Chosen nodes win: the start point is then not looked at, and the structure supplies the rest
    // of the selection.
    if (!nodes.isEmpty())
        return;
    if (start.PartsEnabled)
        assemblies << start.Module;
    // With a start for each language there is no single chapter to name, so documentStart is
    // filled and chapters stays empty.
    if (start.DokuEnabled && start.LanguageDependentDoku)
        documentStart = start.DokuRootData;
    else if (start.DokuEnabled)
        chapters << CopyPlace{start.DokuPosition.GetPositionKey(), start.DokuPosition.GetEntryLfdNr()};
    if (start.EDocuEnabled)
        schematics << CopyPlace{{start.EDocuPosition.GetKey(), start.EDocuPosition.GetVersion()},
                                start.EDocuPosition.GetEntryLfdNr()};
}

// Members are initialised in the order of their declaration, not of this list. The variant must
// stay declared before the copiers, so that it is set when they are built and put back only after
// they are destroyed. The selection is a copy, which the structure copier extends through its
// reference.
TVakCopyDBWorker::TVakCopyDBWorker(const CopySettings &settings, const CopySelection &selection, RunReport &report)
    : m_variant(settings.source.GetConfig().ReadVariant, settings.variant), m_selection(selection),
      m_records(settings, report), m_structure(m_records, m_selection), m_documents(m_records, m_selection),
      m_parts(m_records, m_documents), m_assemblies(m_records, m_documents, m_parts),
      m_chapters(m_records, m_documents), m_schematics(m_records, m_documents)
{
    // Set here because the record copier is built before the copiers that these calls reach. They
    // hold this, so they are valid as long as the worker.
    m_records.OnCopyMaterial = [this](const VersionedKey &part) { m_parts.CopyMaterial(part); };
    m_records.OnCopyAssembly = [this](const VersionedKey &assembly) { m_assemblies.CopyAssembly(assembly); };
}

bool TVakCopyDBWorker::Execute()
{
    const CopySettings &settings = m_records.GetSettings();
    IVakDbCopy &target = settings.target;
    RunReport &report = m_records.GetReport();
    const CopyNotice notice(settings.wrapper);
    report.Message(TranslateWideText(u"!!Datenbank wird erstellt"_s));
    // Works only when an exception leaves the function; the normal way dismisses it. It catches
    // what closing throws, since a second exception during unwinding would end the program.
    auto close = qScopeGuard([&] {
        try {
            target.RollbackTransaction();
            target.Close();
        } catch (const std::exception &e) {
            qWarning("The copy could not be closed: %s", qUtf8Printable(GetExceptionTextW(e)));
        }
    });
    // If this fails, nothing is copied: the summary is still reported, the target closed and false
    // returned.
    const bool opened = target.CreateDatabase();
    if (opened) {
        if (target.StoresBlobsInRecord())
            WriteUpdateConfiguration();
        ShowCatalogId();
        target.StartTransaction();
        // Has to exist before the first row is copied, as its warning is asked for after the last.
        const RenameWatch renames(settings.source);
        report.Step({}); // nobody knows how many rows will come
        if (settings.data)
            CopyData();
        if (const QString warning = renames.GetWarning(); !warning.isEmpty())
            report.Message(warning, mlWarning);
        // Before the commit, so what a derived class writes here is kept or rolled back with the
        // rest.
        AfterCopy();
        // Copiers that stop at a cancel simply return, so what they wrote until then is committed;
        // the result tells of the cancel.
        target.CommitTransaction();
    }
    report.Message(m_records.counts.GetSummary());
    // Dismissed before closing: if Close throws here, the guard does not roll back and close a
    // second time.
    close.dismiss();
    target.Close();
    return opened && m_hasFullText && !m_records.IsCancelled();
}

// For the receivers of an update: what its rows were chosen by, and which prices its author sees.
void TVakCopyDBWorker::WriteUpdateConfiguration()
{
    const CopySettings &settings = m_records.GetSettings();
    TVakConfigExe config;
    config.SetMainConfigFile(settings.target.GetDatabaseDirectory() + u"\\update.cvk"_s, true);
    ConfigCache cache(config);
    settings.source.GetFilter().SaveDefinitions(config);
    settings.source.GetFilter().SaveStateToConfig(config);
    config.WriteStringList(u"DATABASE\\LANGUAGES"_s, m_records.GetTextLanguages());
    config.Write(Settings::priceCountry, settings.source.GetConfig().Read(Settings::priceCountry));
    config.SetCurrency(settings.source.GetConfig().GetCurrency());
    config.SetPdfPath(settings.target.GetPdfPath());
    cache.Finish();
}

void TVakCopyDBWorker::ShowCatalogId()
{
    const CopySettings &settings = m_records.GetSettings();
    // The target of an update has no configuration of its own, so the identifier is that of the
    // catalogue it is meant for.
    TVakConfig &config = settings.reference ? settings.reference->GetConfig() : settings.target.GetConfig();
    const QString identifier = config.Read(Settings::catalogueIdentifier);
    m_records.GetReport().Message(identifier.isEmpty()
                                      ? TranslateWideText(u"!!Es wurde keine Katalogkennung vergeben!"_s)
                                      : TranslateWideText(u"!!Katalogkennung:"_s) + u' ' + identifier);
}

void TVakCopyDBWorker::CopyData()
{
    // Must stay first: the lists tested below can be empty until the structure has been followed.
    if (!m_selection.nodes.isEmpty()) {
        m_records.GetReport().Message(TranslateWideText(u"!!Struktur wird durchsucht"_s));
        m_structure.CopySelected();
    }
    if (!m_selection.assemblies.isEmpty()) {
        m_records.GetReport().Message(TranslateWideText(u"!!Stückliste wird durchsucht"_s));
        m_assemblies.CopySelected(m_selection.assemblies);
    }
    TVakConfig &config = m_records.GetSource().GetConfig();
    if (m_records.GetSettings().documents && config.Read(Settings::withDocuments))
        m_chapters.CopySelected(m_selection);
    // Called with an empty list too, because in an update it also tells which diagram rows are
    // gone.
    if (IsEDocuSupported(config))
        m_schematics.CopySelected(m_selection.schematics);
    if (m_records.GetSettings().allMaterials)
        m_parts.CopyAllMaterials();
    // After the copiers, so that the record copier knows which rows were sent: a new row can have
    // the key of one that is gone.
    CompareAll();
    CopySubstitutions();
    if (m_records.GetSource().GetConfig().GetDataBaseVersion() >= 4) {
        m_records.CopyTable(EnumTable);
        m_records.CopyTable(u"ENUMLINK"_s);
    }
    m_records.CopyTable(u"ICONS"_s);
    CopyFlaggedTables();
    m_parts.CopyPriceListHeader();
    // Needs the complete list of copied documents, to which chapters, parts, assemblies and
    // diagrams may all have added.
    CopyFullText();
}

// For the copied documents, where the catalogue offers to search in them.
void TVakCopyDBWorker::CopyFullText()
{
    const CopySettings &settings = m_records.GetSettings();
    TVakConfig &config = settings.source.GetConfig();
    if (m_records.IsCancelled() || !config.Read(Settings::withDocuments) ||
        !(IsSearchPageOffered(config, u"Documentation"_s) || IsSearchPageOffered(config, u"Combined"_s)))
        return;
    const QString folder = settings.target.GetDatabaseDirectory() + u"\\Lucene"_s;
    const QString reference =
        settings.reference ? UniExtractFileDir(settings.reference->GetConfig().GetMainConfigFile()) : QString();
    const QList<LocalizedKey> &documents = m_documents.GetCopied();
    if (settings.copyFullText && IndexExists(config.Read(Settings::fulltextFolder))) {
        // The index can know far more documents than were copied; only entries with these keys are
        // accepted.
        QSet<QString> keys;
        for (const LocalizedKey &document : documents)
            keys.insert(MakeDocumentKey(document));
        TVakCopyLuceneWorker worker(config);
        worker.TargetFolder = folder;
        worker.Password = settings.password;
        if (!settings.reference) // an update has no configuration of its own
            worker.TargetConfig = &settings.target.GetConfig();
        // Refers to the local set, which is declared before the worker and so outlives it.
        worker.OnAcceptKey = [&](const QString &key) { return keys.contains(key); };
        worker.ReferenceFolder = reference;
        m_hasFullText = worker.Run(m_records.GetReport());
        // Not counted when the index is updated below, since that step takes up the unread
        // documents itself.
        if (const int count = settings.updateFullText ? 0 : CountUnread(settings.source, documents); count > 0)
            m_records.GetReport().Message(
                WideFormatText(
                    TranslateWideText(u"!!Dokumente, deren Text die Suche noch nicht kennt: %d. Nehmen Sie sie mit "
                                      "Datei > \"Volltextindex...\" auf, und erstellen Sie dann das Medium noch "
                                      "einmal oder ein weiteres Update."_s),
                    {count}),
                mlWarning);
    }
    // Without a transfer the flag still has its initial true, so an update alone goes on; after a
    // failed transfer it stops here.
    if (!settings.updateFullText || !m_hasFullText)
        return;
    std::optional<TCVLucene> known; // the texts that the receivers of an update have
    // Without an index beside the reference, known stays empty and a null pointer is passed on.
    if (settings.reference && IndexExists(reference + u"\\Lucene"_s))
        known.emplace(reference + u"\\Lucene"_s, settings.password);
    // Writes into the same folder as the transfer, and its result replaces the earlier one as part
    // of what Execute returns.
    m_hasFullText = UpdateFulltextIndex(settings.source, {.folder = folder, .password = settings.password}, documents,
                                        m_records.GetReport(), known ? &*known : nullptr);
}

// What is gone, wherever it was: searches find, and people order, also what no list shows any more.
void TVakCopyDBWorker::CompareAll()
{
    // Only a run that copies all parts also treats those that fail the filter as gone. Otherwise a
    // part must be missing from the source to be sent as deleted.
    m_records.CompareTable(PartTable, m_records.GetSettings().allMaterials);
    for (const QString &table : {RowTable, u"KAPITEL"_s, u"DOKULINK"_s, u"DOKU"_s})
        m_records.CompareTable(table, false);
    // A node can hang elsewhere there than here. What opens none goes with the node that it lies in.
    m_records.CompareTable(StructureTable, false, {{u"S_VKNOTEN"_s, u"S_VVER"_s}, {u"S_KNOTEN"_s, u"S_VER"_s}});
}

// From version 5.1 on they come with the parts.
void TVakCopyDBWorker::CopySubstitutions()
{
    // Version 5.0 still copies HISTORY whole; with 5.1 the parts have brought the rows, and only
    // the deletions remain to be told.
    if (m_records.GetSource().GetConfig().GetDataBaseVersion() < 5.1) {
        m_records.CopyTable(u"HISTORY"_s);
    } else {
        m_records.CompareTable(u"S_SET"_s, false);
        m_records.CompareTable(u"S_ITEMS"_s, false);
    }
}

// The user's own tables.
void TVakCopyDBWorker::CopyFlaggedTables()
{
    const auto description = m_records.GetSource().GetConfig().GetDataBaseDescription();
    for (const TVakDataBaseTable &table : *description) {
        // The two options are independent: a table marked only with UseInUpdate is left out of a
        // full copy, and one marked only with AllwaysCopy is left out of an update.
        if (table.IsUserTable() &&
            (m_records.IsUpdate() ? table.userOptions.UseInUpdate : table.userOptions.AllwaysCopy))
            m_records.CopyTable(table.name);
    }
}
