// The node with windows.
#include "qt/app/application.h"
#include "qt/app/startup.h"
#include "util/args.h"
#include "util/process.h"
#include "util/secretarguments.h"

int main(int argc, char* argv[])
{
    SetupEnvironment();
    ParseParameters(argc, argv);
    HideSecretArguments(argc, argv);
    if (AnswerQuestions(argc, argv)) return 0;

    const auto application = QuenaryApplication::scaledToScreen(argc, argv);
    ParseParameters(argc, argv);  // without those of the toolkit
    if (const auto exitCode = PrepareStart(*application, argc, argv)) return *exitCode;
    return application->run();
}
