#include "util/options.h"

#include <algorithm>

#include "util/args.h"

bool GetBoolOption(OptionOf<bool> option)
{
    return GetBoolArg(std::string((*option).name), DefaultOf(option));
}

int64_t GetNumberOption(OptionOf<int64_t> option)
{
    const OptionRow& row = *option;
    return std::clamp(GetArg(std::string(row.name), DefaultOf(option)), row.least, row.most);
}

std::string GetTextOption(OptionOf<const char*> option)
{
    return GetArg(std::string((*option).name), std::string(DefaultOf(option)));
}

bool IsSecretOption(std::string_view name)
{
    return std::ranges::any_of(
        OPTIONS, [name](const OptionRow& row) { return row.secret && row.name == name; });
}
