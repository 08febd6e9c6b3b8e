#pragma once

#include "serialstart/machine_search.h"
#include "ui/vak_form.h"

class QLabel;
class QLineEdit;
class QPushButton;

// Base of panels in which the number of a machine is entered. The number is checked when somebody asks for the result.
class TBaseSearchEngineNumber : public TVakForm
{
    Q_OBJECT

public:
    using TVakForm::TVakForm;

    std::function<void()> OnActivity; // the user is working here
    std::function<void()> OnValidated;
    std::function<void()> OnStart;

    virtual QString GetNumber() const = 0;
    virtual MachineTarget FindTarget(const QString &number) = 0;
    virtual void ApplyToFilter(TVakFilter &filter) = 0;
    // For Enter; false when it does not start from here.
    virtual bool MakeStartDefault() = 0;
    virtual void FocusFirst() = 0;
    virtual void Reset();

    // Where the number entered leads.
    const MachineTarget &GetTarget();
    bool IsValid() { return GetTarget().IsFound(); }
    // The number has changed.
    void MarkPending();

protected:
    virtual void UpdateState() = 0;
    void DoActivity();
    void DoStart();

private:
    void Validate();

    bool m_pending = false;
    MachineTarget m_target;
};

// Series and serial number.
class TFormBrannokSearchMaschineNr : public TBaseSearchEngineNumber
{
    Q_OBJECT

public:
    explicit TFormBrannokSearchMaschineNr(QObject *owner = nullptr);

    QString GetNumber() const override;
    MachineTarget FindTarget(const QString &number) override { return FindMachine(GetDbs(), number); }
    void ApplyToFilter(TVakFilter &filter) override;
    bool MakeStartDefault() override;
    void FocusFirst() override;
    // Unless the user is working here.
    void Reset() override;

protected:
    void UpdateState() override;

private:
    QLineEdit *const m_model;
    QLineEdit *const m_serialNumber;
    QLabel *const m_answer;
    QPushButton *const m_start;
};
