import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Jobs } from '@/host/bridge'
import { createSerialQueue, createSharedWork, ensureFolder } from '@/host/ground'
import { detectHwEncoder, ffmpegHandler, leastShownBytes, SOFTWARE_ENCODER, writeWhole } from '@/host/media'
import { removeUnused } from '../unused'
import { fingerprintOf } from './fingerprint'
import { copiesFolder, takeCopy } from './store'

type Copy = Jobs['ffmpeg:transcodeForAnalysis']
type Progress = Copy['progress']

const MEBIBYTE = 1024 ** 2
const TARGET_BYTES = 100 * MEBIBYTE
const megabytes = (bytes: number) => (bytes / MEBIBYTE).toFixed(1)
/** The container takes its share, and no encoder keeps its rate to the bit. */
const FILLED = 0.97
/** 29.97 and 30 are told apart by no service. */
const ROUNDING = 0.01

const shared = createSharedWork<void, Progress>()
/** A long film takes all cores as it is. */
const encoding = createSerialQueue(2)

async function factsOf(path: string) {
  const facts = await ffmpegHandler.getVideoMetadata(path)
  if (facts.success && facts.duration > 0) return facts
  throw new Error(`„${basename(path)}“ lässt sich nicht lesen: Die Länge ist unbekannt.`)
}

/** Every second or third picture, so that movements stay even; nothing where there are few enough. */
function fewer(fps: number, most = Infinity): number | undefined {
  const step = Math.ceil(fps / most - ROUNDING)
  return step > 1 ? fps / step : undefined
}

async function encode(
  { inputPath: input, targetBytes, isShown, mostFps }: Copy['input'] & { targetBytes: number },
  output: string,
  { signal, onProgress }: { signal: AbortSignal; onProgress(progress: Progress): void },
) {
  const { duration: durationS, width = 0, height = 0, fps = 0, size } = await factsOf(input)
  const least = isShown ? leastShownBytes(durationS, Math.min(width, height)) : 0
  if (least > targetBytes)
    throw new Error(
      `Video ist nach Komprimierung noch ${megabytes(least)}MB groß. Bitte verwende ein kürzeres oder niedrig aufgelöstes Video (max. ${Math.round(targetBytes / MEBIBYTE)}MB).`,
    )
  const encoder = await detectHwEncoder().catch(() => SOFTWARE_ENCODER)
  await writeWhole(output, async (partial) => {
    const made = await ffmpegHandler.transcodeForAnalysis(input, partial, {
      // Fewer pictures of a small file make no large one.
      targetBytes: Math.min(targetBytes * FILLED, Math.max(least, 2 * size)),
      durationS,
      isShown,
      fps: fewer(fps, mostFps),
      hwEncoder: encoder === SOFTWARE_ENCODER ? null : encoder,
      signal,
      onProgress: ({ percent, timemark }) => onProgress({ percent: percent ?? 0, timemark }),
    })
    if (!made.success) throw new Error(made.error)
  })
}

/** A copy of a video that is small enough to travel; a video that is so already stands for itself. */
export async function uploadCopyOf(
  { inputPath, targetBytes = TARGET_BYTES, isShown = false, mostFps }: Copy['input'],
  { progress, signal }: { progress(value: Progress): void; signal: AbortSignal },
): Promise<Copy['result']> {
  const { size } = await stat(inputPath)
  const isFast = mostFps !== undefined && fewer((await factsOf(inputPath)).fps ?? 0, mostFps) !== undefined
  if (size <= targetBytes && !isFast) return { path: inputPath, size, isCopy: false }
  const folder = copiesFolder()
  await removeUnused(folder)
  await ensureFolder(folder)
  const kind = [targetBytes, ...(isShown ? ['fine'] : []), ...(isFast ? [mostFps] : [])].join('-')
  const path = join(folder, `${await fingerprintOf(inputPath)}-${kind}.mp4`)
  const kept = await takeCopy(path)
  if (kept) return { path, size: kept, isCopy: true }
  const order = { inputPath, targetBytes, isShown, mostFps }
  await shared(path, (watch) => encoding.enqueue(() => encode(order, path, watch), watch.signal), {
    signal,
    onProgress: progress,
  })
  return { path, size: (await stat(path)).size, isCopy: true }
}
