#include "serialstart/product_page.h"

#include "serialstart/serial_entry.h"

#include "ui/form_helpers.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "db/field_types.h"
#include "db/record_filter.h"

// Shows a picture as large as there is room, but not larger than it is.
class TFormBrannokStartSearchProducts::PictureView : public QWidget
{
public:
    void SetPicture(const TPicture &picture)
    {
        m_picture = picture;
        update();
    }
    const TPicture &GetPicture() const { return m_picture; }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        m_picture.Icon().paint(&painter, rect());
    }

private:
    TPicture m_picture;
};

TFormBrannokStartSearchProducts::TFormBrannokStartSearchProducts(QObject *owner)
    : TFormDetailStartFormBase(owner), m_number(new TFormBrannokSearchMaschineNr(this)),
      m_pictureBox(Named(u"gb_Picture"_s, new QGroupBox)), m_picture(Named(u"ImgPic"_s, new PictureView)),
      m_productBox(Named(u"gb_manual"_s, new QGroupBox)), m_answer(Named(u"lblAnswer"_s, new QLabel)),
      m_start(Named(u"btn_start_man"_s, new QPushButton(u"!!Katalog"_s)))
{
    setObjectName(u"FormBrannokStartSearchProducts"_s);
    auto *panel = Named(u"pnlMain"_s, new QWidget);
    auto *numberPanel = Named(u"pnlSearchElement"_s, new QWidget);
    m_answer->setWordWrap(true);
    m_start->setAutoDefault(false);

    (new QVBoxLayout(m_pictureBox))->addWidget(m_picture);
    auto *levels = new QHBoxLayout;
    AddLevel(u"lbxCompany"_s, u"!!Unternehmen"_s, *levels);
    AddLevel(u"lbxType"_s, u"!!Produktart"_s, *levels);
    AddLevel(u"lbxGroup"_s, u"!!Produktgruppe"_s, *levels);
    AddLevel(u"lbxSeries"_s, u"!!Baureihe"_s, *levels);
    auto *bottom = new QHBoxLayout;
    bottom->addWidget(m_answer, 1);
    bottom->addWidget(m_start);
    auto *products = new QVBoxLayout(m_productBox);
    products->addLayout(levels, 1);
    products->addLayout(bottom);

    auto *layout = new QGridLayout(panel);
    layout->addWidget(numberPanel, 0, 0);
    layout->addWidget(m_pictureBox, 0, 1);
    layout->addWidget(m_productBox, 1, 0, 1, 2);
    layout->setRowStretch(0, 35);
    layout->setRowStretch(1, 65);
    layout->setColumnStretch(0, 1);
    layout->setColumnStretch(1, 1);
    m_number->EmbedInto(numberPanel);
    SetMainPanel(panel);
    PrepareLayout();

    m_number->OnValidated = [this] { ShowPicture({}); };
    m_number->OnStart = [this] { DoStart(); };
    connect(m_start, &QPushButton::clicked, this, Guarded([this] { StartByHierarchy(); }));
    m_start->setEnabled(false);
    // Once the page is to be seen.
    AppLoop::Post(this, [this] { m_number->FocusFirst(); });
}

void TFormBrannokStartSearchProducts::AddLevel(const QString &name, const QString &caption, QBoxLayout &layout)
{
    auto *label = new QLabel(caption);
    auto *list = new QListWidget;
    list->setObjectName(name);
    list->setWordWrap(true);
    list->setAlternatingRowColors(true);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    label->setBuddy(list);
    label->setAlignment(Qt::AlignCenter);
    auto *column = new QVBoxLayout;
    column->addWidget(label);
    column->addWidget(list);
    layout.addLayout(column);

    const size_t level = m_levels.size();
    m_levels.push_back({list, {}});
    connect(list, &QListWidget::itemSelectionChanged, this, Guarded([this, level] {
                const TProductNode *node = SelectedNode(m_levels[level]);
                LoadLevels(level + 1, node ? std::optional(node->P_KEYID) : std::nullopt);
            }));
    // Not itemActivated: some desktops activate with a single click.
    connect(list, &QListWidget::itemDoubleClicked, this, Guarded([this, level] { StartFrom(m_levels[level]); }));
    list->installEventFilter(this);
}

void TFormBrannokStartSearchProducts::SetStartParameters(const QString &, const QString &)
{
    const auto caption = [this](const QString &name, const QString &defaultText) {
        TVakMultiSprache texts;
        GetConfig().ReadMultiSprache(GetConfigKey() + u'\\' + name, texts, defaultText);
        return texts.GetTextWithFallback(GetViewerLanguage());
    };
    m_pictureBox->setTitle(caption(u"DescriptionPicture"_s, u"!!Grafik"_s));
    m_productBox->setTitle(caption(u"ProductHierarchyText"_s, u"!!Produkthierarchie"_s));
    LoadLevels(0, u"0"_s);
    m_number->Validate();
}

void TFormBrannokStartSearchProducts::FilterChanged(QObject *)
{
    // Not while a start from this page changes the filter: it still needs the selection.
    AppLoop::Post(this, [this] {
        if (!GetDbs().GetConnected())
            return;
        ReloadLevels();
        m_number->Validate();
    });
}

void TFormBrannokStartSearchProducts::ResetPage()
{
    m_levels[0].list->clearSelection();
    m_number->Reset();
}

void TFormBrannokStartSearchProducts::LoadLevels(size_t level, std::optional<QString> parentId)
{
    for (; level < m_levels.size(); ++level) {
        auto &[list, nodes] = m_levels[level];
        const QSignalBlocker blocker(list);
        list->clear();
        nodes.clear();
        if (!parentId)
            continue;
        nodes = ReadProducts(GetDbs(), *parentId, GetDataBaseLanguage());
        for (const TProductNode &node : nodes)
            list->addItem(node.text);
        parentId.reset();
        if (nodes.size() == 1) {
            list->setCurrentRow(0);
            parentId = nodes.front().P_KEYID;
        }
    }
    const TProductNode *node = SelectedNode();
    m_target = node ? FindStructureNode(GetDbs(), node->module) : MachineTarget();
    m_start->setEnabled(m_target.isFound);
    m_answer->setText(m_target.problem);
    UpdatePicture();
    DoSelectionChange();
}

void TFormBrannokStartSearchProducts::ReloadLevels()
{
    QStringList selected;
    for (const TProductHierarchieControl &level : m_levels) {
        if (const TProductNode *node = SelectedNode(level))
            selected << node->P_KEYID;
    }
    LoadLevels(0, u"0"_s);
    for (const auto &[list, nodes] : m_levels) {
        const auto isSelected = [&](const TProductNode &node) { return selected.contains(node.P_KEYID); };
        const auto node = std::find_if(nodes.begin(), nodes.end(), isSelected);
        if (node == nodes.end())
            return;
        list->setCurrentRow(int(node - nodes.begin())); // loads the next list
    }
}

const TProductNode *TFormBrannokStartSearchProducts::SelectedNode(const TProductHierarchieControl &level)
{
    const QList<QListWidgetItem *> selected = level.list->selectedItems();
    return selected.isEmpty() ? nullptr : &level.nodes.at(size_t(level.list->row(selected.first())));
}

const TProductNode *TFormBrannokStartSearchProducts::SelectedNode() const
{
    const TProductNode *node = nullptr;
    for (const TProductHierarchieControl &level : m_levels) {
        if (const TProductNode *selected = SelectedNode(level))
            node = selected;
    }
    return node;
}

void TFormBrannokStartSearchProducts::StartFrom(const TProductHierarchieControl &level)
{
    const TProductNode *node = SelectedNode(level);
    if (node && !node->module.IsEmpty())
        StartByHierarchy();
}

void TFormBrannokStartSearchProducts::StartByHierarchy()
{
    m_number->Reset();
    if (m_target.isFound)
        DoStart();
}

const MachineTarget &TFormBrannokStartSearchProducts::GetTarget() const
{
    return m_number->IsValid() ? m_number->GetTarget() : m_target;
}

TFormDetailStartFormBase::Target TFormBrannokStartSearchProducts::GetSelectedTarget()
{
    return {.node = GetTarget().node};
}

VersionedKey TFormBrannokStartSearchProducts::GetSelectedModule()
{
    return GetTarget().module;
}

void TFormBrannokStartSearchProducts::FillFilter(TVakFilter &filter)
{
    TFormDetailStartFormBase::FillFilter(filter);
    if (m_number->IsValid())
        m_number->ApplyToFilter(filter);
    else if (const TProductNode *node = SelectedNode())
        ApplyProductFilters(GetDbs(), GetConfigKey() + "\\Filter"_L1, *node, filter);
}

TPicture TFormBrannokStartSearchProducts::GetPicture()
{
    return m_picture->GetPicture();
}

void TFormBrannokStartSearchProducts::UpdatePicture(const QObject *lowest)
{
    QString name;
    for (const TProductHierarchieControl &level : m_levels) {
        const TProductNode *node = SelectedNode(level);
        if (node && !node->picture.isEmpty())
            name = node->picture;
        if (level.list == lowest)
            break;
    }
    ShowPicture(name);
}

void TFormBrannokStartSearchProducts::ShowPicture(const QString &name)
{
    if (name == m_pictureName)
        return;
    m_pictureName = name;
    const WaitCursor waiting;
    m_picture->SetPicture(name.isEmpty() ? TPicture() : GetVisObject().GetNamedPicture(name));
    DoShowPicture(m_picture->GetPicture());
}

// For the lists.
bool TFormBrannokStartSearchProducts::eventFilter(QObject *watched, QEvent *event)
{
    // Who comes back from another window or a menu finds the picture as it was.
    const auto isBack = [event] {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        return reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason ||
               reason == Qt::MenuBarFocusReason;
    };
    if (event->type() == QEvent::FocusIn && !isBack()) {
        Guarded([this, watched] {
            m_number->Reset();
            UpdatePicture(watched);
        })();
    } else if (event->type() == QEvent::KeyPress) {
        const auto level = std::find_if(m_levels.begin(), m_levels.end(),
                                        [watched](const auto &level) { return level.list == watched; });
        QListWidgetItem *current = level->list->currentItem();
        switch (static_cast<QKeyEvent *>(event)->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            Guarded([&] { StartFrom(*level); })();
            return true;
        case Qt::Key_Down:
        case Qt::Key_Up:
            // They begin with the first entry, not with the second.
            if (current && !current->isSelected()) {
                level->list->setCurrentItem(current);
                return true;
            }
        }
    }
    return TFormDetailStartFormBase::eventFilter(watched, event);
}

#include "moc_product_page.cpp"
