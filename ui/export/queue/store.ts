import { fileNameOf, storedList, storeJson } from '@/common/basics'
import { type ExportQueueJob, isUnfinished } from '@/common/export'
import { createStore } from '@/common/store'
import { desktop } from '@/host/bridge'
import { globalToast } from '@/ui/shell/toast'
import { lackOf, rememberFilm } from './made'

/** The films that the host makes one after another, of all projects. */
export const exportQueue = createStore<readonly ExportQueueJob[]>([])

/** Where the films that are being made will lie, in case the application ends before them. */
const UNFINISHED = 'zq.export.unfinished'
let noted: string | undefined

function noteUnfinished(jobs: readonly ExportQueueJob[]) {
  const paths = jobs.filter(isUnfinished).map(({ outputPath }) => outputPath)
  // The host tells of each step of a film.
  if (noted === `${paths}`) return
  noted = `${paths}`
  storeJson(UNFINISHED, paths)
}

function tellLost(paths: readonly string[]) {
  const lost = paths.filter((path) => exportQueue.get().every(({ outputPath }) => outputPath !== path))
  if (lost.length > 0)
    globalToast.warning(
      `Nicht fertig geworden, weil Zerquill vorher beendet wurde: „${lost.map(fileNameOf).join('“, „')}“.`,
      0,
    )
}

/** Ids of films that somebody watches: nobody need be told about these. */
const watched = new Set<string>()
let following: Promise<void> | undefined

export function watchExport(id: string): () => void {
  watched.add(id)
  return () => watched.delete(id)
}

/** Whoever watched has gone: the ends of their films are told as those of others. */
export const leaveToQueue = () => watched.clear()

async function tellEnd({ status, outputPath, result, error, code }: ExportQueueJob) {
  const name = fileNameOf(outputPath)
  if (result?.warnings.length)
    globalToast.warning(`„${name}“ ist exportiert – bitte prüfen: ${result.warnings.join(' ')}`, 0)
  else if (status === 'complete')
    // People go on editing while it is made.
    globalToast.success(`„${name}“ ist exportiert. ${(await lackOf({ outputPath })) ?? ''}`.trim(), 6000)
  else if (code !== 'ABORTED')
    globalToast.persistentError(`„${name}“ konnte nicht exportiert werden: ${error}`, outputPath)
}

function take(jobs: readonly ExportQueueJob[]) {
  const before = new Map(exportQueue.get().map((job) => [job.id, job]))
  exportQueue.set(jobs)
  noteUnfinished(jobs)
  for (const job of jobs) {
    const known = before.get(job.id)
    if (!known || !isUnfinished(known) || isUnfinished(job)) continue
    if (job.status === 'complete') {
      rememberFilm(job)
      globalToast.hasWorked(job.outputPath)
    }
    if (!watched.has(job.id)) void tellEnd(job)
  }
}

/** The window asks before it closes while films are being made. Only people can answer. */
function askBeforeClosing(event: BeforeUnloadEvent) {
  if (event.isTrusted && exportQueue.get().some(isUnfinished)) event.preventDefault()
}

/** Keeps the list as the host has it, from the first call on. */
export function followExportQueue(): Promise<void> {
  following ??= (async () => {
    const { exportAPI } = desktop()
    exportAPI.onQueueChanged(take)
    addEventListener('beforeunload', askBeforeClosing)
    const unfinished = storedList<string>(UNFINISHED)
    take(await exportAPI.getQueue())
    tellLost(unfinished)
  })()
  return following
}
