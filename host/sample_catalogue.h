#pragma once

#include "db/field_types.h"
#include "dbbackends/native_database.h"
#include "ui/vak_form.h"

#include <QTemporaryDir>

// The sample catalogue in a folder of its own, for samples of forms. Made when it is first needed; it ends with the
// main window.
class SampleCatalogue : public QObject
{
public:
    // In the language of the program.
    static SampleCatalogue &Get();

private:
    explicit SampleCatalogue(QObject *parent);

    QTemporaryDir m_folder;

public:
    TVakConfigExe config;
    TVakDbsExe database;
    TVisObject vis;
    TVakForm owner; // knows these three
};
