import { clamp, isNumber, messageOf } from '@/common/basics'
import type { MusicRequest } from './types'

const USUAL_PERCENT = 15

const percentOf = (db: number) => clamp(Math.round(10 ** (db / 20) * 100), 1, 100)

/** For music as loud as the voice, which most is when it is mixed. */
export const musicVolumePercent = (underDb?: number | null): number =>
  isNumber(underDb) ? percentOf(-Math.abs(underDb)) : USUAL_PERCENT

/** The loudness in LUFS of the stretch of a file that plays; raises for one without sound. */
export type MeasureLufs = (path: string, stretch: { startS: number; endS: number }) => Promise<number>

/** The volume at which a piece lies as far under the voice as asked. */
export async function musicLevel(
  { underDb, voiceLufs }: Pick<MusicRequest, 'underDb' | 'voiceLufs'>,
  path: string | null | undefined,
  stretch: { startS: number; endS: number },
  measureLufs?: MeasureLufs,
): Promise<number> {
  const plain = musicVolumePercent(underDb)
  if (!isNumber(voiceLufs) || !isNumber(underDb) || !measureLufs || !path) return plain
  try {
    const lufs = await measureLufs(path, stretch)
    const percent = percentOf(voiceLufs - Math.abs(underDb) - lufs)
    return Number.isFinite(percent) ? percent : plain
  } catch (error) {
    console.warn('[proMusicBed] track loudness not measured:', messageOf(error))
    return plain
  }
}
