import type { HandlerResult } from '@/common/results'
import { answer } from '../run/answer'
import { runFfmpeg } from '../run/programs'
import { SOUND_IN_TIME, streamsOf, toStereo } from '../sound/channels'
import { soundArgs } from '../sound/microphones'

interface Loudness {
  /** Of the whole stretch; less than −70 is silence. */
  lufs: number
  /** dBFS */
  peakDb: number
}

const lastNumber = (text: string, pattern: RegExp) => {
  const found = [...text.matchAll(pattern)].at(-1)?.[1]
  return found === undefined || found === '-inf' ? Number.NEGATIVE_INFINITY : Number(found)
}

/** How loud a stretch of a file is, as people hear it and at its loudest moment. */
export function measureLoudness(
  path: string,
  { startS = 0, endS }: { startS?: number; endS?: number } = {},
): Promise<HandlerResult<Loudness>> {
  return answer('measureLoudness', async () => {
    const length = endS !== undefined && endS > startS ? ['-t', `${endS - startS}`] : []
    const { sound, microphones } = await streamsOf(path)
    // As it is heard: mono on both sides, and what has more channels on two.
    const heard = [SOUND_IN_TIME, toStereo(sound?.channels), 'ebur128=peak=sample:framelog=verbose']
    const { stderr, code } = await runFfmpeg([
      ...[
        '-hide_banner',
        '-nostats',
        ...(startS > 0.0005 ? ['-ss', `${startS}`] : []),
        ...length,
        '-i',
        path,
      ],
      ...[...soundArgs(microphones, heard), '-f', 'null', '-'],
    ])
    const lufs = lastNumber(stderr, /I:\s+(-?[\d.]+|-inf) LUFS/g)
    const peakDb = lastNumber(stderr, /Peak:\s+(-?[\d.]+|-inf) dBFS/g)
    if (code !== 0 || Number.isNaN(lufs)) throw new Error('Die Datei hat keinen lesbaren Ton.')
    if (lufs <= -70) throw new Error('Der Clip ist stumm.')
    return { lufs, peakDb }
  })
}
