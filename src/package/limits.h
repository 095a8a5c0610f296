// How much a package may hold. A save tests what an opening will test, so that every saved file opens again.
#pragma once

#include "document/container.h"
#include "package/entry_name.h"
#include "package/package_error.h"

inline constexpr std::size_t most_entries = 200'000;

// Adds up the entries of a package; fails at the first that is too much.
class EntryLimits {
public:
    PackageResult<void> add(std::string_view name, const EntryName& kind, std::uint64_t size);

private:
    std::uint64_t total_ = 0;
};

// Fails with "too many objects" and the like.
Result<void> check_limits(const DocumentJson& document);
