/*
 * Builds the frame that dialogs share: a title strip, a strip of buttons and the layout between
 * them, which LayOutDialog puts together. The table in Kinds ties each fixed button to its name,
 * caption, function and role. The role decides which button is the default, which one Escape finds
 * and what a click does when no function is set. Clicks on fixed buttons run through Click, which
 * first lets the current field finish; custom buttons call their function directly. The remaining
 * helpers size pictures and break long words for messages.
 */
#include "ui/dialog_frame.h"

#include "ui/guarded.h"

static QFrame *MakeRule()
{
    auto *rule = new QFrame;
    rule->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    return rule;
}

// A layout inside the frame, which itself has neither margins nor distances.
template <typename Layout>
static Layout *MakeInnerLayout()
{
    QStyleOption option;
    // Without a widget to ask, this state tells the style that the margins of a window are wanted,
    // not those of something nested.
    option.state = QStyle::State_Window;
    const auto metric = [&](QStyle::PixelMetric metric) { return QApplication::style()->pixelMetric(metric, &option); };
    auto *layout = new Layout;
    layout->setContentsMargins(metric(QStyle::PM_LayoutLeftMargin), metric(QStyle::PM_LayoutTopMargin),
                               metric(QStyle::PM_LayoutRightMargin), metric(QStyle::PM_LayoutBottomMargin));
    layout->setSpacing(metric(QStyle::PM_LayoutVerticalSpacing));
    return layout;
}

TCVTitle::TCVTitle(const QString &caption, QWidget *parent)
    : QFrame(parent), m_caption(new QLabel), m_subCaption(new QLabel), m_glyph(new QLabel)
{
    setObjectName(u"CVTitle"_s);
    setBackgroundRole(QPalette::Base);
    // A child widget otherwise shows the background of its parent, and the role above would have
    // no effect.
    setAutoFillBackground(true);
    QFont bold = font();
    bold.setBold(true);
    m_caption->setFont(bold);
    for (QLabel *label : {m_caption, m_subCaption}) {
        // Otherwise a caption that looks like markup would be rendered as such.
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        label->setForegroundRole(QPalette::Text);
    }
    m_subCaption->hide();
    m_glyph->hide();

    auto *texts = new QVBoxLayout;
    // The stretches above and below keep the texts in the middle when the picture is taller.
    texts->addStretch();
    texts->addWidget(m_caption);
    texts->addWidget(m_subCaption);
    texts->addStretch();
    auto *content = MakeInnerLayout<QHBoxLayout>();
    content->addLayout(texts, 1);
    content->addWidget(m_glyph);
    auto *layout = new QVBoxLayout(this);
    // No margins here, so that the rule runs from edge to edge; the inner layout has its own.
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(content);
    layout->addWidget(MakeRule());
    SetCaption(caption);
}

QString TCVTitle::GetCaption() const
{
    return m_caption->text();
}

void TCVTitle::SetCaption(const QString &caption)
{
    m_caption->setText(caption);
}

QString TCVTitle::GetSubCaption() const
{
    return m_subCaption->text();
}

void TCVTitle::SetSubCaption(const QString &caption)
{
    m_subCaption->setText(caption);
    // A hidden label takes no room, so the caption alone is centred.
    m_subCaption->setVisible(!caption.isEmpty());
}

void TCVTitle::SetGlyph(const TPicture &picture)
{
    // Kept because the pixmap is fixed once made; changeEvent draws it again from this when the
    // palette changes.
    m_picture = picture;
    m_glyph->setPixmap(picture.Pixmap(devicePixelRatioF()));
    m_glyph->setVisible(!picture.IsEmpty());
}

void TCVTitle::changeEvent(QEvent *event)
{
    QFrame::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        SetGlyph(m_picture); // in the new colours
}

void TCVTitle::mouseDoubleClickEvent(QMouseEvent *)
{
    if (OnDblClick)
        Guarded(OnDblClick)();
}

namespace
{
// What the fixed buttons of one type have in common. The function is a pointer to a member, so one
// table serves all panels and a function set after the panel was made is still found. Accepts and
// Goes make a button the default, and Rejects lets it answer Escape and skip LeaveField.
struct ButtonKind {
    QString name;
    QString caption;
    std::function<void()> TCVButtonPanel::*onClick;
    enum { Plain, Accepts, Goes, Rejects } role;
};

// By type.
const std::array<ButtonKind, btCustom> &Kinds()
{
    // The type is the index, so the entries have to follow the order of TCVButtonType: btEnde is 3
    // and finds the fourth. btCustom is the size and must not be looked up.
    static const std::array<ButtonKind, btCustom> kinds = {{
        {u"btnOk"_s, u"!!Ok"_s, &TCVButtonPanel::OnClickOk, ButtonKind::Accepts},
        {u"btnAbbrechen"_s, u"!!Abbruch"_s, &TCVButtonPanel::OnClickAbbrechen, ButtonKind::Rejects},
        {u"btnUebernehmen"_s, u"!!Übernehmen"_s, &TCVButtonPanel::OnClickUebernehmen, ButtonKind::Plain},
        {u"btnEnde"_s, u"!!Abbruch"_s, &TCVButtonPanel::OnClickEnde, ButtonKind::Rejects},
        {u"btnSchliessen"_s, u"!!Schließen"_s, &TCVButtonPanel::OnClickSchliessen, ButtonKind::Rejects},
        {u"btnZurueck"_s, u"!!< Zurück"_s, &TCVButtonPanel::OnClickZurueck, ButtonKind::Plain},
        {u"btnWeiter"_s, u"!!Weiter >"_s, &TCVButtonPanel::OnClickWeiter, ButtonKind::Goes},
        {u"btnStarten"_s, u"!!Starten"_s, &TCVButtonPanel::OnClickStarten, ButtonKind::Plain},
    }};
    return kinds;
}

std::vector<TCVButtonType> TypesOf(TCVDialogStyle style)
{
    // The order of each list is also that of the buttons from left to right.
    switch (style) {
    case dsDialog:
        return {btOK, btAbbrechen, btUebernehmen};
    case dsWizard:
        return {btUebernehmen, btEnde, btSchliessen, btZurueck, btWeiter, btStarten};
    case dsInfo:
        return {btOK};
    default:
        return {btOK, btAbbrechen, btUebernehmen, btEnde, btSchliessen, btZurueck, btWeiter, btStarten};
    }
}
} // namespace

TCVButtonPanel::TCVButtonPanel(TCVDialogStyle style, std::initializer_list<TCVButtonType> visible, QWidget *parent)
    : QFrame(parent), m_layout(MakeInnerLayout<QHBoxLayout>())
{
    setObjectName(u"ButtonPanel"_s);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(MakeRule());
    layout->addLayout(m_layout);
    for (const TCVButtonType type : TypesOf(style)) {
        const ButtonKind &kind = Kinds()[type];
        auto *button = new QPushButton(kind.caption, this);
        button->setObjectName(kind.name);
        button->setDefault(kind.role == ButtonKind::Accepts || kind.role == ButtonKind::Goes);
        connect(button, &QPushButton::clicked, this, [this, type] { Click(type); });
        m_buttons.push_back({type, button});
    }
    SetButtonsVisible(visible);
    Arrange();
}

QPushButton *TCVButtonPanel::GetButton(TCVButtonType type) const
{
    const auto found = std::find_if(m_buttons.begin(), m_buttons.end(), [=](const Entry &e) { return e.type == type; });
    return found == m_buttons.end() ? nullptr : found->button;
}

void TCVButtonPanel::SetButtonVisible(TCVButtonType type, bool visible)
{
    if (QPushButton *button = GetButton(type))
        button->setVisible(visible);
}

void TCVButtonPanel::SetButtonsVisible(std::initializer_list<TCVButtonType> types)
{
    for (const Entry &entry : m_buttons) {
        // Custom buttons share one type, which a list of types could not tell apart, so they stay
        // as they are.
        if (entry.type != btCustom)
            entry.button->setVisible(std::find(types.begin(), types.end(), entry.type) != types.end());
    }
}

QPushButton *TCVButtonPanel::AddCustomButton(const QString &name, const QString &caption, std::function<void()> onClick)
{
    if (GetCustomButton(name))
        return nullptr;
    auto *button = new QPushButton(caption, this);
    button->setObjectName(name);
    // This does not go through Click: the field with the focus is not left first, and the dialog
    // is neither accepted nor rejected.
    if (onClick)
        connect(button, &QPushButton::clicked, this, Guarded(std::move(onClick)));
    m_buttons.push_back({btCustom, button});
    Arrange();
    return button;
}

QPushButton *TCVButtonPanel::GetCustomButton(const QString &name) const
{
    for (const Entry &entry : m_buttons) {
        if (entry.type == btCustom && entry.button->objectName() == name)
            return entry.button;
    }
    return nullptr;
}

void TCVButtonPanel::SetCustomButtonsLeft(bool left)
{
    m_customLeft = left;
    Arrange();
}

QPushButton *TCVButtonPanel::GetCancelButton() const
{
    // isHidden rather than isVisible, here and below, because nothing is visible before the dialog
    // is shown, yet the button has to be found then.
    if (isHidden())
        return nullptr;
    for (const Entry &entry : m_buttons) {
        if (entry.type != btCustom && Kinds()[entry.type].role == ButtonKind::Rejects && !entry.button->isHidden())
            return entry.button;
    }
    return nullptr;
}

void TCVButtonPanel::showEvent(QShowEvent *event)
{
    // When no default button is shown, the cancel button takes its place, so that Enter closes a
    // dialog that offers nothing else.
    const auto found = std::find_if(m_buttons.begin(), m_buttons.end(), [](const Entry &entry) {
        return entry.button->isDefault() && !entry.button->isHidden();
    });
    if (QPushButton *button = found == m_buttons.end() ? GetCancelButton() : found->button) {
        // Switched off first because setDefault does nothing when the state is the same.
        button->setDefault(false); // a dialog knows only the one that was set when it was in the dialog
        button->setDefault(true);
    }
    QFrame::showEvent(event);
}

// Custom buttons follow each other from the left edge, or else leftwards from the others.
void TCVButtonPanel::Arrange()
{
    // Deletes only the layout items; the buttons belong to the panel and are placed anew below.
    while (m_layout->count() > 0)
        delete m_layout->takeAt(0);
    m_layout->addStretch();
    // At the left, A and B go to places 0 and 1, before the stretch. Otherwise both go in at 1,
    // right after it, so B pushes A to the right and the later one stands further left.
    int customPlace = 0;
    for (const Entry &entry : m_buttons) {
        if (entry.type != btCustom)
            m_layout->addWidget(entry.button);
        else if (m_customLeft)
            m_layout->insertWidget(customPlace++, entry.button);
        else
            m_layout->insertWidget(1, entry.button);
    }
}

// Some fields tell what was typed only when they are left, which Enter and the letters of buttons do not do. False when
// the button cannot be pressed after that.
bool TCVButtonPanel::LeaveField(QPushButton &button)
{
    // With no focus, or with the focus already in the panel, there is no field to leave.
    const QWidget *field = window()->focusWidget();
    if (!field || isAncestorOf(field))
        return true;
    // Taking the focus runs what the field does on leaving, which may disable, hide or even delete
    // the button; the guarded pointer notices the last.
    const QPointer<QPushButton> pressed = &button;
    button.setFocus();
    return pressed && pressed->isEnabled() && pressed->isVisibleTo(pressed->window());
}

void TCVButtonPanel::Click(TCVButtonType type)
{
    const ButtonKind &kind = Kinds()[type];
    // Buttons that reject skip this, so leaving a field cannot hold up a cancel. GetButton is not
    // null here, since only buttons of this panel are connected to Click.
    if (kind.role != ButtonKind::Rejects && !LeaveField(*GetButton(type)))
        return;
    // Null in a window that is no dialog; then a button without a function does nothing. A dialog
    // that was never shown is hidden too, so the test below also asks whether it was shown or
    // hidden explicitly.
    auto *dialog = qobject_cast<QDialog *>(window());
    // The second click of two that came while the program was busy.
    if (dialog && dialog->isHidden() && dialog->testAttribute(Qt::WA_WState_ExplicitShowHide))
        return;
    // A function replaces the default action: with OnClickOk set, the dialog closes only if that
    // function closes it. Plain and Goes have no default action.
    if (const std::function<void()> onClick = this->*kind.onClick) // copied, for the click may free the panel
        Guarded(onClick)();
    else if (dialog && kind.role == ButtonKind::Accepts)
        dialog->accept();
    else if (dialog && kind.role == ButtonKind::Rejects)
        dialog->reject();
}

QHBoxLayout *NewMessageLayout(QLabel *picture)
{
    auto *layout = new QHBoxLayout;
    layout->setSpacing(picture->fontMetrics().lineSpacing());
    layout->addWidget(picture, 0, Qt::AlignTop);
    return layout;
}

QString BreakLongWords(const QString &text, const QFontMetrics &metrics, int width)
{
    // A zero-width space, which allows a line break but is not seen. The result is meant for
    // display, since text copied from it contains these characters.
    constexpr QChar breakHere(0x200B);
    static const QRegularExpression words(u"\\S+"_s);
    QString result;
    qsizetype done = 0;
    for (auto found = words.globalMatch(text); found.hasNext();) {
        const QRegularExpressionMatch word = found.next();
        if (metrics.horizontalAdvance(word.captured()) <= width)
            continue;
        // Words that fit are not copied one by one but together with the spaces here, up to the
        // next wide word. In "see C:/ab" with only the path too wide, "see " is taken over first,
        // then each letter with a break after it.
        result += QStringView(text).mid(done, word.capturedStart() - done);
        for (const QChar letter : word.capturedView()) {
            result += letter;
            // A break after a high surrogate would tear the two halves of one character apart.
            if (!letter.isHighSurrogate())
                result += breakHere;
        }
        done = word.capturedEnd();
    }
    return result + text.mid(done);
}

void ShowMessagePicture(QLabel &label, const QString &name)
{
    // Two and a half lines of text: a line of 16 pixels gives a picture of 40.
    const int size = label.fontMetrics().lineSpacing() * 5 / 2;
    label.setPixmap(GetNamedPicture(name).Icon().pixmap({size, size}, label.devicePixelRatioF()));
}

QVBoxLayout *LayOutDialog(QWidget *form, TCVTitle *title, TCVButtonPanel *buttons)
{
    // The form must not have a layout yet, as Qt does not replace one.
    auto *frame = new QVBoxLayout(form);
    frame->setContentsMargins({});
    frame->setSpacing(0);
    if (title)
        frame->addWidget(title);
    auto *content = MakeInnerLayout<QVBoxLayout>();
    // Only the content stretches, so extra height goes there and not to the strips.
    frame->addLayout(content, 1);
    if (buttons)
        frame->addWidget(buttons);
    return content;
}

#include "moc_dialog_frame.cpp"
