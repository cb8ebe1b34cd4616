#include "members.h"

#include <com/sun/star/beans/MethodConcept.hpp>
#include <com/sun/star/beans/PropertyConcept.hpp>
#include <com/sun/star/beans/XExactName.hpp>
#include <com/sun/star/beans/XPropertySet.hpp>
#include <com/sun/star/lang/XTypeProvider.hpp>
#include <com/sun/star/script/XDefaultMethod.hpp>
#include <com/sun/star/script/XDefaultProperty.hpp>

using namespace office;
using namespace com::sun::star;

namespace {

constexpr sal_Int32 usual_methods = beans::MethodConcept::ALL - beans::MethodConcept::DANGEROUS;

const Member& memberOf(Office& office, const Target& object, DISPID id) {
    const std::vector<Member>& members = office.kindOf(object).members;
    if (id <= 0 || static_cast<size_t>(id) > members.size()) throw Refusal{DISP_E_MEMBERNOTFOUND, {}};
    return members[static_cast<size_t>(id) - 1];
}

Reference<beans::XPropertySet> propertiesOf(Office& office, const Target& object) {
    const auto access = office.introspection()->inspect(Any(object.object));
    return Reference<beans::XPropertySet>(access->queryAdapter(cppu::UnoType<beans::XPropertySet>::get()),
                                          uno::UNO_QUERY_THROW);
}

// Null for a property that the object offers in another way than as an attribute.
Reference<reflection::XIdlField2> fieldOf(Office& office, const Target& object, const OUString& name) {
    const Reference<lang::XTypeProvider> provider(object.object, uno::UNO_QUERY);
    if (!provider.is()) return {};
    for (const uno::Type& type : provider->getTypes()) {
        const auto described = office.reflection()->forName(type.getTypeName());
        if (!described.is()) continue;
        const Reference<reflection::XIdlField2> field(described->getField(name), uno::UNO_QUERY);
        if (field.is()) return field;
    }
    return {};
}

}   // namespace

Target office::objectIn(const Any& value) {
    Reference<uno::XInterface> object;
    if (!(value >>= object) || !object.is()) throw Refusal{DISP_E_MEMBERNOTFOUND, {}};
    return object;
}

DISPID office::findMember(Office& office, const Target& object, const OUString& name) {
    Kind& kind = office.kindOf(object);
    if (const auto known = kind.ids.find(name); known != kind.ids.end()) return known->second;
    const auto access = office.introspection()->inspect(Any(object.object));
    const OUString exact = Reference<beans::XExactName>(access, uno::UNO_QUERY_THROW)->getExactName(name);
    Member member;
    member.name = exact;
    if (exact.isEmpty()) return 0;
    if (access->hasMethod(exact, usual_methods)) {
        member.method = access->getMethod(exact, usual_methods);
        member.parameterCount = member.method->getParameterTypes().getLength();
    } else if (!access->hasProperty(exact, beans::PropertyConcept::ALL - beans::PropertyConcept::DANGEROUS)) {
        return 0;
    } else {
        member.field = fieldOf(office, object, exact);
    }
    kind.members.push_back(member);
    return kind.ids[name] = static_cast<DISPID>(kind.members.size());
}

DISPID office::defaultMember(Office& office, const Target& object, bool hasArguments) {
    Kind& kind = office.kindOf(object);
    DISPID& known = hasArguments ? kind.item : kind.value;
    if (known) return known;
    OUString name = hasArguments ? OUString("Item") : OUString("Value");
    if (hasArguments) {
        if (const Reference<script::XDefaultMethod> chosen(object.object, uno::UNO_QUERY); chosen.is())
            name = chosen->getDefaultMethodName();
    } else if (const Reference<script::XDefaultProperty> chosen(object.object, uno::UNO_QUERY); chosen.is()) {
        name = chosen->getDefaultPropertyName();
    }
    known = findMember(office, object, name);
    if (!known) throw Refusal{DISP_E_MEMBERNOTFOUND, {}};
    return known;
}

OUString office::nameOf(Office& office, const Target& object, DISPID member) {
    return memberOf(office, object, member).name;
}

Any office::use(Office& office, const Target& object, DISPID id, Arguments arguments) {
    if (id == DISPID_VALUE) id = defaultMember(office, object, !arguments.empty());
    const Member member = memberOf(office, object, id);
    Any result;
    if (member.method.is() && (member.parameterCount || arguments.empty())) {
        if (arguments.size() > static_cast<size_t>(member.parameterCount)) throw Refusal{DISP_E_BADPARAMCOUNT, {}};
        uno::Sequence<Any> given(member.parameterCount);   // what the script left out is empty
        std::copy(arguments.begin(), arguments.end(), given.getArray());
        return office.onMainThread({Any(member.method), Any(object.object), Any(given)});
    }
    if (member.method.is())
        result = use(office, object, id, {});
    else if (member.field.is())
        result = office.onMainThread({Any(member.field), Any(object.object)});
    else
        result = office.onMainThread({Any(propertiesOf(office, object)), {}, Any(member.name)});
    return arguments.empty() ? result : use(office, objectIn(result), DISPID_VALUE, arguments);
}

void office::put(Office& office, const Target& object, DISPID id, const Any& value) {
    if (id == DISPID_VALUE) id = defaultMember(office, object, false);
    if (memberOf(office, object, id).method.is())
        return put(office, objectIn(use(office, object, id, {})), DISPID_VALUE, value);
    const Member member = memberOf(office, object, id);
    if (member.field.is())
        office.onMainThread({Any(member.field), Any(object.object), value});
    else
        office.onMainThread({Any(propertiesOf(office, object)), {}, Any(member.name), value});
}

Any office::use(Office& office, const Any& object, const char* name, Arguments arguments) {
    const auto target = objectIn(object);
    const DISPID id = findMember(office, target, OUString::createFromAscii(name));
    if (!id) throw Refusal{DISP_E_UNKNOWNNAME, {}};
    return use(office, target, id, arguments);
}

void office::put(Office& office, const Any& object, const char* name, const Any& value) {
    const auto target = objectIn(object);
    const DISPID id = findMember(office, target, OUString::createFromAscii(name));
    if (!id) throw Refusal{DISP_E_UNKNOWNNAME, {}};
    put(office, target, id, value);
}
