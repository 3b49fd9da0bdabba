// A node starts only once in a process, so several tests are run as several processes.

#include <gtest/gtest.h>

#include <QProcess>

#include <cstdlib>
#include <iostream>

namespace
{
// Takes over before the first test: this program is called again for each selected test, with a
// filter for its name.
class OneProcessEach : public testing::EmptyTestEventListener
{
    void OnTestProgramStart(const testing::UnitTest& all) override
    {
        // A single test runs in the ordinary way. This also ends the recursion, since the filter
        // leaves a child only one.
        if (all.test_to_run_count() < 2) return;
        QStringList failed;
        for (int i = 0; i < all.total_test_suite_count(); ++i) {
            const testing::TestSuite& suite = *all.GetTestSuite(i);
            for (int k = 0; k < suite.total_test_count(); ++k) {
                const testing::TestInfo& test = *suite.GetTestInfo(k);
                const QString name = QString("%1.%2").arg(suite.name(), test.name());
                if (test.should_run() && !passes(name)) failed << name;
            }
        }
        std::cout << all.test_to_run_count() << " scenarios, " << failed.size() << " failed "
                  << failed.join(' ').toStdString() << std::endl;
        // Leaving here keeps RUN_ALL_TESTS() from running the tests again in this process.
        std::exit(failed.isEmpty() ? EXIT_SUCCESS : EXIT_FAILURE);
    }

    static bool passes(const QString& name)
    {
        const QString program = QString::fromStdString(testing::internal::GetArgvs().front());
        // QProcess gives a negative number for a crash or a failed start, so these count as
        // failures, too.
        return QProcess::execute(program, {"--gtest_brief=1", "--gtest_filter=" + name}) == 0;
    }
};
}  // namespace

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new OneProcessEach);
    return RUN_ALL_TESTS();
}
