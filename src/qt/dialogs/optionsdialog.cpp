#include "qt/dialogs/optionsdialog.h"

#include "net/netbase.h"
#include "qt/dialogs/optionsform.h"
#include "qt/models/optionsmodel.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/units.h"
#include "qt/widgets/numberbox.h"
#include "qt/widgets/qvalidatedlineedit.h"
#include "qt/widgets/qvaluecombobox.h"
#include "wallet/wallet.h"

#include <QAbstractItemDelegate>
#include <QCheckBox>
#include <QDataWidgetMapper>
#include <QDir>
#include <QLabel>
#include <QMetaMethod>
#include <QMetaProperty>
#include <QPushButton>
#include <QSettings>
#include <QTabWidget>
#include <QTimer>
#include <QValidator>

#include <algorithm>
#include <tuple>

namespace
{
constexpr int WARNING_MS = 10000;
constexpr int MIN_DIGITS = 2;

// A bare numeric address, read as the node will read it at its next start.
bool IsProxyHost(const QString& host)
{
    const CService proxy =
        LookupNumeric(OptionsModel::proxyAddress(host, "9050").toUtf8().constData());
    return proxy.IsValid() && !proxy.IsTor();
}

class ProxyAddressValidator : public QValidator
{
public:
    using QValidator::QValidator;
    State validate(QString& input, int&) const override
    {
        return IsProxyHost(input) ? Acceptable : Invalid;
    }
};

bool IsPort(const QString& text)
{
    return text != "0" && text == QString::number(text.toUShort());
}

// A choice made for whole coins shows the same precision in milli-coins.
int FittingDigits(int digits, int unit)
{
    const int most = std::max(QuenaryUnits::decimals(unit), MIN_DIGITS);
    return std::clamp(digits > most ? digits - 3 : digits, MIN_DIGITS, most);
}

QString LanguageName(const QString& code)
{
    const QLocale locale(code);
    const QString country = code.contains('_') ? " - " + locale.nativeCountryName() : "";
    return locale.nativeLanguageName() + country + " (" + code + ")";
}
}  // namespace

OptionsDialog::OptionsDialog(QWidget* parent, bool enableWallet)
    : QDialog(parent),
      ui(std::make_unique<OptionsForm>(this)),
      mapper(new QDataWidgetMapper(this)),
      warningTimer(new QTimer(this))
{
    if (!enableWallet) ui->tabWidget->removeTab(ui->tabWidget->indexOf(ui->tabWallet));
    mapper->setSubmitPolicy(QDataWidgetMapper::ManualSubmit);
    mapper->setOrientation(Qt::Vertical);
    warningTimer->setSingleShot(true);
    warningTimer->setInterval(WARNING_MS);
    fillChoices();
    connectProxies();

    for (const CountBox* box : findChildren<CountBox*>()) {
        connect(box, &CountBox::valueChanged, this, &OptionsDialog::updateStatus);
    }
    connect(warningTimer, &QTimer::timeout, this, &OptionsDialog::updateStatus);
    connect(ui->okButton, &QPushButton::clicked, this, &OptionsDialog::submit);
    connect(ui->cancelButton, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui->resetButton, &QPushButton::clicked, this, &OptionsDialog::confirmReset);
}

OptionsDialog::~OptionsDialog() = default;

void OptionsDialog::fillChoices()
{
    ui->theme->addItem("KOVA-light", "light");
    ui->lang->addItem("(" + tr("default") + ")", "");
    for (const QString& code : QDir(":translations").entryList()) {
        ui->lang->addItem(LanguageName(code), code);
    }

    // The status bar may have changed the unit since the digits were chosen.
    QSettings settings;
    const int unit = settings.value("nDisplayUnit").toInt();
    if (const int digits = settings.value("digits").toInt(); unit != QuenaryUnits::Coin) {
        settings.setValue("digits", FittingDigits(digits, unit));
    }
    ui->unit->setModel(new QuenaryUnits(this));
    ui->unit->setValue(unit);
    updateDigits();
}

void OptionsDialog::connectProxies()
{
    for (const OptionsForm::Proxy& proxy : {ui->proxy, ui->torProxy}) {
        proxy.host->setCheckValidator(new ProxyAddressValidator(this));
        connect(proxy.use, &QCheckBox::toggled, proxy.host, &QValidatedLineEdit::setEnabled);
        connect(proxy.use, &QCheckBox::toggled, proxy.port, &QWidget::setEnabled);
        // With every key: Return presses OK without leaving the field.
        connect(proxy.use, &QCheckBox::toggled, this, &OptionsDialog::updateStatus);
        connect(proxy.host, &QLineEdit::textChanged, this, &OptionsDialog::updateStatus);
        connect(proxy.port, &QLineEdit::textChanged, this, &OptionsDialog::updateStatus);
    }
}

void OptionsDialog::setModel(OptionsModel* newModel)
{
    model = newModel;
    if (model) {
        const QString overridden = model->getOverriddenOptionsText();
        ui->overriddenByCommandLineLabel->setText(overridden.isEmpty() ? tr("none") : overridden);
        mapWidgets();
        updateDefaultProxyNets();
        updateStatus();
    }
    // Only now, so that loading warns of nothing.
    warnOfChangesThatNeedRestart();
    connect(ui->unit, &QValueComboBox::valueChanged, this, &OptionsDialog::updateDigits);
}

std::vector<std::pair<QWidget*, OptionsModel::OptionID>> OptionsDialog::mappings() const
{
    return {
        {ui->quenaryAtStartup, OptionsModel::StartOnSystemStartup},
        {ui->databaseCache, OptionsModel::DatabaseCache},
        {ui->threadsScriptVerif, OptionsModel::ThreadsScriptVerif},
        {ui->coinControlFeatures, OptionsModel::CoinControlFeatures},
        {ui->showMasternodesTab, OptionsModel::ShowMasternodesTab},
        {ui->showAdvancedMWUI, OptionsModel::ShowAdvancedMWUI},
        {ui->lowKeysWarning, OptionsModel::LowKeysWarning},
        {ui->mixwellMultiSession, OptionsModel::MixwellMultiSession},
        {ui->spendZeroConfChange, OptionsModel::SpendZeroConfChange},
        {ui->mixwellRounds, OptionsModel::MixwellRounds},
        {ui->mixwellAmount, OptionsModel::MixwellAmount},
        {ui->mapPortUpnp, OptionsModel::UseUPnP},
        {ui->allowIncoming, OptionsModel::Listen},
        {ui->proxy.use, OptionsModel::UseProxy},
        {ui->proxy.host, OptionsModel::ProxyIP},
        {ui->proxy.port, OptionsModel::ProxyPort},
        {ui->torProxy.use, OptionsModel::UseSeparateProxyTor},
        {ui->torProxy.host, OptionsModel::SeparateProxyTorIP},
        {ui->torProxy.port, OptionsModel::SeparateProxyTorPort},
        {ui->lang, OptionsModel::Language},
        {ui->theme, OptionsModel::Theme},
        // Before the unit: widgets that redraw for a new unit read the digits.
        {ui->digits, OptionsModel::Digits},
        {ui->unit, OptionsModel::DisplayUnit},
        {ui->thirdPartyTxUrls, OptionsModel::ThirdPartyTxUrls},
    };
}

void OptionsDialog::mapWidgets()
{
    mapper->setModel(model);
    for (const auto& [widget, row] : mappings()) {
        mapper->addMapping(widget, row);
        // The delegate would keep the Escape key from the dialog.
        widget->removeEventFilter(mapper->itemDelegate());
    }
    mapper->toFirst();
}

void OptionsDialog::warnOfChangesThatNeedRestart()
{
    const QMetaMethod warn =
        staticMetaObject.method(staticMetaObject.indexOfSlot("warnOfRestart()"));
    for (const auto& [widget, row] : mappings()) {
        if (!OptionsModel::needsRestart(row)) continue;
        connect(widget, widget->metaObject()->userProperty().notifySignal(), this, warn);
    }
}

void OptionsDialog::warnOfRestart()
{
    warningTimer->start();
    updateStatus();
}

void OptionsDialog::submit()
{
    if (model) {
        const bool startAtLogin = ui->quenaryAtStartup->isChecked();
        mapper->submit();
        if (model->index(OptionsModel::StartOnSystemStartup).data(Qt::EditRole) != startAtLogin) {
            GUIUtil::showMessage(this, QMessageBox::Warning, windowTitle(),
                                 tr("The start on system login could not be changed."));
        }
    }
    // The rounds after which a coin counts as mixed may have changed.
    if (pwalletMain) pwalletMain->MarkDirty();
    accept();
}

QString OptionsDialog::describeReset() const
{
    const auto stored = [this](OptionsModel::OptionID row) {
        return model->index(row).data(Qt::EditRole);
    };
    QString text = tr(
        "All settings of this dialog get their first values again, and so do the chosen fee, the "
        "filters and the places of the windows. The wallet stays where it is.");
    for (const auto& [use, host, port] :
         {std::tuple{OptionsModel::UseProxy, OptionsModel::ProxyIP, OptionsModel::ProxyPort},
          std::tuple{OptionsModel::UseSeparateProxyTor, OptionsModel::SeparateProxyTorIP,
                     OptionsModel::SeparateProxyTorPort}}) {
        if (!stored(use).toBool()) continue;
        text +=
            "<br><br><b>" +
            tr("The next start no longer uses the proxy %1, so others can see your address.")
                .arg(OptionsModel::proxyAddress(stored(host).toString(), stored(port).toString())
                         .toHtmlEscaped()) +
            "</b>";
    }
    return text;
}

void OptionsDialog::confirmReset()
{
    if (!model) return;
    const QString question = tr("Client restart required to activate changes.") + "<br><br>" +
                             describeReset() + "<br><br>" +
                             tr("Client will be shut down. Do you want to proceed?");
    if (!GUIUtil::askQuestion(this, QMessageBox::Question, tr("Confirm options reset"), question,
                              tr("Yes"), tr("Cancel"), Qt::RichText)) {
        return;
    }
    model->Reset();
    QCoreApplication::quit();
}

QString OptionsDialog::fault() const
{
    // The node refuses to start with a bad proxy, and this dialog could not be reached again.
    for (const auto& [use, host, port] : {ui->proxy, ui->torProxy}) {
        if (!use->isChecked()) continue;
        if (!IsProxyHost(host->text())) return tr("The supplied proxy address is invalid.");
        if (!IsPort(port->text())) return tr("The proxy port must be a number from 1 to 65535.");
    }
    for (int tab = 0; tab < ui->tabWidget->count(); ++tab) {
        for (const CountBox* box : ui->tabWidget->widget(tab)->findChildren<CountBox*>()) {
            if (const QString text = box->fault(); !text.isEmpty()) {
                return ui->tabWidget->tabText(tab).remove('&') + ": " + text;
            }
        }
    }
    return {};
}

void OptionsDialog::updateStatus()
{
    for (const auto& [use, host, port] : {ui->proxy, ui->torProxy}) {
        GUIUtil::setValidInput(port, !use->isChecked() || IsPort(port->text()));
    }
    QString status = fault();
    ui->okButton->setEnabled(status.isEmpty());
    if (status.isEmpty() && warningTimer->isActive()) {
        status = tr("This change would require a client restart.");
    } else if (status.isEmpty() && model && model->isRestartRequired()) {
        status = tr("Client restart required to activate changes.");
    }
    ui->statusLabel->setText(status);
}

void OptionsDialog::updateDefaultProxyNets()
{
    const auto usesShownProxy = [this](Network network) {
        proxyType used;
        return GetProxy(network, used) &&
               used.proxy.ToStringIP() == ui->proxy.host->text().toStdString() &&
               QString::number(used.proxy.GetPort()) == ui->proxy.port->text();
    };
    ui->proxyReachIPv4->setChecked(usesShownProxy(NET_IPV4));
    ui->proxyReachIPv6->setChecked(usesShownProxy(NET_IPV6));
    ui->proxyReachTor->setChecked(usesShownProxy(NET_TOR));
}

void OptionsDialog::updateDigits()
{
    const int unit = ui->unit->value().toInt();
    const int chosen = FittingDigits(ui->digits->value().toInt(), unit);
    ui->digits->clear();
    for (int digits = MIN_DIGITS; digits <= QuenaryUnits::decimals(unit); ++digits) {
        ui->digits->addItem(QString::number(digits), QString::number(digits));
    }
    ui->digits->setValue(QString::number(chosen));
    ui->digits->setVisible(ui->digits->count() > 0);
    ui->digitsLabel->setVisible(ui->digits->count() > 0);
}
