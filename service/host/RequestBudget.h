// How much memory and time a request may take, whatever it asks for.
//
// This program has an operator new of its own, from which the geometry library gets its memory too. It counts what the
// calling thread holds. Beyond the budget an allocation fails, as it would on a machine that has no more, and the library
// answers with that failure. So no operation needs to know how much it will take. Only the text of an answer in JSON grows
// outside of it, and counts once it is handed over.

#pragma once

#include <chrono>
#include <cstdint>

class RequestBudget {
public:
    using Clock = std::chrono::steady_clock;

    // Holds for the calling thread until the end of the scope.
    RequestBudget(int64_t bytes, double seconds);
    ~RequestBudget();
    RequestBudget(const RequestBudget&) = delete;

    static void CountXml();  // once, before the first document: the XML library has its own way to memory
};
