"""What both kinds of picture start from, and how the script tells what it does."""

import json
import os
import sys
import time

import bpy

STARTED = time.monotonic()


def report(kind, **fields):
    print("BLOCKOUT " + json.dumps({"type": kind, **fields}, ensure_ascii=False), flush=True)


def progress(phase, label, fraction):
    report("progress", phase=phase, label=label, fraction=fraction)


def seconds_since(moment):
    return round(time.monotonic() - moment, 2)


def read_json(path):
    with open(path, encoding="utf-8") as file:
        return json.load(file)


def smoothing():
    """Edges take most of the time where no graphics card draws them."""
    has_card = not sys.platform.startswith("linux") or os.path.isdir("/dev/dri")
    return "8" if has_card else "FXAA"


def fresh_scene(world, light, outline):
    for old in list(bpy.data.objects):
        bpy.data.objects.remove(old, do_unlink=True)
    scene = bpy.context.scene
    scene.render.engine = "BLENDER_WORKBENCH"
    scene.render.use_motion_blur = False
    scene.render.resolution_percentage = 100
    scene.render.film_transparent = False
    scene.render.image_settings.file_format = "PNG"
    scene.render.image_settings.color_mode = "RGB"
    scene.view_settings.view_transform = "Standard"
    scene.view_settings.look = "None"
    scene.display.render_aa = smoothing()
    if scene.world is None:
        scene.world = bpy.data.worlds.new("World")
    scene.world.color = (world, world, world)
    shading = scene.display.shading
    shading.light = light
    shading.color_type = "OBJECT"
    shading.background_type = "WORLD"
    shading.show_shadows = False
    shading.show_object_outline = True
    shading.object_outline_color = outline
    return scene
