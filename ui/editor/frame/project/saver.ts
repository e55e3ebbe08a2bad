import { mayFail, messageOf } from '@/common/basics'
import { type TimelineState, workPieces } from '@/common/project'
import { inWords } from '@/common/reasons'
import type { Failure } from '@/common/results'
import { createStore } from '@/common/store'

export type SaveAnswer = { success: true; savedAt: string } | Failure

interface SaverOptions<State> {
  getState(): State
  toTimeline(state: State): TimelineState
  /** Gets the timeline as JSON, in pieces. */
  write(path: string, text: readonly string[], createHistory: boolean): Promise<SaveAnswer>
  isSame?(a: State, b: State): boolean
  /** A project without a folder gets one here; null when there is none to be had. */
  findPath(): Promise<string | null>
  tellFailure(message: string): void
  /** Told what was written and when that was taken; edits may have come since. */
  afterSave?(path: string, timeline: TimelineState, state: State, takenAt: number): void
}

interface SaveStatus {
  saving: boolean
  /** Milliseconds since the epoch. */
  savedAt: number | null
  /** Why the last save did not work out. */
  failure: string | null
}

interface Job {
  createHistory: boolean
  path: string | undefined
  done: Promise<boolean>
}

/**
 * Writes one state at a time. A save that is asked for while another runs waits and then writes the newest
 * state, together with all others that wait.
 */
export class ProjectSaver<State> {
  readonly status = createStore<SaveStatus>({ saving: false, savedAt: null, failure: null })
  private running: Promise<boolean> | null = null
  private next: Job | null = null
  private written: State | null = null

  constructor(private readonly options: SaverOptions<State>) {}

  /** The state as loaded needs no save. */
  markClean(state: State) {
    this.written = state
  }

  isDirty = () => {
    const { getState, isSame = Object.is } = this.options
    return this.written !== null && !isSame(getState(), this.written)
  }

  save = (createHistory = true, path?: string): Promise<boolean> => {
    if (!this.running) return this.start(createHistory, path)
    if (this.next) {
      this.next.createHistory ||= createHistory
      this.next.path ??= path
      return this.next.done
    }
    const job: Job = { createHistory, path, done: Promise.resolve(false) }
    job.done = this.running.then(() => {
      this.next = null
      return this.start(job.createHistory, job.path)
    })
    this.next = job
    return job.done
  }

  private start(createHistory: boolean, path?: string): Promise<boolean> {
    const run = this.write(createHistory, path).finally(() => {
      if (this.running === run) this.running = null
      this.status.set((status) => ({ ...status, saving: this.running !== null }))
    })
    this.running = run
    this.status.set((status) => ({ ...status, saving: true }))
    return run
  }

  private async write(createHistory: boolean, wantedPath?: string): Promise<boolean> {
    const { getState, toTimeline, write, findPath, afterSave } = this.options
    const fail = (message: string) => this.fail(message, createHistory)
    try {
      const path = wantedPath ?? (await findPath())
      if (!path) return false
      const state = getState()
      const takenAt = Date.now()
      const timeline = toTimeline(state)
      const text = textOf(timeline)
      if (!text) return fail('Speichern fehlgeschlagen: Projektdaten enthalten ungültige Referenzen')
      const answer = await write(path, text, createHistory)
      if (!answer.success) return fail(`Speichern fehlgeschlagen: ${answer.error}`)
      console.log('[EditorLayout] Saved at', answer.savedAt)
      this.written = state
      const savedAt = Date.parse(answer.savedAt) || Date.now()
      this.status.set((status) => ({ ...status, savedAt, failure: null }))
      afterSave?.(path, timeline, state, takenAt)
      return true
    } catch (error) {
      console.error('[EditorLayout] Save failed:', error)
      return fail(`Fehler beim Speichern: ${messageOf(error)}`)
    }
  }

  /** Saves that nobody asked for go on trying; they tell each reason once. */
  private fail(message: string, isAsked: boolean): false {
    const failure = inWords(message)
    if (isAsked || this.status.get().failure !== failure) this.options.tellFailure(failure)
    this.status.set((status) => ({ ...status, failure }))
    return false
  }
}

/** Null when the data hold a cycle. */
const textOf = (timeline: TimelineState): string[] | null =>
  mayFail('[EditorLayout] Project data can not be written:', () => workPieces(timeline))
