"""A place from straight above, with the name of everything in it."""

import os

import bpy
from colours import grey
from mesh import Solids
from people import build_person, text_object
from scene import STARTED, fresh_scene, progress, read_json, report, seconds_since
from things import build_object, build_room, half_extents, numbers, room_size

WIDTH = 1024
PEOPLE_INK = (0.55, 0.14, 0.04)
THINGS_INK = (0.08, 0.08, 0.1)


def overlap(first, second):
    return all(abs(first[i] - second[i]) < first[i + 2] / 2 + second[i + 2] / 2 for i in (0, 1))


class Labels:
    """Rectangles are centre and size on the floor; each label takes its first free place."""

    def __init__(self, height, size, bounds):
        self.height, self.size, self.bounds = height, size, bounds
        self.taken = []

    def write(self, text, colour, scale=1.0):
        size = self.size * scale
        label = text_object(f"label_{text}", text, size, colour)
        bpy.context.view_layer.update()
        pad = 0.7 * size
        width = max(size, label.dimensions.x) + pad
        depth = max(0.7 * size, label.dimensions.y) + pad
        plate = Solids()
        plate.box(0, 0, -0.05, width, depth, 0.04)
        plate.to_object(f"plate_{text}", grey(0.99)).parent = label
        return label, width, depth

    def put(self, label, x, z):
        label.location = (x, z, self.height)

    def is_free(self, place):
        left, right, front, back = self.bounds
        x, z, width, depth = place
        is_inside = left <= x - width / 2 and x + width / 2 <= right
        is_inside = is_inside and front <= z - depth / 2 and z + depth / 2 <= back
        return is_inside and not any(overlap(place, other) for other in self.taken)

    def add(self, text, colour, places_for):
        label, width, depth = self.write(text, colour)
        places = [(x, z, width, depth) for x, z in places_for(width, depth)]
        place = next((place for place in places if self.is_free(place)), places[0])
        self.taken.append(place)
        self.put(label, place[0], place[1])


def around(x, z, reach_x, reach_z, gap):
    """In front of something, behind it, right and left of it."""

    def places(width, depth):
        dx, dz = reach_x + gap + width / 2, reach_z + gap + depth / 2
        return [(x, z - dz), (x, z + dz), (x + dx, z), (x - dx, z)]

    return places


def around_thing(thing, gap):
    x, z = numbers(thing.get("pos"), 2, 0.0)
    reach_x, reach_z = half_extents(thing)

    def places(width, depth):
        own = [(x, z)] if width < 2 * reach_x and depth < 2 * reach_z else []
        dx, front = reach_x + gap + width / 2, z - reach_z + depth / 2
        beside = [(x + dx, front), (x - dx, front)]
        return [*own, *around(x, z, reach_x, reach_z, gap)(width, depth), *beside]

    return places


def draw_labels(layout, people, room, margin):
    width, depth, height = room
    size = max(0.22, max(width, depth) / 42)
    gap = 0.25 * size
    side = width / 2 + 0.9 * margin
    labels = Labels(height + 5, size, (-side, side, -0.3 * margin, depth + 0.9 * margin))
    for person in people:
        half = 0.11 * person.height + 0.05
        labels.taken.append((*person.position, 2 * half, 2 * half))
    for person in people:
        reach = 0.11 * person.height
        labels.add(person.title or person.name, PEOPLE_INK, around(*person.position, reach, reach, gap))
    for index, thing in enumerate(layout.get("objects") or []):
        title = str(thing.get("name") or thing.get("id") or f"object_{index}")
        labels.add(title, THINGS_INK, around_thing(thing, gap))

    front = -0.55 * margin
    labels.put(labels.write("vorne (Kamera-Seite)", grey(0.3), 0.9)[0], 0, front)
    bar = Solids()
    bar.box(-width / 2 + 0.5, front, labels.height, 1, 0.06, 0.01)
    bar.to_object("scale_bar", grey(0.1))
    scale, _, tall = labels.write("1 m", grey(0.1), 0.8)
    labels.put(scale, -width / 2 + 0.5, front + 0.05 + tall / 2)
    return labels.height


def add_camera(scene, room, margin, labels_height):
    width, depth, _ = room
    camera = bpy.data.objects.new("plan_cam", bpy.data.cameras.new("plan_cam"))
    camera.data.type = "ORTHO"
    camera.data.ortho_scale = max(width, depth) + 2 * margin
    camera.data.clip_start, camera.data.clip_end = 0.1, labels_height + 50
    camera.location = (0, depth / 2, labels_height + 20)
    scene.collection.objects.link(camera)
    scene.camera = camera


def draw_plan(layout_file, path):
    layout = read_json(layout_file)
    progress("build", "Grundriss aufbauen", 0)
    scene = fresh_scene(0.97, "FLAT", (0.05, 0.05, 0.05))
    scene.display.shading.show_cavity = False
    floor, walls = build_room(layout.get("room") or {})
    floor.color = (*grey(0.90), 1)
    for wall in walls:
        wall.color = (*grey(0.35), 1)
    things = layout.get("objects") or []
    for index, thing in enumerate(things):
        build_object(thing, index)
    people = [
        build_person(one, index, things, for_plan=True) for index, one in enumerate(layout.get("people") or [])
    ]

    room = room_size(layout.get("room") or {})
    width, depth, _ = room
    margin = max(1.2, 0.08 * max(width, depth))
    add_camera(scene, room, margin, draw_labels(layout, people, room, margin))
    scene.render.resolution_x = WIDTH
    scene.render.resolution_y = 2 * round(WIDTH * (depth + 2 * margin) / (width + 2 * margin) / 2)
    scene.render.filepath = path
    progress("render", "Grundriss", 0.5)
    if os.path.isfile(path):
        os.remove(path)
    bpy.ops.render.render(write_still=True)
    if not os.path.isfile(path):
        raise RuntimeError("Blender hat den Grundriss nicht geschrieben")
    size = {"width": WIDTH, "height": scene.render.resolution_y}
    report("result", data={"path": path, **size, "totalSeconds": seconds_since(STARTED)})
