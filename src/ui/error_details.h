#pragma once

#include "ui/vak_form.h"

class QPlainTextEdit;

// The lines that a long run collected, to be read and saved. TCVErrorCascade::ShowCascade leads here.
class TFormCVErrorDetails : public TVakForm
{
    Q_OBJECT

public:
    TFormCVErrorDetails(QObject *owner, const DetailsRequest &details);

private:
    void SaveLines();

    const DetailsRequest m_details;
};
