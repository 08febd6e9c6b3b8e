#pragma once

#include "ui/vak_form.h"

class QAction;
class QListWidget;

// The configuration can hold named variants, which replace some of its settings for as long as they are selected.

// Begins with a letter; further characters are letters, digits, "-", "." and "_", all of ASCII.
bool IsValidVariantName(const QString &name);

// A list of the variants that hold settings below one key, headed by the standard configuration. It is shown inside
// another form, which asks for the choice:
//
//     m_variants->SetCVKKey(u"Import\\Price"_s);
//     m_variants->EmbedInto(page);
//     ...
//     const QScopedValueRollback variant(GetConfig().WriteVariant, m_variants->GetSelectedVariant());
class TFormSelectKonfig : public TVakForm
{
    Q_OBJECT

public:
    explicit TFormSelectKonfig(QObject *owner = nullptr);

    void SetCVKKey(const QString &key);
    // Without a key it raises, as the buttons do.
    void FillList();

    // Empty for the standard configuration.
    QString GetSelectedVariant() const;
    // The standard configuration when there is no variant of that name.
    void SelectVariant(const QString &name);
    int GetCount() const; // with the standard configuration
    bool HasVariants() const { return GetCount() > 1; }

private:
    QString VariantKey(const QString &variant) const;
    void CheckKey() const;
    void New();
    void Delete();

    QString CVKKey;
    QStringList NewVariants; // chosen here, but still without settings below the key
    QListWidget *const m_list;
    QAction *m_delete = nullptr;
};

// Lets the user choose among all variants, make new ones and delete them. Empty when cancelled.
QString ChooseVariant(QObject *owner);
