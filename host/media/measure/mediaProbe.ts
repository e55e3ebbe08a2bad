import { fft } from '@/common/audio'
import { median, thousandths } from '@/common/basics'
import type { AudioVerdict, MotionScore } from '@/common/media'
import { createEdges, USUAL_DETAIL } from './edges'

const FRAME = 512
const HOP = 256
/** A frame at or below this level is silence. */
const SILENT_RMS = 0.01
/** Neighbouring spectra more alike than this are one sound held. */
const STUCK_SIMILARITY = 0.97
/** A vowel glides on; what is still this much like its beginning is not spoken. */
const GLIDING_SIMILARITY = 0.9
/** Held this long, it is a fault of the voice. */
const STUCK_MIN_S = 0.5
/** Grey levels; a smaller change is a repeated frame, in a soft picture a still smaller one. */
const FROZEN_DIFF = 0.2
const LEAST_FROZEN_DIFF = 0.03

/** So many of the largest changes are looked at. */
const MOST_CUTS = 12

const hann = Float64Array.from(
  { length: FRAME },
  (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / (FRAME - 1)),
)

/** How much of a spoken line is silence, and whether its voice got stuck. */
export function audioVerdict(pcm: Int16Array, sampleRate: number): AudioVerdict {
  const durationS = pcm.length / sampleRate
  if (pcm.length < FRAME * 2)
    return {
      durationS,
      silentShare: 1,
      leadingSilenceS: durationS,
      trailingSilenceS: durationS,
      stuckRuns: [],
      stuck: false,
      empty: true,
    }

  const { voiced, isHeld } = listenTo(pcm)
  const frames = voiced.length
  const seconds = (count: number) => thousandths((count * HOP) / sampleRate)
  const silent = voiced.filter((isVoiced) => !isVoiced).length
  const first = voiced.indexOf(true)

  const stuckRuns: AudioVerdict['stuckRuns'] = []
  for (let from = 1; from < frames; from++) {
    let to = from
    while (to < frames && isHeld[to]) to++
    if (((to - from) * HOP) / sampleRate >= STUCK_MIN_S)
      stuckRuns.push({ atS: seconds(from), forS: seconds(to - from) })
    from = Math.max(from, to - 1)
  }
  return {
    durationS: thousandths(durationS),
    silentShare: thousandths(silent / frames),
    leadingSilenceS: seconds(first < 0 ? frames : first),
    trailingSilenceS: seconds(first < 0 ? frames : frames - 1 - voiced.lastIndexOf(true)),
    stuckRuns,
    stuck: stuckRuns.length > 0,
    empty: silent === frames,
  }
}

const likeness = (a: Float64Array, b: Float64Array) => a.reduce((sum, value, bin) => sum + value * b[bin]!, 0)

/** Which frames hold sound, and which sound like the one before. */
function listenTo(pcm: Int16Array) {
  const frames = Math.floor((pcm.length - FRAME) / HOP) + 1
  const voiced: boolean[] = []
  const isHeld: boolean[] = []
  const re = new Float64Array(FRAME)
  const im = new Float64Array(FRAME)
  let spectrum = new Float64Array(HOP + 1)
  let before = new Float64Array(HOP + 1)
  const beginning = new Float64Array(HOP + 1)
  for (let frame = 0; frame < frames; frame++) {
    let power = 0
    for (let i = 0; i < FRAME; i++) {
      const level = pcm[frame * HOP + i]! / 32_768
      power += level * level
      re[i] = level * hann[i]!
    }
    im.fill(0)
    fft(re, im)
    let norm = 0
    let alike = 0
    for (let bin = 0; bin <= HOP; bin++) {
      spectrum[bin] = Math.hypot(re[bin]!, im[bin]!)
      norm += spectrum[bin]! ** 2
    }
    norm = Math.sqrt(norm) || 1
    for (let bin = 0; bin <= HOP; bin++) {
      spectrum[bin]! /= norm
      alike += spectrum[bin]! * before[bin]!
    }
    voiced.push(Math.sqrt(power / FRAME) > SILENT_RMS)
    const isAlike = frame > 0 && voiced[frame]! && alike > STUCK_SIMILARITY
    if (isAlike && !isHeld[frame - 1]) beginning.set(before)
    isHeld.push(isAlike && likeness(spectrum, beginning) > GLIDING_SIMILARITY)
    ;[spectrum, before] = [before, spectrum]
  }
  return { voiced, isHeld }
}

/** How much a clip of grey frames moves, and how long it stands still. */
export function motionScore(bytes: Uint8Array, width: number, height: number): MotionScore {
  const pixels = width * height
  const frames = pixels > 0 ? Math.floor(bytes.length / pixels) : 0
  if (frames < 2) return { frames, meanDiff: 0, firstToLast: 0, maxDiff: 0, medianDiff: 0, maxDiffAt: 0 }

  const difference = (a: number, b: number) => {
    let sum = 0
    for (let i = 0; i < pixels; i++) sum += Math.abs(bytes[a * pixels + i]! - bytes[b * pixels + i]!)
    return sum / pixels
  }
  const changes = Array.from({ length: frames - 1 }, (_, i) => difference(i + 1, i))
  const sorted = [...changes].sort((a, b) => a - b)
  const maxDiff = sorted.at(-1)!
  const edges = createEdges(bytes, width, height)
  const cutDiff = sorted
    .slice(-MOST_CUTS)
    .findLast((change) => change > 0 && !edges.isSamePicture(changes.indexOf(change)))
  const still = Math.max(LEAST_FROZEN_DIFF, FROZEN_DIFF * Math.min(1, edges.detail / USUAL_DETAIL))

  let [longestFrozen, frozenAt, frozen, run] = [0, 0, 0, 0]
  changes.forEach((change, i) => {
    run = change < still && edges.isPicture(i) ? run + 1 : 0
    if (run > 0) frozen++
    if (run > longestFrozen) [longestFrozen, frozenAt] = [run, i + 2 - run]
  })
  return {
    frames,
    longestFrozen,
    frozenAt,
    frozenShare: frozen / changes.length,
    meanDiff: thousandths(changes.reduce((sum, change) => sum + change, 0) / changes.length),
    firstToLast: thousandths(difference(frames - 1, 0)),
    maxDiff: thousandths(maxDiff),
    medianDiff: thousandths(median(changes)),
    maxDiffAt: maxDiff > 0 ? changes.indexOf(maxDiff) + 1 : 0,
    cutDiff: thousandths(cutDiff ?? 0),
    cutAt: cutDiff ? changes.indexOf(cutDiff) + 1 : 0,
    detail: thousandths(edges.detail),
  }
}
