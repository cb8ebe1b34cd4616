/*
 * Keeps rows of values in memory and offers them to automation through tables of members. A script
 * gets from Fields either the collection or a single Field; both hold the Recordset, so it lives
 * as long as they do. A Field stores only its column and reads through position_, so its value
 * changes with every move. Reading and writing both go through row(), which throws when no row is
 * current.
 */
#include "ole/recordset.h"

#include <algorithm>

#include "platform/text.h"

using namespace ole;
using namespace automation;

namespace {

// One column, in whichever row is the current one.
class Field final : public Automated<Field> {
public:
    Field(const Counted<Recordset>& owner, size_t column) : owner_(owner), column_(column) {}

    std::string name() const { return owner_->columns()[column_].name; }
    int32_t type() const { return owner_->columns()[column_].type; }
    int32_t definedSize() const { return owner_->columns()[column_].size; }
    Value value() const { return owner_->item(column_); }
    void setValue(const Value& value) { owner_->setItem(column_, value); }

    static std::span<const Member> members() {
        static constexpr Member all[] = {
            property<&Field::value, &Field::setValue>("Value").asDefault(),
            property<&Field::name>("Name"),
            property<&Field::type>("Type"),
            property<&Field::definedSize>("DefinedSize"),
        };
        return all;
    }

private:
    const Counted<Recordset> owner_;
    const size_t column_;
};

template <class Kind, class... Arguments>
Object make(const Arguments&... arguments) {
    Counted<IDispatch> made;
    *made.out() = new Kind(arguments...);
    return Object(made.get());
}

class Fields final : public Automated<Fields> {
public:
    explicit Fields(const Counted<Recordset>& owner) : owner_(owner) {}

    int32_t count() const { return static_cast<int32_t>(owner_->columns().size()); }
    // The key is looked up at once, so a wrong name fails here and not when the value is read.
    Object item(const Value& key) const { return make<Field>(owner_, owner_->columnFor(key)); }

    static std::span<const Member> members() {
        static constexpr Member all[] = {
            property<&Fields::item>("Item").asDefault(),
            property<&Fields::count>("Count"),
        };
        return all;
    }

private:
    const Counted<Recordset> owner_;
};

// `Fields` is the collection, `Fields(key)` one of them.
void giveFields(Call& call) {
    const Counted<Recordset> owner(static_cast<Recordset*>(call.object));
    if (call.arguments->count > 1) throw Failure(DISP_E_BADPARAMCOUNT);
    call.hasBegun = true;
    Value result(call.arguments->count
                     ? make<Field>(owner, owner->columnFor(static_cast<const VARIANT&>(*call.arguments->arguments)))
                     : make<Fields>(owner));
    // Swapped, not copied: the caller gets the object, and what was in its place is freed with
    // result.
    if (call.result) std::swap(*call.result, static_cast<VARIANT&>(result));
}

}   // namespace

size_t Recordset::columnFor(const Value& key) const {
    // Starts at one behind the last, which stands for not found. A negative position leaves it
    // there, and a name that matches nothing ends there, too. Names are compared without case, and
    // the first of equal ones wins.
    size_t found = columns_.size();
    if (key.type == VT_BSTR) {
        const std::string name = key.as<std::string>();
        found = static_cast<size_t>(
            std::ranges::find_if(
                columns_, [&](const Column& column) { return _stricmp(column.name.c_str(), name.c_str()) == 0; }) -
            columns_.begin());
    } else if (const int32_t position = key.as<int32_t>(); position >= 0) {
        found = static_cast<size_t>(position);
    }
    if (found >= columns_.size()) throw Failure(DISP_E_BADINDEX, "The recordset has no such field.");
    return found;
}

const Recordset::Row& Recordset::row() const {
    // Without rows both conditions hold, as position 0 is then also the count.
    if (isBeforeFirst() || isAfterLast()) throw Failure(E_FAIL, "The recordset has no current row.");
    return rows_[static_cast<size_t>(position_)];
}

void Recordset::setItem(size_t column, const Value& value) {
    Value& item = const_cast<Row&>(row()).at(column);
    // Converted in a copy, so a value that doesn't fit the column throws and leaves the item as it
    // was. An empty value becomes Null and needs no conversion.
    Value converted = value.isNothing() ? Value::null() : value;
    if (!converted.isNothing() && converted.type != columns_[column].value)
        check(VariantChangeType(&converted, &converted, columns_[column].value));
    item = std::move(converted);
}

void Recordset::move(int32_t count, std::optional<int32_t> start) {
    // Any other start than 1 or 2 means the current row. With five rows and the second one
    // current, a move by -3 aims at -2 and stops at -1, before the first. In 64 bits the sum can't
    // overflow.
    const int64_t from = start.value_or(0) == 1 ? 0 : start.value_or(0) == 2 ? recordCount() - 1 : position_;
    position_ = std::clamp<int64_t>(from + count, -1, recordCount());
}

void Recordset::addNew() {
    rows_.emplace_back(columns_.size(), Value::null());
    position_ = recordCount() - 1;
}

std::span<const Member> Recordset::members() {
    // Fields has a function of its own because its key may be left out. As the default member it
    // also answers when a script writes the key right behind the recordset.
    static constexpr Member all[] = {
        {"Fields", nullptr, giveFields, nullptr, DISPID_VALUE, true},
        property<&Recordset::recordCount>("RecordCount"),
        property<&Recordset::isBeforeFirst>("BOF"),
        property<&Recordset::isAfterLast>("EOF"),
        method<&Recordset::move>("Move"),
        method<&Recordset::moveFirst>("MoveFirst"),
        method<&Recordset::moveNext>("MoveNext"),
        method<&Recordset::addNew>("AddNew"),
    };
    return all;
}
