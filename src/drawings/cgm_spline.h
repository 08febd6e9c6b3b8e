#pragma once

#include <QPolygonF>

// A B-spline as CGM files have it. There are as many knots as points and the order together, never going down; the
// order is that of its polynomials and one more. Without weights it is not rational.
struct CgmSpline {
    int order = 4;
    QPolygonF points;
    QList<double> knots;
    QList<double> weights{};
    double from = 0; // what is drawn of it
    double to = 1;

    bool IsValid() const;
    // Close enough together to be seen as a curve.
    QPolygonF GetCurve() const;
};
