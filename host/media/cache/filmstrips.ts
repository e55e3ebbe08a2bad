/*
 * Makes a row of small JPEG stills of a video and keeps them in the project's cache. A job waits
 * its turn in the queue, checks the folder and the size of the source, picks the times and hands
 * them to `extractFrames`. There, groups of up to four are first tried with one FFmpeg run; the
 * loop then takes the frames that have content, stored ones included, and makes the others singly.
 */
import { rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Requests } from '@/host/bridge'
import { createSerialQueue, ensureFolder, fileToReplace, messageOf } from '@/host/ground'
import { runJob } from '../run/job'
import { hasContent, makeFile, partialPath } from '../run/makeFile'
import { cachePath } from './folders'
import { smallPicture } from './look'
import { stampPhase } from './phase'
import { stillArgs } from './thumbnails'

const MAX_SOURCE_BYTES = 2 * 1024 * 1024 * 1024
const FRAME_LIMIT_MS = 10_000
const MAX_FAILURES_IN_A_ROW = 2

type FilmstripResult = ReturnType<Requests['cache:getFilmstrip']>

/** One strip at a time: a drop of many clips must not start many decoders. */
const strips = createSerialQueue(1)

export const generateFilmstrip = (
  projectPath: string,
  assetUuid: string,
  assetPath: string,
  duration: number,
): Promise<FilmstripResult> =>
  strips.enqueue(async (): Promise<FilmstripResult> => {
    stampPhase('filmstrip:enter', assetUuid)
    try {
      const folder = await cachePath(projectPath, 'filmstrips', assetUuid)
      stampPhase('filmstrip:input-stat', assetUuid)
      // A source that can't be found counts as size 0 and goes on, so a strip whose frames are all
      // stored is still served.
      const { size: bytes } = await stat(assetPath).catch(() => ({ size: 0 }))
      if (bytes > MAX_SOURCE_BYTES) {
        stampPhase('filmstrip:too-large', assetUuid)
        console.warn(`[CacheManager] Filmstrip source too large (${bytes} bytes) for ${assetUuid}, skipping`)
        return { success: false, tooLarge: true, error: 'Source too large for filmstrip', frames: [] }
      }
      const frames = await extractFrames(folder, assetUuid, assetPath, frameTimes(duration))
      stampPhase('filmstrip:done', assetUuid)
      return { success: true, frames, assetUuid, duration, frameCount: frames.length }
    } catch (error) {
      stampPhase('filmstrip:error', assetUuid)
      console.error('[CacheManager] Filmstrip failed:', messageOf(error))
      return { success: false, error: messageOf(error), frames: [] }
    }
  })

/** A frame for every two seconds, within limits, spread evenly from the start. */
function frameTimes(duration: number): number[] {
  // 7 seconds give 4 frames at 0, 1.75, 3.5 and 5.25; 120 seconds give 20, six seconds apart. The
  // cap at `duration - 0.1` matters for tiny clips: at 0.2 seconds the last of three frames moves
  // from 0.133 to 0.1.
  const frames = Math.min(20, Math.max(3, Math.ceil(duration / 2)))
  return Array.from({ length: frames }, (_, i) =>
    Math.max(0, Math.min((i * duration) / frames, duration - 0.1)),
  )
}

/** Starting a program takes longer than finding a frame; each frame has a decoder, which takes its memory. */
const TOGETHER = 4

/**
 * `REMADE` in clear.ts matches this name; change both together, or `tidyCache` no longer finds the
 * frames.
 */
const pathOf = (folder: string, index: number) => join(folder, `strip_${String(index).padStart(3, '0')}.jpg`)

const readingOf = (path: string, time: number) => smallPicture(path, time, '-1:80')

/** Makes several frames with one program. Those that it leaves out are tried alone. */
async function extractTogether(assetPath: string, frames: readonly { time: number; path: string }[]) {
  const missing: typeof frames = (
    await Promise.all(frames.map(async (frame) => ((await hasContent(frame.path)) ? [] : [frame])))
  ).flat()
  // A single frame is left to the loop in `extractFrames`, and with none `missing[0]` would not
  // exist.
  if (missing.length < 2) return
  await ensureFolder(dirname(missing[0]!.path))
  for (const { path } of missing)
    for (const place of [path, partialPath(path)]) {
      // What has content after the run is taken for a new frame, so remains of an earlier run must
      // go first.
      await fileToReplace(place)
      await rm(place, { force: true })
    }
  const readings = await Promise.all(missing.map(({ time }) => readingOf(assetPath, time)))
  const inputs = readings.flatMap(({ input }) => ['-threads', '1', ...input])
  // Input and output `i` belong together. The capital `V` passes over cover pictures, which also
  // count as video streams.
  const outputs = missing.flatMap(({ path }, i) => [
    ...['-map', `${i}:V:0`, ...stillArgs(readings[i]!.filter, 3), partialPath(path)],
  ])
  // Four missing frames get 40 seconds together. If the run throws, nothing is renamed, and
  // `extractFrames` makes these frames singly.
  await runJob([...inputs, ...outputs], { timeoutMs: FRAME_LIMIT_MS * missing.length })
  for (const { path } of missing)
    if (await hasContent(partialPath(path))) await rename(partialPath(path), path)
}

async function extractFrames(folder: string, assetUuid: string, assetPath: string, times: number[]) {
  const frames: FilmstripResult['frames'] = []
  let failures = 0
  for (const [index, time] of times.entries()) {
    const path = pathOf(folder, index)
    // After a failed frame no group is tried: if frame 3 fails, frames 4 to 7 are made singly.
    if (index % TOGETHER === 0 && failures === 0) {
      stampPhase(`filmstrip:frames-from-${index}`, assetUuid)
      const next = times.slice(index, index + TOGETHER)
      await extractTogether(
        assetPath,
        next.map((time, i) => ({ time, path: pathOf(folder, index + i) })),
      ).catch((error) => console.warn('[CacheManager] Frames are made one by one:', messageOf(error)))
    }
    try {
      if (!(await hasContent(path))) {
        stampPhase(`filmstrip:frame-${index}`, assetUuid)
        const { input, filter } = await readingOf(assetPath, time)
        await makeFile(path, (partial) =>
          runJob([...input, ...stillArgs(filter, 3), partial], {
            timeoutMs: FRAME_LIMIT_MS,
          }),
        )
      }
      failures = 0
      // The index is kept because a failed frame leaves a gap, after which places in the array no
      // longer match it.
      frames.push({ index, time, path })
    } catch (error) {
      console.warn(`[CacheManager] Failed to extract frame ${index} at ${time}s:`, messageOf(error))
      // Only failures in a row count: frames 5 and 6 end the strip, 5 and 7 do not. Frames made so
      // far are still returned.
      if (++failures === MAX_FAILURES_IN_A_ROW) {
        console.warn(
          `[CacheManager] Aborting filmstrip for ${assetUuid} after ${failures} consecutive frame failures`,
        )
        break
      }
    }
  }
  return frames
}
