#pragma once

#include "config/medium_files.h"
#include "config/viewer_programs.h"
#include "ui/vak_form.h"

class PathEdit;
class QButtonGroup;

// Lets authors choose the viewer that a medium gets: one that belongs to the program, or any other. It is shown inside
// another form.
class TFormDlgSelectViewerPanel : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormDlgSelectViewerPanel(QObject *owner = nullptr);

    void OfferCDViewerModes(bool withOfflineViewer);
    void OfferTabletViewerModes();
    // A viewer that is not offered gives way to the first one that is.
    void SetOfferedModes(std::initializer_list<ViewerMode> modes);

    void LoadViewerSetting(const QString &key);
    void SaveViewerSetting(const QString &key);
    QString GetViewerProgram() const;
    PathChoice GetChoice(const QString &caption) const { return {caption, GetViewerProgram(), m_namedProgram}; }

private:
    int GetMode() const;
    void ShowProgram();

    QButtonGroup *const m_modes;
    PathEdit *const m_program;
    QList<ViewerMode> m_offered;
    QString m_customProgram; // stays while another one is chosen
    QString m_namedProgram;  // the one in the setting
};
