#include "qt/console/trafficgraphwidget.h"

#include "qt/models/clientmodel.h"

#include <QPainter>
#include <QPainterPath>
#include <QTimer>

#include <algorithm>
#include <cmath>

namespace
{
constexpr int GRAPH_MARGIN = 10;
constexpr float MIN_GRAPH_SCALE = 1.1f;
// With no more lines than these, finer ones stand between them.
constexpr int FEW_GRID_LINES = 3;
}  // namespace

TrafficGraphWidget::TrafficGraphWidget(QWidget* parent) : QWidget(parent), fMax(MIN_GRAPH_SCALE)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    auto* const timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [this] {
        if (clientModel) {
            addSample(clientModel->getTotalBytesRecv(), clientModel->getTotalBytesSent());
        }
    });
    timer->start(TrafficGraphData::SMALLEST_SAMPLE_PERIOD);
}

void TrafficGraphWidget::setClientModel(ClientModel* model)
{
    clientModel = model;
    countFromNow();
}

void TrafficGraphWidget::countFromNow()
{
    if (!clientModel) return;
    trafficGraphData.setLastBytes(clientModel->getTotalBytesRecv(),
                                  clientModel->getTotalBytesSent());
}

void TrafficGraphWidget::setGraphRange(TrafficGraphData::GraphRange range)
{
    trafficGraphData.switchRange(range);
    update();
}

void TrafficGraphWidget::clear()
{
    trafficGraphData.clear();
    fMax = MIN_GRAPH_SCALE;
    countFromNow();
    update();
}

void TrafficGraphWidget::addSample(quint64 totalBytesIn, quint64 totalBytesOut)
{
    if (!trafficGraphData.update(totalBytesIn, totalBytesOut)) return;
    fMax = MIN_GRAPH_SCALE;
    for (const TrafficSample& point : trafficGraphData.getCurrentRangeQueueWithAverageBandwidth()) {
        fMax = std::max({fMax, point.in, point.out});
    }
    update();
}

int TrafficGraphWidget::yOf(float kilobytesPerSecond) const
{
    // Until the scale has followed a change of the range, a point may be far above it.
    const float share = std::min(kilobytesPerSecond / fMax, 10.0f);
    return height() - GRAPH_MARGIN - static_cast<int>(share * (height() - 2 * GRAPH_MARGIN));
}

void TrafficGraphWidget::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);

    const auto step = static_cast<float>(std::pow(10.0, std::floor(std::log10(fMax))));
    if (fMax / step <= FEW_GRID_LINES) paintGrid(painter, step / 10, QColor(Qt::gray).darker());
    paintGrid(painter, step, Qt::gray);

    const auto points = trafficGraphData.getCurrentRangeQueueWithAverageBandwidth();
    if (points.empty()) return;
    paintCurve(painter, points, &TrafficSample::in, RECEIVED_COLOUR);
    paintCurve(painter, points, &TrafficSample::out, SENT_COLOUR);
}

void TrafficGraphWidget::paintGrid(QPainter& painter, float step, const QColor& colour) const
{
    painter.setPen(colour);
    painter.drawText(GRAPH_MARGIN, yOf(step) - 2, QString("%1 %2").arg(step).arg(tr("KB/s")));
    for (int line = 0; line * step < fMax; ++line) {
        const int y = yOf(line * step);
        painter.drawLine(GRAPH_MARGIN, y, width() - GRAPH_MARGIN, y);
    }
}

void TrafficGraphWidget::paintCurve(QPainter& painter, const TrafficGraphData::SampleQueue& points,
                                    float TrafficSample::*direction, QColor colour) const
{
    const int right = width() - GRAPH_MARGIN;
    QPainterPath path(QPointF(right, yOf(0)));
    for (int age = 0; const TrafficSample& point : points) {
        const int x =
            right - (right - GRAPH_MARGIN) * age++ / TrafficGraphData::DESIRED_DATA_SAMPLES;
        path.lineTo(x, yOf(point.*direction));
    }
    path.lineTo(path.currentPosition().x(), yOf(0));

    painter.setPen(colour);
    colour.setAlpha(128);
    painter.fillPath(path, colour);
    painter.drawPath(path);
}
