// Values of scripts as values of automation, and back.
//
// Nothing is lost on the way. What a VARIANT type can't hold goes out in the next larger one, and all types arrive. Texts are UTF-8
// here and UTF-16 there. Objects of other programs are objects of the class OleObject, and a script's own object goes out with an
// `IDispatch` (script_objects.h): it comes back as itself.
//
// Results are 0 or a code (status.h).

#pragma once

#include <vector>

#include "objmgr/outside_objects.h"   // `KZOLE_GetDefaultValueString`
#include "objmgr/values/cell.h"
#include "velmorandine/automation.h"

// Makes a new value of the cell's. What the cell held isn't looked at but for its type: with a decimal, numbers become one. An
// object in the cell isn't registered yet; whoever keeps the cell does that. With `asBlob` an array of bytes becomes a blob. A
// value by reference becomes an argument by reference, and `KZOLE_CleanUpOLEToKZCallArgument` takes it back.
KZ_API int32_t KZOLE_VariantToObData(obThis* session, const VARIANT* value, OB_DATA_NODE* cell, int32_t asBlob);

// *out is overwritten. Of an argument by reference it gets the variable's value, with VT_BYREF in its type: the caller keeps a copy
// without it, and lets `reference` point there. With `wrapObjects` objects of scripts go out, too.
KZ_API int32_t KZOLE_ObDataToVariant(obThis* session, OB_DATA_NODE* cell, VARIANT* out, int32_t wrapObjects);
// The same for a parameter whose type is known. *byVariant becomes 1 when it wants a reference to a VARIANT.
KZ_API int32_t KZOLE_ObDataToTypedVariant(obThis* session, OB_DATA_NODE* cell, VARIANT* out, const ELEMDESC* parameter,
                                          int32_t* byVariant);

// After a call of a script's: stores the value in the variable of an argument by reference, and frees it.
KZ_API int32_t KZOLE_CopyBackByRefArgument(obThis* session, VARIANT* value, OB_DATA_NODE* argument);
// After a call of a script's function by others: the argument that `KZOLE_VariantToObData` has made of the value ends. What the
// function has stored goes to where the value points.
KZ_API int32_t KZOLE_CleanUpOLEToKZCallArgument(obThis* session, VARIANT* value, OB_DATA_NODE* argument,
                                                int32_t wrapObjects);
// Which arguments of a call of a script's function must be blobs. They stand last first, and so do the flags.
KZ_API int32_t KZOLE_CheckFuncConvertToBlob(obThis* session, ob_obinst* instance, const char* function, int32_t count,
                                            const VARIANT* arguments, int32_t* flags);

// Days since 30 December 1899. False for a date that no record holds.
KZ_API int32_t KZOLE_DateToDateTime(double date, SH_TIME* out);
KZ_API double KZOLE_DateTimeToDate(const SH_TIME* value);

namespace ole {

// Makes the value the result of the function that a script has called. *object stays as it is for one that is no object.
int32_t giveResult(obThis* session, const VARIANT& value, ob_obinst** object);

// Of a cell that is no reference; null leads nowhere. With `asDeclared` the type is the one that any value of the cell's type gets,
// where it fits.
int32_t convertOut(obThis* session, OB_DATA_NODE* cell, VARIANT* out, bool wrapObjects, bool asDeclared);
// What a variable of that type gets of a value, which isn't empty and no reference. The cell is overwritten.
int32_t convertFor(obThis* session, const VARIANT& value, uint16_t declared, OB_DATA_NODE* cell);
// Values of others know no difference between dates, times and both. The cell, or the variable that it refers to, becomes a date or a
// time when that is declared; so do the items of an array.
void settleMoment(obThis* session, OB_DATA_NODE& cell, uint16_t declared);

// What the functions of that name and count of an object of a script declare, or a field of one, for values of others.
class DeclaredArguments {
public:
    DeclaredArguments(const OB_DATA_NODE& field, uint16_t group);
    DeclaredArguments(obThis* session, ob_obinst* instance, const char* function, uint32_t count);
    bool isBlob(uint32_t position) const;   // from 0, the first argument first
    // Others have no enumerations, and write decimals as doubles. The cell, or the variable that it refers to, becomes what is declared. So
    // do dates, as in `settleMoment`. *group, unless null, becomes that of the enumeration.
    void settle(obThis* session, OB_DATA_NODE& cell, uint32_t position, uint16_t* group) const;

    // Whether it makes a difference for a value that would find its function without.
    static bool matterFor(const VARIANT& value);

private:
    struct Type {
        uint16_t type, group;
    };
    std::vector<std::vector<Type>> types_;   // of each argument, in all these functions
};

struct Parameter {
    uint16_t type;
    bool isReference = false, isArray = false;
};
Parameter parameterOf(ITypeInfo* info, const ELEMDESC& declared);   // what it is for scripts

}   // namespace ole
