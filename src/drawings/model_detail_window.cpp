/*
 * Wraps a player in a tool window and has it show chosen parts, at once or as soon as its model is
 * loaded.
 */
#include "drawings/model_detail_window.h"

ModelDetailWindow::ModelDetailWindow(QWidget &view, ModelPlayer *player) : TCVForm(&view), m_player(player)
{
    setObjectName(u"DetailWindow"_s);
    setWindowFlags(Qt::Tool); // above the window of the view, below dialogs
    SetCaption(u"!!Detailansicht"_s);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_player);
    PrepareLayout();
    ResizeToText(50, 20);
    // Replays the last request, since ShowParts only stores its parts until then.
    m_player->OnLoaded = [this] { ShowParts(m_parts); };
}

void ModelDetailWindow::ShowParts(const QList<int> &parts)
{
    m_parts = parts;
    if (!m_player->IsLoaded())
        return;
    if (parts.isEmpty())
        m_player->ShowAll();
    else
        m_player->ShowOnly(parts);
    // Comes last, because ShowOnly fits the view itself.
    m_player->ZoomTo(parts);
}

#include "moc_model_detail_window.cpp"
