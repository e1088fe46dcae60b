// While it lives no file of this process grows beyond that many bytes, as on a full disk.
#pragma once

#include <csignal>
#include <sys/resource.h>

class full_disk {
public:
    explicit full_disk(rlim_t largest_file = 0)
    {
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit no_room = {largest_file, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &no_room);
    }
    full_disk(const full_disk &) = delete;
    ~full_disk()
    {
        setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, handler);
    }

private:
    rlimit before;
    void (*handler)(int) = std::signal(SIGXFSZ, SIG_IGN);
};
