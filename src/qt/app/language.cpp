#include "qt/app/language.h"

#include "util/args.h"
#include "util/ui_interface.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QLocale>
#include <QSettings>
#include <QTranslator>

namespace
{
std::string TranslateNodeText(const char* text)
{
    return QCoreApplication::translate("kova-core", text).toStdString();
}

// A language without a file stays English.
void Install(const QString& name, const QString& folder)
{
    auto* translator = new QTranslator(QCoreApplication::instance());
    if (translator->load(name, folder)) QCoreApplication::installTranslator(translator);
}
}  // namespace

QString CurrentLanguageTerritory()
{
    QString code = QSettings().value("language").toString();
    if (code.isEmpty()) code = QLocale::system().name();
    code = QString::fromStdString(GetArg("-lang", code.toStdString()));
    return code == "C" ? "en" : code;
}

void InstallTranslators()
{
    qDeleteAll(qApp->findChildren<QTranslator*>(QString(), Qt::FindDirectChildrenOnly));

    const QString code = CurrentLanguageTerritory();
    const QString base = code.section('_', 0, -2);
    const QString toolkit = QLibraryInfo::location(QLibraryInfo::TranslationsPath);
    // The last is asked first. English is behind all: some texts of the code are only keys.
    Install("en", ":/translations/");
    Install("qt_" + base, toolkit);
    Install("qt_" + code, toolkit);
    Install(base, ":/translations/");
    Install(code, ":/translations/");

    if (translationInterface.Translate.empty())
        translationInterface.Translate.connect(TranslateNodeText);
}
