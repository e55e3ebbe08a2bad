import { compositionOf, compositionWith, leftFilm, type OpenProject } from '@/common/editing'
import { createStore } from '@/common/store'
import { currentProject, followProject } from '@/making/world/projects'
import { explainFailure, isCancelled } from '@/making/world/services'
import { whileAtWork } from '@/ui/projects'
import { useStoreSelector } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'

/** The user wants nothing of the job any more. */
export class JobCancelled extends Error {
  override readonly name = 'JobCancelled'
  constructor() {
    super('cancelled')
  }
}

interface JobState {
  status: 'idle' | 'running' | 'done'
  /** Percent. */
  progress: number
  phase: string
  result: unknown
  /** The clip that it was started for. */
  clipId: string | null
  title: string
}

export interface TaskContext {
  project: OpenProject
  signal: AbortSignal
  /** After each wait: nothing of a stopped job may be written. */
  throwIfCancelled(): void
  setProgress(percent: number): void
  setPhase(text: string): void
  /** Tells how far it is; a stopped job ends there. */
  step(phase: string | null, percent?: number): void
}

const IDLE: JobState = { status: 'idle', progress: 0, phase: '', result: null, clipId: null, title: '' }
const jobs = createStore<Readonly<Record<string, JobState>>>({})
const running = new Map<string, AbortController>()

const change = (tool: string, part: Partial<JobState>) =>
  jobs.set((all) => ({ ...all, [tool]: { ...(all[tool] ?? IDLE), ...part } }))

interface JobStart {
  clipId: string | null
  title: string
}

/** Carries out a tool's work, whatever the window shows meanwhile. Null when it was stopped or failed. */
export async function run<Result>(
  tool: string,
  task: (context: TaskContext) => Promise<Result>,
  { clipId, title }: JobStart,
): Promise<Result | null> {
  const current = currentProject.get()
  if (!current || running.has(tool)) return null
  const { path } = current
  // The result belongs to where it was ordered, whichever composition is open by then.
  const before = current.state()
  const { activeCompositionId } = before
  const stop = new AbortController()
  running.set(tool, stop)
  const { signal } = stop
  const throwIfCancelled = () => {
    if (signal.aborted) throw new JobCancelled()
  }
  change(tool, { ...IDLE, status: 'running', clipId, title })
  try {
    // What a service was paid for comes to its project, also when that was closed meanwhile.
    const followed = await followProject(path, { signal, label: title })
    const place = compositionOf(followed, activeCompositionId)
    const project = clipId ? compositionWith(place, clipId) : place
    const setProgress = (progress: number) => change(tool, { progress })
    const setPhase = (phase: string) => change(tool, { phase })
    const result = await whileAtWork(path, async (gone) => {
      // Of a deleted project nobody would find the files; a new one may have its place.
      gone.addEventListener('abort', () => stop.abort())
      const made = await task({
        project,
        signal,
        throwIfCancelled,
        setProgress,
        setPhase,
        step(phase, percent) {
          throwIfCancelled()
          if (phase !== null) setPhase(phase)
          if (percent !== undefined) setProgress(percent)
        },
      }).catch(async (failure) => {
        // What was finished before, or lies in the media now, is there also when no editor has the project open.
        await followed.commit().catch((error) => console.warn('[AI job]', error))
        throw failure
      })
      throwIfCancelled()
      await followed.commit()
      const isElsewhere = clipId ? null : leftFilm(before, followed.state(), activeCompositionId)
      if (isElsewhere) globalToast.warning(isElsewhere)
      return made
    }).finally(followed.end)
    change(tool, { status: 'done', result, progress: 100, phase: '' })
    return result
  } catch (error) {
    if (!isCancelled(error) && !signal.aborted) {
      console.error('[AI job]', error)
      globalToast.error(explainFailure(error))
    }
    change(tool, { status: 'idle', progress: 0, phase: '' })
    return null
  } finally {
    running.delete(tool)
  }
}

/** Ends a job before its next step: what a service works on at that moment has to be waited for. */
export function cancelJob(tool: string): void {
  running.get(tool)?.abort()
  if (running.has(tool)) change(tool, { phase: 'Wird gestoppt' })
}

/** A tool's job. It belongs to the tool and not to what shows it: other clips and tabs don't end it. */
export function useAiJob(tool: string) {
  const state = useStoreSelector(jobs, (all) => all[tool] ?? IDLE)
  return {
    ...state,
    running: state.status === 'running',
    run: <Result>(task: (context: TaskContext) => Promise<Result>, start: JobStart) => run(tool, task, start),
    cancel: () => cancelJob(tool),
    reset() {
      cancelJob(tool)
      change(tool, IDLE)
    },
  }
}

export type AiJob = ReturnType<typeof useAiJob>

export interface RunningJob extends JobState {
  tool: string
}

const sameJobs = (one: readonly RunningJob[], other: readonly RunningJob[]) =>
  one.length === other.length &&
  one.every(({ tool, progress, phase }, index) => {
    const job = other[index]!
    return tool === job.tool && progress === job.progress && phase === job.phase
  })

/** All that work now, whatever the inspector shows. */
export const useRunningJobs = (): readonly RunningJob[] =>
  useStoreSelector(
    jobs,
    (all) =>
      Object.entries(all)
        .filter(([, { status }]) => status === 'running')
        .map(([tool, job]) => ({ ...job, tool })),
    sameJobs,
  )
