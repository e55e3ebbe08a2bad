"""Behaves towards the application as the editing backend does; for tests only.

Its projects lie in `projects` of the data folder, one folder each: `project.json` is what it tells of one, `archive` the
project that it hands out, `output.mp4` the film. Recipes that it is sent are kept there as `recipe.json`.
"""

import argparse
import io
import json
import os
import pathlib
import re
import shutil
import sys
import tarfile
import threading
import time
import urllib.request
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer

parser = argparse.ArgumentParser()
for name in ("data-dir", "port-file", "parent-pid", "capture-url"):
    parser.add_argument(f"--{name}")
options = parser.parse_args()

data = pathlib.Path(options.data_dir)
projects = data / "projects"
key_file = data / "api-key"
if not key_file.exists():
    key_file.write_text(os.urandom(16).hex())

# How often each job was asked for: it moves on with every look.
looks: dict[str, int] = {}
STATES = [("queued", 0.0), ("running", 0.25), ("running", 0.75), ("completed", 1.0)]


def job_state(job):
    status, progress = STATES[min(looks.get(job, 0), len(STATES) - 1)]
    return {"id": job, "status": status, "progress": progress, "error": None}


def read_project(folder):
    told = json.loads((folder / "project.json").read_text())
    job = told.get("latest_render_job_id")
    if told.get("status") == "processing" and job and job_state(job)["status"] == "completed":
        told["status"] = "ready"
    return {"id": folder.name, **told}


def archive_of(folder):
    packed = io.BytesIO()
    with tarfile.open(fileobj=packed, mode="w:gz", format=tarfile.PAX_FORMAT) as tar:
        tar.add(folder / "archive", "project")
    return packed.getvalue()


class Backend(BaseHTTPRequestHandler):
    def log_message(self, *_):
        with open(data / "requests.log", "a") as log:
            log.write(f"{self.command} {self.path}\n")

    def reply(self, status, body, type="application/json"):
        body = body if isinstance(body, bytes) else json.dumps(body).encode()
        self.send_response(status)
        self.send_header("Content-Type", type)
        self.send_header("Content-Length", str(len(body)))
        # Pages take pictures from its films.
        self.send_header("Access-Control-Allow-Origin", "*")
        self.end_headers()
        self.wfile.write(body)

    def respond(self):
        path = self.path.split("?")[0]
        if path == "/health":
            return self.reply(200, {"status": "ok"})
        if path == "/" and self.command == "POST":
            return self.make_film()
        # Addresses of files are secrets themselves.
        if found := re.fullmatch(r"/files/([\w-]+)/(project\.tar\.gz|output\.mp4)", path):
            folder = projects / found[1]
            film = found[2] == "output.mp4"
            return self.reply(200, (folder / found[2]).read_bytes() if film else archive_of(folder), "x/y")
        if self.headers["Authorization"] != f"Bearer {key_file.read_text()}":
            return self.reply(401, {"detail": "Unknown key"})
        for pattern, answer in ROUTES:
            if found := re.fullmatch(pattern, f"{self.command} {path}"):
                return answer(self, *found.groups())
        self.reply(404, {"detail": f"Nothing at {path}"})

    do_GET = do_POST = do_DELETE = respond

    def body(self):
        return self.rfile.read(int(self.headers["Content-Length"]))

    def make_film(self):
        """Has a film made by the host and gives back the events of its making."""
        token = os.environ.get("DUZ_EXPORT_HOST_CAPTURE_TOKEN", "")
        asked = urllib.request.Request(
            options.capture_url, self.body(), {"Authorization": f"Bearer {token}"}, method="POST"
        )
        with urllib.request.urlopen(asked) as events:
            self.reply(200, events.read())

    def list_projects(self):
        folders = sorted(projects.glob("*/")) if projects.exists() else []
        self.reply(200, {"items": [read_project(folder) for folder in folders]})

    def get_project(self, id):
        folder = projects / id
        if not folder.exists():
            return self.reply(404, {"detail": f"Projekt {id} gibt es nicht."})
        told = read_project(folder)
        if (folder / "output.mp4").exists():
            told["output_url"] = f"http://{self.headers['Host']}/files/{id}/output.mp4?v={time.time_ns()}"
        if told.get("latest_render_job_id"):
            told["latest_job"] = {"id": told["latest_render_job_id"]}
        self.reply(200, told)

    def render(self, id):
        folder = projects / id
        asked = json.loads(self.body())
        (folder / "recipe.json").write_text(json.dumps(asked["recipe"]))
        told = json.loads((folder / "project.json").read_text())
        number = int(told.get("renders", 0)) + 1
        job = f"render-{id}-{number}"
        told.update(renders=number, latest_render_job_id=job, status="processing")
        (folder / "project.json").write_text(json.dumps(told))
        self.reply(202, {"job_id": job})

    def retire(self, id):
        shutil.rmtree(projects / id, ignore_errors=True)
        self.send_response(204)
        self.end_headers()

    def get_job(self, id):
        self.reply(200, job_state(id))
        looks[id] = looks.get(id, 0) + 1

    def get_archive(self, job):
        for folder in projects.glob("*/archive"):
            project = folder.parent
            if read_project(project).get("latest_render_job_id") == job:
                url = f"http://{self.headers['Host']}/files/{project.name}/project.tar.gz"
                return self.reply(200, {"url": url})
        self.reply(404, {"detail": "Kein Projektarchiv."})


ROUTES = [
    (r"GET /v1/dashboard/projects", Backend.list_projects),
    (r"GET /v1/dashboard/projects/([\w-]+)", Backend.get_project),
    (r"POST /v1/dashboard/projects/([\w-]+)/render", Backend.render),
    (r"DELETE /v1/dashboard/projects/([\w-]+)", Backend.retire),
    (r"GET /v1/jobs/([\w-]+)", Backend.get_job),
    (r"GET /v1/jobs/([\w-]+)/project-url", Backend.get_archive),
]


def end_with_parent():
    while pathlib.Path(f"/proc/{options.parent_pid}").exists():
        time.sleep(0.5)
    os._exit(0)


server = ThreadingHTTPServer(("127.0.0.1", 0), Backend)
port = str(server.server_port)
# Output reaches its reader in any pieces.
for piece in (f"DUZ_PORT={port[:2]}", port[2:] + "\n"):
    sys.stdout.write(piece)
    sys.stdout.flush()
    time.sleep(0.1)
pathlib.Path(options.port_file).write_text(port)
threading.Thread(target=end_with_parent, daemon=True).start()
server.serve_forever()
