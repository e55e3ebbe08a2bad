import { isMainThread, parentPort, workerData } from 'node:worker_threads'
import { offsetSeconds } from './audioAlign'
import { audioVerdict, motionScore } from './mediaProbe'
import { noiseChanges } from './noiseChanges'
import { noiseIn } from './noiseIn'
import { diffCurve, shotStarts } from './pictureAlign'
import { type BoxReason, measurePictureBox } from './pictureBox'

/**
 * The long sums over decoded media, to be run in a thread of their own. Import this file only dynamically:
 * whatever the host's main file shares with it would start the host again in that thread.
 */
const measures = {
  offsetSeconds,
  audioVerdict,
  motionScore,
  noiseIn,
  noiseChanges,
  shotStarts: (frames: Uint8Array, frameBytes: number) => shotStarts(diffCurve(frames, frameBytes)),
  pictureBox(bytes: Uint8Array, w: number, h: number, fps: number) {
    const frames = Array.from({ length: Math.floor(bytes.length / (w * h)) }, (_, i) =>
      bytes.subarray(i * w * h, (i + 1) * w * h),
    )
    const why: BoxReason = {}
    return { found: measurePictureBox(frames, w, h, fps, why), why }
  },
}

export type Measures = typeof measures
export interface Order<Name extends keyof Measures = keyof Measures> {
  measure: Name
  args: Parameters<Measures[Name]>
}

export const carryOut = <Name extends keyof Measures>({ measure, args }: Order<Name>) =>
  (measures[measure] as (...args: unknown[]) => ReturnType<Measures[Name]>)(...args)

export { pictureLag } from './pictureAlign'

/** This file as the host finds it, to start a thread from. */
export const threadFile = import.meta.filename

if (!isMainThread && (workerData as { isMeasuring?: true } | null)?.isMeasuring)
  parentPort!.on('message', (order: Order) => parentPort!.postMessage(carryOut(order)))
