import type { ExportQueueJob } from '@/common/export'
import { inNewPlace } from '@/common/media'
import { desktop } from '@/host/bridge'
import { isSameProject } from '@/making/world/projects'
import { importSources } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast, tellRefusal } from '@/ui/shell/toast'
import { renderJobs, unitsOf } from './jobs'
import { exportQueue, followExportQueue } from './store'

const MEDIA_TYPES: Readonly<Record<string, string>> = { gif: 'image/gif', zip: 'application/zip' }

/** Ids of films that have come into their project. */
const imported = new Set<string>()

const jobOf = ({ id }: ExportQueueJob) => renderJobs.get().find(({ films }) => films?.includes(id))

async function importFilm(film: ExportQueueJob, editor: EditorContextValue) {
  const { id, outputPath, result } = film
  const job = jobOf(film)
  const home = job?.afterwards
  const extension = outputPath.split('.').at(-1)!
  const type = MEDIA_TYPES[extension] ?? `video/${extension}`
  if (!home?.importsResult || type === MEDIA_TYPES.zip || imported.has(id)) return
  const { currentProjectPath: projectPath, projectId } = editor.view.get()
  if (!isSameProject(home, { projectPath, projectId })) return
  imported.add(id)
  // It lies in its project, which may have moved since.
  const path = inNewPlace(outputPath, job!.projectPath ?? '', projectPath ?? '')
  const units = unitsOf(job!)
  const part = units.length > 1 ? ` ${units[job!.films!.indexOf(id)]!.label}` : ''
  // Files begin with the time: on a card nothing else could be read.
  const name = `${job!.preset.label}${part}.${extension}`
  await importSources([{ name, type, size: result!.bytes, path }], editor)
}

async function openFolder(film: ExportQueueJob) {
  const job = jobOf(film)
  if (!job?.afterwards?.opensFolder) return
  const isLast = job.films!.length === unitsOf(job).length && job.films!.at(-1) === film.id
  if (isLast) await tellRefusal(desktop().shell.openFolderOf(film.outputPath))
}

/**
 * Does what people wished for after their films, as long as a project is open. What was finished while its project was
 * closed comes into it now.
 */
export function followRenderedFilms(editor: EditorContextValue): () => void {
  void followExportQueue()
  const finished = () => exportQueue.get().filter(({ status }) => status === 'complete')
  const tell = (error: Error) => globalToast.error(error.message)
  const seen = new Set(finished().map(({ id }) => id))
  for (const film of finished()) importFilm(film, editor).catch(tell)
  return exportQueue.subscribe(() => {
    for (const film of finished().filter(({ id }) => !seen.has(id))) {
      seen.add(film.id)
      importFilm(film, editor)
        .then(() => openFolder(film))
        .catch(tell)
    }
  })
}
