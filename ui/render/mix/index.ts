import { toFloat32, wavHeader } from '@/common/audio'
import type { ExportAudioMix } from '@/common/export'
import { Mixer, type MixOptions } from './mixer'

export { Mixer, type MixOptions } from './mixer'

/** Writes the sound of a range as a WAV file, piece by piece, through `write`. Null when there is none. */
export async function mixTimelineAudio(
  options: MixOptions & { write(bytes: Uint8Array<ArrayBuffer>): Promise<unknown> },
): Promise<ExportAudioMix | null> {
  const mixer = new Mixer(options)
  const { sounds, skipped, rate, frames } = mixer
  if (!sounds.length || !(options.durationSec > 0)) return null
  await options.write(wavHeader(2, rate, frames, true))
  let written: Promise<unknown> = Promise.resolve()
  for await (const channels of mixer.mix()) {
    const bytes = toFloat32(channels)
    // The next stretch is mixed while this one is on its way.
    await written
    written = options.write(bytes)
  }
  await written
  if (skipped.length === sounds.length) throw new Error(`none of ${sounds.length} clip(s) can be decoded`)
  return {
    sampleRate: rate,
    durationSec: options.durationSec,
    skipped: skipped.length,
    skippedClips: skipped.map(({ clip }) => clip.title || clip.name || clip.id || 'unknown'),
    total: sounds.length,
  }
}

/** Sends the sound of a range to an address of the host, piece by piece. */
export const sendTimelineAudio = (options: MixOptions, address: string) =>
  mixTimelineAudio({
    ...options,
    // While the loudness of a long film is measured, nothing is written for minutes.
    onProgress: (done) => void fetch(`${address}?done=${done}`, { method: 'POST' }).catch(() => {}),
    async write(body) {
      const response = await fetch(address, { method: 'POST', body })
      if (!response.ok) throw new Error(`audio upload ${response.status}`)
    },
  })
