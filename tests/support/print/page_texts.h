#pragma once

#include "print/page_engine.h"

// The texts on each page of a document, separated by blanks.
inline QStringList GetPageTexts(const TCVVPEngine &engine)
{
    QStringList pages;
    for (int i = 0; i < engine.GetPageCount(); ++i) {
        QStringList texts;
        for (const auto &object : engine.GetPage(i)->Objects) {
            if (const auto *text = dynamic_cast<const TVPEWideStringTextObject *>(object.get()))
                texts << text->Text.text;
        }
        pages << texts.join(u' ');
    }
    return pages;
}
