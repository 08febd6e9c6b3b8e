/*
 * Builds indexes under two marks in KEYVALUE, so that programs sharing a catalogue notice each
 * other. Run checks the state, writes its own identifier and calls the build, which is to end in
 * Save; m_saved then tells whether the index became valid. Save commits the data, the settings and
 * the valid mark together, after a last look at the marks. Meanwhile the build polls Cancelled,
 * which rereads the marks now and then, so that one that has lost them ends early.
 */
#include "search/index_build.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "config/medium_files.h"
#include "search/navigation_index.h"
#include "search/part_index.h"

#include <QScopeGuard>

namespace
{
// Cancelled is called for every row, so the marks are read only at this interval; a build that has
// lost them can run on for about as long.
constexpr int ownerCheckIntervalMs = 10'000;

const QString valid = u"Valid"_s;
const QString inCreation = u"InCreation"_s;
const QString keyValueTable = u"KEYVALUE"_s;
const QString keyField = u"KV_KEY"_s;
const QString valueField = u"KV_VALUE"_s;
} // namespace

bool CreateSearchIndexes(TVakDbsBase &database, bool clearOld, IndexBuildMode mode, RunReport &report)
{
    if (!database.GetConfig().GetPelmarIstRunning()) // authors have their data where they like
        CheckPlacesOfUpdates(database.GetConfig());
    const auto fail = [&](const QString &text) {
        report.Message(TranslateWideText(text), mlError);
        return false;
    };
    // A part index that is not configured counts as success. One that fails ends the call before
    // the assembly index is touched.
    if (database.GetConfig().ReadBool(u"DATABASE\\Creator\\SearchIndexMatIndexActive"_s, false) &&
        !TVakMatSearchIndexCreator().Execute(database, mode, report))
        return fail(u"!!Teilesuchindex wurde nicht erzeugt"_s);
    if (!TVakSearchIndexCreator().Execute(database, clearOld, mode, report))
        return fail(u"!!Suchindex wurde nicht erzeugt"_s);
    return true;
}

IndexBuild::IndexBuild(TVakDbsBase &database, const QString &name, RunReport &report)
    : m_database(database), m_stateKey(name + u"Key"_s), m_identifierKey(name + u"CreateIdentifier"_s), m_report(report)
{
    m_sinceOwnerCheck.start();
}

bool IndexBuild::Run(IndexBuildMode mode, const std::function<void()> &build)
{
    // ibAlways passes all three checks. ibAsk asks only about a build in progress and replaces a
    // valid index without a question.
    const QString state = m_database.ReadKeyValue(m_stateKey);
    if (mode == ibKeepValid && state == valid) {
        Message(u"!!Suchindex ist bereits gültig"_s);
        return true;
    }
    if (mode == ibKeepValid && state == inCreation) {
        Message(u"!!Eine andere Programminstanz erzeugt gerade den Suchindex"_s, mlError);
        return false;
    }
    if (mode == ibAsk && state == inCreation &&
        MessageDialog(TranslateWideText(u"!!Eine andere Programminstanz erzeugt gerade den Suchindex, soll die "
                                        "Erstellung trotzdem gestartet werden?"_s),
                      mtConfirmation, {mbYes, mbNo}) != mbYes)
        return false;

    try {
        // Two builds have the same state mark; only the identifier tells them apart.
        m_identifier = NewGuidText();
        WriteMarks(inCreation, m_identifier);
        build();
        // Reached unsaved with the marks still its own, the build was cancelled by the user, and
        // Cancelled has already said so.
        if (!m_saved && !IsStillCreator()) {
            Message(m_database.ReadKeyValue(m_stateKey) == inCreation
                        ? u"!!Eine andere Programminstanz erzeugt gerade den Index"_s
                        : u"!!Eine andere Programminstanz hat Daten geändert, die Indexerzeugung muss neu gestartet "
                          "werden"_s,
                    mlError);
        }
    } catch (const std::exception &e) {
        m_saved = false;
        Message(GetExceptionTextW(e), mlError);
    }
    // Another program's marks are not touched.
    if (!m_saved && m_database.ReadKeyValue(m_identifierKey) == m_identifier)
        WriteMarks({}, {});
    return m_saved;
}

void IndexBuild::Save(const KeyValues &settings, const std::function<void()> &write)
{
    const BulkWriting bulk(m_database);
    DbTransaction transaction(m_database);
    // The update below matches only while the identifier is still this build's, so the marks of
    // another program are not overwritten.
    write();
    // Writing the mark again makes a program that wants to take over wait for the end of the transaction.
    m_database.UpdateRecord(keyValueTable, {keyField, valueField}, {m_identifierKey, m_identifier},
                            {{valueField, m_identifier}}, nullptr);
    if (!IsStillCreator())
        return;
    // The flag is read instead of calling Cancelled, whose answer could change before m_saved is
    // set from it.
    if (!m_cancelled) {
        WriteMarks(valid, {});
        for (const auto &[key, value] : settings)
            m_database.WriteKeyValue(key, value);
    }
    transaction.Commit();
    m_saved = !m_cancelled;
}

void IndexBuild::Message(const QString &text, TMessageLogType kind) const
{
    m_report.Message(TranslateWideText(u"!!Suchindex:"_s) + u' ' + TranslateWideText(text), kind, true);
}

void IndexBuild::StartStep(const QString &text, qsizetype count)
{
    m_report.Step(TranslateWideText(text), count);
    Message(text);
}

void IndexBuild::Count(qint64 rows)
{
    m_report.Position(rows, [rows] { return RowsDoneText(rows); });
}

bool IndexBuild::Cancelled()
{
    if (m_cancelled)
        return true;
    if (m_report.Cancelled()) {
        Message(u"!!Erstellung wurde vom Benutzer abgebrochen"_s, mlWarning);
        m_cancelled = true;
    } else if (!m_identifier.isEmpty() && m_sinceOwnerCheck.hasExpired(ownerCheckIntervalMs)) {
        m_sinceOwnerCheck.start();
        // No message here: Run finds the marks lost and tells why.
        m_cancelled = !IsStillCreator();
    }
    return m_cancelled;
}

// After Save the state is no longer inCreation, so this is false for the builder too; Run
// therefore looks at m_saved first.
bool IndexBuild::IsStillCreator()
{
    return m_database.ReadKeyValue(m_stateKey) == inCreation &&
           m_database.ReadKeyValue(m_identifierKey) == m_identifier;
}

void IndexBuild::WriteMarks(const QString &state, const QString &identifier)
{
    DbTransaction transaction(m_database);
    m_database.WriteKeyValue(m_stateKey, state);
    m_database.WriteKeyValue(m_identifierKey, identifier);
    transaction.Commit();
}
