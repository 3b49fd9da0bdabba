// Where secret options can be read by others than their owner.
#pragma once

#include <set>
#include <string>

// Every user of the computer can read the arguments of a program. Moves those with a secret to
// secure memory, where argv points from then on. It also finds them when they are mistyped.
void HideSecretArguments(int argc, char* argv[]);

// Which of the options stand in the configuration file now, without the hyphen.
std::set<std::string> SecretsInConfigFile();
