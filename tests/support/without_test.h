// A test's fixture for a fuzzer or a benchmark.
#pragma once

template <class fixture> struct without_test final : fixture {
    void TestBody() override {}
};
