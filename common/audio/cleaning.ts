import { clamp01, numberOr } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import { playedPiece } from '@/common/speed'
import { SOUND_LEAD } from './clipSound'

/** What is taken out of a recording before anything else is done to it, each from 0 to 1. */
export interface SoundCleaning {
  noise: number
  /** How much louder than the noise a sound must be to stay. */
  sensitivity: number
  /** All that is no voice. */
  others: number
  /** What is heard in pauses. */
  pauses: number
  /** The sharp part of an S. */
  hissing: number
  /** Seconds of the file that tell what of it is noise: elsewhere it may have been quieter. */
  from: number
  to: number
}

/** How a voice is evened out, from 0 to 1. */
export const voiceCompressor = (amount: number) => ({
  threshold: -24 - 16 * amount,
  ratio: 1 + 11 * amount,
  attack: 0.005,
  release: 0.08,
  knee: 6,
})

/** Decibels by which a pause becomes quieter at most. */
export const MOST_IN_PAUSES = 40

/** What a page's compressor raises everything by, so that a voice stays as loud: pauses have to fall by as much before. */
function raisedBy(amount: number): number {
  const { threshold, ratio } = voiceCompressor(amount)
  return 0.6 * threshold * (1 / ratio - 1)
}

/** In less than so many seconds nobody may have paused. */
const HEARD_S = 10

/** What the effects of a clip take out of its recording; undefined when nothing. FFmpeg does it, for films as for the preview. `begins`: the source second of the clip with which its file begins. */
export function cleaningOf(clip: TimelineClip, begins = 0): SoundCleaning | undefined {
  const share = (effect: string, key: string, usual: number) => {
    const params = clip.audio?.effects?.[effect]
    return params?.enabled === true ? clamp01(numberOr(params[key], usual) / 100) : 0
  }
  const amounts = {
    noise: share('denoise', 'strength', 50),
    sensitivity: share('denoise', 'sensitivity', 50),
    others: share('voiceIsolate', 'strength', 50),
    pauses: clamp01(
      share('voiceEnhance', 'noiseGate', 20) +
        raisedBy(share('voiceEnhance', 'compression', 40)) / MOST_IN_PAUSES,
    ),
    hissing: share('voiceEnhance', 'deEsser', 30),
  }
  if (!Object.values(amounts).some(Boolean)) return undefined
  const played = playedPiece(clip)
  const around = Math.max(0, HEARD_S - (played.out - played.in)) / 2
  const [from, to] = [played.in - around - begins, played.out + around - begins]
  return { ...amounts, from: Math.ceil(from), to: Math.floor(to) }
}

/** Seconds for which filters that clean listen before they give what they would if they had heard all of a sound. */
const CLEANING_LEAD = 1
/** Whole samples at all usual rates, and whole blocks of those filters: both sound the same wherever reading begins. */
const GRID = 0.05
const CLEANING_GRID = 1.6

/** The second from which a file is read for what is heard from a place on. */
export function readFrom(place: number, cleaning: SoundCleaning | undefined): number {
  const [lead, grid] = cleaning ? [CLEANING_LEAD, CLEANING_GRID] : [SOUND_LEAD, GRID]
  return Math.floor(Math.max(0, place - lead) / grid + 1e-6) * grid
}
