import type { HandlerResult } from '@/common/results'
import { answer } from '../run/answer'
import { runFfmpeg } from '../run/programs'
import { listenTo, SOUND_IN_TIME, streamsOf, toStereo } from '../sound/channels'
import { soundArgs } from '../sound/microphones'

interface Loudness {
  /** Of the whole stretch; less than −70 is silence. */
  lufs: number
  /** dBFS */
  peakDb: number
}

const SHORTEST = 0.5

const lastNumber = (text: string, pattern: RegExp) => {
  const found = [...text.matchAll(pattern)].at(-1)?.[1]
  return found === undefined || found === '-inf' ? Number.NEGATIVE_INFINITY : Number(found)
}

/** How loud a stretch of a file is, as people hear it and at its loudest moment. */
export const measureLoudness = (
  path: string,
  { startS = 0, endS }: { startS?: number; endS?: number } = {},
): Promise<HandlerResult<Loudness>> =>
  answer('measureLoudness', async () => {
    const { sound, microphones, duration } = await streamsOf(path)
    const isPart = endS !== undefined && endS > startS
    const seconds = (isPart ? endS : duration) - startS
    // As it is heard: mono on both sides, and what has more channels on two.
    const heard = [SOUND_IN_TIME, toStereo(sound?.channels)]
    // Of less than some tenths of a second nobody can tell the loudness: a word counts as if it were heard again and again.
    if (seconds < SHORTEST)
      heard.push(`aloop=loop=${Math.ceil(SHORTEST / seconds)}:size=${SHORTEST * 192_000}`)
    const { stderr, code } = await runFfmpeg([
      ...['-hide_banner', '-nostats', ...(isPart ? ['-t', `${seconds}`] : []), ...listenTo(path, startS)],
      ...soundArgs(microphones, [...heard, 'ebur128=peak=sample:framelog=verbose']),
      ...['-f', 'null', '-'],
    ])
    const lufs = lastNumber(stderr, /I:\s+(-?[\d.]+|-inf) LUFS/g)
    const peakDb = lastNumber(stderr, /Peak:\s+(-?[\d.]+|-inf) dBFS/g)
    if (code !== 0 || Number.isNaN(lufs)) throw new Error('Die Datei hat keinen lesbaren Ton.')
    if (lufs <= -70) throw new Error('Der Clip ist stumm.')
    return { lufs, peakDb }
  })
