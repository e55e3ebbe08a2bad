import { stat } from 'node:fs/promises'
import { failureOf, runProgram } from '@/host/ground/process'
import type { Probed } from '../footage/probed'
import { pictureInput } from './input'
import { isJoined } from './joined'
import { resolveFfprobePath } from './programs'

const KEPT_ANSWERS = 500
const answers = new Map<string, Probed>()

/** FFprobe's names of formats that hold single pictures. */
const STILL = /(_pipe|image2)$/

/** What is guessed from the first seconds is right where all are alike. */
const SAME_LENGTH_S = 0.1

/** Packets are not quite in order; what lies farther back is the beginning of another recording. */
const ANEW_S = 3

/** Seconds that its packets take; null for what has none. */
async function measuredLength(path: string, start = 0): Promise<number | null> {
  const packets = ['-show_entries', 'packet=pts_time,duration_time', '-of', 'csv=p=0']
  const { stdout } = await runProgram(resolveFfprobePath(), ['-v', 'error', ...packets, path])
  let [before, begin, end] = [0, start, 0]
  for (const line of stdout.toString('latin1').split('\n')) {
    const [time = 0, duration] = line.split(',').map(Number)
    if (time > 0 && time < end - ANEW_S) {
      before += end - begin
      begin = time
      end = time
    }
    end = Math.max(end, (time || 0) + (duration || 0))
  }
  return end ? before + end - begin : null
}

/**
 * Container and streams as FFprobe names them. Fails with its message. Starting the program takes longer than its
 * answer, so a file that hasn't changed is asked once, however many want to know.
 */
export async function probe(path: string): Promise<Probed> {
  const found = await stat(path).catch(() => null)
  const key = found && [path, found.ino, found.size, found.mtimeMs].join(':')
  const known = key && answers.get(key)
  if (known) return known
  const args = ['-v', 'warning', '-of', 'json', '-show_format', '-show_streams', ...pictureInput(path)]
  const result = await runProgram(resolveFfprobePath(), args, { timeoutMs: 60_000 })
  const failure = failureOf('ffprobe', result)
  if (failure) throw new Error(failure)
  const answer: Probed = JSON.parse(result.stdout.toString('utf8'))
  const { format } = answer
  const start = Math.max(0, Number(format?.start_time) || 0)
  // These name their end, and parts of a longer recording count from its beginning.
  if (format?.duration && format.format_name?.includes('matroska'))
    format.duration = `${Number(format.duration) - start}`
  // Browsers record without knowing the end, and after a crash nobody has written it.
  const isOfSeveral = format?.format_name === 'mpegts' && (await isJoined(path))
  const isUnsaid =
    isOfSeveral || !format?.duration || result.stderr.includes('Estimating duration from bitrate')
  if (format && isUnsaid && !STILL.test(format.format_name ?? '')) {
    const length = await measuredLength(path, start)
    const isWrong = Math.abs((length ?? 0) - (Number(format.duration) || 0)) > SAME_LENGTH_S
    if (length && isWrong) Object.assign(format, { duration: `${length}`, isUnfinished: true })
  }
  if (key) answers.set(key, answer)
  if (answers.size > KEPT_ANSWERS) answers.delete(answers.keys().next().value!)
  return answer
}
