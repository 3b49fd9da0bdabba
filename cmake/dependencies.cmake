set(THREADS_PREFER_PTHREAD_FLAG ON)
find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)
find_package(Boost 1.74 REQUIRED CONFIG COMPONENTS thread chrono)
find_package(OpenSSL 3 REQUIRED)
find_package(Protobuf REQUIRED)
pkg_check_modules(SECP256K1 REQUIRED IMPORTED_TARGET libsecp256k1)
pkg_check_modules(EVENT REQUIRED IMPORTED_TARGET libevent libevent_pthreads)
pkg_check_modules(ZMQ REQUIRED IMPORTED_TARGET libzmq)
# CMake sorts its -isystem flag one way at the first run and another at every later one, which
# would compile the node and the windows all over again.
set_target_properties(PkgConfig::ZMQ PROPERTIES
  INTERFACE_INCLUDE_DIRECTORIES "$CACHE{ZMQ_INCLUDE_DIRS}"
  INTERFACE_COMPILE_OPTIONS "$CACHE{ZMQ_CFLAGS_OTHER}")
pkg_check_modules(UNIVALUE REQUIRED IMPORTED_TARGET libunivalue)
pkg_check_modules(MINIUPNPC REQUIRED IMPORTED_TARGET miniupnpc)
pkg_check_modules(MINIZIP REQUIRED IMPORTED_TARGET minizip)
find_library(LEVELDB_LIBRARY leveldb REQUIRED)
find_library(DB_CXX_LIBRARY NAMES db_cxx-5.3 db_cxx REQUIRED)
find_package(Qt5 5.15 REQUIRED COMPONENTS Widgets Network DBus Test LinguistTools)
pkg_check_modules(QRENCODE REQUIRED IMPORTED_TARGET libqrencode)
