// Strivel makes downloaded films playable: strivel FILE...

#include "tools/strivel/film_list.h"
#include "tools/strivel/zip_archives.h"

#include <cstdio>

int main(int argument_count, char **arguments)
{
    std::printf("Version %s\n", "2.1b2");
    if (!strivel::load_unzip_library()) {
        std::printf("Failed to initialize UnZip code!\n");
        return 1;
    }
    std::printf("Processing files:\n");
    strivel::process_film_list({arguments + 1, arguments + argument_count});
    std::printf("...done!\n");
    return 0;
}
