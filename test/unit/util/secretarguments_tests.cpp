#include "util/secretarguments.h"

#include "temp_datadir.h"

#include <string>
#include <vector>

TEST(SecretArguments, AreHiddenAlsoWhenMistyped)
{
    const std::vector<std::string> typed = {"kovad",
                                            "-usehd",
                                            "--rpcpassword=secret",
                                            "-Mnemonic=secret",
                                            "-mnemonic secret words",
                                            "-alertkey=secret",
                                            "-server",
                                            "plain",
                                            "-mnemonic",
                                            "secret",
                                            "secret words",
                                            "-min",
                                            "plain"};
    std::vector<std::string> shown = typed;  // what other users can read
    std::vector<char*> argv;
    for (std::string& word : shown) argv.push_back(word.data());
    HideSecretArguments(static_cast<int>(argv.size()), argv.data());
    for (size_t i = 0; i < typed.size(); ++i) {
        EXPECT_EQ(argv[i], typed[i]);
        EXPECT_EQ(shown[i].find("secret"), std::string::npos) << typed[i];
        EXPECT_EQ(shown[i] == typed[i], typed[i].find("secret") == std::string::npos) << typed[i];
    }
}

using SecretsInFile = TempDataDir;

TEST_F(SecretsInFile, HaveAValueAndTheirSectionsName)
{
    Write("kova.conf", "mnemonic = \nserver=1\n hdseed = 5a\n[main]\nmnemonic=words\n");
    EXPECT_EQ(SecretsInConfigFile(), (std::set<std::string>{"hdseed", "main.mnemonic"}));
}
