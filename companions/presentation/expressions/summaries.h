// Sum, Average, Count, Least and Greatest of a column: of the moment's group, or of all rows. Nulls don't count.

#pragma once

#include "expressions/expression.h"

namespace presentation {

enum class Summary : uint8_t { sum, average, count, least, greatest };
inline constexpr std::string_view summary_names[] = {"Sum", "Average", "Count", "Least", "Greatest"};

std::unique_ptr<Expression> summary(Summary kind, std::unique_ptr<Expression> of);

}   // namespace presentation
