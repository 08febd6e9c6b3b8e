#include "media/forms/media_options_page.h"

#include "ui/edit_helpers.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/value_edits.h"

#include "base/file_system.h"
#include "base/paths.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "media/cd/media_creator.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QScopedValueRollback>

namespace
{
bool IsInFileNames(QChar ch)
{
    return !KeepFileNameChars(ch).isEmpty();
}

// In the order in which they stand in the text.
QString JoinRemovedChars(const QString &text, QStringList removed)
{
    std::ranges::sort(removed, {}, [&text](const QString &ch) { return text.indexOf(ch); });
    return removed.join(QString());
}

// Updates fit only media with the same password: a kind that was never made begins with that of another.
int FindPasswordType(TVakConfig &config, int exportType)
{
    const auto &types = ExportTypes();
    const auto other = std::ranges::find_if(types, [&](const TMakeCDExportTypesDef &type) {
        return config.Read(Settings::mediaHasPassword.Of(type.settingsKey));
    });
    const bool isKnown = config.KeyExists(Settings::mediaHasPassword.Of(GetExportTypeKey(exportType)).key);
    return isKnown || other == types.end() ? exportType : int(other - types.begin());
}
} // namespace

MediaOptionsPage::OptionalText::OptionalText(const QString &boxName, const QString &caption, const QString &editName)
    : box(Named(boxName, new QGroupBox(caption))), edit(Named(editName, new TextFieldEdit))
{
    box->setCheckable(true);
    QObject::connect(box, &QGroupBox::toggled, edit, [this](bool isUsed) {
        if (!isUsed)
            text = edit->GetText();
        EnableEditWithText(*edit, isUsed, text);
    });
}

void MediaOptionsPage::OptionalText::Show(bool isUsed, const QString &newText)
{
    const QSignalBlocker blocker(box);
    box->setChecked(isUsed);
    text = newText;
    EnableEditWithText(*edit, isUsed, text);
}

QString MediaOptionsPage::OptionalText::GetText() const
{
    return box->isChecked() ? edit->GetText() : QString();
}

MediaOptionsPage::MediaOptionsPage()
    : m_identifier(u"gbx_Kennung"_s, u"!!Katalogkennung verwenden"_s, u"edt_Kennung"_s),
      m_password(u"gbx_Encryption"_s, u"!!Verschlüsselung"_s, u"edt_Password"_s),
      m_logBox(Named(u"gbx_Log"_s, new QGroupBox(u"!!Logdatei"_s))),
      m_logFile(Named(u"FilenameEditLog"_s, new PathEdit(PathEdit::File))),
      m_allMaterials(Named(u"cb_CompleteMat"_s, new QCheckBox(u"!!Kopiere kompletten Materialstamm"_s))),
      m_updateFullText(Named(u"cb_UpdateVolltext"_s, new QCheckBox(u"!!Volltextindex aktualisieren"_s))),
      m_withoutPrices(Named(u"cb_NoPrices"_s, new QCheckBox(u"!!Keine Preise kopieren"_s))),
      m_convertDrawings(Named(
          u"cb_PreConvert"_s,
          new QCheckBox(u"!!Im Ausgabeverzeichnis alle Zeichnungen für den Tablet Katalog Offline konvertieren"_s))),
      m_noUpdates(
          Named(u"NoUpdates"_s,
                new QLabel(u"!!Für dieses Medium können keine Updates erstellt werden. Das lässt sich vorher bei "
                           "\"Aktualisierungen einrichten...\" ändern."_s)))
{
    m_identifier.edit->SetCharFilter(IsInFileNames);
    m_identifier.edit->AddButton(u"ImgEdit"_s, u"!!Zusätzliche Information"_s, [this] { EditAuxIdentifiers(); });
    connect(&m_identifier.edit->GetLine(), &QLineEdit::textEdited, this, [this] { m_isIdentifierTyped = true; });
    (new QVBoxLayout(m_identifier.box))->addWidget(m_identifier.edit);

    m_password.edit->SetCharFilter([](QChar ch) { return ch >= u'\1' && ch <= u'\x7f'; });
    m_password.edit->GetLine().setEchoMode(QLineEdit::Password);
    (new QFormLayout(m_password.box))->addRow(u"!!Schlüssel:"_s, m_password.edit);

    m_logBox->setCheckable(true);
    m_logFile->SetDialog({.filter = u"!!Alle Dateien(*.*)|*.*"_s});
    (new QVBoxLayout(m_logBox))->addWidget(m_logFile);

    auto *layout = new QVBoxLayout(this);
    for (QWidget *option : std::initializer_list<QWidget *>{m_identifier.box, m_password.box, m_logBox, m_allMaterials,
                                                            m_updateFullText, m_withoutPrices, m_convertDrawings})
        layout->addWidget(option);
    m_noUpdates->setWordWrap(true);
    layout->addWidget(m_noUpdates);
    layout->addStretch();
}

void MediaOptionsPage::Show(const MediaOrder &order, TVakConfig &config)
{
    const QScopedValueRollback variant(config.ReadVariant, order.variant);
    const TMakeCDExportTypesDef &type = order.GetType();
    const bool hasIdentifier = config.Read(Settings::hasIdentifier);
    const QString identifier = config.Read(Settings::catalogueIdentifier);
    const QString offered = identifier.isEmpty() ? u"Qvd"_s : ReplaceInvalidFileNameChars(identifier);
    m_identifier.Show(hasIdentifier, hasIdentifier ? identifier : offered);
    m_offeredIdentifier = KeepFileNameChars(m_identifier.GetText());
    m_auxIdentifiers = order.auxIdentifiers;
    m_isIdentifierTyped = m_areAuxIdentifiersTyped = false;
    const int passwordType = FindPasswordType(config, order.exportType);
    m_password.Show(config.Read(Settings::mediaHasPassword.Of(GetExportTypeKey(passwordType))),
                    ReadMediaPassword(config, passwordType));
    m_offeredPassword = m_password.GetText();
    m_reference =
        type.copiesData && config.Read(Settings::updatesEnabled) ? config.Read(Settings::updateReference) : QString();
    m_password.box->setVisible(type.copiesData);
    m_logBox->setChecked(!order.log.fileName.isEmpty());
    m_logFile->SetValue(ReadMediaLogFile(config, order.exportType));
    m_allMaterials->setChecked(order.allMaterials);
    m_updateFullText->setChecked(order.updateFullText);
    const bool hasPrices = IsPriceExportActive(config, order.variant);
    m_withoutPrices->setChecked(order.withoutPrices || !hasPrices);
    m_withoutPrices->setVisible(type.copiesData && hasPrices);
    m_convertDrawings->setChecked(order.convertDrawings);
    m_convertDrawings->setVisible(type.hasTabletViewer);
    m_noUpdates->setHidden(config.Read(Settings::updatesEnabled));
}

void MediaOptionsPage::Read(MediaOrder &order) const
{
    order.identifier = m_identifier.GetText();
    order.auxIdentifiers = m_auxIdentifiers;
    order.password = order.GetType().copiesData ? m_password.GetText() : QString();
    order.log.fileName = m_logBox->isChecked() ? m_logFile->GetValue() : QString();
    order.allMaterials = m_allMaterials->isChecked();
    order.updateFullText = m_updateFullText->isChecked();
    order.withoutPrices = m_withoutPrices->isChecked();
    order.convertDrawings = m_convertDrawings->isChecked();
}

void MediaOptionsPage::TakeProposals(TVakStandardCDCreator &creator)
{
    // The last medium can have had its own.
    TVakConfigExe reference;
    const QString file = std::exchange(m_reference, {});
    if (IsExistingFile(file) && reference.SetMainConfigFile(file, false)) {
        if (creator.ProposeIdentifier({}).isEmpty())
            m_offeredIdentifier = reference.Read(Settings::catalogueIdentifier);
        m_offeredPassword = reference.ReadEncryptedString(u"DATABASE\\H2Database\\Password"_s);
    }
    if (!creator.ProposesIdentifier())
        return;
    const bool isUsed = m_identifier.box->isChecked();
    const QString current = isUsed ? m_identifier.edit->GetText() : m_identifier.text;
    const QString proposal = m_isIdentifierTyped ? current : creator.ProposeIdentifier(current);
    if (proposal != current) {
        m_identifier.Show(isUsed, proposal);
        m_offeredIdentifier = KeepFileNameChars(m_identifier.GetText());
    }
    if (!m_areAuxIdentifiersTyped)
        creator.ProposeAuxIdentifiers(m_auxIdentifiers);
}

bool MediaOptionsPage::Check()
{
    if (m_password.box->isChecked() && !m_password.box->isHidden() && m_password.GetText().isEmpty()) {
        ShowErrorMessage(TranslateText(u"!!Bitte konfigurieren Sie ein Passwort"_s));
        m_password.edit->setFocus();
        return false;
    }
    const QString logProblem = m_logBox->isChecked() ? FindLogProblem({.fileName = m_logFile->GetValue()}) : QString();
    if (!logProblem.isEmpty()) {
        ShowErrorMessage(logProblem);
        m_logFile->setFocus();
        return false;
    }
    QStringList removed;
    const QString identifier = m_identifier.GetText();
    const QString allowed = KeepFileNameChars(identifier, &removed);
    if (!removed.isEmpty()) { // it was stored that way
        m_identifier.Show(true, allowed);
        ShowInfoMessage(
            TranslateText(u"!!Folgende Zeichen sind bei der CD/DVD Kennung nicht erlaubt und werden entfernt:"_s) +
            "\r\n"_L1 + JoinRemovedChars(identifier, removed));
    }
    return true;
}

bool MediaOptionsPage::ConfirmChanges(bool hasEarlierMedia)
{
    const auto confirm = [&](OptionalText &option, QString &offered, const QString &chosen, bool isSame,
                             const QString &reason, const QString &question) {
        const bool isAgreed =
            !hasEarlierMedia || isSame || ConfirmLoss(TranslateText(reason) + u"\r\n\r\n"_s + TranslateText(question));
        if (isAgreed)
            offered = chosen;
        else
            option.Show(!offered.isEmpty(), offered);
        return isAgreed;
    };
    const QString identifier = KeepFileNameChars(m_identifier.GetText());
    const bool isIdentifierSettled = confirm(
        m_identifier, m_offeredIdentifier, identifier, SameTextNoCase(identifier, m_offeredIdentifier),
        u"!!Die Katalogkennung sagt, welche Ausgaben zusammengehören. Mit einer anderen finden Benutzer im neuen "
        "Medium nicht wieder, was sie in früheren eingetragen haben, und wer ein früheres behält, bekommt die neuen "
        "Updates nicht."_s,
        u"!!Soll die Kennung trotzdem geändert werden?"_s);
    const QString password = m_password.GetText();
    const bool isPasswordSettled = confirm(
        m_password, m_offeredPassword, password, password == m_offeredPassword,
        u"!!Updates der Daten passen nur zu Medien mit dem Schlüssel der Referenz-CD. Ändern Sie ihn, so bekommt sie "
        "entweder das neue Medium nicht, oder wer ein früheres behält."_s,
        u"!!Soll der Schlüssel trotzdem geändert werden?"_s);
    return isIdentifierSettled && isPasswordSettled;
}

void MediaOptionsPage::EditAuxIdentifiers()
{
    const QString former = m_auxIdentifiers.join("\r\n"_L1);
    QString text = former;
    if (!EditMultiLineText(TranslateText(u"!!Zusätzliche Information"_s), text, false) || text == former)
        return;
    m_auxIdentifiers = SplitLines(text);
    m_areAuxIdentifiersTyped = true;
}

#include "moc_media_options_page.cpp"
