#include "util/options.h"

#include <algorithm>
#include <iterator>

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

const OptionRow* LookupOption(std::string_view name)
{
    const OptionRow* const row = std::ranges::find(OPTIONS, name, &OptionRow::name);
    return row == std::end(OPTIONS) || name.empty() ? nullptr : row;
}

bool IsSecretOption(std::string_view name)
{
    const OptionRow* const row = LookupOption(name);
    return row && row->secret;
}
