import { cleaningOf } from '@/common/audio'
import type { JoinedSound } from '@/common/timeline'
import { fileNow } from '@/host/bridge'
import { isSaturationActive, saturationCompensationGain } from '../saturation'
import type { ClipAudioEffects } from '../types'
import { effectsAfterReading, openSound, type SoundFiles } from '.'

/** A long clip is measured in so many excerpts of so many seconds, spread over its length. */
const EXCERPTS = 16
const EXCERPT = 0.25
const KEPT = 50

interface Excerpt {
  /** Of the timeline. */
  time: number
  mono: Float32Array
}

const measured = new Map<string, Promise<Excerpt[]>>()

async function read(files: SoundFiles, sound: JoinedSound): Promise<Excerpt[]> {
  const { clip, pieces } = sound
  const plain = { ...sound, clip: { ...clip, audio: { ...clip.audio, effects: effectsAfterReading(sound) } } }
  const reader = await openSound(files, plain)
  const [start, end] = [pieces[0]!.start, pieces.at(-1)!.end]
  const count = Math.min(EXCERPTS, Math.max(1, Math.floor((end - start) / EXCERPT)))
  const length = Math.min(EXCERPT, end - start)
  const excerpts: Excerpt[] = []
  for (let i = 0; i < count; i++) {
    const time = start + ((end - start - length) * i) / Math.max(1, count - 1)
    const first = Math.round(time * files.rate)
    const [left, right] = await reader.read(first, Math.max(1, Math.round(length * files.rate)))
    excerpts.push({ time, mono: left.map((sample, j) => (sample + right[j]!) / 2) })
  }
  return excerpts
}

function excerptsOf(files: SoundFiles, sound: JoinedSound): Promise<Excerpt[]> {
  const { clip, pieces } = sound
  const { mediaId, path, url, toneParams } = clip
  const file = fileNow(path || url || '')
  const key = JSON.stringify([files.rate, mediaId, file, toneParams, cleaningOf(clip), pieces])
  const known = measured.get(key)
  if (known) return known
  if (measured.size >= KEPT) measured.delete(measured.keys().next().value!)
  const excerpts = read(files, sound)
  measured.set(key, excerpts)
  excerpts.catch(() => measured.delete(key))
  return excerpts
}

/** The effects of a clip, with what keeps a saturated one as loud as it is by itself. */
export async function withMakeup(files: SoundFiles, sound: JoinedSound, effects: ClipAudioEffects) {
  const { distortion } = effects
  if (!distortion || !isSaturationActive(distortion)) return effects
  const excerpts = await excerptsOf(files, sound)
  const samples = excerpts.flatMap(({ time, mono }) => {
    const volume = sound.volumeAt(time)
    return [mono.map((sample) => sample * volume)]
  })
  const length = samples.reduce((sum, { length }) => sum + length, 0)
  const buffer = new AudioBuffer({ length, sampleRate: files.rate })
  let at = 0
  for (const part of samples) {
    buffer.copyToChannel(part, 0, at)
    at += part.length
  }
  const makeup = saturationCompensationGain(buffer, 0, buffer.duration, distortion)
  return { ...effects, distortion: { ...distortion, makeup } }
}
