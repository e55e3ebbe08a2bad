import { clamp, numberOr } from '@/common/basics'
import type { ClipAudio } from '@/common/project'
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
}

/** What the effects of a clip take out of its recording; undefined when nothing. FFmpeg does it, for films as for the preview. */
export function cleaningOf(effects: ClipAudio['effects']): SoundCleaning | undefined {
  const share = (effect: string, key: string, usual: number) => {
    const params = effects?.[effect]
    return params?.enabled === true ? clamp(numberOr(params[key], usual) / 100, 0, 1) : 0
  }
  const cleaning = {
    noise: share('denoise', 'strength', 50),
    sensitivity: share('denoise', 'sensitivity', 50),
    others: share('voiceIsolate', 'strength', 50),
    pauses: share('voiceEnhance', 'noiseGate', 20),
    hissing: share('voiceEnhance', 'deEsser', 30),
  }
  return cleaning.noise || cleaning.others || cleaning.pauses || cleaning.hissing ? cleaning : undefined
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
