/*
 * Fills panels beside the parts list with forms that the library makes for the selected entry. The
 * panels are created at the first Show from the library's descriptions; each keeps the library's
 * handle, its settings key and the box around the form. Every Show passes the entry to the panels
 * that the catalogue enables, embeds their forms, and hides what has no content.
 */
#include "host/browsing/related_panels.h"

#include "host/library/plugin_library.h"

#include "hostlink/host_records.h"
#include "ui/panels.h"

#include "base/translation.h"
#include "base/wide_text.h"
#include "config/config_facade.h"
#include "config/program_settings.h"
#include "db/api_records.h"

namespace
{
// What the library says of a kind of panel, by name.
QHash<QString, QString> DescribePanel(const PluginLibrary &library, int index)
{
    const ApiChars buffer(AllocApiWideBuffer(HostTextCapacity));
    library.Call(HostCallback::RelInfoGetEntry, index, buffer.get(), HostTextCapacity);
    QHash<QString, QString> description;
    // Parts are separated by tabs, and a name ends at the first equals sign: "A=1", tab, "B=x=y"
    // gives A the value "1" and B the value "x=y".
    for (const QString &part : QString::fromUtf16(buffer.get()).split(u'\t'))
        description.insert(part.section(u'=', 0, 0), part.section(u'=', 1));
    return description;
}
} // namespace

RelatedPanels::RelatedPanels(const PluginLibrary &library) : m_library(library)
{
    setObjectName(u"RelatedPanels"_s);
    (new QVBoxLayout(this))->setContentsMargins({});
    hide();
}

void RelatedPanels::MakePanels()
{
    for (int i = 0; i < m_library.Call(HostCallback::RelInfoGetCount); ++i) {
        const QHash<QString, QString> description = DescribePanel(m_library, i);
        // Takes the kinds that belong to the parts list and have the option of standing beside it.
        if (description[u"SectionKey"_s] != Settings::partsListInfoKey ||
            !description[u"Options"_s].split(u',').contains("reoBesidePartsList"_L1))
            continue;
        auto *panel = new TCVAdvancedPanel;
        panel->SetCaption(description[u"DisplayText"_s], true);
        panel->SetMinimizeButtonVisible(false);
        TranslateComponentTree(panel);
        panel->setMinimumWidth(description[u"ActWidth"_s].toInt() / 2);
        layout()->addWidget(panel);
        const QString key = description[u"BaseKey"_s];
        // The handle is valid for the library alone and goes into each later call for this panel.
        // Its settings are loaded before it gets any data.
        const qintptr handle = m_library.Call(HostCallback::RelInfoCreate, i);
        m_library.Call(HostCallback::RelInfoLoadSettings, handle, ApiText(key));
        m_panels.push_back({handle, key, panel});
    }
}

void RelatedPanels::Show(const TRelInfoData &selected, TVakConfig &config)
{
    // Not in the constructor, so the library is first asked when an entry is shown.
    if (m_panels.empty())
        MakePanels();
    TRelInfoRecord record;
    FillRelInfoRecord(record, selected);
    // The record has to stay whole for all panels below and is freed on leaving, also after an
    // exception.
    const auto release = qScopeGuard([&] { FreeRelInfoRecord(record); });
    bool isShown = false;
    for (const Panel &panel : m_panels) {
        bool isPanelShown =
            config.ReadBoolAttribute(panel.settingsKey, RelatedInfoPlaceNames[ripBesidePartsList], false);
        if (isPanelShown) {
            // The data comes first, as whether there is content depends on the entry.
            m_library.Call(HostCallback::RelInfoSetData, panel.handle, &record);
            m_library.Call(HostCallback::RelInfoEmbedDetailForm, panel.handle, panel.box->GetContent());
            isPanelShown = m_library.Call(HostCallback::RelInfoHasContent, panel.handle);
        }
        panel.box->setVisible(isPanelShown);
        isShown |= isPanelShown;
    }
    // Without any visible panel the whole widget goes, so it takes no room beside the list.
    setVisible(isShown);
}
