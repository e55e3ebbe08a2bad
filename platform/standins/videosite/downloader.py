#!/usr/bin/python3
"""Takes the calls of the link downloader and answers for the video site beside it; for tests only.

Each frame of its films carries its number: ten bars, the lowest bit on the left.
"""

import argparse
import json
import os
import re
import subprocess
import sys
from pathlib import Path
from urllib.parse import parse_qs, urlsplit

FPS = 25
SHEET = {"columns": 5, "rows": 4, "width": 160, "height": 90, "every": 1}
VIDEOS = json.loads(Path(__file__).with_name("videos.json").read_text(encoding="utf-8"))

parser = argparse.ArgumentParser()
parser.add_argument("link", nargs="?")
parser.add_argument("--load-info-json")
parser.add_argument("--download-sections")
parser.add_argument("--format", default="")
parser.add_argument("--format-sort", default="")
parser.add_argument("--output", default="video.%(ext)s")
parser.add_argument("--sub-langs", default="")
parser.add_argument("--progress-template", default="download:")
parser.add_argument("--ffmpeg-location", default="ffmpeg")
for option in ["--merge-output-format", "--playlist-items", "--cookies", "--sub-format", "--convert-subs", "--socket-timeout", "--proxy"]:
    parser.add_argument(option)
for switch in ["dump-single-json", "flat-playlist", "no-playlist", "ignore-config", "no-warnings", "newline"]:
    parser.add_argument(f"--{switch}", action="store_true")
for switch in ["force-keyframes-at-cuts", "skip-download", "write-subs", "write-auto-subs", "write-info-json"]:
    parser.add_argument(f"--{switch}", action="store_true")
options = parser.parse_args()


def fail(text):
    print(f"ERROR: {text}", file=sys.stderr)
    sys.exit(1)


def facts(video, site):
    known = VIDEOS[video]
    page = f"{site}/watch?v={video}"
    sheets = -(-int(known["duration"] or 0) // (SHEET["columns"] * SHEET["rows"] * SHEET["every"]))
    board = {**SHEET, "format_id": "sb0", "format_note": "storyboard", "fps": 1 / SHEET["every"]}
    board["fragments"] = [{"url": f"{site}/sheets/{video}/{n}.jpg", "duration": 20} for n in range(sheets)]
    pictures = [{"url": f"{site}/pictures/{video}-{width}.jpg", "width": width} for width in (120, 480)]
    size = {"width": 320, "height": 180}
    return {**known, "id": video, "webpage_url": page, "thumbnails": pictures, **size, "formats": [board]}


def read(link):
    address = urlsplit(link)
    site = f"{address.scheme}://{address.netloc}"
    if address.path.startswith("/@"):
        return {"_type": "playlist", "id": address.path, "entries": []}
    video = parse_qs(address.query).get("v", [""])[0]
    if video == "robot0000001":
        fail("[site] robot0000001: Sign in to confirm you're not a bot.")
    if video not in VIDEOS:
        fail(f"[site] {video}: Video unavailable")
    return facts(video, site)


def search(count, words):
    wanted = words.lower().split()
    site = f"http://{os.environ['ZQ_YOUTUBE_HOST']}"
    hits = [
        {"_type": "url", "id": key, "url": f"{site}/watch?v={key}", **video}
        for key, video in VIDEOS.items()
        if all(word in video["title"].lower() for word in wanted)
    ]
    channel = {"_type": "url", "id": "UC1", "title": words, "url": f"{site}/channel/UC1"}
    return {"_type": "playlist", "entries": [channel, *hits][:count]}


def film(page):
    """Cuts the asked stretch of a film that is drawn just now."""
    start, end = 0, page["duration"]
    if options.download_sections:
        start, end = (float(time) for time in re.fullmatch(r"\*([\d.]+)-([\d.]+)", options.download_sections).groups())
    end = min(end, page["duration"])
    height = 90 if "res:480" in options.format_sort else 180
    number = f"(N+{round(start * FPS)})"
    bars = f"geq=lum='255*mod(floor({number}/pow(2,floor(X*10/W))),2)':cb=128:cr=128"
    # The pitch tells the language of the sound.
    pitch = 880 if "language^=de" in options.format else 440
    target = options.output.replace("%(ext)s", "mp4").replace("%%", "%")
    command = [options.ffmpeg_location, "-v", "error", "-y"]
    command += ["-f", "lavfi", "-i", f"color=size={height * 16 // 9 // 2 * 2}x{height}:rate={FPS},{bars}"]
    command += ["-f", "lavfi", "-i", f"sine=frequency={pitch}", "-t", str(end - start)]
    command += ["-preset", "ultrafast", "-pix_fmt", "yuv420p", target]
    template = options.progress_template.removeprefix("download:")
    for loaded in (0, 50, 100):
        values = {"downloaded_bytes": loaded, "total_bytes": 100, "total_bytes_estimate": "NA"}
        print(re.sub(r"%\(progress\.(\w+)\)s", lambda field: str(values[field[1]]), template), flush=True)
    subprocess.run(command, check=True)


def subtitles(page):
    target = options.output.replace("%%", "%")
    if options.write_info_json:
        Path(target.replace("%(ext)s", "info.json")).write_text(json.dumps(page), encoding="utf-8")
    if not options.write_subs:
        return
    target = target.replace("%(ext)s", f"{page['language']}.vtt")
    lines = ["WEBVTT", "", "00:00:01.000 --> 00:00:04.000", "Die Boote fahren hinaus.", ""]
    Path(target).write_text("\n".join(lines), encoding="utf-8")


if options.load_info_json:
    film(json.loads(Path(options.load_info_json).read_text(encoding="utf-8")))
elif found := re.fullmatch(r"ytsearch(\d+):(.*)", options.link):
    print(json.dumps(search(int(found[1]), found[2])))
elif options.dump_single_json:
    print(json.dumps(read(options.link)))
elif options.skip_download:
    subtitles(read(options.link))
else:
    film(read(options.link))
