"""Behaves towards the host as the editing backend does; for tests only."""

import argparse
import json
import os
import pathlib
import sys
import threading
import time
import urllib.request
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer

parser = argparse.ArgumentParser()
for name in ("data-dir", "port-file", "parent-pid", "capture-url"):
    parser.add_argument(f"--{name}")
options = parser.parse_args()

data = pathlib.Path(options.data_dir)
key_file = data / "api-key"
if not key_file.exists():
    key_file.write_text(os.urandom(16).hex())


class Backend(BaseHTTPRequestHandler):
    def log_message(self, *_):
        pass

    def reply(self, status, body):
        self.send_response(status)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        self.reply(200 if self.path == "/health" else 404, b'{"status": "ok"}')

    def do_POST(self):
        """Has a film made by the host and gives back the events of its making."""
        job = self.rfile.read(int(self.headers["Content-Length"]))
        token = os.environ.get("DUZ_EXPORT_HOST_CAPTURE_TOKEN", "")
        asked = urllib.request.Request(
            options.capture_url, job, {"Authorization": f"Bearer {token}"}, method="POST"
        )
        with urllib.request.urlopen(asked) as events:
            self.reply(200, events.read())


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
