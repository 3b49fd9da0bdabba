#include "qt/app/freespacechecker.h"

#include "qt/util/guiutil.h"

#include <QDir>
#include <QTemporaryFile>

#include <filesystem>

namespace fs = std::filesystem;

FreespaceChecker::Verdict FreespaceChecker::check(const QString& path)
{
    try {
        const fs::path directory = GUIUtil::qstringToBoostPath(path);
        fs::path existing = directory;
        while (existing.has_parent_path() && existing.has_relative_path() &&
               !fs::exists(existing)) {
            existing = existing.parent_path();
        }
        const quint64 available = fs::space(existing).available;

        if (!fs::exists(directory))
            return {true, tr("A new data directory will be created."), available};
        if (!fs::is_directory(directory))
            return {false, tr("Path already exists, and is not a directory.")};
        if (QTemporaryFile probe(path + "/kova-XXXXXX"); !probe.open()) {
            return {false, tr("Nothing can be written to this directory: %1")
                               .arg(probe.errorString().toHtmlEscaped())};
        }
        return {true,
                tr("Directory already exists. Add %1 if you intend to create a new directory here.")
                    .arg("<code>" + QDir::toNativeSeparators("/") + tr("name") + "</code>"),
                available};
    } catch (const fs::filesystem_error&) {
        return {false, tr("Cannot create data directory here.")};
    }
}
