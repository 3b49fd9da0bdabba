# What the program carries, as the objects kova_gui_resources: the rendered icons and pictures, the
# joined style sheet and the translations.

set(res ${CMAKE_CURRENT_LIST_DIR})
set(built ${CMAKE_CURRENT_BINARY_DIR}/resources)
file(MAKE_DIRECTORY ${built})
# The first format holds no times, so equal resources give equal programs.
set(rcc Qt5::rcc --format-version 1)

find_program(RSVG_CONVERT rsvg-convert REQUIRED)
find_path(GLYPHS house-door.svg PATHS /usr/share/bootstrap-icons/svg REQUIRED)
file(GLOB pictures CONFIGURE_DEPENDS ${res}/pictures/*.svg)
add_custom_command(OUTPUT ${built}/images.cpp
  COMMAND Python3::Interpreter ${res}/render.py ${GLYPHS} ${built}
  COMMAND ${rcc} --name images -o images.cpp images.qrc
  WORKING_DIRECTORY ${built}
  DEPENDS ${res}/render.py ${res}/icons.txt ${pictures} VERBATIM)

file(GLOB sheets CONFIGURE_DEPENDS ${res}/css/*.css)
add_custom_command(OUTPUT ${built}/light.css
  COMMAND ${CMAKE_COMMAND} -E cat ${res}/common.css ${sheets} > ${built}/light.css
  DEPENDS ${res}/common.css ${sheets} VERBATIM)
set(texts ${built}/light.css)
set(entries "<file alias=\"css/light\">light.css</file>")

file(GLOB translations CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/locale/*.ts)
foreach(translation ${translations})
  get_filename_component(code ${translation} NAME_WE)
  add_custom_command(OUTPUT ${built}/${code}.qm
    COMMAND Qt5::lrelease -silent -nounfinished ${translation} -qm ${built}/${code}.qm
    DEPENDS ${translation} VERBATIM)
  list(APPEND texts ${built}/${code}.qm)
  string(APPEND entries "<file alias=\"translations/${code}\">${code}.qm</file>")
endforeach()

file(CONFIGURE OUTPUT ${built}/texts.qrc CONTENT "<RCC><qresource>${entries}</qresource></RCC>\n")
add_custom_command(OUTPUT ${built}/texts.cpp
  COMMAND ${rcc} --name texts -o texts.cpp texts.qrc
  WORKING_DIRECTORY ${built}
  DEPENDS ${built}/texts.qrc ${texts} VERBATIM)

add_library(kova_gui_resources OBJECT ${built}/images.cpp ${built}/texts.cpp)
