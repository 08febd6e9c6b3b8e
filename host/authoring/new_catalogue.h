#pragma once

#include "ui/cv_form.h"

#include <QStringList>

class Catalogue;
class PathEdit;
class QCheckBox;
class QComboBox;
class QLineEdit;

struct NewCatalogue {
    QString folder; // native; new or empty
    QString name;
    QStringList languages;
    QString databaseType = {}; // none: the usual one, in files
};

// Makes a catalogue without any content, but with the settings that people start with, and opens it. On a server its
// settings and its login are asked for. Raises CVException when that fails; then the folder is as it was.
void MakeCatalogue(Catalogue &catalogue, const NewCatalogue &wanted);

// Asks what the new catalogue is to be, and makes it.
class NewCatalogueForm : public TCVForm
{
    Q_OBJECT

public:
    NewCatalogueForm(QObject *owner, Catalogue &catalogue);

private:
    QLayout *MakeLanguages();
    void FillTypes();
    void TakeOver();

    Catalogue &m_catalogue;
    PathEdit *const m_folder;
    QLineEdit *const m_name;
    QComboBox *const m_type;
    QList<QCheckBox *> m_languages;
};
