#include "qt/pages/overview/umbrixconfig.h"

#include "mixwell/client.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/util/forms.h"
#include "qt/util/messagebox.h"
#include "qt/util/units.h"
#include "qt/widgets/buttons.h"

#include <QGridLayout>
#include <QPushButton>
#include <QSettings>

#include <vector>

using namespace GUIUtil;

namespace
{
constexpr int COINS_TO_MIX = 1000;

void AddLine(QGridLayout* grid, const QString& name)
{
    auto* line = named<QFrame>(name);
    line->setFrameShape(QFrame::HLine);
    grid->addWidget(line, grid->rowCount(), 0, 1, 2);
}
}  // namespace

struct UmbrixConfig::Preset {
    struct Text {
        QString objectName;
        QString text;
    };

    int rounds;
    Text button;
    Text description;
    std::vector<Text> cost;
    QString confirmation;
};

UmbrixConfig::UmbrixConfig(QWidget* parent) : QDialog(parent)
{
    setObjectName("UmbrixConfig");
    setWindowTitle(tr("Configure Mixwell"));

    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(24, 20, 24, 20);
    grid->setHorizontalSpacing(20);
    grid->setVerticalSpacing(16);
    grid->setColumnStretch(1, 1);
    grid->addWidget(
        withRole("heading", named<QLabel>("label", tr("Please select a privacy level."))), 0, 0, 1,
        2);

    addPreset(grid,
              {2,
               {"buttonBasic", tr("Basic Privacy")},
               {"label_2", tr("Use 2 separate masternodes to mix funds up to 1000 KOVA")},
               {{"label_6", tr("This option is the quickest and will cost about ~0.025 KOVA to "
                               "anonymize 1000 KOVA")}},
               tr("Mixwell was successfully set to basic (%1 and 2 rounds). You can change this at "
                  "any time by opening Kova's configuration screen.")});
    AddLine(grid, "line");
    addPreset(grid,
              {8,
               {"buttonHigh", tr("High Privacy")},
               {"label_3", tr("Use 8 separate masternodes to mix funds up to 1000 KOVA")},
               {{"label_7", tr("This option is moderately fast and will cost about 0.05 KOVA to "
                               "anonymize 1000 KOVA")}},
               tr("Mixwell was successfully set to high (%1 and 8 rounds). You can change this at "
                  "any time by opening Kova's configuration screen.")});
    AddLine(grid, "line_2");
    addPreset(grid,
              {16,
               {"buttonMax", tr("Maximum Privacy")},
               {"label_4", tr("Use 16 separate masternodes")},
               {{"label_8", tr("This is the slowest and most secure option. Using maximum "
                               "anonymity will cost")},
                {"label_9", tr("0.1 KOVA per 1000 KOVA you anonymize.")}},
               tr("Mixwell was successfully set to maximum (%1 and 16 rounds). You can change this "
                  "at any time by opening Kova's configuration screen.")});
}

void UmbrixConfig::addPreset(QGridLayout* grid, const Preset& preset)
{
    QPushButton* button = pushButton(preset.button.objectName, preset.button.text);
    connect(button, &QPushButton::clicked, this,
            [this, preset] { choose(preset.rounds, preset.confirmation); });

    auto* texts = new QVBoxLayout;
    texts->setSpacing(3);
    texts->addWidget(named<QLabel>(preset.description.objectName, preset.description.text));
    for (const Preset::Text& line : preset.cost) {
        texts->addWidget(withRole("caption", named<QLabel>(line.objectName, line.text)));
    }

    const int row = grid->rowCount();
    grid->addWidget(button, row, 0);
    grid->addLayout(texts, row, 1);
}

void UmbrixConfig::choose(int rounds, const QString& confirmation)
{
    QSettings settings;
    settings.setValue("nMixwellRounds", rounds);
    settings.setValue("nMixwellAmount", COINS_TO_MIX);
    mixwellClient.nMixwellRounds = rounds;
    mixwellClient.nMixwellAmount = COINS_TO_MIX;

    const int unit = walletModel->getOptionsModel()->getDisplayUnit();
    showMessage(this, QMessageBox::Information, tr("Mixwell Configuration"),
                confirmation.arg(QuenaryUnits::formatWithUnit(unit, COINS_TO_MIX * COIN)),
                tr("Ok"));
    accept();
}
