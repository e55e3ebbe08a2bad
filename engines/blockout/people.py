"""People as simple bodies, one for each posture that they take."""

import math

import bpy
from colours import PEOPLE_TONES
from mesh import Solids, place_object
from motion import POSES, start_pose
from things import SEATS, add_person, base_of, holds, numbers, seat_height, shape_of

KNEELING = 0.72
THICKNESS = 0.11 * 0.62


class Person:
    def __init__(self, record, index):
        self.record = record
        self.name = str(record.get("id") or f"person_{index}")
        self.title = str(record.get("name") or record.get("id") or "")
        self.tone = PEOPLE_TONES[int(record.get("tone", index)) % len(PEOPLE_TONES)]
        self.height = float(record.get("height") or 1.75)
        self.position = numbers(record.get("pos"), 2, 0.0)
        self.facing = float(record.get("facing") or 0)
        self.pose = start_pose(record)
        self.bodies = {}

    def show(self, pose, tilt, frame=None):
        for name, parts in self.bodies.items():
            for part in parts:
                part.hide_render = part.hide_viewport = name != pose
                if frame is not None:
                    part.keyframe_insert("hide_render", frame=frame)
                    part.keyframe_insert("hide_viewport", frame=frame)
        body = self.bodies[pose][0]
        body.rotation_euler.x = math.radians(tilt)
        # Whoever lies rests on the floor, not in it.
        body.location.z += THICKNESS * self.height * math.sin(math.radians(-tilt))
        if frame is not None:
            body.keyframe_insert("rotation_euler", frame=frame)
            body.keyframe_insert("location", frame=frame)

    def place(self, position, facing, bounce=0.0, frame=None):
        for body, *_ in self.bodies.values():
            body.location = (position[0], position[1], bounce)
            body.rotation_euler = (0, 0, math.radians(facing))
            if frame is not None:
                body.keyframe_insert("location", frame=frame)
                body.keyframe_insert("rotation_euler", frame=frame)


def seat_below(person, things):
    """Height of the floor and of the seat above it, where somebody sits."""
    for thing in things:
        if shape_of(thing) in SEATS and holds(thing, *person.position, 0.05):
            return base_of(thing), seat_height(thing)
    return 0.0, 0.45


def sitting_body(solids, person, things):
    tall = person.height
    floor, seat = seat_below(person, things)
    top = floor + seat
    add_person(solids, 0, 0, top, tall, crown=0.52 * tall)
    for side in (-1, 1):
        x = side * 0.055 * tall
        solids.box(x, -0.12 * tall, top, 0.075 * tall, 0.24 * tall, 0.075 * tall)
        solids.box(x, -0.24 * tall + 0.0325 * tall, floor, 0.065 * tall, 0.065 * tall, seat)
    return top + 0.52 * tall, tall


def standing_body(solids, tall):
    add_person(solids, 0, 0, 0, tall)
    return tall, tall


def build_body(person, pose, name, things, for_plan):
    solids = Solids()
    if pose == "sitting":
        crown, tall = sitting_body(solids, person, things)
    else:
        crown, tall = standing_body(solids, person.height * (KNEELING if pose == "kneeling" else 1))
    body = solids.to_object(name, person.tone)

    head = 0.072 * tall
    side = max(0.03, 0.024 * tall)
    face = Solids()
    face.box(0, -head - 0.3 * side, crown - head - side / 2, side, 1.8 * side, side)
    if for_plan:
        face.box(0, -0.11 * tall - 0.11, crown - head, 0.06, 0.22, 0.04)
    nose = face.to_object(f"{name}_nose", tuple(channel * 0.45 for channel in person.tone))
    nose.parent = body
    return [body, nose]


def build_person(record, index, things, for_plan=False):
    person = Person(record, index)
    also = [str(pose).lower() for pose in record.get("poses") or []]
    wanted = [person.pose, *(pose for pose in also if pose in POSES)]
    # Lying is the standing body, turned.
    for pose in dict.fromkeys("standing" if pose == "lying" else pose for pose in wanted):
        name = f"{person.name}_{pose}" if person.bodies else person.name
        person.bodies[pose] = build_body(person, pose, name, things, for_plan)
    person.place(person.position, person.facing)
    is_lying = person.pose == "lying"
    person.show("standing" if is_lying else person.pose, -90 if is_lying else 0)
    return person


def text_object(name, text, size, colour):
    curve = bpy.data.curves.new(name, "FONT")
    curve.body = text
    curve.size = size
    curve.align_x = curve.align_y = "CENTER"
    return place_object(name, curve, colour)


def label_head(person, camera):
    """A name over the head, turned to the camera in every frame."""
    if not person.title:
        return
    way = math.dist(camera.location[:2], person.position)
    size = min(0.5, 0.06 * way)
    label = text_object(f"{person.name}_label", person.title, size, person.tone)
    label.parent = next(iter(person.bodies.values()))[0]
    label.location = (0, 0, person.height + 0.7 * size)
    turn = label.constraints.new("TRACK_TO")
    turn.target, turn.track_axis, turn.up_axis = camera, "TRACK_Z", "UP_Y"
