// Precompiled for every test of the windows.
#include "qt/qt_pch.h"

#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTest>
