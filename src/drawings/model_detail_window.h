#pragma once

#include "drawings/model_player.h"
#include "ui/cv_form.h"

// Shows single parts of a model beside the view that it belongs to.
class ModelDetailWindow : public TCVForm
{
    Q_OBJECT

public:
    ModelDetailWindow(QWidget &view, ModelPlayer *player);

    ModelPlayer &GetPlayer() const { return *m_player; }
    // None: the whole model. While it is being loaded they wait.
    void ShowParts(const QList<int> &parts);

private:
    ModelPlayer *const m_player;
    QList<int> m_parts;
};
