/*
 * Runs enlarging jobs on one long-lived child process that takes and gives one JSON object per
 * line. A run starts the process if there is none, waits until it is ready, writes its job with a
 * fresh id and waits for the answer bearing that id. The current process, the idle timer and the
 * id counter are shared by all runs. After the last job the process is kept for a while, then its
 * input is closed.
 */
import type { ChildProcess } from 'node:child_process'
import { dirname } from 'node:path'
import { defer } from '@/common/async'
import { jsonOrNull } from '@/common/basics'
import type { UpscaleJob } from '@/common/media'
import { whenGone } from '@/host/engines/child'
import { lineReader, spawnTied } from '@/host/ground/process'
import { paths, workerArgs } from './paths'

/** The model stays loaded for the next clip of a timeline. */
const IDLE_MS = 60_000
const KEPT_ERROR_TEXT = 4000
const SHOWN_ERROR_TEXT = 300
const LONGEST_LINE = 1024 * 1024

interface Answer {
  ready?: boolean
  id?: number
  error?: string
  done?: boolean
  frames?: number
  total?: number
  seconds?: number
}

interface Waiting {
  resolve(answer: Answer): void
  reject(error: Error): void
  onProgress?: (progress: { frames: number; total: number }) => void
}

/**
 * Jobs are kept per process, so the end of an old one can't reject the jobs of its successor.
 */
interface Worker {
  child: ChildProcess
  ready: Promise<void>
  waiting: Map<number, Waiting>
}

let worker: Worker | null = null
let idle: NodeJS.Timeout | undefined
let lastJob = 0

function start(ffmpeg: string): Worker {
  const { python, worker: script } = paths()
  const child = spawnTied(python, workerArgs(ffmpeg), { cwd: dirname(script), stdio: 'pipe' })
  const waiting: Worker['waiting'] = new Map()
  let errorText = ''
  const { promise: ready, resolve, reject } = defer<void>()
  const started: Worker = { child, ready, waiting }
  // It may fail while nobody waits for it yet.
  ready.catch(() => {})
  // An old process may end after a new one has taken its place, which must then stay.
  const forget = () => {
    if (worker === started) worker = null
  }

  const read = lineReader((line) => {
    const answer = jsonOrNull<Answer>(line)
    if (!answer) return
    if (answer.ready) return resolve()
    // Ids start at 1, so -1 finds no job. Late answers to a job that was given up also end here.
    const job = waiting.get(answer.id ?? -1)
    if (!job) {
      // Without effect once it has started.
      if (answer.error) reject(new Error(answer.error))
      return
    }
    // A line with neither error nor done is progress, and the job goes on waiting.
    if (!answer.error && !answer.done)
      return job.onProgress?.({ frames: answer.frames ?? 0, total: answer.total ?? 0 })
    waiting.delete(answer.id!)
    if (answer.error) job.reject(new Error(answer.error))
    else job.resolve(answer)
  }, LONGEST_LINE)
  child.stdout!.setEncoding('utf8').on('data', read)
  child.stderr!.setEncoding('utf8').on('data', (text: string) => {
    // Only the newest text is kept, so a talkative worker can't fill the memory.
    errorText = (errorText + text).slice(-KEPT_ERROR_TEXT)
  })
  void whenGone(child, python, () => errorText).then(({ code, notStarted }) => {
    forget()
    const words = notStarted ?? `Hochskalierer beendet (${code}): ${errorText.slice(-SHOWN_ERROR_TEXT)}`
    const error = new Error(words)
    // Has an effect only if the process ended before it was ready; jobs already sent are rejected
    // below.
    reject(error)
    for (const job of waiting.values()) job.reject(error)
    waiting.clear()
  })
  ready.catch(() => {
    forget()
    // After an error line the process may still run; closing its input tells it that no job will
    // come.
    child.stdin!.end()
  })
  return started
}

interface RunOptions {
  ffmpeg: string
  onProgress?: Waiting['onProgress']
  signal?: AbortSignal
}

/** Enlarges one stretch of a film into a file of its own, without its sound. */
export async function run(job: UpscaleJob & { dst: string }, { ffmpeg, onProgress, signal }: RunOptions) {
  clearTimeout(idle)
  const id = ++lastJob
  worker ??= start(ffmpeg)
  // Held on to, because the shared variable may be cleared or point to another process while this
  // run waits.
  const current = worker
  const giveUp = () => {
    const given = current.waiting.get(id)
    if (!given) return
    current.waiting.delete(id)
    given.reject(new Error('Abgebrochen.'))
    // It can't drop a job: with nothing else to do it goes, and the next job gets a new one.
    if (current.waiting.size > 0) return
    if (worker === current) worker = null
    current.child.kill()
  }
  signal?.addEventListener('abort', giveUp)
  try {
    await current.ready
    // A job stopped during the start isn't in the map yet, so giveUp finds nothing and the stop is
    // noticed here.
    signal?.throwIfAborted()
    const { frames = 0, seconds = 0 } = await new Promise<Answer>((resolve, reject) => {
      current.waiting.set(id, { resolve, reject, onProgress })
      current.child.stdin!.write(`${JSON.stringify({ ...job, id })}\n`, (error) => {
        // If the job is already gone from the map, it has been settled elsewhere.
        if (error && current.waiting.delete(id)) reject(error)
      })
    })
    return { frames, seconds }
  } finally {
    signal?.removeEventListener('abort', giveUp)
    clearTimeout(idle)
    // The timer starts only when no sent job is waiting, and unref keeps it from holding the app
    // open.
    if (worker && worker.waiting.size === 0) idle = setTimeout(stop, IDLE_MS).unref()
  }
}

/** Lets the worker end by itself: it has nothing more to read. */
export function stop() {
  clearTimeout(idle)
  worker?.child.stdin?.end()
  worker = null
}
