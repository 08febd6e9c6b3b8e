#include "media/updates/forms/update_forms.h"

#include "media/cd/media_creator.h"
#include "media/updates/forms/installed_reports.h"
#include "media/updates/update_importer.h"
#include "media/updates/update_plan.h"

namespace
{
// Does not become visible. Its database need not be that of the program: an author brings reference catalogues up to
// date.
class CatalogueForm : public TVakForm
{
public:
    explicit CatalogueForm(TVakDbs &database) : TVakForm(GetMainForm())
    {
        SetConfig(&database.GetConfig());
        SetDbs(&database);
    }
};
} // namespace

void InstallUpdateForms()
{
    TVakStandardCDCreator::HasUnsentChanges = HasUnsentChanges;
    TVakStandardUpdateImporter::ShowReports = [](TVakDbs &database, const QString &folder, const QStringList &numbers) {
        CatalogueForm owner(database);
        ShowInstalledUpdateReports(&owner, folder, numbers);
    };
}
