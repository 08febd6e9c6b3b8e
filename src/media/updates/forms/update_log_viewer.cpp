/*
 * Shows a stored update log in a tree. The file is either named in the edit and read by Load, or
 * picked in the dialog that a double click on the title opens. Both ways replace the tree's
 * content through LoadTreeFromXml, but only Load writes to the status line.
 */
#include "media/updates/forms/update_log_viewer.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "media/updates/forms/update_log.h"
#include "ui/dialog_frame.h"
#include "ui/value_edits.h"

#include <QLabel>
#include <QPushButton>

TFormUpdateLogViewer::TFormUpdateLogViewer(QObject *owner)
    : TVakForm(owner), m_file(new PathEdit(PathEdit::File)), m_tree(new DataTree), m_status(new QLabel)
{
    setObjectName(u"FormUpdateLogViewer"_s);
    setWindowTitle(u"!!Update-Log"_s);
    auto *title = new TCVTitle(u"!!Anzeige des Update-Log"_s);
    title->setObjectName(u"CVTitle1"_s);
    title->OnDblClick = [this] { OpenTreeXmlWithDialog(*m_tree); };
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    QVBoxLayout *layout = LayOutDialog(this, title, buttons);

    auto *label = new QLabel(u"!!Logdatei"_s);
    label->setObjectName(u"lblText"_s);
    label->setBuddy(m_file);
    m_file->setObjectName(u"edtLogFile"_s);
    m_file->SetDialog({.filter = u"!!XML-Datei (*.xml)|*.xml"_s});
    auto *load = new QPushButton(u"!!Laden"_s);
    load->setObjectName(u"btnLoad"_s);
    connect(load, &QPushButton::clicked, this, Guarded(this, &TFormUpdateLogViewer::Load));
    auto *top = new QHBoxLayout;
    top->addWidget(label);
    top->addWidget(m_file, 1);
    top->addWidget(load);
    layout->addLayout(top);

    m_tree->setObjectName(u"tree"_s);
    // These columns stand until a log is loaded that brings its own header section.
    m_tree->SetColumns({{u"!!Update"_s, 50},
                        {u"!!Anz. Dokus"_s, 10, Qt::AlignHCenter},
                        {u"!!Fehler"_s, 8, Qt::AlignHCenter},
                        {u"!!Warnungen"_s, 10, Qt::AlignHCenter}});
    layout->addWidget(m_tree, 1);
    m_status->setObjectName(u"statusBar"_s);
    layout->addWidget(m_status);
    PrepareLayout();
    ResizeToText(130, 32);
}

void TFormUpdateLogViewer::Load()
{
    const QString fileName = m_file->GetValue();
    // A missing file is told in the status line, and the log shown before stays. A file that
    // exists but is no log raises an exception in LoadTreeFromXml, which leaves both the tree and
    // the status text as they were.
    if (!IsExistingFile(fileName)) {
        m_status->setText(WideFormatText(TranslateWideText(u"!!Datei %s nicht gefunden!"_s), {m_file->GetText()}));
        return;
    }
    LoadTreeFromXml(*m_tree, fileName);
    // Counts the top level only; messages nested below an update do not add to the number.
    m_status->setText(WideFormatText(TranslateWideText(u"!!%d Updates vorhanden"_s), {m_tree->topLevelItemCount()}));
}

void ShowUpdateLogViewer(QObject *mainWindow)
{
    TFormUpdateLogViewer(mainWindow).ShowModal();
}

#include "moc_update_log_viewer.cpp"
