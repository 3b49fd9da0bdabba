#include "unit/qt/wheel.h"

#include "consensus/chainparams.h"
#include "qt/widgets/assetnamebox.h"
#include "qt/widgets/assetselector.h"
#include "qt/widgets/customslider.h"
#include "qt/widgets/lockedmonthfield.h"
#include "qt/widgets/quenaryamountfield.h"
#include "qt/widgets/wheelguard.h"
#include "unit/qt/helpers.h"

#include <QLineEdit>
#include <QScrollArea>
#include <QScrollBar>
#include <QTabBar>
#include <QVBoxLayout>

TEST(WheelGuard, WhoScrollsThePageChangesNoField)
{
    SelectParams("main");
    WheelGuard guard;
    qApp->installEventFilter(&guard);

    QuenaryAmountField amount;
    LockedMonthField months;
    AssetSelector selector(AssetSelector::Completion::WithCoin);
    AssetNameBox names;
    CustomSlider ratio;
    QTabBar tabs;
    QLineEdit address;
    amount.setValue(COIN);
    selector.addAssets({{"GOLD", {}}});
    names.addNames({"GOLD", "SILVER"});
    for (const char* tab : {"one", "two"}) tabs.addTab(tab);
    const std::pair<QWidget*, std::function<QString()>> fields[] = {
        {&amount, [&] { return amount.textValue(); }},
        {&months, [&] { return months.text(); }},
        {&selector, [&] { return selector.currentText(); }},
        {&names, [&] { return names.currentText(); }},
    };

    QScrollArea area;
    auto* const page = new QWidget;
    auto* const rows = new QVBoxLayout(page);
    const std::initializer_list<QWidget*> others{&address, &ratio, &tabs};
    for (QWidget* other : others) rows->addWidget(other);
    for (const auto& [field, value] : fields) rows->addWidget(field);
    rows->addSpacing(2000);
    area.setWidget(page);
    area.resize(600, 500);
    area.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&area, 120000));

    QScrollBar* const bar = area.verticalScrollBar();
    for (const auto& [field, value] : fields) {
        SCOPED_TRACE(field->metaObject()->className());
        const QString before = value();
        for (QWidget* focused : {static_cast<QWidget*>(&address), field}) {
            focused->setFocus();
            bar->setValue(0);
            TurnWheel(field, -1);
            EXPECT_EQ(value(), before);
            EXPECT_TRUE(focused->hasFocus());
            EXPECT_GT(bar->value(), 0);
        }
    }
    const int before = ratio.value();
    TurnWheel(&ratio, -1);
    EXPECT_EQ(ratio.value(), before);
    ratio.setFocus();
    TurnWheel(&ratio, -1);
    EXPECT_LT(ratio.value(), before);
    TurnWheel(&tabs, -1);
    EXPECT_EQ(tabs.currentIndex(), 1);

    // They belong to this function.
    for (const auto& [field, value] : fields) field->setParent(nullptr);
    for (QWidget* other : others) other->setParent(nullptr);
}
