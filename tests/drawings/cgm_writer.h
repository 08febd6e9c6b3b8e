/*
 * Builds a small binary CGM in memory. The constructor opens a file and a picture with an extent
 * of 1000 x 500, chained calls append elements to one buffer, and Finish closes both and returns
 * the bytes. The order of calls is therefore the order in the file.
 */
#pragma once

#include <QByteArray>
#include <QtEndian>

// Writes small binary CGM files with whole numbers as coordinates and colours of 8 bits.
class CgmWriter
{
public:
    CgmWriter() { Add(0, 1, Text("Test")).Add(0, 3, Text("Picture")).Add(2, 6, Numbers({0, 0, 1000, 500})).Add(0, 4); }

    static QByteArray Numbers(std::initializer_list<int> values)
    {
        QByteArray bytes;
        for (int value : values)
            bytes += QByteArray().append(char(value >> 8)).append(char(value));
        return bytes;
    }
    static QByteArray Reals(std::initializer_list<double> values)
    {
        QByteArray bytes;
        for (double value : values)
            bytes += Numbers({int(value), int(value * 65536) & 0xFFFF});
        // The whole part, then the fraction in 65536ths: 0.5 becomes 0x0000 0x8000.
        return bytes;
    }
    static QByteArray Text(const QByteArray &text) { return char(text.size()) + text; }

    CgmWriter &Add(int group, int number, const QByteArray &parameters = {})
    {
        const bool isLong = parameters.size() > 30;
        // Group, number and length share one word: a rectangle gives 0x4168. A length of 31 says
        // that the real one follows in the next word.
        m_file += Numbers({group << 12 | number << 5 | (isLong ? 31 : int(parameters.size()))});
        if (isLong)
            m_file += Numbers({int(parameters.size())});
        m_file += parameters;
        // The filler is not counted in the length, but keeps the next element on an even offset.
        if (parameters.size() & 1)
            m_file += '\0';
        return *this;
    }
    // Objects follow each other or lie in each other.
    CgmWriter &BeginObject(const QByteArray &id, const std::map<QByteArray, QByteArray> &attributes = {})
    {
        Add(0, 21, Text(id) + Text("grobject") + Numbers({0}));
        for (const auto &[name, value] : attributes)
            Add(9, 1, Text(name) + Text(Numbers({14, 1}) + Text(value)));
        return Add(0, 22);
    }
    CgmWriter &EndObject() { return Add(0, 23); }
    CgmWriter &Rectangle(int left, int bottom, int right, int top)
    {
        return Add(4, 11, Numbers({left, bottom, right, top}));
    }

    QByteArray Finish() { return Add(0, 5).Add(0, 2).m_file; }

private:
    QByteArray m_file;
};
