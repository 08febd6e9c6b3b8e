#pragma once

#include "catalogprint/orders/order_list_adapter.h"
#include "print/text_object.h"

// Builds the layouts that order lists begin with. Lengths are tenths of a millimetre.
class OrderLayout
{
public:
    OrderLayout(const TVakBestellListeBase &adapter, TVakConfig &config) : m_adapter(adapter), m_config(config) {}

    struct BandHeight {
        double height = 100;
        bool isAutomatic = true;
        double max = 2100;
        double min = 0;
    };
    // Docked below what is there. Captions are marked.
    TPrintBand &CreateBand(TPrintConfigBaseObject &parent, const QString &caption, const BandHeight &height) const;

    struct Box {
        double left;
        double top;
        double width;
        double height = 50;
    };
    struct TextStyle {
        int size = 9;
        quint8 style = 0; // see TCVPrintFont
        quint8 alignment = 0;
        bool hasBottomLine = false;
    };
    TPrintDataTextObject &CreateFixedText(TPrintConfigBaseObject &parent, const Box &box, const QString &caption,
                                          const TextStyle &style) const;
    TPrintDataTextObject &CreateFieldText(TPrintConfigBaseObject &parent, const Box &box, const QString &key,
                                          const TextStyle &style) const;
    // The caption, then the value.
    void SetCaptionPrefix(TPrintDataTextObject &text, const QString &caption) const;
    void SetFormat(TPrintDataTextObject &text, const QString &format) const; // the same in all languages
    void CreatePageNumberText(TPrintPage &page) const;
    struct AddressBlock {
        AdressKind kind;
        QString title;
        double left;
        double top;
        QString secondName;     // the field below the name
        bool hasNumber = false; // of the customer; else the line for it stays empty
    };
    void AddAddressBlock(TPrintBand &band, const AddressBlock &block) const;

private:
    TPrintDataTextObject &AddText(TPrintConfigBaseObject &parent, const Box &box, const QString &name,
                                  const TextStyle &style) const;

    const TVakBestellListeBase &m_adapter;
    TVakConfig &m_config;
};

// Thin lines above and below, none at the sides.
TPrintFrame LinesFrame(bool hasTop, bool hasBottom);
void AddDatabaseField(TPrintPropertyTextData &text, const QString &key);
