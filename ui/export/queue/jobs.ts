import { type ExportQueueJob, isUnfinished } from '@/common/export'
import { isSameShape, type Size } from '@/common/geometry'
import { inNewPlace } from '@/common/media'
import { inWords } from '@/common/reasons'
import { createStore } from '@/common/store'
import { isSameProject, type ProjectPlace } from '@/making/world/projects'
import { registerProjectCompanion } from '@/ui/projects'
import { resolutionSize } from '../dialog/sizes'
import {
  fitting,
  type OutputModule,
  type OutputPreset,
  outputModuleFromPreset,
  type PassOption,
  UPRIGHT_PRESET_ID,
} from './modules'

/** One part of a project, written in one or several ways. Its place is where that lay when it was started. */
export interface RenderQueueJob extends ProjectPlace {
  id: string
  /** What the assistant was asked for, as the project keeps it. */
  order?: string
  preset: OutputPreset
  /** The frame and rate of the project that its own were chosen for. */
  canvas: Size & { fps: number }
  outputModules: OutputModule[]
  renderPasses: PassOption['id'][]
  /** Null for the timeline that is open. */
  compositionId: string | null
  compositionName: string
  /** Seconds; null for all of it. */
  timeRange: { start: number; end: number } | null
  addedAt: number
  /** The films that the host makes for it, as they are ordered; null until it is started. */
  films: string[] | null
  error?: string
  /** What follows each of its films. */
  afterwards?: Afterwards
}

/** Results are imported into their own project: another one may be open by then. */
export interface Afterwards extends ProjectPlace {
  importsResult: boolean
  opensFolder: boolean
}

/** What people have put together, also while the dialog is closed. */
export const renderJobs = createStore<readonly RenderQueueJob[]>([])

registerProjectCompanion({
  onMoved: (from, to) =>
    renderJobs.set((jobs) =>
      jobs.map((job) =>
        job.films
          ? { ...job, afterwards: inNewPlace(job.afterwards, from, to) }
          : { ...job, projectPath: inNewPlace(job.projectPath, from, to) },
      ),
    ),
})

/** What waits for another project is to be seen and started there; films that are being made are seen everywhere. */
export const isSeenIn =
  (home: ProjectPlace) =>
  (job: RenderQueueJob): boolean =>
    job.films !== null || isSameProject(job, home)

let lastId = 0
const nextId = (kind: string) => `${kind}-${Date.now()}-${++lastId}`

export const addJob = (
  wish: Omit<RenderQueueJob, 'id' | 'addedAt' | 'films' | 'outputModules' | 'afterwards'>,
) =>
  renderJobs.set((jobs) => [
    ...jobs,
    {
      ...wish,
      id: nextId('job'),
      addedAt: Date.now(),
      films: null,
      outputModules: [outputModuleFromPreset(wish.preset, nextId('module'))],
    },
  ])

export const changeJob = (id: string, change: (job: RenderQueueJob) => Partial<RenderQueueJob>) =>
  renderJobs.set((jobs) => jobs.map((job) => (job.id === id ? { ...job, ...change(job) } : job)))

/** What fills its film, or runs as fast, goes on doing so where that has another format by now: no black bars, no jerks. */
export const fitJobs = (home: ProjectPlace, canvas: RenderQueueJob['canvas']) =>
  renderJobs.set((jobs) =>
    jobs.map((job) => {
      const { films, preset, outputModules } = job
      if (films || !isSameProject(job, home)) return job
      const isMeantSo = preset.id === UPRIGHT_PRESET_ID || isSameShape(job.canvas, canvas)
      const fitted = <Module extends OutputModule | OutputPreset>(module: Module): Module => ({
        ...module,
        ...(!isMeantSo &&
          isSameShape(module, job.canvas) &&
          resolutionSize({ shortEdge: Math.min(module.width, module.height) }, canvas)),
        ...(module.fps === job.canvas.fps && { fps: canvas.fps }),
      })
      return { ...job, canvas, preset: fitted(preset), outputModules: outputModules.map(fitted) }
    }),
  )

export const removeJob = (id: string) => renderJobs.set((jobs) => jobs.filter((job) => job.id !== id))

export const addOutput = (id: string) =>
  changeJob(id, ({ outputModules, preset }) => ({
    outputModules: [...outputModules, outputModuleFromPreset(preset, nextId('module'))],
  }))

export const changeOutput = (id: string, moduleId: string, changed: Partial<OutputModule>) =>
  changeJob(id, ({ outputModules }) => ({
    outputModules: outputModules.map((module) =>
      module.id === moduleId ? fitting({ ...module, label: undefined, ...changed }) : module,
    ),
  }))

/** A job writes at least one file. */
export const removeOutput = (id: string, moduleId: string) =>
  changeJob(id, ({ outputModules }) => ({
    outputModules:
      outputModules.length > 1 ? outputModules.filter((module) => module.id !== moduleId) : outputModules,
  }))

/** The files that a job writes, each with what people read while it is made. */
export const unitsOf = ({ outputModules, renderPasses }: RenderQueueJob) =>
  renderPasses.flatMap((pass) =>
    outputModules.map((module) => {
      const format = module.format.toUpperCase()
      return { module, pass, label: renderPasses.length > 1 ? `${pass} pass -> ${format}` : format }
    }),
  )

export function progressOf(job: RenderQueueJob, queue: readonly ExportQueueJob[]) {
  if (job.error) return { status: 'error' as const, percent: 0, error: inWords(job.error) }
  if (!job.films) return { status: 'queued' as const, percent: 0 }
  const units = unitsOf(job)
  const films = job.films.map((id) => queue.find((film) => film.id === id))
  const failures = films.flatMap((film, i) => {
    if (film?.status !== 'error') return []
    const reason = inWords(film.error)
    return units.length > 1 ? `${units[i]!.label} fehlt: ${reason}` : reason
  })
  const warnings = [...new Set(films.flatMap((film) => film?.result?.warnings ?? []))]
  // A film that was taken off the list is not coming any more.
  const percent = films.reduce((sum, film) => sum + (film?.percent ?? 100), 0) / units.length
  const isEnded = films.length === units.length && films.every((film) => !film || !isUnfinished(film))
  if (isEnded)
    return failures.length > 0
      ? { status: 'error' as const, percent, error: failures.join(' '), warnings }
      : { status: 'complete' as const, percent: 100, warnings }
  const current = films.findIndex((film) => film?.status === 'processing')
  const { step, frame, total } = films[current] ?? {}
  return {
    status: 'rendering' as const,
    percent,
    warnings,
    unit: current >= 0 ? units[current]?.label : undefined,
    step,
    frames: total ? `${frame}/${total}` : undefined,
  }
}

export const STATUS_WORDS = {
  queued: 'wartet',
  processing: 'wird exportiert',
  rendering: 'wird exportiert',
  complete: 'fertig',
  error: 'fehlgeschlagen',
}

/** Times as people type them: none below zero, and an end beyond the project is its end. */
export const startTyped = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0)
export const endTyped = (value: number, duration: number) =>
  Number.isFinite(value) && value > 0 ? Math.min(value, duration) : duration
