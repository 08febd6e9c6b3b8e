#pragma once

#include "base/exceptions.h"

#include <QByteArrayView>

// The widths of the numbers in a CGM file, which the file itself sets. Widths are in bits.
struct CgmPrecisions {
    enum RealForm { Float32, Float64, Fixed32, Fixed64 };
    int integer = 16;
    int index = 16;
    int color = 8;
    int colorIndex = 8;
    int vdcInteger = 16;
    RealForm real = Fixed32;
    RealForm vdcReal = Fixed32;
    bool vdcIsReal = false; // VDC are the coordinates of the drawing
};

// Reads the parameters of one element of a CGM file one after the other. Reading behind their end raises CVException.
class CgmParameters
{
public:
    CgmParameters(QByteArrayView data, const CgmPrecisions &precisions) : m_data(data), m_precisions(precisions) {}

    bool AtEnd() const { return m_pos >= m_data.size(); }
    qsizetype Left() const { return m_data.size() - m_pos; }
    QByteArrayView Take(qsizetype size);
    void SkipToEvenByte() { m_pos += m_pos & 1; }

    quint32 Unsigned(int bits);
    qint32 Signed(int bits);
    int Integer() { return Signed(m_precisions.integer); }
    int Index() { return Signed(m_precisions.index); }
    int Enum() { return Signed(16); }
    double Real() { return Real(m_precisions.real); }
    double Vdc() { return m_precisions.vdcIsReal ? Real(m_precisions.vdcReal) : Signed(m_precisions.vdcInteger); }
    QByteArray Bytes(); // with their length in front
    QString Text();
    // How wide a kind of number is; any that the format does not have raises CVException.
    int Precision();
    CgmPrecisions::RealForm RealPrecision();

private:
    double Real(CgmPrecisions::RealForm form);

    const QByteArrayView m_data;
    const CgmPrecisions &m_precisions;
    qsizetype m_pos = 0;
};

[[noreturn]] void ThrowDamagedDrawing();
