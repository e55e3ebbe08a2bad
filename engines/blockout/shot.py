"""A shot of a place as a moving sketch."""

import os
import shutil
import subprocess
import time

import bpy
from mathutils import Vector
from motion import camera_at, person_state, pose_at, times
from people import build_person, label_head
from scene import STARTED, fresh_scene, progress, read_json, report, seconds_since
from things import build_object, build_room, room_size, shape_of

HIGH, AT_WALL = 1.0, 0.3
# Whoever belongs to a shot sits or stands in them.
KEPT = ("throne", "crowd")


def by_person(changes):
    groups = {}
    for change in sorted(changes or [], key=lambda change: times(change)[0]):
        groups.setdefault(change.get("id"), []).append(change)
    return groups


def add_camera(scene):
    camera = bpy.data.objects.new("shot_cam", bpy.data.cameras.new("shot_cam"))
    # An upright film shows people as large as a wide one.
    camera.data.sensor_fit = "VERTICAL"
    camera.data.sensor_height = 20.25
    camera.data.clip_start, camera.data.clip_end = 0.05, 500
    camera.rotation_mode = "QUATERNION"
    scene.collection.objects.link(camera)
    scene.camera = camera
    return camera


def aim(camera, view, frame):
    position, target, focal = view
    camera.location = (position[0], position[2], position[1])
    toward = Vector((target[0], target[2], target[1])) - camera.location
    if toward.length < 0.000001:
        toward = Vector((0, 1, 0))
    camera.rotation_quaternion = toward.to_track_quat("-Z", "Y")
    camera.data.lens = focal
    camera.keyframe_insert("location", frame=frame)
    camera.keyframe_insert("rotation_quaternion", frame=frame)
    camera.data.keyframe_insert("lens", frame=frame)


def open_for_camera(room, walls, things, shot):
    """A camera behind a wall would see only that wall: as in a studio it goes, with what is high and stands at it."""
    width, depth, _ = room_size(room)
    places = [shot[name]["pos"] for name in ("camera", "cameraEnd") if shot.get(name)]
    # The axis across each wall, the way out of the room, and how far it is that way.
    sides = {
        "wall_left": (0, -1, width / 2),
        "wall_right": (0, 1, width / 2),
        "wall_back": (1, 1, depth),
        "wall_front": (1, -1, 0),
    }
    bpy.context.view_layer.update()
    for wall in walls:
        axis, way, reach = sides[wall.name]
        wall.hide_render = any(way * (x, z)[axis] > reach for x, _, z in places)
        for thing in things if wall.hide_render else []:
            corners = [thing.matrix_world @ Vector(corner) for corner in thing.bound_box]
            is_high = max(corner.z for corner in corners) > HIGH
            if is_high and max(way * corner[axis] for corner in corners) > reach - AT_WALL:
                thing.hide_render = True


def animate(shot, scene, camera, people):
    """Every value has a key on every frame, so that nothing in between is left to chance."""
    fps = scene.render.fps
    length = (scene.frame_end - 1) / float(shot.get("fps") or 24)
    walks, changes = by_person(shot.get("moves")), by_person(shot.get("poses"))
    moving = [person for person in people if person.name in walks or person.name in changes]
    for frame in range(1, scene.frame_end + 1):
        now = (frame - 1) / fps
        aim(camera, camera_at(shot, now, length), frame)
        for person in moving:
            state = person_state(person.position, person.facing, walks.get(person.name, []), now)
            person.place(*state, frame=frame)
            if person.name in changes or person.pose == "lying":
                person.show(*pose_at(person.pose, changes.get(person.name, []), now), frame=frame)


def with_taken_poses(layout, shot):
    """Whoever changes posture in the shot needs a body for it."""
    for person in layout.get("people") or []:
        taken = [change.get("to") for change in shot.get("poses") or [] if change.get("id") == person.get("id")]
        person["poses"] = [*(person.get("poses") or []), *taken]
        if "lying" in taken or person.get("pose") == "lying":
            person["poses"].append("standing")
    return layout


def render_frames(scene, folder):
    shutil.rmtree(folder, ignore_errors=True)
    os.makedirs(folder)
    count = scene.frame_end
    written = [0]

    def count_up(*_):
        written[0] += 1
        number = written[0]
        if number == 1 or number % 8 == 0 or number == count:
            progress("frame", f"Bild {number}/{count}", number / count)

    bpy.app.handlers.render_write.append(count_up)
    scene.render.filepath = os.path.join(folder, "f_####")
    progress("render", f"{count} Bilder", 0)
    bpy.ops.render.render(animation=True)


def encode(folder, fps, count, target):
    program = os.environ.get("BLOCKOUT_FFMPEG") or "ffmpeg"
    # It would take a "%" in the folder's own name for a number.
    pictures = os.path.join(folder.replace("%", "%%"), "f_%04d.png")
    done = subprocess.run(
        [program, "-y", "-loglevel", "error", "-framerate", str(fps), "-start_number", "1"]
        + ["-i", pictures, "-frames:v", str(count)]
        + ["-vf", "pad=ceil(iw/2)*2:ceil(ih/2)*2", "-c:v", "libx264", "-preset", "medium", "-crf", "16"]
        + ["-pix_fmt", "yuv420p", "-r", str(fps), "-movflags", "+faststart", target],
        capture_output=True,
        text=True,
        errors="replace",
    )
    if done.returncode != 0:
        raise RuntimeError("ffmpeg: " + done.stderr[-600:])


def render_shot(layout_file, shot_file, out, keeps_frames):
    layout, shot = read_json(layout_file), read_json(shot_file)
    os.makedirs(out, exist_ok=True)
    progress("build", "Szene aufbauen", 0)
    scene = fresh_scene(0.80, "STUDIO", (0.12, 0.12, 0.12))
    shading = scene.display.shading
    shading.show_cavity = True
    shading.cavity_type = "BOTH"
    shading.cavity_ridge_factor = shading.cavity_valley_factor = 1.0
    scene.display.light_direction = (0.35, -0.45, 0.82)
    scene.render.resolution_x = int(shot.get("width") or 1024)
    scene.render.resolution_y = int(shot.get("height") or 576)
    scene.render.fps = max(1, round(float(shot.get("fps") or 24)))
    scene.frame_start, scene.frame_end = 1, max(1, int(shot.get("frames") or 1))

    room = layout.get("room") or {}
    _, walls = build_room(room)
    things = layout.get("objects") or []
    built = [(shape_of(thing), build_object(thing, index)) for index, thing in enumerate(things)]
    open_for_camera(room, walls, [made for shape, made in built if shape not in KEPT], shot)
    with_taken_poses(layout, shot)
    people = [build_person(one, index, things) for index, one in enumerate(layout.get("people") or [])]
    camera = add_camera(scene)
    aim(camera, camera_at(shot, 0, 1), 1)
    for person in people:
        label_head(person, camera)
    animate(shot, scene, camera, people)

    began = time.monotonic()
    frames = os.path.join(out, "frames")
    render_frames(scene, frames)
    render_seconds = seconds_since(began)
    first = os.path.join(frames, "f_0001.png")
    if not os.path.isfile(first):
        raise RuntimeError("Blender hat keine Bilder geschrieben")
    still, video = os.path.join(out, "first.png"), os.path.join(out, "clay.mp4")
    shutil.copyfile(first, still)
    progress("encode", "H.264", None)
    began = time.monotonic()
    encode(frames, scene.render.fps, scene.frame_end, video)
    if not keeps_frames:
        shutil.rmtree(frames, ignore_errors=True)
    report(
        "result",
        data={
            **{"video": video, "first": still, "frames": scene.frame_end, "fps": scene.render.fps},
            **{"width": scene.render.resolution_x, "height": scene.render.resolution_y},
            **{"renderSeconds": render_seconds, "encodeSeconds": seconds_since(began)},
            "totalSeconds": seconds_since(STARTED),
            **({"framesDir": frames} if keeps_frames else {}),
        },
    )
