import { runProgram } from '@/host/ground/process'
import { factsOf, probe } from '../probe'
import { resolveFfprobePath } from '../run/programs'
import { timeArg } from '../run/seek'
import { pictureDelay } from './delay'
import { pictureOf } from './probed'

/** More pictures than any encoder stores behind a keyframe that is shown after them. */
const EARLIER = 16
/** These say nowhere where their keyframes lie: FFmpeg would begin at the next one. */
const UNLISTED = /^(mpeg|mpegts)$/
/** Seconds between two keyframes, at most. */
const LONGEST = 12
/** Streams store pictures before they are shown. */
const STORED_BEFORE = 0.5
/** Some containers round times to a millisecond. */
const ROUNDED = 0.002

export interface Reading {
  /** Stands before the input. */
  seek: string[]
  /** Come first among the filters of its pictures and of its sound. */
  picture: string[]
  sound: string[]
}

async function keyframeBefore(path: string, time: number): Promise<number> {
  const from = Math.max(0, time - LONGEST)
  const { stdout } = await runProgram(resolveFfprobePath(), [
    ...['-v', 'quiet', '-select_streams', 'V:0', '-read_intervals', `${timeArg(from)}%${timeArg(time)}`],
    ...['-show_entries', 'packet=pts_time,flags', '-of', 'csv=p=0', path],
  ])
  const lines = stdout.toString('latin1').split('\n')
  const keys = lines.flatMap((line) => (line.includes('K') ? [Number.parseFloat(line) || 0] : []))
  return Math.max(from, ...keys.filter((key) => key <= time))
}

/**
 * Reads footage from one of its moments on, with every picture that is shown then; some seconds of it, if told so. FFmpeg
 * leaves out some pictures when it begins at a keyframe: so it begins earlier, and filters take away what comes too early.
 * Who counts pictures may want them `early` by less than one, so that rounding leaves out none.
 */
export async function readFrom(path: string, seconds: number, length?: number, early = 0): Promise<Reading> {
  if (!(seconds > 0) && length === undefined && !early) return { seek: [], picture: [], sound: [] }
  const probed = await probe(path)
  const stream = pictureOf(probed)
  if (!stream) {
    const stretch = [
      ...(seconds > 0 ? ['-ss', timeArg(seconds)] : []),
      ...(length ? ['-t', timeArg(length)] : []),
    ]
    return { seek: stretch, picture: [], sound: [] }
  }
  const { fps = 0, avgFps = fps, isVFR } = factsOf(probed)
  const start = Number(probed.format?.start_time) || 0
  const delay = pictureDelay(probed)
  const time = seconds - early + delay - ROUNDED
  let begin = time - EARLIER / (avgFps || EARLIER)
  if (begin > 0 && UNLISTED.test(probed.format?.format_name ?? ''))
    begin = (await keyframeBefore(path, begin + start)) - start - STORED_BEFORE
  begin = Math.max(0, begin)
  const only = (trim: string, setpts: string, from: number) => {
    const first = timeArg(from)
    const end = length === undefined ? '' : `:end=${timeArg(from + length)}`
    return [`${trim}=start=${first}${end}`, `${setpts}=PTS-${first}/TB`]
  }
  const steady = isVFR ? [`fps=${fps}`] : []
  return {
    // Of a recorded screen, a picture that stands for long began before the moment at which FFmpeg begins.
    seek: begin > 0 ? [...(isVFR ? ['-noaccurate_seek'] : []), '-ss', timeArg(begin)] : [],
    picture: [...steady, ...only('trim', 'setpts', time - begin)],
    sound: only('atrim', 'asetpts', seconds + delay - begin),
  }
}
