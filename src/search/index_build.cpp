#include "search/index_build.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "search/navigation_index.h"
#include "search/part_index.h"

#include <QScopeGuard>

namespace
{
constexpr int reportIntervalMs = 300;
constexpr int ownerCheckIntervalMs = 10'000;

const QString valid = u"Valid"_s;
const QString inCreation = u"InCreation"_s;
const QString keyValueTable = u"KEYVALUE"_s;
const QString keyField = u"KV_KEY"_s;
const QString valueField = u"KV_VALUE"_s;
} // namespace

bool CreateSearchIndexes(TVakDbsBase &database, bool clearOld, IndexBuildMode mode,
                         const TIndexProgressEvent &onProgress, const TIndexMessageEvent &onMessage)
{
    const auto fail = [&](const QString &text) {
        if (onMessage)
            onMessage(TranslateWideText(text), imError);
        return false;
    };
    if (database.GetConfig().ReadBool(u"DATABASE\\Creator\\SearchIndexMatIndexActive"_s, false) &&
        !TVakMatSearchIndexCreator().Execute(database, mode, onProgress, onMessage))
        return fail(u"!!Teilesuchindex wurde nicht erzeugt"_s);
    if (!TVakSearchIndexCreator().Execute(database, clearOld, mode, onProgress, onMessage))
        return fail(u"!!Suchindex wurde nicht erzeugt"_s);
    return true;
}

IndexBuild::IndexBuild(TVakDbsBase &database, const QString &name, const TIndexProgressEvent &onProgress,
                       const TIndexMessageEvent &onMessage)
    : m_database(database), m_stateKey(name + u"Key"_s), m_identifierKey(name + u"CreateIdentifier"_s),
      m_onProgress(onProgress), m_onMessage(onMessage)
{
    m_sinceReport.start();
    m_sinceOwnerCheck.start();
    ReportProgress(-1, -1, {});
}

bool IndexBuild::Run(IndexBuildMode mode, const std::function<void()> &build)
{
    const QString state = m_database.ReadKeyValue(m_stateKey);
    if (mode == ibKeepValid && state == valid) {
        Message(u"!!Suchindex ist bereits gültig"_s);
        return true;
    }
    if (mode == ibKeepValid && state == inCreation) {
        Message(u"!!Eine andere Programminstanz erzeugt gerade den Suchindex"_s, imError);
        return false;
    }
    if (mode == ibAsk && state == inCreation &&
        MessageDialog(TranslateWideText(u"!!Eine andere Programminstanz erzeugt gerade den Suchindex, soll die "
                                        "Erstellung trotzdem gestartet werden?"_s),
                      mtConfirmation, {mbYes, mbNo}) != mbYes)
        return false;

    try {
        m_identifier = NewGuidText();
        WriteMarks(inCreation, m_identifier);
        build();
        if (!m_saved && !IsStillCreator()) {
            Message(m_database.ReadKeyValue(m_stateKey) == inCreation
                        ? u"!!Eine andere Programminstanz erzeugt gerade den Index"_s
                        : u"!!Eine andere Programminstanz hat Daten geändert, die Indexerzeugung muss neu gestartet "
                          "werden"_s,
                    imError);
        }
    } catch (const std::exception &e) {
        m_saved = false;
        ReportProgress(-1, -1, {});
        Message(GetExceptionTextW(e), imError);
    }
    // Another program's marks are not touched.
    if (!m_saved && m_database.ReadKeyValue(m_identifierKey) == m_identifier)
        WriteMarks({}, {});
    ReportProgress(-1, -1, {});
    return m_saved;
}

void IndexBuild::Save(const KeyValues &settings, const std::function<void()> &write)
{
    const BulkWriting bulk(m_database);
    DbTransaction transaction(m_database);
    write();
    // Writing the mark again makes a program that wants to take over wait for the end of the transaction.
    m_database.UpdateRecord(keyValueTable, {keyField, valueField}, {m_identifierKey, m_identifier},
                            {{valueField, m_identifier}}, nullptr);
    if (!IsStillCreator())
        return;
    if (!m_cancelled) {
        WriteMarks(valid, {});
        for (const auto &[key, value] : settings)
            m_database.WriteKeyValue(key, value);
    }
    transaction.Commit();
    m_saved = !m_cancelled;
}

void IndexBuild::Message(const QString &text, IndexMessageKind kind) const
{
    if (m_onMessage)
        m_onMessage(TranslateWideText(u"!!Suchindex:"_s) + u' ' + TranslateWideText(text), kind);
}

void IndexBuild::StartStep(const QString &text)
{
    ReportProgress(-1, -1, {});
    Message(text);
}

void IndexBuild::Count(qint64 rows)
{
    if (IsProgressDue())
        ReportProgress(-1, -1, IntToTextGrouped(rows) + u' ' + TranslateWideText(u"!!Datensätze wurden verarbeitet"_s));
}

void IndexBuild::Step(qsizetype position, qsizetype count)
{
    if (IsProgressDue())
        ReportProgress(int(position), int(count), {});
}

bool IndexBuild::IsProgressDue() const
{
    return m_sinceReport.hasExpired(reportIntervalMs);
}

void IndexBuild::ReportProgress(int position, int count, const QString &text)
{
    m_sinceReport.start();
    bool cancel = m_cancelled;
    if (m_onProgress)
        m_onProgress(cancel, position, count, text);
    if (cancel && !m_cancelled) {
        Message(u"!!Erstellung wurde vom Benutzer abgebrochen"_s, imWarning);
        m_cancelled = true;
    }
    if (m_cancelled || m_identifier.isEmpty() || !m_sinceOwnerCheck.hasExpired(ownerCheckIntervalMs))
        return;
    m_sinceOwnerCheck.start();
    m_cancelled = !IsStillCreator();
}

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
