// stubs serve: serves by omniORB's compiled stubs, and writes its reference. stubs REFERENCE one|rows CALLS: calls it (run.py).

#include <cstdio>
#include <cstdlib>
#include <string>

#include "sums.hh"

class Service : public POA_sums::Adder {
public:
    CORBA::Long Add(CORBA::Long a, CORBA::Long b) override { return a + b; }
    sums::Rows* List(CORBA::Long count) override {
        auto* rows = new sums::Rows;
        const auto length = static_cast<CORBA::ULong>(count);
        rows->ids.length(length), rows->names.length(length), rows->places.length(length);
        rows->prices.length(length), rows->weights.length(length);
        for (CORBA::ULong i = 0; i < length; ++i) {
            rows->ids[i] = static_cast<CORBA::Long>(i);
            rows->names[i] = ("article " + std::to_string(i)).c_str();
            rows->places[i] = "shelf";
            rows->prices[i] = i + 0.5;
            rows->weights[i] = i * 2.0;
        }
        return rows;
    }
};

int main(int count, char** arguments) {
    const char* options[][2] = {{"giopMaxMsgSize", "2000000000"}, {nullptr, nullptr}};
    int none = 0;
    CORBA::ORB_var orb = CORBA::ORB_init(none, nullptr, "omniORB4", options);
    if (count < 4) {
        CORBA::Object_var found = orb->resolve_initial_references("RootPOA");
        PortableServer::POA_var root = PortableServer::POA::_narrow(found);
        PortableServer::POAManager_var(root->the_POAManager())->activate();
        sums::Adder_var adder = (new Service)->_this();
        std::puts(CORBA::String_var(orb->object_to_string(adder)));
        std::fflush(stdout);
        orb->run();
    }
    CORBA::Object_var found = orb->string_to_object(arguments[1]);
    sums::Adder_var adder = sums::Adder::_narrow(found);
    const int calls = std::atoi(arguments[3]);
    std::puts("begin");
    std::fflush(stdout);
    if (arguments[2] == std::string("one")) {
        CORBA::Long sum = 0;
        for (int i = 0; i < calls; ++i) sum = adder->Add(sum, 1);
        if (sum != calls) return 1;
    } else {
        for (int i = 0; i < calls; ++i) {
            sums::Rows_var rows = adder->List(100000);
            double all = 0;
            for (CORBA::ULong row = 0; row < rows->ids.length(); ++row)
                all +=
                    rows->ids[row] + rows->prices[row] + rows->weights[row] +
                    static_cast<double>(std::string(rows->names[row]).size() + std::string(rows->places[row]).size());
            if (all <= 0) return 1;
        }
    }
    std::puts("end");
    std::fflush(stdout);
}
