// Sum, Average, Count, Least and Greatest of a column: of the moment's group, or of all rows. Nulls don't count.

#pragma once

#include <optional>
#include <string_view>

#include "expressions/expression.h"

namespace presentation {

enum class Summary : uint8_t { sum, average, count, least, greatest };
std::optional<Summary> summaryNamed(std::string_view name);

std::unique_ptr<Expression> summary(Summary kind, std::unique_ptr<Expression> of);

}   // namespace presentation
