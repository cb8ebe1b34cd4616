// rival PORT: serves by gRPC. rival PORT one|many|blobs CALLS: calls it (run.py).

#include <grpcpp/grpcpp.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "sums.grpc.pb.h"

class Service final : public sums::Adder::Service {
    grpc::Status Add(grpc::ServerContext*, const sums::Pair* pair, sums::Sum* sum) override {
        sum->set_value(pair->a() + pair->b());
        return grpc::Status::OK;
    }
    grpc::Status Echo(grpc::ServerContext*, const sums::Data* in, sums::Data* out) override {
        out->set_bytes(in->bytes());
        return grpc::Status::OK;
    }
};

static std::unique_ptr<sums::Adder::Stub> enter(const std::string& address) {
    grpc::ChannelArguments own;
    own.SetInt(GRPC_ARG_USE_LOCAL_SUBCHANNEL_POOL, 1);   // a connection for each client
    auto channel = grpc::CreateCustomChannel(address, grpc::InsecureChannelCredentials(), own);
    auto client = sums::Adder::NewStub(channel);
    channel->WaitForConnected(std::chrono::system_clock::now() + std::chrono::seconds(10));
    return client;
}

static void check(const grpc::Status& status) {
    if (!status.ok()) std::exit(1);
}

static void add(sums::Adder::Stub& server, int calls) {
    int32_t sum = 0;
    for (int i = 0; i < calls; ++i) {
        grpc::ClientContext context;
        sums::Pair pair;
        sums::Sum reply;
        pair.set_a(sum);
        pair.set_b(1);
        check(server.Add(&context, pair, &reply));
        sum = reply.value();
    }
    if (sum != calls) std::exit(1);
}

static void echo(sums::Adder::Stub& server, int calls) {
    std::string bytes(1048576, 'x');
    for (int i = 0; i < calls; ++i) {
        grpc::ClientContext context;
        sums::Data data, reply;
        data.set_bytes(std::move(bytes));
        check(server.Echo(&context, data, &reply));
        bytes = std::move(*reply.mutable_bytes());
    }
}

int main(int count, char** arguments) {
    const std::string address = std::string("127.0.0.1:") + arguments[1];
    if (count < 4) {
        Service service;
        grpc::ServerBuilder builder;
        builder.AddListeningPort(address, grpc::InsecureServerCredentials());
        builder.RegisterService(&service);
        builder.BuildAndStart()->Wait();
        return 0;
    }
    const std::string work = arguments[2];
    const int calls = std::atoi(arguments[3]);
    std::vector<std::unique_ptr<sums::Adder::Stub>> clients;
    for (int i = 0; i < (work == "many" ? 100 : 1); ++i) clients.push_back(enter(address));
    std::puts("begin");
    std::fflush(stdout);
    std::vector<std::thread> threads;
    for (auto& client : clients)
        threads.emplace_back([&] { work == "blobs" ? echo(*client, calls) : add(*client, calls); });
    for (auto& thread : threads) thread.join();
    std::puts("end");
    std::fflush(stdout);
}
