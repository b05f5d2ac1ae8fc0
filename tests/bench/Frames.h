#pragma once
// Measures a tick of the running scene and the recording of its drawing commands. The reference writes the same number
// of vertices into an array.

#include <SDL.h>

#include <vector>

#include "engine/draw/Canvas.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "tests/bench/Compared.h"

inline void compareTickAndRecording(benchmark::State& state) {
    Canvas canvas;
    Stage::draw(canvas);
    std::vector<SDL_Vertex> vertices(canvas.quadCount() * 4);
    compare(
        state,
        [&] {
            Loop::tick();
            Stage::draw(canvas);
        },
        [&] {
            float x = 0;
            for (SDL_Vertex& vertex : vertices) vertex = {{x += 1, x}, {255, 255, 255, 255}, {x, x}};
            benchmark::DoNotOptimize(vertices.data());
        });
    state.counters["quads"] = double(canvas.quadCount());
    state.counters["batches"] = double(canvas.batchCount());
}
