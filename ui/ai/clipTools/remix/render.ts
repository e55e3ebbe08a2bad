import { toPcm16, wavHeader } from '@/common/audio'
import type { Section } from './analyse'

interface AudioTrack {
  sampleRate: number
  channels: readonly Float32Array[]
}

/** At a join both sides are heard for so long, in seconds: a hard cut would click. */
const FADE = 0.02

/** The stretches of the source, in samples. What lies before the first beat and after the last bar belongs to the ends. */
function stretches({ sampleRate, channels }: AudioTrack, sections: readonly Section[]) {
  const length = channels[0]!.length
  return sections.map(({ start, end }, index) => ({
    from: index === 0 ? 0 : Math.round(start * sampleRate),
    to: index === sections.length - 1 ? length : Math.min(length, Math.round(end * sampleRate)),
  }))
}

/** Joins sections of a piece of music, in their order, into one of exactly their length. */
export function renderSections(track: AudioTrack, sections: readonly Section[]): AudioTrack {
  const parts = stretches(track, sections)
  const length = parts.reduce((sum, { from, to }) => sum + to - from, 0)
  const fade = Math.round(FADE * track.sampleRate)
  const channels = track.channels.map((source) => {
    const joined = new Float32Array(length)
    let at = 0
    for (const [index, { from, to }] of parts.entries()) {
      joined.set(source.subarray(from, to), at)
      const before = parts[index - 1]
      // Where the source simply goes on there is nothing to join.
      if (before && before.to !== from)
        for (let sample = 0; sample < Math.min(fade, to - from); sample++) {
          const share = sample / fade
          joined[at + sample] = joined[at + sample]! * share + (source[before.to + sample] ?? 0) * (1 - share)
        }
      at += to - from
    }
    return joined
  })
  return { sampleRate: track.sampleRate, channels }
}

export const encodeWav16 = ({ sampleRate, channels }: AudioTrack): Blob =>
  new Blob([wavHeader(channels.length, sampleRate, channels[0]?.length ?? 0), toPcm16(channels)], {
    type: 'audio/wav',
  })
