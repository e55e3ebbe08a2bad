import type { prepareTestMedia } from './testMedia'

type Media = ReturnType<typeof prepareTestMedia>

/** The sound of a file as one channel, with ways to measure stretches of it. */
export async function listen(media: Media, path: string, channel = 'c0') {
  const raw = await media.decode(path, '-af', `aresample=8000,pan=mono|c0=${channel}`, '-f', 's16le')
  const sample = (i: number) => raw.readInt16LE(i * 2) / 32_768
  const count = raw.length / 2
  return {
    seconds: count / 8000,
    /** Root mean square from one second to another. */
    level(from: number, to: number) {
      let power = 0
      const [first, last] = [Math.round(from * 8000), Math.min(count, Math.round(to * 8000))]
      for (let i = first; i < last; i++) power += sample(i) ** 2
      return Math.sqrt(power / (last - first))
    },
    /** Pitch in Hz, from how often the wave rises through zero. */
    pitch(from: number, to: number) {
      let rises = 0
      for (let i = Math.round(from * 8000) + 1; i < to * 8000; i++)
        if (sample(i - 1) < 0 && sample(i) >= 0) rises++
      return rises / (to - from)
    },
    /** The first second after `from` at which it is loud. */
    onset(from: number) {
      for (let i = Math.round(from * 8000); i < count; i++) if (Math.abs(sample(i)) > 0.05) return i / 8000
      return Number.NaN
    },
  }
}
