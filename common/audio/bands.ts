import { sleep } from '@/common/basics'
import type { Keyframe } from '@/common/project'
import { Spectrum } from './spectrum'

const SIZE = 2048
const BASS_BELOW = 250
const MID_BELOW = 4000

export type AudioBand = 'amplitude' | 'bass' | 'mid' | 'treble' | 'all'

/** One level from 0 to 1 for each frame of the film. */
type AudioBands = Record<AudioBand, Float32Array> & { frameCount: number }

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
  const all = bass.map((low, i) => (low + mid[i]! + treble[i]!) / 3)
  return { amplitude, bass, mid, treble, all, frameCount }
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
