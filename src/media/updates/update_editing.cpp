/*
 * Lets the author add, release, withdraw and delete entries in the list of updates, with questions
 * before each step that customers could feel. A new entry starts unavailable, and a price list is
 * checked and copied beside the list before its entry is made. Price updates get their content
 * time, and if needed a new number, only when the list is saved with them newly available. The two
 * confirmations change nothing themselves: they only report whether the caller may go on. Telling
 * the server is a step of its own and works on the names the caller has gathered as changed.
 */
#include "media/updates/update_editing.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "base/zip_files.h"
#include "config/medium_identity.h"
#include "import/price_import.h"
#include "media/updates/update_order.h"
#include "media/updates/update_server.h"

#include <QTemporaryDir>

namespace
{
struct UpdateKind {
    QString type;
    QString caption;
    bool isProtected; // only offered where updates are
};
// The order matters: the position chosen in the dialog is used as an index here, so protected
// kinds must stay behind all unprotected ones. A protected kind placed second would shift every
// later choice by one wherever updates are not protected.
const std::vector<UpdateKind> kinds = {{UpdateTypes::data, u"!!Datenupdate"_s, false},
                                       {UpdateTypes::prices, u"!!Preisupdate"_s, false},
                                       {UpdateTypes::sync, u"!!Ostrel abgleichen"_s, false},
                                       {UpdateTypes::program, u"!!Programmupdate"_s, true},
                                       {UpdateTypes::configuration, u"!!Konfiguration"_s, true}};

// Null when none is chosen.
const UpdateKind *ChooseUpdateKind(TVakConfig &config)
{
    // Without update protection three captions are offered, and positions 0 to 2 match the first
    // three kinds; with it all five are, and the positions still match.
    QStringList captions;
    for (const UpdateKind &kind : kinds) {
        if (!kind.isProtected || config.Read(Settings::updateProtection) > 0)
            captions << TranslateText(kind.caption);
    }
    const QString title = TranslateText(u"!!Updatefunktion wählen..."_s);
    const int chosen = UserInteraction::Current().ChooseFromList(title, title, captions, captions.first());
    return chosen < 0 ? nullptr : &kinds[chosen]; // the protected ones are the last
}

// That of the medium for which updates were made last, or that of the catalogue; one without gets it here. Empty when
// the user cancels.
QString AskCatalogId(TVakConfig &config)
{
    // An identifier found on the reference medium wins and is returned as it is, without being
    // stored in the catalogue's settings.
    if (const QString ofMedium = ReadMediumIdentifier(LoadUpdateOrder(config, {}).reference); !ofMedium.isEmpty())
        return ofMedium;
    QString identifier = config.Read(Settings::catalogueIdentifier);
    const bool isStored = !identifier.isEmpty();
    if (!isStored) {
        // Only a suggestion that the user can change. The closing 01 is fixed text and not the
        // day, so all suggestions within one month are the same.
        identifier = u"CD"_s + QDate::currentDate().toString(u"yyyy_MM_"_s) + u"01"_s;
        do {
            if (!UserInteraction::Current().InputText(TranslateText(u"!!Katalogkennung"_s),
                                                      TranslateText(u"!!Bitte geben Sie eine Katalogkennung ein"_s),
                                                      identifier))
                return {};
            // Cleaned of what a file name cannot hold. Input of nothing but blanks ends up empty,
            // shows the error and asks again; only cancelling leaves the loop without an
            // identifier.
            identifier = ReplaceInvalidFileNameChars(identifier.trimmed());
            if (identifier.isEmpty())
                ShowErrorMessage(TranslateText(u"!!Die Katalogkennung ist ungültig!"_s));
        } while (identifier.isEmpty());
    }
    // Also reached with a stored identifier whose flag is not set yet. When both are in place
    // nothing is written, so merely adding an update leaves the settings alone.
    if (!isStored || !config.Read(Settings::hasIdentifier)) {
        ConfigCache cache(config);
        config.Write(Settings::hasIdentifier, true);
        config.Write(Settings::catalogueIdentifier, identifier);
        cache.Finish();
    }
    return identifier;
}

// Whoever gets the prices cannot mend them. False when the user cancels, or wants to do that first.
bool ConfirmPrices(TVakDbs &database, const QString &file, QString &format)
{
    // The messages of unpacking and checking are collected in kept, to be shown together
    // afterwards as the reason for a refusal or for the question. The unpacked files vanish with
    // the temporary folder on return; what gets copied later is the file as chosen, packed or not.
    auto progress = UserInteraction::Current().StartProgress(TranslateText(u"!!Preisupdate"_s), true, true);
    KeptMessages kept(*progress, true);
    const QTemporaryDir folder;
    const QString unpacked = PathMap::FromNative(folder.path());
    const bool isPacked = UpperCaseText(UniExtractFileExt(file)) == ".ZIP"_L1;
    if (isPacked && !UnzipAllWithProgress(file, unpacked, kept))
        return false;
    const QStringList files = isPacked ? ListFilesInDirectory(unpacked) : QStringList(file);
    // Of an archive only the first file listed is checked. An empty archive gives an empty name
    // here instead of an access out of range.
    format = CheckPriceUpdate(database, files.value(0), kept);
    // Asked before the result is looked at, so that a cancelled check ends without any further
    // message.
    if (kept.Cancelled())
        return false;
    progress.reset();
    const QStringList problems = kept.Take();
    // An empty format is final, and the user cannot override it. With a format, problems concern
    // single lines, and the user may accept them; No is the default answer.
    if (format.isEmpty()) { // nor would they get any later update
        ShowMessageWithList(TranslateText(u"!!Niemand könnte diese Preisliste einlesen. Ordnen Sie zuerst ihre Spalten "
                                          "zu: Import > \"Preise importieren...\""_s),
                            problems);
        return false;
    }
    const QString question = u"!!Diese Zeilen der Preisliste fehlen später in den Katalogen oder bedeuten dort etwas "
                             "anderes. Trotzdem fortfahren?"_s;
    return problems.isEmpty() ||
           MessageDialogWithLines(TranslateText(question), problems, mtWarning, {mbYes, mbNo}, mbNo) == mbYes;
}

// Compares without regard to case, as the names stand for files in a Windows folder.
bool BringsFile(const TVakUpdates &updates, const QString &file)
{
    for (int i = 0; i < updates.Count(); ++i) {
        if (SameTextNoCase(updates.Items(i).Zipdatei, file))
            return true;
    }
    return false;
}

// Returns its name there; empty when the user cancels. All that lies there stays as it is: it can be the list of
// another update, also one that a colleague has not saved yet.
QString CopyPriceFile(const TVakUpdates &updates, TVakDbs &database, QString &format)
{
    TVakConfig &config = database.GetConfig();
    FileRequest request{.title = TranslateText(u"!!Preisupdate"_s),
                        .filter = TranslateText(u"!!Excel und ASCII Dateien (*.xls*,*.txt,*.seq,*.asc,*.csv)|"
                                                "*.xls*;*.txt;*.seq;*.asc;*.csv"_s) +
                                  u'|' + TranslateText(u"!!Alle Dateien(*.*)|*.*"_s)};
    QString file = config.ReadFileName(u"VIEWER\\Preis\\PreisDatei"_s, u"preis.txt"_s).toLower();
    if (config.ReadBool(u"VIEWER\\Preis\\Packer"_s, false)) {
        file = ReplaceFileExtension(file, u".zip"_s);
        request.filter.prepend(TranslateText(u"!!gepackte Preisdateien (*.zip)|*.zip"_s) + u'|');
    }
    if (!UserInteraction::Current().ChooseFile(request, file) || !ConfirmPrices(database, file, format))
        return {};
    // The copy goes into the folder of the list, under the lower-case name of the chosen file.
    const QString place = updates.GetFolder() + u'\\' + UniExtractFileName(file).toLower();
    if (IsExistingFile(place) &&
        AskYesNo(TranslateText(u"!!Datei ist bereits vorhanden! Überschreiben?"_s) + "\r\n\r\n"_L1 +
                 TranslateText(u"!!Updates, die sie schon bringen, behalten ihre Preise."_s)) != mbYes)
        return {};
    // A name also counts as taken when an entry mentions it but the file is not there, since
    // otherwise that entry would suddenly bring these prices.
    const auto isTaken = [&](const QString &path) {
        return IsExistingFile(path) || BringsFile(updates, UniExtractFileName(path));
    };
    // Even after a Yes to overwriting, nothing is replaced: the copy gets a free name, and that
    // name, not the one chosen, goes into the new entry.
    const QString copy = FindFreeName(place, isTaken);
    const auto progress = UserInteraction::Current().StartProgress(TranslateText(u"!!Update"_s), true, true);
    progress->Step(WideFormatText(TranslateText(u"!!Preisdatei wird kopiert %s"_s), {PathMap::ToNative(file)}));
    CopyFileWithProgress(file, copy, *progress);
    return UniExtractFileName(copy);
}

// Of an update that people can have. Later ones hold what differs from the reference, whatever people have.
QStringList GetWithdrawalWarning(const TVakUpdateItem &update)
{
    const QString advice =
        u"!!Wer dieses Update schon hat, kann seinen Fehler behalten, und den anderen kann sein übriger Inhalt für "
        "immer fehlen. Lassen Sie es besser, wie es ist: Bringen Sie die Referenz-CD mit \"Import Update in "
        "Referenz-CD\" auf seinen Stand, berichtigen Sie den Fehler, und senden Sie ein weiteres Update."_s;
    QStringList warning = {TranslateText(u"!!Diese ist u.U. schon von Kataloganwendern installiert worden."_s)};
    // The advice makes sense only for an update that has been built. The empty string becomes a
    // blank line when the callers join the lines.
    if (update.IsBuilt())
        warning << QString() << TranslateText(advice);
    return warning;
}

// Behind all that people can have, also those that are released just before it.
void Release(TVakUpdates &updates, TVakUpdateItem &update, TVakDbs &database)
{
    // Looked up by number, as the position can have changed when the changes of others were
    // merged.
    const int index = updates.IndexOfUpdNr(update.UpdNr);
    // The number is kept only if it is new and no later entry has a content time. With entries A
    // and B released together in this order, A keeps its new number because B has no time yet, and
    // B keeps its own because nothing released follows. Had B been released earlier, A would be
    // renumbered.
    bool isLast = updates.IsNumberNew(index);
    for (int i = index + 1; i < updates.Count(); ++i)
        isLast &= updates.Items(i).ContentTime.isEmpty();
    if (!isLast)
        updates.Renumber(index);
    // Set before the prices are noted in the database, so that a failure there cannot keep the
    // update from being released.
    update.ContentTime = ContentTime::Next(database);
    const QString list = updates.GetFolder() + u'\\' + update.Zipdatei;
    try {
        if (HasPricesOf(database, list))
            NotePriceTime(database, {list});
    } catch (const std::exception &e) { // whoever may only read can publish all the same
        qWarning("The time of these prices is not noted: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}
} // namespace

// Asks everything before the entry is added, so that cancelling at any question returns null and
// leaves the list as it was. The entry returned belongs to the list; saving it is up to the
// caller.
TVakUpdateItem *AddUpdate(TVakUpdates &updates, TVakDbs &database)
{
    TVakConfig &config = database.GetConfig();
    const UpdateKind *kind = ChooseUpdateKind(config);
    if (!kind)
        return nullptr;
    QString identifier;
    QString file;
    QString format;
    if (kind->type == UpdateTypes::sync) {
        // The list can hold only one entry of this kind. It needs no catalogue identifier and
        // always names the same file.
        if (updates.HasOstrelEntry()) {
            ShowErrorMessage(TranslateText(u"!!Einstellung bereits vorhanden!"_s));
            return nullptr;
        }
        file = u"update.xml"_s;
    } else {
        if (kind->type == UpdateTypes::prices) {
            file = CopyPriceFile(updates, database, format);
            if (file.isEmpty())
                return nullptr;
        }
        identifier = AskCatalogId(config);
        if (identifier.isEmpty())
            return nullptr;
    }
    TVakUpdateItem &update =
        updates.Add(ReadInstalledUpdates(LoadUpdateOrder(config, config.Read(Settings::updateVariant)).reference));
    // Nothing is offered to customers until the author makes it available and the list is saved.
    update.Verfuegbar = false;
    update.Typ = kind->type;
    update.Katalogkennung = identifier;
    update.Zipdatei = file;
    if (!format.isEmpty())
        update.ExtCols = {format};
    // Only prices and the Ostrel entry have their file by now; the other kinds start without file
    // and description.
    if (!file.isEmpty())
        update.Beschreibung = TranslateText(kind->caption);
    return &update;
}

// Picks the price updates that are available now but not yet published, so saving again does not
// give them another time. The changes of others are merged before the first release, because
// numbers and order must be judged against the full list. Without such updates the list is simply
// saved.
void SaveAndRelease(TVakUpdates &updates, TVakDbs &database)
{
    QList<TVakUpdateItem *> released;
    for (int i = 0; i < updates.Count(); ++i) {
        TVakUpdateItem &update = updates.Items(i);
        if (update.Typ == UpdateTypes::prices && update.Verfuegbar && !updates.IsPublished(i))
            released << &update;
    }
    if (!released.isEmpty())
        updates.MergeOthersChanges(); // changed, these stay
    for (TVakUpdateItem *update : std::as_const(released))
        Release(updates, *update, database);
    updates.Save();
}

// The names in changed are cleared once the server has them, or when there is no server to tell.
// After a failure they stay, so that a later call can send them again.
void TellServer(const TVakUpdates &updates, QStringList &changed, TVakConfig &config)
{
    if (!changed.isEmpty() && HasUpdateServer(config)) {
        const QString title = TranslateText(u"!!Update an den Server senden"_s);
        auto progress = UserInteraction::Current().StartProgress(title, true, true);
        KeptMessages kept(*progress, true);
        const bool isSent = SendUpdate(updates, -1, config, kept, changed);
        progress.reset();
        if (!isSent) {
            ShowMessageWithList(
                TranslateText(u"!!Der Server hat diese Änderungen nicht bekommen. Holen Sie es mit "
                              "\"Update an den Server senden\" nach, bevor Sie dieses Fenster schließen."_s),
                kept.Take());
            return;
        }
    }
    changed.clear();
}

// True means that the entry may be deleted. One not available is questioned only if updates are
// fixed and others follow: of four entries, index 2 asks and index 3, the last, does not.
bool ConfirmDeletion(const TVakUpdates &updates, int index, TVakConfig &config)
{
    QStringList warning;
    if (updates.Items(index).Verfuegbar) {
        warning << TranslateText(u"!!Es wird ein schon freigegebenes Update gelöscht!"_s)
                << GetWithdrawalWarning(updates.Items(index));
    } else if (config.Read(Settings::updatesFixed) && index < updates.Count() - 1) {
        warning << TranslateText(u"!!Es wird ein Update gelöscht auf das evtl. weitere Updates basieren!"_s)
                << TranslateText(u"!!Dies kann zu fehlerhaften folgenden Updates führen.."_s);
    } else {
        return true;
    }
    warning << QString() << TranslateText(u"!!Wollen sie fortfahren?"_s);
    return ConfirmLoss(warning.join(u"\r\n"_s));
}

// Compares with the published state, so switching back to it before saving asks nothing. Otherwise
// only two cases need consent: withdrawing an update that was built, and releasing a price list
// that already has a content time, since it gets a new one and so counts as newer than the prices
// released since.
bool ConfirmAvailability(const TVakUpdates &updates, int index, bool isAvailable)
{
    const TVakUpdateItem &update = updates.Items(index);
    if (updates.IsPublished(index) == isAvailable)
        return true;
    QStringList question;
    if (!isAvailable && update.IsBuilt())
        question = GetWithdrawalWarning(update);
    else if (isAvailable && update.Typ == UpdateTypes::prices && !update.ContentTime.isEmpty())
        question << TranslateText(u"!!Diese Preisliste war schon veröffentlicht. Alle bekommen sie noch einmal, "
                                  "anstelle der Preise, die sie jetzt haben, auch wenn diese neuer sind."_s);
    else
        return true;
    question << QString() << TranslateText(u"!!Wollen sie fortfahren?"_s);
    return ConfirmLoss(question.join(u"\r\n"_s));
}
