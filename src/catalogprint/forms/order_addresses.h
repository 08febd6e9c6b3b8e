#pragma once

#include "db/model/order_addresses.h"
#include "ui/vak_form.h"

class DataGrid;
class QLabel;
class QLineEdit;
class QMenu;
class TCVButtonPanel;
class TCVEditToolBar;
class TCVTitle;

// One address of an order. Embedded into another form it is only the fields; as a dialog it has a title and buttons.
class TFormBestAdress : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormBestAdress(QObject *owner);

    void SetDialogMode(bool isDialog);
    void SetTitle(const QString &title); // marked
    void SetAddressKind(AdressKind kind);
    // The fields that it requires must be filled; they are bold.
    void SetAddressList(const TBestAdressRecords &list);
    void SetAddress(const TVakBestAdress &address);
    void ReadAddress(TVakBestAdress &address) const; // what has no edit stays as it is
    void ClearFields();
    void SetMaxLength(AdressField field, int length);
    void SetFurther(); // what a company has once is only shown
    // True when a field is missing; it gets the focus, and the message says what is wrong.
    bool CheckRequiredFields(bool showMessage);

    std::function<void(QLineEdit &edit)> OnFieldChange;

    void LanguageChanged() override;

private:
    QLineEdit *AddEdit(const QString &name, AdressField field);
    void UpdateLabels();

    TCVTitle *const m_title;
    TCVButtonPanel *const m_buttons;
    std::array<QLineEdit *, AdressFieldCount> m_edits = {}; // null for the address id
    std::vector<QLabel *> m_labels;                         // from top to bottom
    AdressKind m_kind = akSupplier;
    TBestAdressRecords m_list;
};

// The addresses of one kind that the user has saved. One of them can be the default.
class TFormBestAdrGrid : public TPelmarOptForm
{
    Q_OBJECT

public:
    explicit TFormBestAdrGrid(QObject *owner);

    void SetAddressKind(AdressKind kind);
    enum Mode { mdSelect = 0, mdEmbeddedSelect = 1, mdSelectToo = 2, mdEmbeddedEdit = 3, mdEmbeddedEditToo = 4 };
    void SetMode(int mode); // others show everything
    void LoadSettings() override;

    const TVakBestAdress &GetSelectedAddress() const { return m_selected; } // empty when there is none
    const TVakBestAdress &GetDefaultAddress() const { return m_default; }

    std::function<int(AdressField)> OnMaxLength; // how much of a field can be kept; none: all
    std::function<void()> OnSelectionChanged;
    std::function<bool()> OnChanging; // whether another address may be selected now
    std::function<void()> OnDoubleClick;

protected:
    void DoSave() override;

private:
    void ShowAddresses();
    void SelectionChanged();
    void UpdateCommands();
    void Activate();
    bool EditAddress(bool isNew, bool replace);
    void EditSelected();
    void DeleteSelected();
    void SetDefault(int row); // -1: none

    TCVTitle *const m_title;
    TCVEditToolBar *const m_toolBar;
    DataGrid *const m_grid;
    QMenu *const m_menu;
    TCVButtonPanel *const m_buttons;
    QList<QAction *> m_rowCommands;
    AdressKind m_kind = akSupplier;
    int m_mode = -1;
    TBestAdressRecords m_required; // only for what it requires
    std::vector<TVakBestAdress> m_addresses;
    TVakBestAdress m_selected;
    TVakBestAdress m_default;
    int m_row = -1;
    int m_defaultRow = -1;
};
