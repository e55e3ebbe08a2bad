import { createHash } from 'node:crypto'
import { statSync } from 'node:fs'
import type { ExportSurfaceMeta } from '@/common/export'
import { runFfprobe } from '@/host/media'
import type { CaptureJob } from '../captureJob'
import type { PlainStretch } from '../plain'
import { mostAlike, rememberFilm } from './films'
import { pictureFingerprints } from './fingerprints'

/** A further place where windows begin anew must be worth it. */
const LEAST_FRAMES = 48

/** Another build of the application may draw in another way. */
const buildStamp = () => statSync(import.meta.filename).mtimeMs

/**
 * Frames at which a film can be cut without encoding it again, in its order, and how many frames its picture begins later
 * than the file.
 */
async function keyframesOf(path: string, fps: number) {
  const entries = ['-select_streams', 'v:0', '-show_entries', 'format=start_time:packet=pts_time,flags']
  const { packets = [], format } = await runFfprobe<{
    packets?: { pts_time: string; flags: string }[]
    format?: { start_time?: string }
  }>([...entries, path])
  /** The earliest picture that is still to come. */
  let next = Infinity
  const cuts: number[] = []
  for (const { pts_time, flags } of packets.toReversed()) {
    const time = Number(pts_time)
    // Pictures between it and the one before need both.
    if (flags.startsWith('K') && time < next) cuts.unshift(time)
    next = Math.min(next, time)
  }
  return {
    cuts: cuts.map((time) => Math.round((time - next) * fps)),
    late: (next - Number(format?.start_time ?? next)) * fps,
  }
}

/** The runs of frames that lie in seconds of which all are alike. */
function runsOf(isAlike: readonly boolean[], { fps, totalFrames }: ExportSurfaceMeta) {
  const runs: { from: number; to: number }[] = []
  for (const [second, alike] of isAlike.entries()) {
    if (!alike) continue
    const [from, to] = [Math.ceil(second * fps), Math.min(totalFrames, Math.floor((second + 1) * fps))]
    const last = runs.at(-1)
    if (last && isAlike[second - 1]) last.to = to
    else runs.push({ from, to })
  }
  return runs
}

/** What is left of stretches beside others that are already made. */
export const withoutFinished = (stretches: readonly PlainStretch[], finished: readonly PlainStretch[]) =>
  finished.reduce<PlainStretch[]>(
    (left, { from, to }) =>
      left.flatMap((stretch) => {
        const part = (start: number, end: number): PlainStretch[] =>
          end - start < 1
            ? []
            : [{ ...stretch, from: start, to: end, sourceFrame: stretch.sourceFrame + start - stretch.from }]
        return [
          ...part(stretch.from, Math.min(stretch.to, from)),
          ...part(Math.max(stretch.from, to), stretch.to),
        ]
      }),
    [...stretches],
  )

/** What a new film may take over from a finished one, and how to remember the new one. */
export async function findFinishedParts(
  { timeline, codec, encoderArgs }: Pick<CaptureJob, 'timeline' | 'codec' | 'encoderArgs'>,
  film: ExportSurfaceMeta,
) {
  const prints = await pictureFingerprints(timeline, film)
  const { fps, width, height, startSec, totalFrames } = film
  const made = JSON.stringify([codec, encoderArgs, fps, width, height, startSec, buildStamp()])
  const key = createHash('sha1').update(made).digest('base64')
  const remember = (path: string) => rememberFilm({ path, key, prints, totalFrames })
  const known = await mostAlike(key, prints)
  if (!known) return { parts: [], remember }

  const runs = runsOf(
    prints.map((print, second) => print === known.prints[second]),
    film,
  )
  const isSameLength = known.totalFrames === totalFrames
  const keyframes = await keyframesOf(known.path, fps)
  const cuts = [...keyframes.cuts, ...(isSameLength ? [totalFrames] : [])]
  const parts: PlainStretch[] = runs.flatMap((run) => {
    const from = cuts.find((frame) => frame >= run.from)
    const to = cuts.findLast((frame) => frame <= run.to)
    return from !== undefined && to !== undefined && to - from >= LEAST_FRAMES
      ? [{ from, to, source: known.path, sourceFrame: from + keyframes.late, isFinished: true }]
      : []
  })
  return { parts, remember }
}
