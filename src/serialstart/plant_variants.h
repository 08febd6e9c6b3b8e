#pragma once

#include "dbbackends/forms/configure_form.h"
#include "ui/config_list_editor.h"

// Each plant of the customer has a database of its own. Authors keep its settings here, beside those of the catalogue
// that is open, and export them as a project file for the plant: a copy of the open one with the plant's database.

namespace Settings
{
// The start picture of catalogues that are exported as training product.
inline const Setting<FilePath> trainingPicture{u"Plugin\\BrannokStart\\General\\KELDRINLogo"_s};
} // namespace Settings

class TBrannokDBConfigItem : public TConfigItem
{
public:
    enum Product { Documentation, Training, Neither };

    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QString GetCellText(int column, const QString &language) const override;
    void Assign(const TConfigItem &) override {}

    QString Werk;
    QString DatabaseType = u"ADOMSSQL"_s;
    // Of the viewer, which asks for it unless LoginAuto is set.
    bool LoginAuto = false;
    QString LoginUser;
    QString LoginPassword;
    bool UseNTSecurity = false;
    DBConfigureValues DbSettings;

    bool UseUpdateManager = false;
    QString UpdateURL;
    QString CDKey; // names the plant's catalogue
    int ApplicationType = Documentation;
};

class TBrannokDBConfigList : public TConfigList
{
public:
    TBrannokDBConfigList();

    void LoadFromConfig(TVakConfig &config, const QString &key) override;
    void SaveToConfig(TVakConfig &config, const QString &key) const override;
    QList<TListViewColDesc> GetColumns() const override;
    bool EditItem(TConfigItem &item, TVakForm &owner) override;
    TBrannokDBConfigItem &GetItem(int index) const
    {
        return static_cast<TBrannokDBConfigItem &>(TConfigList::GetItem(index));
    }

    // Each plant has a file of its own, so their names have to differ in more than the letter case.
    bool IsUniquePlantName(const QString &name) const;
    // False, and nothing is written, when catalogues cannot be exported for the plant's type of database. Raises when
    // the file cannot be written; what was there then stands as it was.
    bool WriteVariantFile(const QString &fileName, int index) const;

    QString LastExportPath;

protected:
    std::unique_ptr<TConfigItem> NewItem() const override { return std::make_unique<TBrannokDBConfigItem>(); }

private:
    void ExportVariant(int index) const;
    void ExportAllVariants();
    bool HaveDifferentFiles() const;
};
