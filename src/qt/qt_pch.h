// Precompiled for every source file of the windows: what nearly all of them use.
#include "pch.h"

#include <optional>

#include <QDateTime>
#include <QDialog>
#include <QObject>
#include <QString>
#include <QVariant>
#include <QWidget>
