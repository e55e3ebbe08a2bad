"""The engine's talk with its host: `python -m vdm2_engine`."""

import json
import os
import sys
import threading
import time
import traceback

from . import wire
from .doctor import describe, describe_briefly
from .run import analyze

running = {}


def answer(identifier, cancel, work):
    try:
        wire.send({"type": "result", "id": identifier, "data": work()})
    except Exception as error:  # every request ends with one answer
        code = getattr(error, "code", None)
        problem = {
            "message": str(error) or type(error).__name__,
            "code": code if isinstance(code, str) else "EENGINE",
            "traceback": traceback.format_exc(),
        }
        wire.log(problem["traceback"])
        wire.send({"type": "error", "id": identifier, "error": problem})
    finally:
        running.pop(identifier, None)


def end():
    """Lets running analyses write what they have, but not for long."""
    for cancel in list(running.values()):
        cancel.set()
    latest = time.monotonic() + 2.5
    while running and time.monotonic() < latest:
        time.sleep(0.02)
    os._exit(0)


def take(message):
    identifier, command = message.get("id"), message.get("cmd")
    params = message.get("params") or {}
    if command == "shutdown":
        end()
    if command == "cancel":
        if identifier in running:
            running[identifier].set()
        return
    cancel = threading.Event()

    def tell(**fields):
        wire.send({"type": "progress", "id": identifier, **fields})

    commands = {
        "ping": lambda: {"pong": True},
        "doctor": describe,
        "analyze": lambda: analyze(params, cancel, tell),
    }

    def unknown():
        raise wire.EngineError(f'unknown command "{command}"', "ECOMMAND")

    running[identifier] = cancel
    work = commands.get(command, unknown)
    threading.Thread(target=answer, args=(identifier, cancel, work), daemon=True).start()


def main():
    wire.send({"type": "ready", "engine": describe_briefly()})
    for line in sys.stdin:
        if not line.strip():
            continue
        try:
            take(json.loads(line))
        except ValueError:
            wire.log(f"not a line of JSON: {line[:200]}")
    # Nobody listens any more: the host has gone.
    end()


main()
