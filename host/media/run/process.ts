import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { constants, setPriority } from 'node:os'

export interface RunOptions {
  /** Kills the program when it runs longer. */
  timeoutMs?: number
  signal?: AbortSignal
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

const running = new Set<ChildProcess>()

/** Linux ends a program with its parent when asked to. */
const SETPRIV = '/usr/bin/setpriv'
const diesWithUs = (program: string, args: readonly string[]): [string, string[]] =>
  process.platform === 'linux' && existsSync(SETPRIV)
    ? [SETPRIV, ['--pdeathsig', 'KILL', program, ...args]]
    : [program, [...args]]

/** How it ends when the program itself can't be started. */
const NOT_STARTED: Record<number, string> = { 126: 'EACCES', 127: 'ENOENT' }

/** Ends every program started here. Happens by itself when the host exits. */
export function killRunningPrograms() {
  for (const child of running) child.kill('SIGKILL')
}
process.once('exit', killRunningPrograms)

/** Runs a program to its end, without a shell. Never fails: the result tells how it went. */
export function runProgram(program: string, args: readonly string[], options: RunOptions = {}) {
  const { maxOutput = 512 * 1024 * 1024, errorTail = 64 * 1024 } = options
  return new Promise<RunResult>((resolve) => {
    const output: Buffer[] = []
    let outputBytes = 0
    let stderr = ''
    let timedOutMs: number | undefined
    let timer: NodeJS.Timeout | undefined
    let child: ChildProcess

    const cancel = () => child.kill('SIGKILL')
    const settle = (end: Partial<RunResult>) => {
      clearTimeout(timer)
      options.signal?.removeEventListener('abort', cancel)
      if (child) running.delete(child)
      resolve({
        code: null,
        killedBy: null,
        stdout: Buffer.concat(output),
        stderr,
        timedOutMs,
        cancelled: options.signal?.aborted ?? false,
        ...end,
      })
    }

    if (options.signal?.aborted) return settle({})
    try {
      const [file, list] = diesWithUs(program, args)
      child = spawn(file, list, {
        cwd: options.cwd,
        env: options.env,
        windowsHide: true,
        stdio: [options.onStart ? 'pipe' : 'ignore', 'pipe', 'pipe'],
      })
    } catch (error) {
      return settle({ spawnError: (error as Error).message })
    }
    running.add(child)
    child.on('error', (error) => settle({ spawnError: error.message }))
    child.on('close', (code, killedBy) => {
      const reason = stderr.startsWith('setpriv: ') && NOT_STARTED[code ?? 0]
      settle(reason ? { spawnError: `spawn ${program} ${reason}` } : { code, killedBy })
    })
    child.stdout!.on('data', (chunk: Buffer) => {
      if (options.onOutput) return options.onOutput(chunk)
      outputBytes += chunk.length
      if (outputBytes <= maxOutput) output.push(chunk)
      else child.kill('SIGKILL')
    })
    child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      stderr += text
      options.onError?.(text)
      if (stderr.length > errorTail * 2) stderr = stderr.slice(-errorTail)
    })
    options.signal?.addEventListener('abort', cancel)
    if (options.timeoutMs)
      timer = setTimeout(() => {
        timedOutMs = options.timeoutMs
        child.kill('SIGKILL')
      }, options.timeoutMs)
    if (options.background && child.pid) {
      try {
        setPriority(child.pid, constants.priority.PRIORITY_BELOW_NORMAL)
      } catch {
        // It has already ended.
      }
    }
    options.onStart?.(child)
  })
}

/** Why a run failed, in one text; null when it ended well. */
export function failureOf(name: string, result: RunResult): string | null {
  if (result.spawnError) return result.spawnError
  if (result.code === 0) return null
  if (result.timedOutMs) return `${name} timed out after ${result.timedOutMs}ms`
  if (result.killedBy) return `${name} was killed with signal ${result.killedBy}`
  if (result.cancelled) return `${name} was cancelled`
  return `${name} exited with code ${result.code}: ${result.stderr.trim().slice(-500)}`
}
