#pragma once

#include "qt/console/trafficgraphdata.h"

#include <QWidget>

class ClientModel;
class QPainter;

// Draws the bytes received and sent. It takes samples as long as it has a model, also while hidden.
class TrafficGraphWidget : public QWidget
{
    Q_OBJECT

public:
    static constexpr TrafficGraphData::GraphRange DEFAULT_RANGE = TrafficGraphData::Range30Min;
    static constexpr Qt::GlobalColor RECEIVED_COLOUR = Qt::green;
    static constexpr Qt::GlobalColor SENT_COLOUR = Qt::red;

    explicit TrafficGraphWidget(QWidget* parent = nullptr);

    void setClientModel(ClientModel* model);
    void setGraphRange(TrafficGraphData::GraphRange range);
    // Of all ranges.
    void clear();
    // The running totals, one sample period after the last.
    void addSample(quint64 totalBytesIn, quint64 totalBytesOut);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void countFromNow();
    // Where a bandwidth stands in the widget.
    int yOf(float kilobytesPerSecond) const;
    void paintGrid(QPainter& painter, float step, const QColor& colour) const;
    void paintCurve(QPainter& painter, const TrafficGraphData::SampleQueue& points,
                    float TrafficSample::*direction, QColor colour) const;

    ClientModel* clientModel = nullptr;
    TrafficGraphData trafficGraphData{DEFAULT_RANGE};
    float fMax;  // the top of the scale, in kilobytes a second
};
