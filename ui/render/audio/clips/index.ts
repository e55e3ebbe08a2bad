import type { JoinedSound, PlannedSound } from '@/common/timeline'
import { pitchShiftOf } from '../pitch'
import type { ClipAudioEffects } from '../types'
import { ClipReader } from './clipReader'
import { openParts } from './parts'
import { PitchedReader } from './pitchedReader'
import type { Stereo } from './samples'
import type { SoundFiles } from './sources'

export { openWav, type Stereo, silence } from './samples'
export { type ClipSource, ExtractedSounds, extractSound, type SoundFiles } from './sources'

/** Gives a clip's sound as the timeline plays it, cleaned, at its speed and pitch, before its volume and other effects. */
export interface SoundReader {
  /** Frames of the timeline from `first` on. */
  read(first: number, frames: number): Promise<Stereo>
}

/** `memory`: frames before a new stretch that will be asked for once more. */
export async function openSound(files: SoundFiles, sound: JoinedSound, memory = 0): Promise<SoundReader> {
  const reader = new ClipReader(sound, await openParts(files, sound), files.rate)
  const semitones = pitchShiftOf(sound.clip.audio?.effects)
  return semitones ? new PitchedReader(reader, semitones, memory) : reader
}

/** The effects that are left to do for a sound that was read so. */
export function effectsAfterReading({ clip }: PlannedSound): ClipAudioEffects {
  const { pitchShift: _, ...effects } = clip.audio?.effects ?? {}
  return effects
}
