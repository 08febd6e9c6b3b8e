/*
 * Checks a B-spline and turns it into a line of points for drawing. GetCurve indexes knots,
 * weights and points without checks of its own, so IsValid must hold before it is called.
 */
#include "drawings/cgm_spline.h"

namespace
{
constexpr int MaxOrder = 20;
constexpr int StepsOfSpan = 24;

// Points with a weight lie in space, in front of the plane.
struct Weighted {
    double x, y, weight;
};
Weighted Between(const Weighted &a, const Weighted &b, double part)
{
    return {std::lerp(a.x, b.x, part), std::lerp(a.y, b.y, part), std::lerp(a.weight, b.weight, part)};
}
} // namespace

bool CgmSpline::IsValid() const
{
    return order >= 2 && order <= MaxOrder && points.size() >= order && knots.size() == points.size() + order &&
           std::is_sorted(knots.begin(), knots.end()) && (weights.isEmpty() || weights.size() == points.size()) &&
           std::all_of(weights.begin(), weights.end(), [](double weight) { return weight > 0; });
}

QPolygonF CgmSpline::GetCurve() const
{
    // De Boor's way: the points around the place are joined again and again until one is left.
    const auto pointAt = [this](double place, int span) {
        std::vector<Weighted> joined;
        // Points are multiplied by their weights here, and the division at the end brings the
        // result back into the plane.
        for (int i = span - order + 1; i <= span; ++i) {
            const double weight = weights.isEmpty() ? 1 : weights[i];
            joined.push_back({points[i].x() * weight, points[i].y() * weight, weight});
        }
        for (int round = 1; round < order; ++round) {
            // Runs downwards, because each place still needs its lower neighbour from the round
            // before.
            for (int i = order - 1; i >= round; --i) {
                const double left = knots[span - order + 1 + i];
                const double right = knots[span + 1 + i - round];
                const double part = right > left ? (place - left) / (right - left) : 0;
                joined[size_t(i)] = Between(joined[size_t(i) - 1], joined[size_t(i)], part);
            }
        }
        const Weighted &last = joined.back();
        return QPointF(last.x, last.y) / last.weight;
    };
    QPolygonF curve;
    for (int span = order - 1; span < points.size(); ++span) {
        // Spans outside from and to, and those between equal knots, come out empty and are
        // skipped.
        const double begin = qMax(from, knots[span]);
        const double end = qMin(to, knots[span + 1]);
        if (end <= begin)
            continue;
        // Later spans begin where the last one ended, so only the first adds its start: one span
        // gives 25 points, two give 49.
        if (curve.isEmpty())
            curve << pointAt(begin, span);
        for (int step = 1; step <= StepsOfSpan; ++step)
            curve << pointAt(begin + (end - begin) * step / StepsOfSpan, span);
    }
    return curve;
}
