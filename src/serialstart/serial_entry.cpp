/*
 * Looks up a machine while its series and serial number are typed. A change in either field runs
 * Validate, which makes one machine number of both values, keeps the result of FindMachine in
 * m_target and sets the button and the answer from it; after that OnValidated tells the owner. The
 * button and Enter share one handler, which calls OnStart only when a machine was found.
 */
#include "serialstart/serial_entry.h"

#include "ui/form_helpers.h"
#include "ui/value_edits.h"

#include "base/translation.h"

// QChar::isDigit would also accept the digits of other scripts.
static bool IsAsciiDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

static bool IsAsciiLetterOrDigit(QChar c)
{
    return IsAsciiDigit(c) || (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
}

TFormBrannokSearchMaschineNr::TFormBrannokSearchMaschineNr(QObject *owner)
    : TVakForm(owner), m_model(Named(u"edtModel"_s, new TextFieldEdit)),
      m_serialNumber(Named(u"edtSerNo"_s, new TextFieldEdit)), m_answer(Named(u"lblAnswer"_s, new QLabel)),
      m_start(Named(u"Btn_start_Ser"_s, new QPushButton(u"!!Katalog"_s)))
{
    setObjectName(u"FormBrannokSearchMaschineNr"_s);
    // An auto-default button in a dialog would react to Enter as well, which the fields already
    // handle themselves.
    m_start->setAutoDefault(false);
    m_model->SetCharFilter(IsAsciiLetterOrDigit);
    m_serialNumber->SetCharFilter(IsAsciiDigit);
    m_answer->setWordWrap(true);
    m_answer->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    m_answer->setMinimumHeight(3 * m_answer->fontMetrics().lineSpacing());

    auto *panel = Named(u"pnlMain"_s, new QWidget);
    auto *group = Named(u"gbxSerialNumber"_s, new QGroupBox(u"!!Einstieg über Seriennummer"_s));
    auto *fields = new QFormLayout;
    fields->addRow(u"!!Baureihe:"_s, m_model);
    fields->addRow(u"!!Seriennummer:"_s, m_serialNumber);
    auto *layout = new QGridLayout(group);
    layout->addLayout(fields, 0, 0, 1, 2);
    layout->addWidget(m_answer, 1, 0);
    layout->addWidget(m_start, 1, 1, Qt::AlignBottom);
    layout->setRowStretch(1, 1);
    layout->setColumnStretch(0, 1);
    auto *panelLayout = new QVBoxLayout(panel);
    panelLayout->setContentsMargins({});
    panelLayout->addWidget(group);
    SetMainPanel(panel);
    PrepareLayout();

    const auto start = Guarded([this] {
        // Enter gets here even while the button is disabled, so the target is checked again.
        if (IsValid() && OnStart)
            OnStart();
    });
    connect(m_start, &QPushButton::clicked, this, start);
    for (TextFieldEdit *edit : {m_model, m_serialNumber}) {
        connect(&edit->GetLine(), &QLineEdit::returnPressed, this, start);
        edit->OnChange = [this] {
            Validate();
            if (OnValidated)
                OnValidated();
        };
    }
}

void TFormBrannokSearchMaschineNr::Validate()
{
    // Cleared before the lookup: if that throws, no former machine stays behind that could still
    // be started.
    m_target = {};
    m_start->setEnabled(false);
    m_target = FindMachine(GetDbs(), MakeMachineNumber(m_model->GetValue(), m_serialNumber->GetValue()));
    m_start->setEnabled(IsValid());
    // A series alone can be a valid target, and then the answer explains what will be shown.
    // Otherwise the text is the problem that the lookup reported.
    m_answer->setText(IsValid() && m_serialNumber->GetValue().isEmpty()
                          ? TranslateText(u"!!Ohne Seriennummer zeigt der Katalog alle Maschinen der Baureihe."_s)
                          : m_target.problem);
}

void TFormBrannokSearchMaschineNr::ApplyToFilter(TVakFilter &filter) const
{
    // The series is not passed on here, only the serial number.
    ApplySerialNumber(filter, m_serialNumber->GetValue());
}

void TFormBrannokSearchMaschineNr::FocusFirst()
{
    FocusControlSafe(m_model);
}

void TFormBrannokSearchMaschineNr::Reset()
{
    if (HasFocusWithin(m_model) || HasFocusWithin(m_serialNumber))
        return;
    m_model->SetValue({});
    m_serialNumber->SetValue({});
}

#include "moc_serial_entry.cpp"
