"""One reading of the file feeds every stage that looks at the same thing."""

import time
import traceback

from . import decode
from .stages import scene, speech
from .stages.music import RATE
from .waiting import patiently
from .wire import Cancelled, EngineError, log

SMALL_WIDTH = 320
TELL_S = 0.5


class Feed:
    """A stage while it is fed, with the time it takes; one that fails leaves the others alone."""

    def __init__(self, context, stage):
        self.context, self.stage, self.seconds = context, stage, 0.0
        self.collector = None
        self.next = 0.0
        self.every = context.every(stage)
        self.attempt(lambda: setattr(self, "collector", stage.make(context)))

    @property
    def is_alive(self):
        return self.collector is not None

    def attempt(self, work):
        began = time.monotonic()
        try:
            return work()
        except Cancelled:
            raise
        except Exception as error:
            log(traceback.format_exc())
            self.close()
            self.context.fail(self.stage.id, error, self.seconds)
        finally:
            self.seconds += time.monotonic() - began

    def give(self, moment, *picture):
        if moment is not None:
            if not self.context.covers(self.stage.id, moment) or moment + 1e-3 < self.next:
                return
            self.next = moment + self.every if self.every else 0.0
            picture = (moment, *picture)
        self.attempt(lambda: self.collector.feed(*picture))

    def finish(self):
        failed = object()
        result = failed

        def work():
            nonlocal result
            result = self.collector.finish(self.context)

        self.attempt(work)
        if result is not failed:
            self.close()
            self.context.keep(self.stage.id, result, self.seconds)

    def close(self):
        if hasattr(self.collector, "close"):
            self.collector.close()
        self.collector = None


def feed_all(context, feeds, shown):
    for moment, *picture in shown:
        context.check()
        if time.monotonic() - context.told > TELL_S:
            working = [feed.stage.id for feed in feeds if feed.is_alive]
            share = min(1.0, (moment or 0) / max(context.duration, 1e-3))
            if working:
                context.tell(working[0], "running", share, together=len(working))
        for feed in feeds:
            if feed.is_alive:
                feed.give(moment, *picture)


def fed(context, stages, shown):
    """Gives every picture to each stage, then lets them come to their results in order."""
    feeds = [Feed(context, stage) for stage in stages]
    try:
        if any(feed.is_alive for feed in feeds):
            try:
                feed_all(context, feeds, shown)
            except EngineError as error:
                for feed in feeds:
                    if feed.is_alive:
                        feed.close()
                        context.fail(feed.stage.id, error, feed.seconds)
        for feed in feeds:
            context.check()
            if feed.is_alive:
                feed.finish()
    finally:
        for feed in feeds:
            feed.close()


def hull(context, stages):
    """The shortest stretch with everything that any of the stages looks at."""
    windows = [window for stage in stages for window in context.windows(stage.id)]
    return min(begin for begin, _ in windows), max(end for _, end in windows)


def sound(context, stages):
    if not stages:
        return
    if not context.media["has_audio"]:
        return drop(context, stages)
    begin, end = hull(context, stages)
    context.sound_start = begin
    length = None if end >= context.duration else end - begin
    heard = decode.samples(context.source, context.heard, RATE, begin, length)
    fed(context, stages, ((None, piece) for piece in heard))


def pictures(context, stages):
    watch(context, stages, lambda size: decode.fitted(size, SMALL_WIDTH), context_fps)


def details(context, stages):
    watch(context, stages, lambda size: size, detail_fps)


def context_fps(context, stages):
    return context.fps


def detail_fps(context, stages):
    return min(context.fps, max(1 / context.every(stage) for stage in stages))


def stretches(context, stages):
    """What any of the stages looks at; nothing between is decoded."""
    joined = []
    for begin, end in sorted(window for stage in stages for window in context.windows(stage.id)):
        if joined and begin <= joined[-1][1] + 1:
            joined[-1][1] = max(joined[-1][1], end)
        else:
            joined.append([begin, end])
    return joined


def watch(context, stages, size, fps):
    if not stages:
        return
    if not context.media["has_video"]:
        return drop(context, stages)
    rate = fps(context, stages)
    wanted = size(context.detail_size)

    def shown():
        for begin, end in stretches(context, stages):
            length = None if end >= context.duration else end - begin
            sampled = rate < context.fps
            yield from decode.frames(context.source, wanted, rate, begin, length, sampled=sampled, needed=True)

    fed(context, stages, shown())


def drop(context, stages):
    """A film without sound has no rhythm: nothing failed, and nothing was found."""
    for stage in stages:
        context.keep(stage.id, None, 0.0)


def alone(context, name, stream, work):
    """A stage that reads the file by itself."""
    began = time.monotonic()
    if not context.media[stream]:
        return context.keep(name, None, 0.0)
    try:
        result = work()
    except Cancelled:
        raise
    except Exception as error:
        log(traceback.format_exc())
        return context.fail(name, error, time.monotonic() - began)
    context.keep(name, result, time.monotonic() - began)


def words(context, stages):
    if stages:
        alone(context, "asr", "has_audio", lambda: patiently(context, lambda: speech.hear(context)))


def scenes(context, stages):
    if not stages:
        return
    result, looks = context.earlier.get("scene", (None, []))
    described = {one["shot"] for one in (result or {}).get("per_shot", [])}
    seen = context.shots_seen("scene")
    is_new = lambda shot: shot["index"] not in described
    shots = [shot for shot in seen[:: context.asked("scene")["sceneEvery"]] if is_new(shot)]
    if looks and not shots:
        del context.earlier["scene"]
        own, *left = context.looks_with("scene", looks)
        if not any(map(is_new, seen)):
            own["sceneEvery"] = 1
        return context.reuse("scene", result, [own, *left])
    alone(context, "scene", "has_video", lambda: scene.describe(context, shots))


SWEEPS = {"sound": sound, "pictures": pictures, "details": details, "speech": words, "shots": scenes}
