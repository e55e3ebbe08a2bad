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

const shared = createSharedWork<void, Progress>()
/** A long film takes all cores as it is. */
const encoding = createSerialQueue(2)

async function factsOf(path: string) {
  const facts = await ffmpegHandler.getVideoMetadata(path)
  if (facts.success && facts.duration > 0) return facts
  throw new Error(`„${basename(path)}“ lässt sich nicht lesen: Die Länge ist unbekannt.`)
}

async function encode(
  { inputPath: input, targetBytes, isShown }: Required<Copy['input']>,
  output: string,
  { signal, onProgress }: { signal: AbortSignal; onProgress(progress: Progress): void },
) {
  const { duration: durationS, width = 0, height = 0 } = await factsOf(input)
  const least = isShown ? leastShownBytes(durationS, Math.min(width, height)) : 0
  if (least > targetBytes)
    throw new Error(
      `Video ist nach Komprimierung noch ${megabytes(least)}MB groß. Bitte verwende ein kürzeres oder niedrig aufgelöstes Video (max. ${Math.round(targetBytes / MEBIBYTE)}MB).`,
    )
  const encoder = await detectHwEncoder().catch(() => SOFTWARE_ENCODER)
  await writeWhole(output, async (partial) => {
    const made = await ffmpegHandler.transcodeForAnalysis(input, partial, {
      targetBytes: targetBytes * FILLED,
      durationS,
      isShown,
      hwEncoder: encoder === SOFTWARE_ENCODER ? null : encoder,
      signal,
      onProgress: ({ percent, timemark }) => onProgress({ percent: percent ?? 0, timemark }),
    })
    if (!made.success) throw new Error(made.error)
  })
}

/** A copy of a video that is small enough to travel; a video that is so already stands for itself. */
export async function uploadCopyOf(
  { inputPath, targetBytes = TARGET_BYTES, isShown = false }: Copy['input'],
  { progress, signal }: { progress(value: Progress): void; signal: AbortSignal },
): Promise<Copy['result']> {
  const { size } = await stat(inputPath)
  if (size <= targetBytes) return { path: inputPath, size, isCopy: false }
  const folder = copiesFolder()
  await removeUnused(folder)
  await ensureFolder(folder)
  const kind = isShown ? `${targetBytes}-shown` : targetBytes
  const path = join(folder, `${await fingerprintOf(inputPath)}-${kind}.mp4`)
  const kept = await takeCopy(path)
  if (kept) return { path, size: kept, isCopy: true }
  await shared(
    path,
    (watch) => encoding.enqueue(() => encode({ inputPath, targetBytes, isShown }, path, watch), watch.signal),
    { signal, onProgress: progress },
  )
  return { path, size: (await stat(path)).size, isCopy: true }
}
