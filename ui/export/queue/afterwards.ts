import type { ExportQueueJob } from '@/common/export'
import { desktop } from '@/host/bridge'
import { importSources } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { fileNameOf } from '../fileName'
import { renderJobs, unitsOf } from './jobs'
import { exportQueue, followExportQueue } from './store'

const MEDIA_TYPES: Readonly<Record<string, string>> = { gif: 'image/gif', zip: 'application/zip' }

async function follow({ id, outputPath, result }: ExportQueueJob, editor: EditorContextValue) {
  const job = renderJobs.get().find(({ films }) => films?.includes(id))
  if (!job?.afterwards) return
  const { importsResult, opensFolder, projectPath } = job.afterwards
  const extension = outputPath.split('.').at(-1)!
  const type = MEDIA_TYPES[extension] ?? `video/${extension}`
  if (importsResult && type !== MEDIA_TYPES.zip && editor.view.get().currentProjectPath === projectPath)
    await importSources(
      [{ name: fileNameOf(outputPath), type, size: result!.bytes, path: outputPath }],
      editor,
    )
  const isLast = job.films!.length === unitsOf(job).length && job.films!.at(-1) === id
  if (opensFolder && isLast) await desktop().shell.openFolderOf(outputPath)
}

/** Does what people wished for after their films, as long as a project is open. */
export function followRenderedFilms(editor: EditorContextValue): () => void {
  void followExportQueue()
  const seen = new Set(exportQueue.get().map(({ id, status }) => `${id} ${status}`))
  return exportQueue.subscribe(() => {
    for (const job of exportQueue.get()) {
      const key = `${job.id} ${job.status}`
      if (job.status !== 'complete' || seen.has(key)) continue
      seen.add(key)
      follow(job, editor).catch((error: Error) => globalToast.error(error.message))
    }
  })
}
