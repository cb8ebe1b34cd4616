// What is wrong with a source text: collected while it is read and checked, told all at once.
//
// Nothing throws at the first fault. Whoever finds one reports it and goes on with the most harmless
// assumption, so that a person sees several faults in one run but no second message for the same cause.

#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace compiler {

// Both count from 1; line 0 means the file as a whole.
struct Position {
    int line = 0;
    int column = 0;
    bool operator==(const Position&) const = default;
};

struct Diagnostic {
    std::string file;
    Position at;
    std::string message;   // a sentence without its end: "expected 'then' after the condition"
    std::string missing;   // the name that no file has, when that is the fault
};

class Diagnostics {
public:
    void report(const std::string& file, Position at, std::string message, std::string missing = "") {
        ++faults_;
        // One place has one fault: what follows from it would only confuse. A text is also read more than once.
        const auto isTold = [&](const Diagnostic& each) { return each.file == file && each.at == at; };
        if (std::any_of(found_.begin(), found_.end(), isTold)) return;
        found_.push_back({file, at, std::move(message), std::move(missing)});
    }

    bool empty() const { return found_.empty(); }
    size_t faults() const { return faults_; }   // ever reported, also those that were told before
    const std::vector<Diagnostic>& all() const { return found_; }
    void clear() { found_.clear(); }

private:
    std::vector<Diagnostic> found_;
    size_t faults_ = 0;
};

}   // namespace compiler
