import { sleep } from '@/common/basics'
import type { Keyframe } from '@/common/project'
import { Spectrum } from './spectrum'

const SIZE = 2048
const BASS_BELOW = 250
const MID_BELOW = 4000

const NOTES = ['bass', 'mid', 'treble'] as const

export type AudioBand = 'amplitude' | (typeof NOTES)[number] | 'all'

/** One level from 0 to 1 for each frame of the film. */
type AudioBands = Record<Exclude<AudioBand, 'all'>, Float32Array> & { frameCount: number }

/** Frames between which the page may answer its user. */
const FRAMES_AT_ONCE = 500

/** How loud a sound and its low, middle and high notes are, frame by frame. */
export async function analyzeAudioBands(
  samples: Float32Array,
  sampleRate: number,
  fps = 30,
): Promise<AudioBands> {
  const frameLength = Math.floor(sampleRate / fps)
  const frameCount = Math.max(1, Math.ceil((samples.length / sampleRate) * fps))
  const [amplitude, bass, mid, treble] = Array.from({ length: 4 }, () => new Float32Array(frameCount)) as [
    Float32Array,
    Float32Array,
    Float32Array,
    Float32Array,
  ]
  const spectrum = new Spectrum(SIZE)
  const width = sampleRate / SIZE
  const lowest = (hertz: number) => Math.min(SIZE / 2, Math.ceil(hertz / width))
  const [bassEnd, midEnd] = [lowest(BASS_BELOW), lowest(MID_BELOW)]
  for (let frame = 0; frame < frameCount; frame++) {
    if (frame % FRAMES_AT_ONCE === FRAMES_AT_ONCE - 1) await sleep(0)
    // Counted from the frame's own time, or hours of sound would drift away from the picture.
    const from = Math.round((frame * sampleRate) / fps)
    const heard = samples.subarray(from, from + frameLength)
    let power = 0
    for (const sample of heard) power += sample * sample
    amplitude[frame] = Math.min(1, 4 * Math.sqrt(power / Math.max(1, heard.length)))
    const magnitudes = spectrum.measure(samples, Math.max(0, from - SIZE / 2))
    const level = (begin: number, end: number, boost: number) => {
      let sum = 0
      for (let bin = begin; bin < end; bin++) sum += magnitudes[bin]!
      return Math.min(1, (boost * sum) / Math.max(1, end - begin))
    }
    bass[frame] = level(0, bassEnd, 8)
    mid[frame] = level(bassEnd, midEnd, 8)
    treble[frame] = level(midEnd, SIZE / 2, 12)
  }
  return { amplitude, bass, mid, treble, frameCount }
}

/** Share of the frames that may be louder than what counts as loud. */
const LOUDEST = 0.02
/** What is so quiet, or so much quieter than another band, is nothing to hear. */
const SILENT = 5e-5
const FAINT = 1e-3

/**
 * What moves with a sound that lies in pieces. Each band counts by its own loud moments: cymbals have a hundredth of a
 * drum's power, and are heard as well.
 */
export function levelsOf(
  band: AudioBand,
  pieces: readonly { first: number; bands: AudioBands }[],
  frameCount: number,
): Float32Array {
  const joined = (name: Exclude<AudioBand, 'all'>) => {
    const levels = new Float32Array(frameCount)
    for (const { first, bands } of pieces) levels.set(bands[name].subarray(0, frameCount - first), first)
    return levels
  }
  if (band === 'amplitude') return joined(band)
  const notes = NOTES.map(joined)
  const loud = notes.map((levels) => levels.toSorted()[Math.floor((1 - LOUDEST) * (frameCount - 1))]!)
  const least = Math.max(SILENT, FAINT * Math.max(...loud))
  const [bass, mid, treble] = notes.map((levels, i) =>
    levels.map((level) => Math.min(1, level / Math.max(least, loud[i]!))),
  ) as [Float32Array, Float32Array, Float32Array]
  return band === 'all' ? bass.map((low, i) => (low + mid[i]! + treble[i]!) / 3) : { bass, mid, treble }[band]
}

/** Smaller changes get no keyframe of their own. */
const AUDIO_KEYFRAME_THRESHOLD = 0.02

/** Levels as keyframes between two values, only where something changes. */
export function audioKeyframes(
  levels: Float32Array,
  fps: number,
  minimum: number,
  maximum: number,
): Keyframe<number>[] {
  const written: number[] = []
  for (const [frame, level] of levels.entries()) {
    const last = written.at(-1)
    if (last !== undefined && Math.abs(level - levels[last]!) <= AUDIO_KEYFRAME_THRESHOLD) continue
    // Until here it stayed as it was: it would rise all through a pause.
    if (last !== undefined && last < frame - 1) written.push(frame - 1)
    written.push(frame)
  }
  return written.map((frame) => {
    const value = Math.round((minimum + levels[frame]! * (maximum - minimum)) * 100) / 100
    return { id: `kf_audio_${frame}`, time: frame / fps, value, easing: 'linear' }
  })
}
