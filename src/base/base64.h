#pragma once

#include <QByteArray>

// Binary values in text form: the standard alphabet with "=" padding, no line breaks.

QByteArray EncodeBase64(const QByteArray &data);
// Takes whatever older programs stored: a character outside the alphabet counts as "/". Raises CVException only for a
// length that is no multiple of 4.
QByteArray DecodeBase64(const QByteArray &text);
