#pragma once

#include <QWidget>

class ApplicationsRegistry;
class QVBoxLayout;
class WalletModel;

// The page on which applications are registered, with the record of that.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class ApplicationsPage : public QWidget
{
    Q_OBJECT

public:
    ApplicationsPage();

    void setWalletModel(WalletModel* model);
    // The tab takes the layout, which has a margin only at the top.
    void setRegistRecordLayout(QVBoxLayout* layout);

private:
    ApplicationsRegistry* const registry;
    QWidget* const tabRegistRecord;
};
