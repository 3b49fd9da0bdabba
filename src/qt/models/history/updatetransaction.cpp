#include "qt/models/history/updatetransaction.h"

#include "assets/queries.h"
#include "chain/chain.h"
#include "payload/limits.h"
#include "qt/models/history/transactiontablemodel.h"
#include "storage/indexrecords.h"
#include "util/log.h"
#include "util/threads.h"
#include "wallet/balances.h"
#include "wallet/spend/payloadsend.h"
#include "wallet/wallet.h"

#include <QDeadlineTimer>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <iterator>
#include <map>
#include <mutex>
#include <stdexcept>
#include <tuple>
#include <vector>

using namespace std::chrono_literals;

namespace
{
constexpr size_t BATCH_SIZE = 50;
constexpr auto REPORT_INTERVAL = 250ms;
constexpr auto HEIGHT_POLL_INTERVAL = 1s;
// Of the transactions that a rescan finds, so many raise a notice.
constexpr size_t ANNOUNCED_AFTER_RESCAN = 10;

bool MayPutCandy(const uint256& assetId)
{
    return CountCandyPuts(assetId) < MAX_CANDY_PUTS;
}
}  // namespace

// The jobs that wait for the thread. Any thread may call; its mutex comes after all other locks.
class CUpdateTransaction::Queue
{
public:
    enum class Job { Stop, Load, Follow, None };

    // The wallet's listeners, which end with the worker.
    boost::signals2::scoped_connection transactionListener;
    boost::signals2::scoped_connection progressListener;

    void add(const Notice& notice)
    {
        change([&] { (holding ? held : notices).push_back(notice); });
    }

    // Between 0 and 100 percent the wallet is being rescanned, and its notices are held back.
    void progress(int percent)
    {
        change([&] {
            if (percent == 0) holding = true;
            if (percent != 100) return;
            holding = false;
            for (; !held.empty(); held.pop_front()) {
                held.front().announce &= held.size() <= ANNOUNCED_AFTER_RESCAN;
                notices.push_back(held.front());
            }
        });
    }

    void askForLoad()
    {
        change([&] { loadWanted = true; });
    }

    void stop()
    {
        change([&] { stopping = true; });
    }

    bool isStopping() const { return stopping; }

    Job waitForJob(std::chrono::milliseconds limit)
    {
        std::unique_lock lock(mutex);
        changed.wait_for(lock, limit, [&] { return stopping || loadWanted || !notices.empty(); });
        if (stopping) return Job::Stop;
        if (!std::exchange(loadWanted, false)) return notices.empty() ? Job::None : Job::Follow;
        notices.clear();  // the load will see what they tell
        return Job::Load;
    }

    void pause(std::chrono::nanoseconds time)
    {
        std::unique_lock lock(mutex);
        changed.wait_for(lock, time, [&] { return stopping.load(); });
    }

    std::vector<Notice> takeBatch()
    {
        const std::lock_guard lock(mutex);
        const auto end = notices.begin() + std::min(notices.size(), BATCH_SIZE);
        std::vector<Notice> batch(notices.begin(), end);
        notices.erase(notices.begin(), end);
        return batch;
    }

private:
    template <typename Change>
    void change(Change apply)
    {
        const std::lock_guard lock(mutex);
        apply();
        changed.notify_one();
    }

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<Notice> notices;
    std::deque<Notice> held;
    bool holding = false;
    bool loadWanted = false;
    std::atomic<bool> stopping = false;
};

CUpdateTransaction::CUpdateTransaction(CWallet* wallet, QObject* parent)
    : QThread(parent), wallet(wallet), queue(std::make_shared<Queue>())
{
    qRegisterMetaType<QList<TransactionRecord>>();
    qRegisterMetaType<HistoryChanges>("HistoryChanges");
    qRegisterMetaType<QList<AssetsDisplayInfo>>();
    qRegisterMetaType<QList<AssetBalance>>();

    queue->transactionListener = wallet->NotifyTransactionChanged.connect(
        [queue = queue](CWallet*, const uint256& hash, ChangeType status) {
            LogPrintCategory("qt", "NotifyTransactionChanged: %s status= %d\n", hash.ToString(),
                             static_cast<int>(status));
            queue->add({hash, status == CHANGE_NEW});
        });
    queue->progressListener = wallet->ShowProgress.connect(
        [queue = queue](const std::string&, int percent) { queue->progress(percent); });
}

CUpdateTransaction::~CUpdateTransaction()
{
    queue->transactionListener.disconnect();
    queue->progressListener.disconnect();
    queue->stop();
    wait();
}

void CUpdateTransaction::startMonitor()
{
    queue->askForLoad();
    start(QThread::LowPriority);
    // The program would wait for the history for ever.
    if (!isRunning()) throw std::runtime_error("The system gives no thread");
}

void CUpdateTransaction::run()
{
    RenameThread("kova-history");
    for (;;) {
        const Queue::Job job = queue->waitForJob(HEIGHT_POLL_INTERVAL);
        if (job == Queue::Job::Stop) return;
        try {
            if (job == Queue::Job::Load) loadHistory();
            if (job == Queue::Job::Follow) followChanges();
            // No transaction changes when a lock ends.
            if (std::exchange(lockedAssetsHeight, g_nChainHeight) != g_nChainHeight) {
                RefreshOverviewPageData({lockedAssets.begin(), lockedAssets.end()});
            }
        } catch (const std::exception& e) {
            PrintExceptionContinue(&e, "CUpdateTransaction");
        }
    }
}

void CUpdateTransaction::loadHistory()
{
    // In the order of the tables, the newest last.
    std::vector<std::tuple<int64_t, int64_t, uint256>> all;
    {
        LOCK(wallet->cs_wallet);
        all.reserve(wallet->mapWallet.size());
        for (const auto& [hash, wtx] : wallet->mapWallet) {
            all.emplace_back(wtx.GetTxTime(), wtx.nOrderPos, hash);
        }
    }
    std::ranges::sort(all);

    // A stranger can pay the wallet a million times, so only what the tables show is kept.
    const int limit = TransactionTableModel::displayLimit();
    std::map<ModelKind, int> rows;
    const auto isShown = [&](const TransactionRecord& record) {
        bool shown = false;
        for (const ModelKind kind : record.modelKinds) shown |= limit <= 0 || rows[kind]++ < limit;
        return shown;
    };
    QList<TransactionRecord> records;
    HistoryAssets assets;
    while (!all.empty()) {
        if (queue->isStopping()) return;
        std::vector<Notice> batch;
        for (; batch.size() < BATCH_SIZE && !all.empty(); all.pop_back()) {
            batch.push_back({std::get<uint256>(all.back())});
        }
        HistoryChanges changes;
        decompose(batch, changes, assets);
        for (const Notice& notice : batch) {
            std::ranges::copy_if(std::as_const(changes[notice.hash].records),
                                 std::back_inserter(records), isShown);
        }
    }
    Q_EMIT historyLoaded(records);
    reportAssets(assets);
}

void CUpdateTransaction::followChanges()
{
    HistoryChanges changes;
    HistoryAssets assets;
    const QDeadlineTimer reportDue(REPORT_INTERVAL);
    while (!reportDue.hasExpired() && !queue->isStopping()) {
        const std::vector<Notice> batch = queue->takeBatch();
        if (batch.empty()) break;
        for (size_t n = 0; n < batch.size(); ++n) {
            LogPrintCategory("qt", "CUpdateTransaction::decomposeTransaction: txHash%d:  %s\n",
                             n + 1, batch[n].hash.ToString());
        }
        decompose(batch, changes, assets);
    }
    Q_EMIT updateAllTransaction(changes);
    LogPrintCategory("qt",
                     "CUpdateTransaction::decomposeTransaction result: txCount: %d, assetCount: "
                     "%d, issueAssetCount: %d\n",
                     changes.size(), assets.displayed.size(), assets.issued.size());
    reportAssets(assets);
    queue->pause(reportDue.remainingTimeAsDuration());
}

void CUpdateTransaction::decompose(std::span<const Notice> batch, HistoryChanges& changes,
                                   HistoryAssets& assets)
{
    // The locks are not fair: without a gap, a waiting thread would wait for all batches.
    usleep(100);

    LOCK2(cs_main, wallet->cs_wallet);
    for (const Notice& notice : batch) {
        try {
            QList<TransactionRecord> records;
            const CWalletTx* wtx = wallet->GetWalletTx(notice.hash);
            if (wtx && TransactionRecord::showTransaction(*wtx)) {
                records = TransactionRecord::decomposeTransaction(*wallet, *wtx, assets);
            }
            NewTxData& change = changes[notice.hash];
            change.records = records;
            // A payment that the pool refused arrives abandoned: it was not sent.
            change.announce |= notice.announce && wtx && !wtx->IsAbandoned();
        } catch (const std::exception& e) {
            LogPrintError("CUpdateTransaction: cannot read %s: %s", notice.hash.ToString(),
                          e.what());
        }
    }
}

void CUpdateTransaction::reportAssets(const HistoryAssets& assets)
{
    if (assets.displayed.isEmpty()) return;
    Q_EMIT updateAssetDisplayInfo(assets.displayed.values());
    std::vector<uint256> ids;
    for (const AssetsDisplayInfo& asset : assets.displayed) ids.push_back(asset.id);
    RefreshOverviewPageData(ids);
    RefreshIssuedAssets(assets.issued);
}

void CUpdateTransaction::RefreshOverviewPageData(const std::vector<uint256>& ids)
{
    QList<AssetBalance> balances;
    std::map<uint256, WalletBalances> sums;
    for (const uint256& id : ids) {
        if (queue->isStopping()) return;
        CAssetId_AssetInfo_IndexValue info;
        if (!GetAssetInfoByAssetId(id, info, false)) continue;
        AssetBalance balance;
        balance.assetName = info.assetData.assetName;
        balance.unit = QString::fromStdString(info.assetData.assetUnit);
        balance.decimals = info.assetData.decimals;
        balance.id = id;
        balances.append(balance);
        sums[id];
    }
    if (balances.isEmpty()) return;
    CountAssets(*wallet, sums);
    for (AssetBalance& balance : balances) {
        const WalletBalances& sum = sums[balance.id];
        balance.amount = sum.balance;
        balance.unconfirmedAmount = sum.unconfirmed;
        balance.lockedAmount = sum.locked;
        if (sum.locked != 0) {
            lockedAssets.insert(balance.id);
        } else {
            lockedAssets.erase(balance.id);
        }
    }
    Q_EMIT updateOverviePage(balances);
}

void CUpdateTransaction::RefreshIssuedAssets(const std::map<std::string, CAssetData>& issued)
{
    QByteArrayList all;
    QByteArrayList openForCandy;
    for (const auto& [name, asset] : issued) {
        all.append(QByteArray::fromStdString(name));
        if (MayPutCandy(asset.GetId())) openForCandy.append(all.last());
    }
    if (!all.isEmpty()) Q_EMIT updateAssetPage(all);
    if (!openForCandy.isEmpty()) Q_EMIT updateCandyPage(openForCandy);
}
