/*
 * Keeps the list of registered kinds of panels and gives a panel its default behaviour. Kinds are
 * registered first; lookups then filter them by section, options and the visibility stored in the
 * configuration. A panel holds the current selection, named values and visibility flags, and makes
 * its two forms on demand. Database and configuration are looked up through the form around the
 * panel.
 */
#include "hostlink/related_info.h"

#include "config/program_settings.h"
#include "hostlink/app_events.h"

namespace
{
std::vector<TRelatedInfoEntry> &RelatedInfoEntries()
{
    // Created by the first call, so entries can be registered from static initialisers in whatever
    // order these run. Adding an entry may move the others, so references and pointers into the
    // list hold only until the next registration.
    static std::vector<TRelatedInfoEntry> entries;
    return entries;
}

// A size in percent of the window; what is asked for otherwise stays.
void FitLength(int &length, int percent, int windowLength)
{
    constexpr int smallest = 100;
    // The division comes first and drops the rest: 30 percent of 1050 pixels gives 10 * 30 = 300,
    // not 315.
    if (percent >= 1 && percent <= 100)
        length = std::max(smallest, windowLength / 100 * percent);
}
} // namespace

void TRelatedInfoBaseForm::ShowDocument(const QString &language, const VersionedKey &document, const QString &page)
{
    // Without a handler nothing is shown, so the host container is not told of a move either.
    if (!gAppEvents.OnShowDocument)
        return;
    gAppEvents.OnShowDocument(this, language, document, page);
    NotifyOwningRelatedInfoForm(this);
}

void NotifyOwningRelatedInfoForm(QObject *component)
{
    TVakForm *form = TVakForm::FindForm(component);
    // Climbs from owner to owner, since the component may sit in an ordinary form nested inside
    // the related-information form.
    while (form && !qobject_cast<TRelatedInfoBaseForm *>(form))
        form = TVakForm::FindForm(form->Owner());
    if (form)
        static_cast<TRelatedInfoBaseForm *>(form)->NotifyHostContainer();
}

TVakDbs &TRelatedInfoBase::GetDbs()
{
    // The search begins at the parent because the panel itself is no form.
    const TVakForm *form = TVakForm::FindForm(parent());
    if (!form)
        throw CVException(u"Kann kein gültiges VakDbs-Object ermitteln"_s);
    return form->GetDbs();
}

TVakConfig &TRelatedInfoBase::GetConfig()
{
    const TVakForm *form = TVakForm::FindForm(parent());
    if (!form)
        throw CVException(u"Kann kein gültiges VakConfig-Object ermitteln"_s);
    return form->GetConfig();
}

bool TRelatedInfoBase::GetValue(const QString &name, QString &value) const
{
    const auto found = m_values.constFind(name);
    // The caller's value stays untouched when the name is unknown, so a default can be put there
    // before the call.
    if (found == m_values.constEnd())
        return false;
    value = *found;
    return true;
}

void TRelatedInfoBase::SaveSettings(const QString &key)
{
    // The form goes first, so that what it hands back to the panel is included in the flags
    // written below.
    if (PanelForm)
        PanelForm->SaveToPanel(*this);
    if (key.isEmpty())
        return;
    ConfigCache settings(GetConfig());
    for (size_t place = 0; place < m_visible.size(); ++place)
        GetConfig().WriteBoolAttribute(key, RelatedInfoPlaceNames[place], m_visible[place]);
    settings.Finish();
}

void TRelatedInfoBase::LoadSettings(const QString &key)
{
    // An empty key is remembered too, but leaves the flags as they are. With a key, a missing
    // attribute turns its flag off.
    m_settingsKey = key;
    if (key.isEmpty())
        return;
    for (size_t place = 0; place < m_visible.size(); ++place)
        m_visible[place] = GetConfig().ReadBoolAttribute(key, RelatedInfoPlaceNames[place], false);
}

void TRelatedInfoBase::ClearData()
{
    // The new value is built before it is assigned, so the root module can still be read from the
    // old one. All other members return to their defaults.
    data = {.rootModule = data.rootModule};
}

void TRelatedInfoBase::SetPartsListData(const TRelInfoData &newData)
{
    // The copy brings the root module of newData with it. The key is set afterwards and so
    // replaces the one that came along.
    data = newData;
    data.dataKey = Settings::partsListInfoKey;
}

void TRelatedInfoBase::SetImageData(const QString &text1, const QString &text2)
{
    // Clearing first keeps parts list or document data of an earlier selection from staying beside
    // the new texts.
    ClearData();
    data.dataKey = u"DATABASE\\RelatedInfo\\Image"_s;
    data.imageTexts = {text1, text2};
}

void TRelatedInfoBase::SetDokuData(const std::array<QString, 7> &texts, const QString &text8)
{
    ClearData();
    data.dataKey = u"DATABASE\\RelatedInfo\\Doku"_s;
    data.documentTexts = texts;
    data.documentText8 = text8;
}

void TRelatedInfoBase::FilterChanged()
{
    // Only a detail form that exists already is told; none is made for this.
    if (DetailForm)
        DetailForm->FilterChanged(this);
}

bool TRelatedInfoBase::CanOrder() const
{
    return bool(gAppEvents.OnShowParts);
}

int TRelatedInfoBase::ShowModal()
{
    // 0 means that there is no class for a detail form. An existing form is used again, hence it
    // is loaded afresh before each showing.
    if (!CreateDetailForm())
        return 0;
    DetailForm->LoadFromPanel(*this);
    DetailForm->ShowModal();
    return DetailForm->result();
}

TRelatedInfoBaseForm *TRelatedInfoBase::CreatePanelForm()
{
    // The pointer becomes null when the form is deleted elsewhere, so the next call makes a new
    // one.
    if (!PanelForm && PanelFormClass)
        PanelForm = PanelFormClass(this);
    return PanelForm;
}

TRelatedInfoBaseForm *TRelatedInfoBase::CreateDetailForm()
{
    if (!DetailForm && DetailFormClass)
        DetailForm = DetailFormClass(this);
    return DetailForm;
}

bool SelectionEndsAtSubAssembly(const TRelatedInfoBase &panel)
{
    const TNavigationPath &path = panel.data.path;
    // An empty path counts as no match, and the test keeps the index from becoming -1.
    return path.Count() > 0 && path.GetModuleId(path.Count() - 1).module == panel.data.subAssembly;
}

void RegisterRelatedInfoEntry(const TRelatedInfoEntry &entry)
{
    // Sizes, options and texts are not compared: an entry that differs only in them replaces the
    // old one, including its current size.
    const auto isSame = [&](const TRelatedInfoEntry &known) {
        return known.SectionKey == entry.SectionKey && known.PanelClass == entry.PanelClass &&
               known.Discriminator1 == entry.Discriminator1 && known.Discriminator2 == entry.Discriminator2;
    };
    auto place = std::find_if(RelatedInfoEntries().begin(), RelatedInfoEntries().end(), isSame);
    if (place == RelatedInfoEntries().end())
        place = RelatedInfoEntries().insert(place, entry);
    else
        *place = entry;
    if (place->ActWidth == -1)
        place->ActWidth = place->DefMinWidth;
    if (place->ActHeight == -1)
        place->ActHeight = place->DefMinHeight;
}

int RelatedInfoEntryCount()
{
    return int(RelatedInfoEntries().size());
}

const TRelatedInfoEntry &GetRelatedInfoEntry(int index)
{
    // Checked here because the vector's own operator does not check the index.
    if (index < 0 || index >= RelatedInfoEntryCount())
        throw EListError(u"List index out of bounds (%1)"_s.arg(index));
    return RelatedInfoEntries()[size_t(index)];
}

bool IsRelatedInfoEntryVisible(TVakConfig &config, const TRelatedInfoEntry &entry, TRelatedInfoEntryOptions place)
{
    // The running mode decides before any setting is read: one mode demands reoAtelion, the other
    // refuses reoNotInViewer.
    if (config.GetPelmarIstRunning() ? !entry.Options.testFlag(reoAtelion) : entry.Options.testFlag(reoNotInViewer))
        return false;
    constexpr std::pair<TRelatedInfoEntryOption, RelatedInfoPlace> places[] = {
        {reoTreeVisible, ripEmbedded},
        {reoOrderDetail, ripOrderDetail},
        {reoFlyerVisible, ripFlyer},
        {reoBesidePartsList, ripBesidePartsList}};
    // The first flag found in this order decides, even if the argument names several places. A
    // place without a stored setting counts as hidden, whereas the general visibility below falls
    // back to reoDefVisible.
    for (const auto &[option, name] : places) {
        if (place.testFlag(option))
            return config.ReadBoolAttribute(entry.BaseKey, RelatedInfoPlaceNames[name], false);
    }
    const bool defaultVisible = entry.Options.testFlag(reoDefVisible);
    // Keys of these two groups keep visibility as an attribute, other keys as a plain value.
    if (entry.BaseKey.contains("DATABASE\\RelatedInfo"_L1) || entry.BaseKey.startsWith("Plugin\\RelatedInfo\\"_L1))
        return config.ReadBoolAttribute(entry.BaseKey, RelatedInfoPlaceNames[ripVisible], defaultVisible);
    return config.ReadBool(entry.BaseKey, defaultVisible);
}

const TRelatedInfoEntry *FindVisibleRelatedInfoEntry(TVakConfig &config, const QString &sectionKey,
                                                     TRelatedInfoEntryOptions options)
{
    for (const TRelatedInfoEntry &entry : RelatedInfoEntries()) {
        // The options serve twice: the entry must have all of them, and they name the place whose
        // setting is read.
        if (entry.SectionKey == sectionKey && (entry.Options & options) == options &&
            IsRelatedInfoEntryVisible(config, entry, options))
            return &entry;
    }
    return nullptr;
}

void FitRelatedInfoToWindow(TVakConfig &config, const QSize &window)
{
    const TRelatedInfoEntry *found = FindVisibleRelatedInfoEntry(config, Settings::partsListInfoKey, reoTreeVisible);
    if (!found)
        return;
    // The search returns a constant entry; its distance from the start of the list gives the index
    // of the one to change.
    TRelatedInfoEntry &entry = RelatedInfoEntries()[size_t(found - RelatedInfoEntries().data())];
    FitLength(entry.ActHeight, entry.DefPercentHeight, window.height());
    FitLength(entry.ActWidth, entry.DefPercentWidth, window.width());
}

#include "moc_related_info.cpp"
