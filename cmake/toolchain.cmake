# The compiler cache is shared by all work trees: paths below the source folder are stored relative
# to it, and the folder itself does not count. In depend mode a miss costs no run of the preprocessor.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER
    env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
    CCACHE_SLOPPINESS=pch_defines,time_macros
    ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()

# A compiler can take 0.9 GB, and ninja counts only the cores: a small server would stand still.
cmake_host_system_information(RESULT megabytes QUERY TOTAL_PHYSICAL_MEMORY)
math(EXPR jobs "(${megabytes} + 1023) / 1024")
set_property(GLOBAL PROPERTY JOB_POOLS memory=${jobs})
set(CMAKE_JOB_POOL_COMPILE memory)
set(CMAKE_JOB_POOL_LINK memory)

# Everywhere alike, since Qt asks for it and the precompiled header is shared.
add_compile_options(-fPIC)

# A cached object may be another work tree's. With relative names, failed tests point to this one's
# files, and so does gdb when it is started in the source folder.
add_compile_options("-ffile-prefix-map=${CMAKE_SOURCE_DIR}=.")

# ARM processors would round a product and a sum at once, and could judge a block differently.
add_compile_options(-ffp-contract=off)

# g++ 12 takes `static const T t = Make()` for a variable whose address is not taken, even when
# Make() hands it to other functions. It then drops stores and leaves t wrong.
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  add_compile_options(-fno-ipa-reference-addressable)
endif()

# Quick, and takes from our libraries only what a program needs, which mold does not.
find_program(GOLD ld.gold)
if(GOLD AND NOT KOVA_FUZZ)
  add_link_options(-fuse-ld=gold)
endif()

if(KOVA_SANITIZE)
  # g++ loses track of what is initialised in the code that the sanitizers insert.
  add_compile_options(-fsanitize=${KOVA_SANITIZE} -fno-sanitize-recover=undefined
    -fno-omit-frame-pointer -Wno-maybe-uninitialized)
  add_link_options(-fsanitize=${KOVA_SANITIZE})
endif()
if(KOVA_FUZZ)
  add_compile_options(-fsanitize=fuzzer-no-link,address,undefined
    -fno-sanitize-recover=undefined)
  add_link_options(-fsanitize=address,undefined)
endif()

# What our own code is compiled with; generated code is not.
add_library(kova_warnings INTERFACE)
target_compile_options(kova_warnings INTERFACE
  -Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers)
