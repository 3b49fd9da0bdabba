#include "qt/pages/applications/applicationsregistry.h"

#include "assets/queries.h"
#include "consensus/deployment.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/payloadfields.h"
#include "wallet/balances.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>

namespace
{
// The text of a required field. Without a refusal for them, reserved words pass.
std::string ReadText(QLineEdit* field, size_t maxBytes, const QString& tooLong,
                     const QString& reserved = {})
{
    Refusal::unless(!GUIUtil::invalidInput(field), {});
    const std::string text = TrimmedText(field);
    Refusal::unless(reserved.isEmpty() || !IsKeyWord(text), reserved, field);
    Refusal::unless(text.size() <= maxBytes, tooLong, field);
    return text;
}

std::string ReadUrl(QLineEdit* field, const QString& tooLong, const QString& reserved)
{
    const std::string url = ReadText(field, MAX_URL_BYTES, tooLong, reserved);
    Refusal::unless(IsValidUrl(url),
                    ApplicationsRegistry::tr("A URL begins with http:// or https:// and the name "
                                             "of a site."),
                    field);
    return url;
}

QLineEdit* UrlEdit(const QString& name)
{
    QLineEdit* edit = PayloadFields::textEdit(name, MAX_URL_BYTES);
    edit->setPlaceholderText(
        ApplicationsRegistry::tr("Maximum %1 characters ,URL start with http://")
            .arg(MAX_URL_BYTES));
    return edit;
}

}  // namespace

ApplicationsRegistry::ApplicationsRegistry(QWidget* page)
    : QWidget(page), form(page, tr("Application registry"))
{
    setObjectName("ApplicationsRegistry");
    createFields();
    layOut();
    showDeveloperType();
}

void ApplicationsRegistry::createFields()
{
    using Fields = PayloadFields;
    applicationNameEdit = Fields::textEdit("applicationNameEdit", MAX_APP_NAME_BYTES,
                                           Fields::namePattern(MAX_APP_NAME_BYTES, true));
    devTypeComboBox = GUIUtil::named<QComboBox>("devTypeComboBox");
    devTypeComboBox->addItems({tr("Company"), tr("Personal")});
    connect(devTypeComboBox, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &ApplicationsRegistry::showDeveloperType);
    devNameEdit = Fields::textEdit("devNameEdit", MAX_DEVELOPER_BYTES);
    urlEdit = UrlEdit("urlEdit");
    logoURLEdit = UrlEdit("logoURLEdit");
    coverURLEdit = UrlEdit("coverURLEdit");
    applicationDescEdit = Fields::textEdit("applicationDescEdit", MAX_APP_DESC_BYTES);
}

void ApplicationsRegistry::layOut()
{
    QPushButton* detectButton = GUIUtil::pushButton("detectExistButton", tr("Detect exist"));
    QPushButton* registerButton = GUIUtil::pushButton("registerButton", tr("Register"));
    connect(detectButton, &QPushButton::clicked, this, &ApplicationsRegistry::detectExist);
    connect(registerButton, &QPushButton::clicked, this,
            &ApplicationsRegistry::registerApplication);

    QGridLayout* grid = PayloadFields::grid(this);
    const auto add = [&](int row, const char* name, const QString& text, QWidget* field) {
        QLabel* caption = GUIUtil::captionFor(field, name, text);
        grid->addWidget(caption, row, 0);
        grid->addWidget(field, row, 1, 1, field == applicationNameEdit ? 1 : 2);
        return caption;
    };
    add(0, "label", tr("Application Name:"), applicationNameEdit);
    grid->addWidget(detectButton, 0, 2);
    add(1, "label_6", tr("Developer Type:"), devTypeComboBox);
    personalNameLabel = GUIUtil::captionFor(devNameEdit, "personalNameLabel", tr("Personal Name:"));
    grid->addWidget(personalNameLabel, 2, 0);
    companyWidgets = {add(2, "companyNameLabel", tr("Company Name:"), devNameEdit),
                      add(3, "urlLabel", tr("Official URL:"), urlEdit),
                      add(4, "logoURLLabel", tr("Application Logo URL:"), logoURLEdit),
                      add(5, "coverURLLabel", tr("Application Cover URL:"), coverURLEdit),
                      urlEdit,
                      logoURLEdit,
                      coverURLEdit};
    add(6, "label_5", tr("Application Description:"), applicationDescEdit);
    PayloadFields::addButton(this, registerButton);
    layout()->addWidget(GUIUtil::noteWithLink(
        "registerHelp", tr("* Application Use Reference ") + "%1", deployment::APPLICATION_GUIDE));
}

bool ApplicationsRegistry::isCompany() const
{
    return devTypeComboBox->currentIndex() == 0;
}

void ApplicationsRegistry::showDeveloperType()
{
    for (QWidget* widget : companyWidgets) widget->setVisible(isCompany());
    personalNameLabel->setVisible(!isCompany());
}

bool ApplicationsRegistry::invalidInput()
{
    QList<QLineEdit*> required{applicationNameEdit, devNameEdit};
    if (isCompany()) required << urlEdit << logoURLEdit << coverURLEdit;
    required << applicationDescEdit;
    return std::any_of(required.begin(), required.end(), GUIUtil::invalidInput);
}

void ApplicationsRegistry::detectExist()
{
    if (form.passes([this] { readName(); })) form.inform(tr("Application name is available!"));
}

void ApplicationsRegistry::registerApplication()
{
    // The user is not asked for the passphrase while the form is incomplete.
    if (form.needsUnlock() && invalidInput()) return;
    if (!form.send(
            [this](const CWallet& wallet) { return propose(wallet); },
            tr("Register application failed, please check your wallet and try again later!"))) {
        return;
    }
    form.informOfSending();
    devTypeComboBox->setCurrentIndex(0);
    for (QLineEdit* edit : {applicationNameEdit, devNameEdit, urlEdit, logoURLEdit, coverURLEdit,
                            applicationDescEdit}) {
        edit->clear();
    }
}

std::string ApplicationsRegistry::readName() const
{
    const std::string name =
        ReadText(applicationNameEdit, MAX_APP_NAME_BYTES, tr("Application name input too long"),
                 tr("Application name is internal reserved words, not allowed to use"));
    Refusal::unless(!ExistAppName(name, true), tr("Application name existed!"),
                    applicationNameEdit);
    return name;
}

CAppData ApplicationsRegistry::readApplication() const
{
    CAppData app;
    app.appName = readName();
    app.devType = static_cast<uint8_t>(devTypeComboBox->currentIndex() + 1);
    app.devName =
        ReadText(devNameEdit, MAX_DEVELOPER_BYTES, tr("Company name input too long"),
                 isCompany() ? tr("Company name is internal reserved words, not allowed to use")
                             : tr("Personal name is internal reserved words, not allowed to use"));
    if (isCompany()) {
        app.webUrl = ReadUrl(urlEdit, tr("Official URL input too long"),
                             tr("Official URL is internal reserved words, not allowed to use"));
        app.logoUrl =
            ReadUrl(logoURLEdit, tr("Application logo URL input too long"),
                    tr("Application logo URL is internal reserved words, not allowed to use"));
        app.coverUrl =
            ReadUrl(coverURLEdit, tr("Application cover URL input too long"),
                    tr("Application cover URL is internal reserved words, not allowed to use"));
    }
    for (QLineEdit* edit : {urlEdit, logoURLEdit, coverURLEdit}) GUIUtil::setValidInput(edit, true);
    app.appDesc = ReadText(applicationDescEdit, MAX_APP_DESC_BYTES,
                           tr("Application description input too long"));
    return app;
}

Proposal ApplicationsRegistry::propose(const CWallet& wallet) const
{
    const CAppData app = readApplication();
    Refusal::unless(!ExistAppId(app.GetId(), true), tr("Application ID existed!"));
    Refusal::unless(!LacksNetwork(wallet), tr("Peer-to-peer functionality missing or disabled!"));
    const CAmount burn = PayloadForm::requireBurn();
    Refusal::unless(GetBalance(wallet) > burn + APP_OUT_VALUE,
                    tr("Insufficient kova funds,register applications need to consume %1")
                        .arg(form.formatCoins(burn + PayloadForm::FEE_RESERVE)));
    return {MakeRegistration(app, burn),
            tr("Register applications need to consume %1, are you sure to register?")
                    .arg(form.formatCoins(burn)) +
                "\n\n" +
                tr("Application: %1\n\nThe coins are gone for good, and everybody can read the "
                   "entry for ever.")
                    .arg(QString::fromStdString(app.appName))};
}
