#include "conversion.h"
#include "expressions/expression.h"
#include "rows/rows.h"

namespace presentation {

namespace {

// A column by itself.
class ColumnExpression final : public Expression {
public:
    ColumnExpression(uint32_t column, Type type) : column_(column), type_(type) {}

    Value value(const Moment& moment) override {
        const Place place = moment.place != no_place ? moment.place : moment.rows->placeOf(moment.row);
        return moment.rows->item(place, column_);
    }
    Type type() const override { return type_; }
    uint32_t column() const override { return column_; }

private:
    uint32_t column_;
    Type type_;
};

}   // namespace

std::unique_ptr<Expression> compile(std::string_view text, const Description& description, const ExpressionRights&,
                                    std::string& mistake) {
    if (const uint32_t column = description.findColumn(text))
        return std::make_unique<ColumnExpression>(column, description.columnPart(column).type);
    mistake = "\"" + std::string(text) + "\" is no column";
    return {};
}

}   // namespace presentation
