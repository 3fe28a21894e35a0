# What the module reads at run time: res/ as it stands, and what is made from it.

find_file(NOTO_SANS NotoSans-Regular.ttf PATHS /usr/share/fonts/truetype/noto /usr/share/fonts/noto REQUIRED)
find_program(RSVG_CONVERT rsvg-convert REQUIRED)
set(resources ${CMAKE_BINARY_DIR}/res)
set(iconFolder ${CMAKE_SOURCE_DIR}/res/icons)
file(MAKE_DIRECTORY ${resources}/32x ${resources}/64x)

# Icons are drawn at the size that the source states: x.svg becomes x.png, and small-x.svg becomes 32x/x.png. x.tif.svg
# becomes x.tif, a PNG file too: readers go by the content, and PNG needs no library of image formats at each start.
# What lies in 32x has a copy of twice its size in 64x, for screens of two pixels a point.
function(draw_icon source output)
    set(file ${resources}/${output})
    set(command COMMAND ${RSVG_CONVERT} ${ARGN} ${iconFolder}/${source}.svg -o)
    if(output MATCHES "^32x/")
        string(REGEX REPLACE "^32x/" "${resources}/64x/" large ${output})
        set(commandOfLarge COMMAND ${RSVG_CONVERT} ${ARGN} --zoom 2 ${iconFolder}/${source}.svg -o ${large})
    endif()
    add_custom_command(OUTPUT ${file} ${large} ${command} ${file} ${commandOfLarge}
        DEPENDS ${iconFolder}/${source}.svg ${iconFolder}/parts.svg ${iconFolder}/style.css)
    set(icons ${icons} ${file} PARENT_SCOPE)
endfunction()

file(GLOB iconSources CONFIGURE_DEPENDS RELATIVE ${iconFolder} ${iconFolder}/*.svg)
list(FILTER iconSources EXCLUDE REGEX "^(parts\\.|viewer-)")
foreach(source ${iconSources})
    string(REGEX REPLACE "\\.svg$" "" source ${source})
    if(source MATCHES "\\.tiff?$")
        draw_icon(${source} ${source})
    elseif(source MATCHES "^small-(.*)")
        draw_icon(${source} 32x/${CMAKE_MATCH_1}.png)
    else()
        draw_icon(${source} ${source}.png)
    endif()
endforeach()
# Tags look like the command that makes them. The settings have two names, which differ in case.
draw_icon(ALghtCmd lmrLightTag.png)
draw_icon(camCmd lmrCameraTag.png)
draw_icon(envHdrCmd lmrEnvTag.png)
draw_icon(dayLghtCmd lmrDayLightTag.png)
draw_icon(setCmd setcmd.png)

# The viewer's toolbar has three looks, and its switches a second icon for "on".
function(draw_toolbar_icon source name folder color)
    set(style ${CMAKE_BINARY_DIR}/iconStyles/${color}.css)
    file(CONFIGURE OUTPUT ${style} CONTENT "svg { color: #${color} !important; }\n")
    file(MAKE_DIRECTORY ${resources}/32x/${folder} ${resources}/64x/${folder})
    draw_icon(viewer-${source} 32x/${folder}/${name}.png -s ${style})
    set(icons ${icons} PARENT_SCOPE)
endfunction()
set(toolbarIcons clay0,clay0 clay1,clay1-off,clay1 clay2,clay2-off,clay2 snap1,snap1-off,snap1-on
    snap2,snap2-off,snap2-on)
# The others are those of the viewer's buttons: a number at the end tells the looks of one icon apart.
set(toolbarButtons ${CMAKE_SOURCE_DIR}/viewer/toolbarButtons.h)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${toolbarButtons})
file(READ ${toolbarButtons} buttons)
string(REPLACE ";" "" buttons "${buttons}")
string(REGEX MATCHALL "{viewerCommand::[^}]*}" buttons "${buttons}") # a row may have several lines
list(FILTER buttons EXCLUDE REGEX "clayModes")
foreach(button ${buttons})
    string(REGEX MATCHALL "\"[A-Za-z]+[0-9]\"" names "${button}")
    list(REMOVE_DUPLICATES names)
    list(JOIN names "," names)
    string(REPLACE "\"" "" names ${names})
    string(REGEX REPLACE "[0-9].*" "" source ${names})
    list(APPEND toolbarIcons ${source},${names})
endforeach()
foreach(look .,9dabbd,f6b03a dark,8593a8,d9982c bright,dde6f1,ffc861)
    string(REPLACE "," ";" look ${look})
    list(GET look 0 folder)
    foreach(icon ${toolbarIcons})
        string(REPLACE "," ";" icon ${icon})
        list(GET icon 0 source)
        list(LENGTH icon count)
        list(GET look 1 color)
        list(GET icon 1 name)
        draw_toolbar_icon(${source} ${name} ${folder} ${color})
        if(count EQUAL 3)
            list(GET look 2 color)
            list(GET icon 2 name)
            draw_toolbar_icon(${source} ${name} ${folder} ${color})
        endif()
    endforeach()
endforeach()

file(GLOB_RECURSE resourceSources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/res/*)
list(FILTER resourceSources EXCLUDE REGEX "/res/icons/")
file(GLOB nodeTables CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/catalogues/nodes/*.cpp)
add_custom_command(OUTPUT ${resources}/.stamp
    COMMAND ${CMAKE_COMMAND} -E copy_directory ${CMAKE_SOURCE_DIR}/res ${resources}
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${resources}/icons
    COMMAND ${CMAKE_COMMAND} -E copy_if_different ${NOTO_SANS} ${resources}
    COMMAND ${CMAKE_COMMAND} -DSOURCE=${CMAKE_SOURCE_DIR} -DTARGET=${resources}/description
            -P ${CMAKE_SOURCE_DIR}/cmake/NodeDescriptions.cmake
    COMMAND ${CMAKE_COMMAND} -E touch ${resources}/.stamp
    DEPENDS ${resourceSources} ${nodeTables} ${CMAKE_SOURCE_DIR}/cmake/NodeDescriptions.cmake)

# The preview scene is a package of the engine, which writes it.
add_executable(previewScene ${CMAKE_SOURCE_DIR}/cmake/previewScene.cpp)
target_link_libraries(previewScene PRIVATE lumora lumoraWarnings)
set(previewScene ${resources}/preview_scenes/material_preview_scene.ivex)
add_custom_command(OUTPUT ${previewScene}
    COMMAND ${CMAKE_COMMAND} -E make_directory ${resources}/preview_scenes
    COMMAND ${CMAKE_COMMAND} -E env LUMORA_HOME=${CMAKE_CURRENT_BINARY_DIR}/previewScene $<TARGET_FILE:previewScene>
            ${previewScene}
    DEPENDS previewScene)

add_custom_target(moduleResources ALL DEPENDS ${resources}/.stamp ${icons} ${previewScene})
