#pragma once

#include "media/cd/media_order.h"

#include <QWidget>

class PathEdit;
class QCheckBox;
class QGroupBox;
class QLabel;
class TextFieldEdit;
class TVakStandardCDCreator;

// The page of the media wizard for all that has a usual value: identifier, password, log file and what is copied.
class MediaOptionsPage : public QWidget
{
    Q_OBJECT

public:
    MediaOptionsPage();

    // Shows what there is to choose for the kind of medium.
    void Show(const MediaOrder &order, TVakConfig &config);
    void Read(MediaOrder &order) const;
    // Identifiers that fit the content, in place of those that nobody has typed.
    void TakeProposals(TVakStandardCDCreator &creator);
    // Tells the user what is wrong; false when a password is missing or the log cannot be.
    bool Check();
    // Before the choices are kept. Another identifier or password parts the next media from the earlier ones: where
    // there are such, the former one comes back unless the user wants that, and the result is false.
    bool ConfirmChanges(bool hasEarlierMedia);

private:
    // A text that is there only while its box is ticked. Ticking the box again brings it back.
    struct OptionalText {
        OptionalText(const QString &boxName, const QString &caption, const QString &editName);

        void Show(bool isUsed, const QString &newText);
        QString GetText() const; // empty while it is not used

        QGroupBox *const box;
        TextFieldEdit *const edit;
        QString text;
    };

    void EditAuxIdentifiers();

    OptionalText m_identifier;
    QString m_offeredIdentifier; // empty: none
    OptionalText m_password;
    QString m_offeredPassword;
    QString m_reference; // which has those of the earlier media
    QStringList m_auxIdentifiers;
    bool m_isIdentifierTyped = false;
    bool m_areAuxIdentifiersTyped = false;
    QGroupBox *const m_logBox;
    PathEdit *const m_logFile;
    QCheckBox *const m_allMaterials;
    QCheckBox *const m_updateFullText;
    QCheckBox *const m_withoutPrices;
    QCheckBox *const m_convertDrawings;
    QLabel *const m_noUpdates;
};
