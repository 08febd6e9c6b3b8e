/*
 * Plays the host program and the plugin library against each other in one process. In one
 * direction, events fired through gAppEvents or SendHostCommand end as tab-separated lines in
 * m_commands, which is compared as a whole. In the other, callbacks are put into or fetched from a
 * THostCallbackRecord and called as a host calls them, with handles, raw records and
 * wide-character buffers. Both directions share the process-wide state behind GetHostLink(), so
 * the fixture clears it after a test.
 */
#include "hostlink/app_events.h"
#include "hostlink/host_panels.h"
#include "hostlink/host_records.h"
#include "hostlink/host_translation.h"
#include "hostlink/main_window.h"
#include "support/catalogue/test_catalogue.h"
#include "support/host_window.h"
#include "support/scripted_user.h"

#include "base/translation.h"

namespace
{
// The library's side of the boundary, set up anew for each test.
class LibraryMainWindow : public testing::Test
{
protected:
    // The link may still point to a function record on the stack of the test body, as in
    // TranslatesThroughTheHost, so it is emptied before the next test can use it.
    ~LibraryMainWindow() override { GetHostLink() = {}; }

    TFormDllMainWindow m_mainWindow;
    QStringList m_commands;
    // Declared after m_commands because it is built from that list and records the commands it
    // receives there.
    HostWindow m_host{m_commands};
};

class InfoForm : public TDllRelatedInfoBaseForm
{
public:
    explicit InfoForm(QObject *owner) : TDllRelatedInfoBaseForm(owner)
    {
        m_label = new QLabel;
        SetMainPanel(m_label);
    }
    // Shows the assembly number, so the text of the label tells whether the data of a record
    // reached the form.
    void LoadFromPanel(TRelatedInfoBase &panel) override { m_label->setText(panel.data.assembly.number); }

private:
    QLabel *m_label;
};

class Panel : public TDllRelatedInfoBase
{
public:
    explicit Panel(QObject *owner) : TDllRelatedInfoBase(owner)
    {
        // Sets the class of the detail form and no other, which is why embedding a panel form
        // gives 0 further down.
        DetailFormClass = [](QObject *form) -> TRelatedInfoBaseForm * { return new InfoForm(form); };
    }
};
} // namespace

TEST_F(LibraryMainWindow, AsksTheHostToShowThings)
{
    SampleCatalogue catalogue;
    m_mainWindow.SetConfig(&catalogue.config);
    m_mainWindow.SetDbs(&catalogue.database);
    m_mainWindow.InstallAppEvents(false);
    // No host window is registered yet, so this leaves no line in m_commands, not even after the
    // registration.
    gAppEvents.OnOpenText(nullptr, u"lost"_s);
    m_mainWindow.RegisterHostWindow(u"MAINWINDOW"_s, &m_host);

    gAppEvents.OnShowDocument(nullptr, u"DE"_s, {u"100"_s, u"A"_s}, u"7"_s);
    gAppEvents.OnShowCatalogEntry(nullptr, {u"MO-100"_s}, u"99999"_s); // there is none
    TNavigationPath path;
    // An empty path sends nothing. With HL.25 above MO-100 the later call sends two commands: BP
    // with both numbers, then E with K_MATNR and K_MVER of row 00003.
    gAppEvents.OnNavigatePath(nullptr, path, u"00001"_s);
    path.AddModuleId({u"HL.25"_s});
    path.AddModuleId({u"MO-100"_s});
    gAppEvents.OnNavigatePath(nullptr, path, u"00003"_s);
    EXPECT_TRUE(SendHostCommand({u"UPLI"_s}, HostCommandEvent::Query));
    // A refused command still reaches the host and is recorded; the refusal shows in the return
    // value.
    m_host.refusedCode = u"MI"_s;
    EXPECT_FALSE(SendHostCommand({u"MI"_s, u"1"_s}));
    TVakRecord row;
    catalogue.database.GetRecord(row, u"KATALOG"_s, {u"K_VARI"_s, u"K_LFDNR"_s}, {u"MO-100"_s, u"00003"_s});
    EXPECT_EQ(m_commands, (QStringList{u"D2\t100\tA\t7\tDE"_s, u"BP\tHL.25\t\tMO-100\t"_s,
                                       u"E\tMO-100\t\t"_s + row.Value(u"K_MATNR"_s) + u'\t' + row.Value(u"K_MVER"_s),
                                       u"?UPLI"_s, u"MI\t1"_s}));

    m_mainWindow.InstallAppEvents(true);
    EXPECT_FALSE(gAppEvents.OnShowParts) << "the authoring program takes no orders";
}

TEST_F(LibraryMainWindow, ShowsPanelsInTheWindowsOfTheHost)
{
    RegisterRelatedInfoEntry({.SectionKey = u"DATABASE\\RelatedInfo\\Stueckliste"_s,
                              .Options = reoAtelion | reoBesidePartsList,
                              .PanelClass = [](QObject *owner) -> TRelatedInfoBase * { return new Panel(owner); },
                              .DefMinWidth = 300});
    using namespace HostCallback;
    THostCallbackRecord host;
    InstallRelInfoCallbacks(host);
    char16_t description[200] = {};
    GetHostLink().version = u"4.1.2.0"_s;
    host.Get(RelInfoGetEntry)(0, description, std::size(description));
    EXPECT_EQ(QString::fromUtf16(description),
              u"SectionKey=DATABASE\\RelatedInfo\\Stueckliste\tOptions=reoAtelion,reoBesidePartsList\tDefMinWidth=300\t"
              "DefMinHeight=0\tDefPercentWidth=-1\tDefPercentHeight=-1\tActWidth=300\tActHeight=0"_s);
    // Index 0 is the entry registered above. Index 1 has none and gives 0 instead of a handle.
    EXPECT_EQ(host.Get(RelInfoCreate)(1), 0);

    const qintptr panel = host.Get(RelInfoCreate)(0);
    TRelInfoData data;
    data.assembly = {u"HL.25"_s};
    TRelInfoRecord record;
    FillRelInfoRecord(record, data);
    host.Get(RelInfoSetData)(panel, &record);
    // The record is released before a form exists. The label can show HL.25 later because the
    // panel took its own copy of the data in RelInfoSetData.
    FreeRelInfoRecord(record);
    EXPECT_EQ(host.Get(RelInfoEmbedPanelForm)(panel, &m_host), 0) << "it has none";
    EXPECT_NE(host.Get(RelInfoEmbedDetailForm)(panel, &m_host), 0);
    auto *label = m_host.findChild<QLabel *>();
    ASSERT_TRUE(label);
    EXPECT_EQ(label->text(), u"HL.25"_s);
    NotifyOwningRelatedInfoForm(label);
    // The notification travels as a posted event, and no event loop runs here, so it has to be
    // delivered by hand before the count is checked.
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(m_host.panelEvents, 1);

    host.Get(RelInfoFree)(panel);
    // Freeing the panel also removes its form from the window of the host.
    EXPECT_FALSE(m_host.findChild<QLabel *>());
    ScriptedUser user;
    // The handle is stale now. The expected message has to be announced before the call that
    // brings it up.
    user.Expect(u"Indexfehler bei Handles (DoRelInfoFree)"_s);
    host.Get(RelInfoFree)(panel);
}

TEST_F(LibraryMainWindow, ReadsOnlyWhatARecordHolds)
{
    TRelInfoData data;
    data.rootModule = {u"root"_s};
    data.path.AddModuleId({u"a"_s, u"1"_s}, u"10"_s);
    data.path.AddModuleId({u"b"_s, u"2"_s}, u"20"_s);
    TRelInfoRecord record;
    FillRelInfoRecord(record, data);
    // The size field decides how far the record is read. At 84 neither root module nor path is
    // taken, at 96 both are but without running numbers, and at 104 entry 1 also has its "20".
    for (const int size : {84, 96, 104}) {
        record.size = size;
        TRelInfoData read;
        ReadRelInfoRecord(record, read);
        EXPECT_EQ(read.rootModule.number, size > 84 ? u"root"_s : QString());
        EXPECT_EQ(read.path.Count(), size > 84 ? 2 : 0);
        if (size > 84) {
            EXPECT_EQ(read.path.GetModuleId(1).runningNumber, size > 96 ? u"20"_s : QString());
        }
    }
    record.size = 104;
    FreeRelInfoRecord(record);
}

TEST_F(LibraryMainWindow, TranslatesThroughTheHost)
{
    // A host with one text of its own, number 5.
    THostCallbackRecord host;
    host.Set(HostCallback::FindTextId,
             [](HostText, HostText text) { return QString::fromUtf16(text) == "Teil" ? 5 : -1; });
    host.Set(HostCallback::GetTextById, [](HostText language, qint32 id, char16_t *text) {
        CopyTextToWideBuffer(id == 5 && *language == u'E' ? u"Part"_s : u"Pièce"_s, text, HostTextCapacity);
        return ToHostBool(true);
    });
    THostFunctionRecord functions;
    functions.Set(HostFunction::Translate, [](HostText text, HostText, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(u"host: "_s + QString::fromUtf16(text), result, capacity);
    });
    GetHostLink().functions = &functions;
    GetHostLink().Take(host, HostCallback::FindTextId);
    GetHostLink().Take(host, HostCallback::GetTextById);
    InstallTranslationHooks();
    // Hooks and language hold for the whole process. The guard is destroyed before the function
    // record declared above it, so the hooks are gone while that record still exists.
    const auto restore = qScopeGuard([] {
        RemoveTranslationHooks();
        SetTranslationLanguage(u"DE"_s);
    });

    // The leading "!!" marks a text for translation: with it the host is asked, without it the
    // text comes back unchanged.
    EXPECT_EQ(TranslateText(u"!!Teil"_s), u"host: !!Teil"_s);
    EXPECT_EQ(TranslateText(u"Teil"_s), u"Teil"_s);
    QLabel label(u"!!Teil"_s);
    SetTranslationLanguage(u"EN"_s);
    TranslateComponentTree(&label);
    EXPECT_EQ(label.text(), u"Part"_s);
    SetTranslationLanguage(u"FR"_s);
    // By now the label reads "Part" and no longer carries the marked text, yet a change of
    // language must still reach it.
    TranslateComponentTree(&label);
    EXPECT_EQ(label.text(), u"Pièce"_s);
}
