#include "media/forms/media_selection.h"

#include "serialstart/export_options.h"
#include "serialstart/start_nodes.h"
#include "serialstart/structure_tree.h"

#include "base/translation.h"

namespace
{
enum StartType { PartsList, Structure };

class TMakeCDSelectionPartsList : public TMakeCDSelection
{
public:
    explicit TMakeCDSelectionPartsList(TFormSelectStartNodePanel &panel)
        : TMakeCDSelection(u"!!direkt mit der Stückliste"_s, panel), m_panel(panel)
    {
    }

    bool IsPreferred(TVakConfig &config) override { return !HasStrukturRootNodes(config); }
    bool Validate(QString &message) override { return m_panel.Validate(message); }
    void ApplyTo(MediaOrder &order) override
    {
        order.nodes.clear();
        order.start = m_panel.GetStartPoint();
    }
    void LoadSettings(TVakConfig &config) override { m_panel.LoadFromConfig(config); }
    void SaveSettings(bool isCurrent) override
    {
        m_panel.SaveToConfig();
        if (isCurrent)
            WriteStrukturRootNodes(m_panel.GetConfig(), {});
    }

private:
    TFormSelectStartNodePanel &m_panel;
};

class TMakeCDSelectionStruct : public TMakeCDSelection
{
public:
    explicit TMakeCDSelectionStruct(TVakStructTreeView &tree)
        : TMakeCDSelection(u"!!über die Katalogstruktur"_s, tree), m_tree(tree)
    {
        m_tree.SetMultiSelectOptionVisible(true);
        if (IsAvailable())
            m_tree.LoadStructure();
    }

    bool IsAvailable() override { return HasStructure(m_tree.GetDbs()); }
    bool IsPreferred(TVakConfig &config) override { return HasStrukturRootNodes(config); }
    bool Validate(QString &message) override
    {
        if (m_tree.HasSelection())
            return true;
        message = TranslateText(u"!!Es wurde keine Selektion eines Knotens durchgeführt!"_s);
        return false;
    }
    void ApplyTo(MediaOrder &order) override { order.nodes = m_tree.GetSelectedNodes(); }
    void LoadSettings(TVakConfig &config) override
    {
        const QList<VersionedKey> nodes = ReadStrukturRootNodes(config);
        m_tree.SetMultiSelect(nodes.size() > 1 || config.Read(Settings::severalRootNodes));
        m_tree.ShowRootNodes(nodes);
    }
    void SaveSettings(bool isCurrent) override
    {
        if (!isCurrent)
            return;
        m_tree.GetConfig().Write(Settings::severalRootNodes, m_tree.GetMultiSelect());
        WriteStrukturRootNodes(m_tree.GetConfig(), m_tree.GetSelectedNodes());
    }
    void RefreshSelection() override
    {
        const QList<VersionedKey> nodes = m_tree.GetSelectedNodes();
        m_tree.LoadStructure();
        m_tree.ShowRootNodes(nodes);
    }

private:
    TVakStructTreeView &m_tree;
};
} // namespace

TMakeCDSelections::TMakeCDSelections(TVakForm &owner, TFormDlgExportStartOpt &options) : m_options(options)
{
    Add(std::make_unique<TMakeCDSelectionPartsList>(*new TFormSelectStartNodePanel(&owner)));
    Add(std::make_unique<TMakeCDSelectionStruct>(*new TVakStructTreeView(&owner)));
    m_options.OnStartTypChange = [this] { setCurrentIndex(m_options.GetStartTyp()); };
}

void TMakeCDSelections::Add(std::unique_ptr<TMakeCDSelection> selection)
{
    if (!selection->IsAvailable())
        return;
    auto *page = new QWidget;
    selection->Panel.EmbedInto(page);
    addWidget(page);
    m_options.AddStartTyp(selection->Caption);
    m_selections.push_back(std::move(selection));
}

TMakeCDSelection &TMakeCDSelections::GetCurrent() const
{
    return *m_selections[size_t(currentIndex())];
}

void TMakeCDSelections::AllowStructure(bool allow)
{
    m_allowsStructure = allow;
    m_options.SetStartTypEnabled(Structure, allow);
    if (!allow)
        m_options.SetStartTyp(PartsList);
}

void TMakeCDSelections::LoadSettings(TVakConfig &config)
{
    m_options.SetStartTyp(PartsList);
    for (size_t i = 0; i < m_selections.size(); ++i) {
        m_selections[i]->LoadSettings(config);
        if (m_selections[i]->IsPreferred(config))
            m_options.SetStartTyp(int(i));
    }
}

void TMakeCDSelections::SaveSettings()
{
    for (const auto &selection : m_selections) // where there was no choice, the former one stays
        selection->SaveSettings(m_allowsStructure && selection.get() == &GetCurrent());
}

void TMakeCDSelections::RefreshSelection()
{
    for (const auto &selection : m_selections)
        selection->RefreshSelection();
}

#include "moc_media_selection.cpp"
