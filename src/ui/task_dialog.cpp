/*
 * Builds a message window, fits it to the screen and returns the number of the chosen button or
 * link. The constructor lays out picture, texts and an empty m_links; buttons, links and the check
 * box are added afterwards. Execute has to come last, because it measures what is there and sets
 * the tab order before it shows the window. Each button and link closes through done with its
 * number, and that is the result.
 */
#include "ui/task_dialog.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

static QString PictureOf(TMsgDlgType type)
{
    switch (type) {
    case mtWarning:
        return u"ImgWarning_64"_s;
    case mtError:
        return u"ImgFailure_64"_s;
    case mtConfirmation:
        return u"ImgQuestion_64"_s;
    // Also reached for mtCustom, whose picture the constructor hides.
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
    const int screenWidth = label.screen()->availableSize().width();
    // About 90 characters, but at most 70 percent of the screen: with 7 pixels per character that
    // is 630, on a screen 800 wide 560.
    const int comfortable = std::min(metrics.averageCharWidth() * 90, screenWidth * 7 / 10);
    if (label.sizeHint().width() <= comfortable)
        return;
    int longestWord = 0; // file names have no blanks
    static const QRegularExpression blanks(u"\\s+"_s);
    for (const QString &word : label.text().split(blanks))
        longestWord = std::max(longestWord, metrics.horizontalAdvance(word));
    // The longest word may widen the label up to a limit. With 630 on a screen of 1920 the limit
    // is 840: a word of 700 gets its 700, one of 1000 is broken at 840. The limit is never below
    // the comfortable width, as clamp requires.
    const int width = std::clamp(longestWord, comfortable, std::min(comfortable * 4 / 3, screenWidth * 8 / 10));
    // Word wrap needs places to break, so overlong words are divided first. The height is taken
    // last, when text and wrapping are final.
    label.setText(BreakLongWords(label.text(), metrics, width));
    label.setWordWrap(true);
    label.setFixedSize(width, label.heightForWidth(width));
}

// What is too long for the one line of the caption goes on below it.
static void BreakCaption(QCommandLinkButton &link)
{
    const int widest = link.screen()->availableSize().width() * 7 / 10;
    // Each pass moves the last word to the front of the description: "A B C" becomes "A B" with
    // "C" below, then "A" with "B C". A single word that is still too wide stays.
    while (link.sizeHint().width() > widest) {
        const qsizetype lastWord = link.text().lastIndexOf(u' ');
        if (lastWord <= 0)
            return;
        // The description is set first, since it takes its word from the text that the next line
        // shortens.
        link.setDescription((link.text().mid(lastWord + 1) + u' ' + link.description()).trimmed());
        link.setText(link.text().left(lastWord));
    }
}

// What stands before the first empty line is the heading.
QWidget *TCVTaskDialog::MakeText()
{
    // Without an empty line the position is -1; left(-1) then returns the whole text as heading
    // and the content stays empty and hidden. In "Save?", LF, LF, "Now" it is 5, and the content
    // begins at 7.
    const qsizetype headingEnd = m_instruction.indexOf("\n\n"_L1);
    auto *heading = Named(u"LabelInstruction"_s, new QLabel(m_instruction.left(headingEnd)));
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.2);
    heading->setFont(large);
    heading->setForegroundRole(QPalette::Link);
    auto *content =
        Named(u"LabelContent"_s, new QLabel(headingEnd < 0 ? QString() : m_instruction.mid(headingEnd + 2)));
    content->setHidden(content->text().isEmpty());

    auto *text = new QWidget;
    auto *layout = new QVBoxLayout(text);
    layout->setContentsMargins({});
    layout->addStretch();
    for (QLabel *label : {heading, content}) {
        // Set before measuring; angle brackets in a message are then shown as they are and not
        // read as markup.
        label->setTextFormat(Qt::PlainText);
        SizeToText(*label);
        layout->addWidget(label);
    }
    // Still empty here. Links that AddCommandLink adds later appear below the texts and scroll
    // with them.
    layout->addLayout(m_links);
    layout->addStretch();
    return text;
}

TCVTaskDialog::TCVTaskDialog(QObject *owner, TMsgDlgType icon, const QString &instruction)
    : TCVForm(owner), m_instruction(QString(instruction).replace("\r\n"_L1, "\n"_L1).trimmed()),
      m_links(new QVBoxLayout), m_scroller(new QScrollArea), m_verification(Named(u"Verification"_s, new QCheckBox)),
      m_buttons(new TCVButtonPanel(dsCustom, {}))
{
    setObjectName(u"TaskDialog"_s);
    setWindowTitle(GetApplicationTitle());

    auto *picture = new QLabel;
    ShowMessagePicture(*picture, PictureOf(icon));
    picture->setHidden(icon == mtCustom);
    m_verification->hide();

    m_scroller->setFrameShape(QFrame::NoFrame);
    m_scroller->setWidgetResizable(true);
    m_scroller->setWidget(MakeText());
    auto *texts = new QVBoxLayout;
    texts->addStretch();
    texts->addWidget(m_scroller);
    texts->addWidget(m_verification);
    texts->addStretch();
    QHBoxLayout *content = NewMessageLayout(picture);
    content->setContentsMargins(0, 0, fontMetrics().lineSpacing(), 0);
    content->addLayout(texts, 1);
    LayOutDialog(this, nullptr, m_buttons)->addLayout(content);
    // The window follows the size hint of its contents, so the sizes set in FitToScreen decide how
    // large it is.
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
    // The button added first stands rightmost, so later ones go to the front: after OK and Cancel
    // the list is Cancel, OK.
    m_ids.insert(m_ids.begin(), {id, button});
}

void TCVTaskDialog::AddCommandLink(int id, const QString &text, bool enabled)
{
    const qsizetype end = text.indexOf(u'\n');
    auto *link = new QCommandLinkButton(text.left(end).trimmed(), end < 0 ? QString() : text.mid(end + 1).trimmed());
    // Numbered by the links already there: CommandLink0, then CommandLink1.
    link->setObjectName(u"CommandLink%1"_s.arg(m_links->count()));
    link->setEnabled(enabled);
    link->setIcon(GetNamedPicture(u"ImgForward_32"_s).Icon());
    link->setMinimumWidth(TextWidth(*this, 50));
    // Comes after text and icon are set, for both count in the width that it measures.
    BreakCaption(*link);
    // Links are not entered in m_ids, so reject does not find their numbers and Escape chooses
    // none of them.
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

// As large as the texts need, but whole on the screen: people scroll to what has no room.
void TCVTaskDialog::FitToScreen()
{
    const QLayout &texts = *m_scroller->widget()->layout();
    int width = texts.totalSizeHint().width();
    for (int i = 0; i < m_links->count(); ++i) { // Qt cuts the last line of explanations
        QWidget *link = m_links->itemAt(i)->widget();
        link->setMinimumHeight(link->heightForWidth(width) + link->fontMetrics().descent());
    }
    m_links->invalidate(); // else it keeps the former heights
    int height = texts.hasHeightForWidth() ? texts.totalHeightForWidth(width) : texts.totalSizeHint().height();
    const int tallest = screen()->availableSize().height() * 6 / 10;
    // On a screen 1000 high the limit is 600: texts of 750 get 600 and a scroll bar. Its width is
    // added, so that it takes none from the texts, whose heights were computed for the former
    // width.
    const bool scrolls = height > tallest;
    if (scrolls) {
        width += style()->pixelMetric(QStyle::PM_ScrollBarExtent);
        height = tallest;
    }
    m_scroller->setMinimumWidth(width);
    m_scroller->setFixedHeight(height);
    // The keyboard can scroll only what has the focus. Where there are links, they take it
    // instead, and without scrolling an extra tab stop would be of no use.
    m_scroller->setFocusPolicy(scrolls && m_links->isEmpty() ? Qt::StrongFocus : Qt::NoFocus);
}

int TCVTaskDialog::Execute()
{
    FitToScreen();
    SortTabOrderByPosition(this);
    ShowModal();
    return result();
}

void TCVTaskDialog::reject()
{
    // The outer loop sets the rank, so with Yes, No and Cancel it is Cancel wherever it stands.
    // When nothing fits, the method returns without calling done and the window stays open.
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
    // Backwards through m_ids, which gives the buttons in the order in which they were added.
    for (auto button = m_ids.rbegin(); button != m_ids.rend(); ++button)
        text += u'[' + WithoutKeyMark(button->second->text()) + "] "_L1;
    return text;
}

#include "moc_task_dialog.cpp"
