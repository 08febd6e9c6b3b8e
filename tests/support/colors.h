/*
 * Three opaque colours for tests: qRgb sets alpha to 255.
 */
#pragma once

#include <QRgb>

constexpr QRgb Red = qRgb(255, 0, 0), White = qRgb(255, 255, 255), Blue = qRgb(0, 0, 255);
