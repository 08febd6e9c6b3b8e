#include "ui/task_dialog.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/program_colors.h"

static QString PictureOf(TMsgDlgType type)
{
    switch (type) {
    case mtWarning:
        return u"ImgWarning_64"_s;
    case mtError:
        return u"ImgFailure_64"_s;
    case mtConfirmation:
        return u"ImgQuestion_64"_s;
    default:
        return u"ImgInfo_64"_s;
    }
}

static QString WithoutKeyMark(const QString &caption)
{
    return QString(caption).remove(u'&');
}

// Lines are broken only where the text breaks them, unless they are too long to be read.
static void SizeToText(QLabel &label)
{
    const QFontMetrics metrics = label.fontMetrics();
    const int comfortable = metrics.averageCharWidth() * 90;
    if (label.sizeHint().width() <= comfortable)
        return;
    int longestWord = 0; // file names have no blanks
    static const QRegularExpression blanks(u"\\s+"_s);
    for (const QString &word : label.text().split(blanks))
        longestWord = std::max(longestWord, metrics.horizontalAdvance(word));
    const int screenWidth = label.screen()->availableSize().width();
    label.setWordWrap(true);
    label.setFixedWidth(std::clamp(longestWord, comfortable, std::max(comfortable, screenWidth * 9 / 10)));
}

// What stands before the first empty line is the heading.
QWidget *TCVTaskDialog::MakeText()
{
    const qsizetype headingEnd = m_instruction.indexOf("\n\n"_L1);
    auto *heading = new QLabel(m_instruction.left(headingEnd));
    heading->setObjectName(u"LabelInstruction"_s);
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.2);
    heading->setFont(large);
    QPalette colors = heading->palette();
    colors.setColor(QPalette::WindowText, GetProgramColor(COLOR_HOTLIGHT));
    heading->setPalette(colors);
    auto *content = new QLabel(headingEnd < 0 ? QString() : m_instruction.mid(headingEnd + 2));
    content->setObjectName(u"LabelContent"_s);
    content->setHidden(content->text().isEmpty());

    auto *text = new QWidget;
    auto *layout = new QVBoxLayout(text);
    layout->setContentsMargins({});
    for (QLabel *label : {heading, content}) {
        label->setTextFormat(Qt::PlainText);
        SizeToText(*label);
        layout->addWidget(label);
    }
    const QSize size = text->sizeHint();
    const int tallest = screen()->availableSize().height() * 6 / 10;
    if (size.height() <= tallest)
        return text;
    auto *scroller = new QScrollArea;
    scroller->setFrameShape(QFrame::NoFrame);
    scroller->setWidget(text);
    scroller->setMinimumSize(size.width() + style()->pixelMetric(QStyle::PM_ScrollBarExtent), tallest);
    return scroller;
}

TCVTaskDialog::TCVTaskDialog(QObject *owner, TMsgDlgType icon, const QString &instruction)
    : TCVForm(owner), m_instruction(QString(instruction).replace("\r\n"_L1, "\n"_L1).trimmed()),
      m_links(new QVBoxLayout), m_verification(new QCheckBox), m_buttons(new TCVButtonPanel(dsCustom, {}))
{
    setObjectName(u"TaskDialog"_s);
    setWindowTitle(GetApplicationTitle());

    auto *picture = new QLabel;
    ShowMessagePicture(*picture, PictureOf(icon));
    picture->setHidden(icon == mtCustom);
    m_verification->setObjectName(u"Verification"_s);
    m_verification->hide();

    auto *texts = new QVBoxLayout;
    texts->addStretch();
    texts->addWidget(MakeText());
    texts->addLayout(m_links);
    texts->addWidget(m_verification);
    texts->addStretch();
    QHBoxLayout *content = NewMessageLayout(picture);
    content->setContentsMargins(0, 0, fontMetrics().lineSpacing(), 0);
    content->addLayout(texts, 1);
    LayOutDialog(this, nullptr, m_buttons)->addLayout(content);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

QString TCVTaskDialog::GetInstruction() const
{
    return m_instruction;
}

void TCVTaskDialog::AddButton(int id, const QString &name, const QString &caption, bool isDefault)
{
    QPushButton *button = m_buttons->AddCustomButton(name, caption, [this, id] { done(id); });
    if (isDefault) {
        button->setDefault(true);
        button->setFocus();
    }
    m_ids.insert(m_ids.begin(), {id, button});
}

void TCVTaskDialog::AddCommandLink(int id, const QString &text, bool enabled)
{
    const qsizetype end = text.indexOf(u'\n');
    auto *link = new QCommandLinkButton(text.left(end).trimmed(), end < 0 ? QString() : text.mid(end + 1).trimmed());
    link->setObjectName(u"CommandLink%1"_s.arg(m_links->count()));
    link->setEnabled(enabled);
    link->setMinimumWidth(TextWidth(*this, 50));
    connect(link, &QPushButton::clicked, this, [this, id] { done(id); });
    m_links->addWidget(link);
}

void TCVTaskDialog::SetVerificationText(const QString &text, bool checked)
{
    m_verification->setText(text);
    m_verification->setChecked(checked);
    m_verification->setVisible(!text.isEmpty());
}

bool TCVTaskDialog::GetVerificationChecked() const
{
    return m_verification->isChecked();
}

int TCVTaskDialog::Execute()
{
    SortTabOrderByPosition(this);
    ShowModal();
    return result();
}

void TCVTaskDialog::reject()
{
    for (const int id : {mbCancel, mbAbort, mbNo}) {
        for (const auto &[buttonId, button] : m_ids) {
            if (buttonId == id)
                return done(id);
        }
    }
    if (m_ids.size() == 1 && m_ids.front().first == mbOK)
        done(mbOK);
}

void TCVTaskDialog::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Copy))
        QApplication::clipboard()->setText(GetAsText());
    else
        TCVForm::keyPressEvent(event);
}

QString TCVTaskDialog::GetAsText() const
{
    QString text = "[Window Title]\r\n"_L1 + windowTitle() + "\r\n\r\n[Content]\r\n"_L1 +
                   QString(m_instruction).replace(u'\n', "\r\n"_L1) + "\r\n\r\n"_L1;
    for (auto button = m_ids.rbegin(); button != m_ids.rend(); ++button)
        text += u'[' + WithoutKeyMark(button->second->text()) + "] "_L1;
    return text;
}

#include "moc_task_dialog.cpp"
