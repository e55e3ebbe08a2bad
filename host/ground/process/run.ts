import type { ChildProcess } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { constants, setPriority } from 'node:os'
import { basename, isAbsolute } from 'node:path'
import { whenSilent } from '@/common/async'
import { attempt } from '@/common/basics'
import { isDrawing } from '@/common/media'
import { currentOwners } from './owner'
import { spawnTied, startFailure } from './tied'

/** The files that FFmpeg or FFprobe would read. */
function inputsOf(program: string, args: readonly string[]): readonly string[] {
  const [name] = /^ff(mpeg|probe)/.exec(basename(program).toLowerCase()) ?? []
  if (!name) return []
  return args.filter((arg, i) => isAbsolute(arg) && (name === 'ffprobe' || args[i - 1] === '-i'))
}

/** A named pipe among what a program would read: it would wait for ever, and whatever waits for it, too. */
async function pipeAmong(program: string, args: readonly string[]): Promise<string | undefined> {
  for (const path of inputsOf(program, args)) if ((await stat(path).catch(() => null))?.isFIFO()) return path
}

export interface RunOptions {
  /** Kills the program when it runs longer. */
  timeoutMs?: number
  signal?: AbortSignal
  /** Asks a cancelled program to end, and kills it only after so long; else it is killed at once. */
  graceMs?: number
  /** For long work: below everything else that the user does. */
  background?: boolean
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** Gets what the program prints instead of collecting it. */
  onOutput?: (chunk: Buffer) => void
  /** Hears the error text as it comes, besides its being collected. */
  onError?: (text: string) => void
  /** Kills the program once its collected output grows past this many bytes. */
  maxOutput?: number
  /** Error text beyond this many characters keeps only its end. */
  errorTail?: number
  /** Gets the child, for callers that feed its input; otherwise it has none. */
  onStart?: (child: ChildProcess) => void
}

export interface RunResult {
  /** Exit code; null when the program was killed or never started. */
  code: number | null
  killedBy: NodeJS.Signals | null
  stdout: Buffer
  stderr: string
  spawnError?: string
  /** The time limit that ended it. */
  timedOutMs?: number
  cancelled: boolean
}

/** What errors are called where somebody else has ended a program: the system does when memory is short. */
export const KILLED = 'KILLED'

/** FFmpeg ends as if all was well when only the end of its file found no room: nobody can open such a film. */
export const hasLostEnd = (log: string) => /Error (writing trailer|closing file)/.test(log)

/** A drawing of few letters can keep whoever reads it busy for ever. */
const DRAWN_WITHIN_MS = 20_000

/** Runs a program to its end, without a shell. Never fails: the result tells how it went. */
export async function runProgram(program: string, args: readonly string[], options: RunOptions = {}) {
  // Whoever feeds a program needs it at once.
  const pipe = !options.onStart && (await pipeAmong(program, args))
  const { maxOutput = 512 * 1024 * 1024, errorTail = 64 * 1024 } = options
  const timeoutMs = options.timeoutMs ?? (args.some(isDrawing) ? DRAWN_WITHIN_MS : undefined)
  const signals = [...(options.signal ? [options.signal] : []), ...currentOwners()]
  const isCancelled = () => signals.some(({ aborted }) => aborted)
  return new Promise<RunResult>((resolve) => {
    const output: Buffer[] = []
    let outputBytes = 0
    let stderr = ''
    let timedOutMs: number | undefined
    let timer: NodeJS.Timeout | undefined
    let child: ChildProcess

    let forced: NodeJS.Timeout | undefined
    const cancel = () => {
      if (!options.graceMs) return child.kill('SIGKILL')
      child.kill('SIGTERM')
      forced = setTimeout(() => child.kill('SIGKILL'), options.graceMs)
    }
    const settle = (end: Partial<RunResult>) => {
      clearTimeout(timer)
      clearTimeout(forced)
      for (const signal of signals) signal.removeEventListener('abort', cancel)
      resolve({
        code: null,
        killedBy: null,
        stdout: Buffer.concat(output),
        stderr,
        timedOutMs,
        cancelled: isCancelled(),
        ...end,
      })
    }

    if (isCancelled()) return settle({})
    if (pipe) return settle({ spawnError: `„${pipe}“ ist keine Datei.` })
    try {
      child = spawnTied(program, args, {
        cwd: options.cwd,
        env: options.env,
        stdio: [options.onStart ? 'pipe' : 'ignore', 'pipe', 'pipe'],
      })
    } catch (error) {
      return settle({ spawnError: (error as Error).message })
    }
    child.on('error', (error) => settle({ spawnError: error.message }))
    child.on('close', (code, killedBy) => {
      const spawnError = startFailure(program, code, stderr)
      settle(spawnError ? { spawnError } : { code: code || (hasLostEnd(stderr) ? 1 : code), killedBy })
    })
    child.stdout!.on('data', (chunk: Buffer) => {
      try {
        if (options.onOutput) return options.onOutput(chunk)
      } catch (error) {
        return child.emit('error', error) && cancel()
      }
      outputBytes += chunk.length
      if (outputBytes <= maxOutput) output.push(chunk)
      else child.kill('SIGKILL')
    })
    child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      stderr += text
      options.onError?.(text)
      if (stderr.length > errorTail * 2) stderr = stderr.slice(-errorTail)
    })
    for (const signal of signals) signal.addEventListener('abort', cancel)
    if (timeoutMs)
      timer = whenSilent(timeoutMs, () => {
        timedOutMs = timeoutMs
        child.kill('SIGKILL')
      }).timer
    if (options.background && child.pid) {
      // It may have ended by now.
      attempt(() => setPriority(child.pid!, constants.priority.PRIORITY_BELOW_NORMAL))
    }
    options.onStart?.(child)
  })
}

/** Why a run failed, in one text; null when it ended well. */
export function failureOf(name: string, result: RunResult): string | null {
  if (result.spawnError) return result.spawnError
  if (result.code === 0) return null
  if (result.timedOutMs) return `${name} timed out after ${result.timedOutMs}ms`
  const killed = result.killedBy && `killed with signal ${result.killedBy}`
  if (result.cancelled) return `${name} was cancelled${killed ? `, ${killed}` : ''}`
  if (killed) return `${name} was ${killed}`
  const said = result.stderr.trim().replace(/(?<=not on whitelist) '.*'/g, '')
  return `${name} exited with code ${result.code}: ${said.slice(-500)}`
}
