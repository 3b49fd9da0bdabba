/*
 * Runs the registered benchmarks inside one Qt application that needs no display.
 */
#include "../yardstick.h"
#include "qt/res/look.h"

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);

    const QTemporaryDir home;
    // Set before the application is constructed, which picks its platform plugin then.
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    ApplyLook();
    UseKeys();
    benchmark::RunSpecifiedBenchmarks();
}
