/** One line of the talk between host and engine; every line carries one JSON object. */
export interface SidecarMessage {
  id?: string
  cmd?: string
  params?: object
  type?: string
  engine?: Record<string, unknown>
  data?: unknown
  error?: { message?: string; code?: string; traceback?: string }
  stage?: string
  [field: string]: unknown
}

/** What an engine's failures are called. `log` gives the last characters of what the engine wrote. */
interface SidecarWords {
  notStarted(message: string): string
  ended(wasReady: boolean, reason: string, log: (characters: number) => string): string
  notReady(seconds: number, log: (characters: number) => string): string
  stalled(
    silent: { command: string; stage?: string; minutes: number },
    log: (characters: number) => string,
  ): string
  notRunning: string
  aborted: string
  /** For an error line of the engine without words of its own. */
  engineError: string
  signal: string
  exitCode: string
}

export interface SidecarSettings {
  /** Begins the host's own lines in the log. */
  tag: string
  /** Asked at each start: what to run, with its whole environment. */
  command(): Launch | Promise<Launch>
  words: SidecarWords
  /** Code of failures of the process itself. */
  deadCode?: string
  /** Code of a wait for the start that was given up. */
  startAbortCode?: string
  /**
   * What an abort does to a request that runs. With `waitsMs` the engine may still answer for so long, then it
   * is killed; else the request ends at once, whether the engine is told or not.
   */
  onAbort: { tellsEngine: boolean; waitsMs?: number }
  logEntries?: number
  readyWithinMs?: number
  stallMs?: number
  /** An unfinished line beyond so many characters is dropped. */
  longestLine?: number
}

export interface Launch {
  program: string
  args: readonly string[]
  cwd?: string
  env?: NodeJS.ProcessEnv
}

export class EngineError extends Error {
  override readonly name = 'EngineError'
  constructor(
    message: string,
    readonly code?: string,
    readonly traceback?: string,
  ) {
    super(message)
  }
}
