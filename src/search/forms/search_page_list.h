#pragma once

#include "db/model/multi_language_text.h"
#include "search/search_pages.h"
#include "ui/config_list_editor.h"

// The pages that the viewer's search window shows, in their order, each with a title in every language of the viewer.
// A catalogue that has none set gets those that it has switched on.

class TPageConfigurationItem : public TConfigItem
{
public:
    QString PageId; // the name of a page in search/search_pages.h
    TVakMultiSprache Captions;

    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetCellText(int column, const QString &language) const override;
    void Assign(const TConfigItem &source) override;
};

class TPageConfigurationList : public TConfigList
{
public:
    QStringList OfferedPages; // that authors can add, as far as the program has contents for them; empty: all

    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    // Also switches the search indexes on that the pages need, and the others off.
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    bool EditItem(TConfigItem &item, TVakForm &owner) override;
    void Assign(const TConfigList &source) override;

    TPageConfigurationItem &GetItem(int index) const
    {
        return static_cast<TPageConfigurationItem &>(TConfigList::GetItem(index));
    }
    int IndexOfPage(const QString &pageId) const; // -1 when it is not shown

protected:
    std::unique_ptr<TConfigItem> NewItem() const override { return std::make_unique<TPageConfigurationItem>(); }

private:
    void BuildDefault(TVakConfig &config);
    void RemoveUnavailable(TVakConfig &config);
};
