import { failureOf, KILLED, lineReader, type RunOptions } from '@/host/ground/process'
import { causeIn } from './inWords'
import { runFfmpeg } from './programs'

export interface JobProgress {
  /** Pictures written so far. */
  frames: number
  currentFps: number
  /** kbit/s of the output, 0 while FFmpeg tells none. */
  currentKbps: number
  /** 00:00:05.00 */
  timemark: string
  /** Absent while the length is unknown. */
  percent?: number
}

export interface JobOptions extends RunOptions {
  /** Seconds that the job will write; else the length of its first input counts. */
  durationS?: number
  onProgress?: (progress: JobProgress) => void
}

export async function runJob(args: readonly string[], options: JobOptions = {}): Promise<void> {
  const { onProgress, durationS, ...run } = options
  if (!onProgress) return check(await runFfmpeg(['-hide_banner', '-nostats', ...args], run))

  let head = ''
  let length = durationS
  const report = createProgressReader((record) => {
    if (!length) length = inputSeconds(head)
    const done = secondsOf(record.timemark)
    onProgress(length ? { ...record, percent: Math.min(100, (done / length) * 100) } : record)
  })
  check(
    await runFfmpeg(['-hide_banner', '-nostats', '-progress', 'pipe:1', ...args], {
      ...run,
      onOutput: report,
      onError: (text) => {
        if (!length && head.length < 16_384) head += text
      },
    }),
  )
}

function check(result: Awaited<ReturnType<typeof runFfmpeg>>) {
  const failure = failureOf('FFmpeg', result)
  if (!failure) return
  if (result.killedBy) throw Object.assign(new Error(failure), { code: KILLED })
  const { words, code } = causeIn(result.stderr)
  if (!words) throw new Error(failure)
  console.error(failure)
  throw Object.assign(new Error(words, { cause: new Error(failure) }), code && { code })
}

/** Seconds of 01:02:03.45; 0 when it is no time. */
function secondsOf(mark: string | undefined): number {
  const [, h, m, s] = /^(\d+):(\d\d):(\d\d(?:\.\d+)?)$/.exec(mark ?? '') ?? []
  return h === undefined ? 0 : Number(h) * 3600 + Number(m) * 60 + Number(s)
}

/** The length that FFmpeg tells of its input; 0 when it doesn't know it. */
export const inputSeconds = (log: string) => secondsOf(/Duration: (\S+),/.exec(log)?.[1])

/** Collects FFmpeg's `key=value` lines into one record for each report. */
function createProgressReader(report: (progress: JobProgress) => void) {
  let values: Record<string, string> = {}
  return lineReader((line) => {
    const [key = '', value = ''] = line.split('=', 2)
    values[key] = value.trim()
    if (key !== 'progress') return
    // Before the first frame the time is N/A or far below zero.
    const time = /^\d+:\d\d:\d\d\.\d\d/.exec(values.out_time ?? '')?.[0]
    report({
      frames: Number(values.frame) || 0,
      currentFps: Math.round(Number.parseFloat(values.fps ?? '')) || 0,
      currentKbps: Number.parseFloat(values.bitrate ?? '') || 0,
      timemark: time ?? '00:00:00.00',
    })
    values = {}
  })
}
