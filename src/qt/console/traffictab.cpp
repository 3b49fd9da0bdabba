#include "qt/console/traffictab.h"

#include "qt/console/trafficgraphwidget.h"
#include "qt/models/clientmodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/buttons.h"

#include <QBoxLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QSlider>

using namespace GUIUtil;

namespace
{
void AddTotal(QGridLayout* grid, int row, Qt::GlobalColor colour, const QString& caption,
              QLabel* total)
{
    QPixmap line(14, 3);
    line.fill(colour);
    auto* const legend = new QLabel;
    legend->setPixmap(line);
    total->setMinimumWidth(56);
    total->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    grid->addWidget(legend, row, 0);
    grid->addWidget(withRole("caption", new QLabel(caption)), row, 1);
    grid->addWidget(withRole("amount", total), row, 2);
}
}  // namespace

TrafficTab::TrafficTab()
    : trafficGraph(named<TrafficGraphWidget>("trafficGraph")),
      lblBytesIn(plainLabel("lblBytesIn")),
      lblBytesOut(plainLabel("lblBytesOut"))
{
    auto* const grid = new QGridLayout(this);
    grid->setHorizontalSpacing(16);
    grid->setVerticalSpacing(12);
    grid->addWidget(trafficGraph, 0, 0);
    grid->addLayout(buildControls(), 1, 0);
    grid->addWidget(buildTotals(), 0, 1, Qt::AlignTop);
}

QLayout* TrafficTab::buildControls()
{
    auto* const span = named<QLabel>("lblGraphRange");
    span->setMinimumWidth(100);
    span->setAlignment(Qt::AlignCenter);

    auto* const slider = named<QSlider>("sldGraphRange", Qt::Horizontal);
    slider->setRange(0, TrafficGraphData::RangeCount - 1);
    slider->setPageStep(1);
    connect(slider, &QSlider::valueChanged, this, [this, span](int range) {
        trafficGraph->setGraphRange(static_cast<TrafficGraphData::GraphRange>(range));
        span->setText(formatDurationStr(TrafficGraphData::RangeMinutes[range] * 60));
    });
    slider->setValue(TrafficGraphWidget::DEFAULT_RANGE);

    auto* const clear = pushButton("btnClearTrafficGraph", tr("&Clear"));
    connect(clear, &QPushButton::clicked, trafficGraph, &TrafficGraphWidget::clear);

    auto* const row = new QHBoxLayout;
    row->addWidget(slider);
    row->addWidget(span);
    row->addWidget(clear);
    return row;
}

QWidget* TrafficTab::buildTotals()
{
    auto* const group = new QGroupBox(tr("Totals"));
    auto* const grid = new QGridLayout(group);
    grid->setSpacing(8);
    AddTotal(grid, 0, TrafficGraphWidget::RECEIVED_COLOUR, tr("Received"), lblBytesIn);
    AddTotal(grid, 1, TrafficGraphWidget::SENT_COLOUR, tr("Sent"), lblBytesOut);
    return group;
}

void TrafficTab::setClientModel(ClientModel* model)
{
    trafficGraph->setClientModel(model);
    if (!model) return;
    updateTrafficStats(model->getTotalBytesRecv(), model->getTotalBytesSent());
    connect(model, &ClientModel::bytesChanged, this, &TrafficTab::updateTrafficStats);
}

void TrafficTab::updateTrafficStats(quint64 totalBytesIn, quint64 totalBytesOut)
{
    lblBytesIn->setText(FormatBytes(totalBytesIn));
    lblBytesOut->setText(FormatBytes(totalBytesOut));
}

QString TrafficTab::FormatBytes(quint64 bytes)
{
    if (bytes >> 30) return tr("%1 GB").arg(bytes >> 30);
    if (bytes >> 20) return tr("%1 MB").arg(bytes >> 20);
    if (bytes >> 10) return tr("%1 KB").arg(bytes >> 10);
    return tr("%1 B").arg(bytes);
}
