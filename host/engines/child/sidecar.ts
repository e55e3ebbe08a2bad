/*
 * Runs an engine as a child process and turns its line-based JSON talk into promises. A request
 * first waits for a ready run, which callers who arrive during a start share, then is registered
 * under its id and written to stdin. Lines from stdout are routed back by that id, while stderr
 * and the host's own remarks go to a bounded log. All waiting state hangs on the Run object, so
 * when the process ends, its start and its open requests are rejected together and the next start
 * begins with a fresh Run.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { type Deferred, defer, inTime, untilAborted } from '@/common/async'
import { jsonOrNull, messageOf } from '@/common/basics'
import { lineReader, spawnTied } from '@/host/ground/process'
import { hasEnded } from '@/host/ground/supervise'
import { whenGone } from './life'
import { openRequest, type Request, type RequestOptions } from './request'
import { EngineError, type SidecarMessage, type SidecarSettings } from './settings'

const READY_TIMEOUT_MS = 60_000

/** One life of the engine: what waits for it never mixes with the next one's. */
interface Run {
  child: ChildProcess
  /**
   * Never goes back to false: #onGone reads it to tell a start that failed from an engine that
   * ended later.
   */
  isReady: boolean
  /** It was told to go: nobody may ask it any more. */
  isDoomed: boolean
  /**
   * Resolved by the engine's ready line, or rejected by #onGone when the process ends before that.
   */
  ready: Deferred<void>
  /**
   * Settles after #onGone has run, so whoever awaits it finds #run already cleared.
   */
  gone: Promise<void>
  requests: Map<string, Request>
}

interface Events {
  log: [text: string]
  ready: [engine: Record<string, unknown>]
  exit: [end: { code: number | null; signal: NodeJS.Signals | null }]
}

/** An engine that speaks lines of JSON: started by the first who needs it, shared by all, warm until it ends. */
export class Sidecar extends EventEmitter<Events> {
  /** What the engine said about itself when it was last ready. */
  engineInfo: Record<string, unknown> | null = null
  readonly #settings: SidecarSettings
  /**
   * Holds chunks as they arrived, not lines; one entry may be half a line or many.
   */
  readonly #log: string[] = []
  /**
   * Set as soon as the process is spawned, long before it is ready, so stop() also reaches an
   * engine that is still loading.
   */
  #run: Run | null = null
  #starting: Promise<Run> | null = null

  constructor(settings: SidecarSettings) {
    super()
    // Every job follows the log while it runs.
    this.setMaxListeners(0)
    this.#settings = settings
  }

  getLog = (): string => this.#log.join('')
  isAlive = (): boolean => this.#run !== null && !this.#run.isDoomed && !hasEnded(this.#run.child)
  isReady = (): boolean => this.isAlive() && this.#run!.isReady
  /**
   * Counts requests handed to the engine; callers still waiting for the start are not among them.
   */
  busy = (): boolean => (this.#run?.requests.size ?? 0) > 0

  /** Comes back when the engine takes requests. An abort ends this wait only; the engine goes on starting. */
  async start({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
    await this.#readyRun(signal)
  }

  async request<Data = unknown>(
    id: string,
    cmd: string,
    params: object = {},
    options: RequestOptions = {},
  ): Promise<Data> {
    const run = await this.#readyRun(options.signal)
    return this.#ask(run, id, cmd, params, options) as Promise<Data>
  }

  /** Asks the engine to end, and ends it when it takes too long. */
  async stop({ timeoutMs = 3000 } = {}): Promise<void> {
    const run = this.#run
    if (!run || !this.isAlive()) return
    // Must come before isDoomed is set, because #write refuses a doomed run.
    this.#write(run, { cmd: 'shutdown' })
    run.isDoomed = true
    await inTime(run.gone, timeoutMs, () => this.#kill(run))
  }

  async #readyRun(signal?: AbortSignal): Promise<Run> {
    const aborted = () => new EngineError(this.#settings.words.aborted, this.#settings.startAbortCode)
    // A ready engine is handed out before the signal is looked at; request() passes the same
    // signal on with its options.
    if (this.isReady()) return this.#run!
    if (signal?.aborted) throw aborted()
    // Cleared on success and failure alike, so the next caller after a failed start launches again
    // instead of getting the old error.
    this.#starting ??= this.#launch().finally(() => {
      this.#starting = null
    })
    return untilAborted(this.#starting, signal).catch((error) => {
      throw signal?.aborted ? aborted() : error
    })
  }

  async #launch(): Promise<Run> {
    const { words, deadCode, readyWithinMs = READY_TIMEOUT_MS } = this.#settings
    // Two lives at once would hold every model twice.
    await this.#run?.gone
    let run: Run
    // Covers a command() that fails and a spawn that throws; a process that fails later is
    // reported through gone.
    try {
      run = await this.#spawn()
    } catch (error) {
      this.#own(`spawn error: ${messageOf(error)}`)
      throw new EngineError(words.notStarted(messageOf(error)), deadCode)
    }
    // An engine that exits early rejects this wait with its own error. Killing before the throw
    // dooms the run, and the next launch waits for its gone.
    await inTime(run.ready.promise, readyWithinMs, () => {
      this.#kill(run)
      throw new EngineError(words.notReady(Math.round(readyWithinMs / 1000), this.#tail), deadCode)
    })
    return run
  }

  async #spawn(): Promise<Run> {
    const { longestLine = Infinity } = this.#settings
    const { program, args, cwd, env } = await this.#settings.command()
    const child = spawnTied(program, args, { cwd, env, stdio: 'pipe' })
    // Start of stderr, read by whenGone through a function because it is still empty here. The
    // limit is checked before adding: 150 characters plus a chunk of 300 gives 450, and then
    // nothing more is added.
    let begun = ''
    const run: Run = {
      child,
      isReady: false,
      isDoomed: false,
      ready: defer(),
      gone: whenGone(child, program, () => begun).then((end) => this.#onGone(run, end)),
      requests: new Map(),
    }
    this.#run = run
    // It may fail before anybody waits.
    run.ready.promise.catch(() => {})
    const read = lineReader(
      (line) => this.#onLine(run, line),
      longestLine,
      () => this.#own('dropping oversized stdout line'),
    )
    // With an encoding set, a character split between two chunks arrives whole.
    child.stdout!.setEncoding('utf8').on('data', read)
    child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      if (begun.length < 200) begun += text
      this.#note(text)
    })
    return run
  }

  #onGone(run: Run, { code, signal, notStarted }: Awaited<ReturnType<typeof whenGone>>) {
    const { words, deadCode } = this.#settings
    const reason = signal ? `${words.signal} ${signal}` : `${words.exitCode} ${code}`
    this.#own(notStarted ? `spawn error: ${notStarted}` : `engine exited (${reason})`)
    if (this.#run === run) this.#run = null
    const text = notStarted ? words.notStarted(notStarted) : words.ended(run.isReady, reason, this.#tail)
    const error = new EngineError(text, deadCode)
    // Has no effect once the engine was ready, since a promise settles once.
    run.ready.reject(error)
    // Goes over a copy, because closed in #ask deletes from this same map.
    for (const request of [...run.requests.values()]) request.reject(error)
    this.emit('exit', { code, signal })
  }

  #onLine(run: Run, line: string) {
    const message = jsonOrNull<SidecarMessage>(line)
    if (!message) return this.#own(`non-JSON on stdout: ${line.slice(0, 300)}`)
    if (message.type === 'ready') {
      run.isReady = true
      this.engineInfo = message.engine ?? {}
      run.ready.resolve()
      this.emit('ready', this.engineInfo)
      return
    }
    // Late words about a request that was given up are normal.
    const request = run.requests.get(message.id ?? '')
    if (!request) return
    if (message.type === 'progress') return request.heard(message)
    if (message.type === 'result') return request.resolve(message.data)
    if (message.type !== 'error') return this.#own(`unknown message type "${message.type}"`)
    const { message: text, code, traceback } = message.error ?? {}
    // With || an empty text or code also falls back, here to engineError and EENGINE.
    request.reject(new EngineError(text || this.#settings.words.engineError, code || 'EENGINE', traceback))
  }

  #ask(run: Run, id: string, cmd: string, params: object, options: RequestOptions): Promise<unknown> {
    const { promise, request, begin } = openRequest(id, cmd, options, this.#settings, {
      tell: (message) => this.#write(run, message),
      kill: () => this.#kill(run),
      log: this.#own,
      tail: this.#tail,
      closed: () => run.requests.delete(id),
    })
    // Registered before begin, so that no answer can come in for an unknown id. An id must be
    // unique among the open requests of a run.
    run.requests.set(id, request)
    begin(params)
    return promise
  }

  /**
   * False means nothing was sent. JSON.stringify escapes line breaks inside strings, so one
   * message stays one line.
   */
  #write(run: Run, message: SidecarMessage): boolean {
    if (run.isDoomed || hasEnded(run.child)) return false
    run.child.stdin!.write(`${JSON.stringify(message)}\n`)
    return true
  }

  #kill(run: Run) {
    // Set at once, as the exit event comes later and nobody may be given this run in between.
    run.isDoomed = true
    run.child.kill('SIGKILL')
  }

  /**
   * Arrow fields keep their this when #ask and the words receive them as plain functions.
   */
  readonly #tail = (characters: number) => this.getLog().slice(-characters)
  readonly #own = (text: string) => this.#note(`${this.#settings.tag} ${text}\n`)
  #note(text: string) {
    this.#log.push(text)
    // One entry goes for each that comes beyond the limit, so at most 400 stay by default.
    if (this.#log.length > (this.#settings.logEntries ?? 400)) this.#log.shift()
    this.emit('log', text)
  }
}
