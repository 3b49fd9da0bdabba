// Where secret options can be read by others than their owner.
#pragma once

#include <set>
#include <string>

// Every user of the computer can read the arguments of a program. Moves those with a secret to
// secure memory, where argv points from then on. It also finds them when they are mistyped.
void HideSecretArguments(int argc, char* argv[]);

// Which of the options stand with a value in the configuration file now, without the hyphen. Behind
// "[test]" they set nothing, and are called "test.mnemonic" here.
std::set<std::string> SecretsInConfigFile();
