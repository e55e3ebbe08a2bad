import { join } from 'node:path'
import { findFreeName, sanitizeName } from '@/common/names'
import type { DuzOrigin } from '@/common/project'
import type { DuzRecipe } from '@/common/recipe'
import type { MaterializeProgress, MaterializeRequest } from '@/host/bridge'
import { writeProjectCover } from '@/host/covers'
import { type Received, streamDownload } from '@/host/downloads'
import { pathExists } from '@/host/ground'
import { inTempFolder } from '@/host/media'
import { openRoot, projectManager } from '@/host/projects'
import { duzGet } from '../ask'

/** What the editing backend says of one of its projects. */
interface DuzProjectDetail {
  name?: string | null
  external_id?: string | null
  instruction?: string | null
  recipe?: DuzRecipe | null
  output_url?: string | null
  latest_job?: { id?: string | number } | null
}

export interface Import {
  request: MaterializeRequest
  detail: DuzProjectDetail
  /** Of the project and its folder. */
  name: string
  renderJobId: string | number | null
  warnings: string[]
  tell(phase: MaterializeProgress['phase'], message: string): void
  /** Loads a file to a folder that goes when the import ends. */
  download(url: string, fileName: string): Promise<string>
}

/** A server that sends nothing for so long is gone. */
const SILENCE_MS = 60_000

export const originOf = (
  { request, detail, renderJobId, warnings }: Import,
  mode: DuzOrigin['mode'],
  sourceFiles: DuzOrigin['source_file_by_media_id'] = {},
): DuzOrigin => ({
  schema: 1,
  duz_project_id: String(request.duzProjectId),
  duz_external_id: detail.external_id ?? null,
  render_job_id: renderJobId,
  auto_edit_job_id: request.autoEditJobId ?? null,
  instruction: detail.instruction ?? null,
  mode,
  materialized_at: new Date().toISOString(),
  source_file_by_media_id: sourceFiles,
  warnings: [...warnings],
})

/** Gives a finished folder its place among the projects, and its picture. */
export async function settle(work: Import, folder: string): Promise<string> {
  const settled = await projectManager.settleProject(folder)
  if (!settled.success) throw new Error(settled.error)
  work.tell('cover', 'Vorschaubild wird erstellt…')
  await writeProjectCover(settled.projectPath)
  return settled.projectPath
}

/** A folder name that nothing in the projects root has. */
async function resolveUniqueProjectName(desired: unknown, duzProjectId: string): Promise<string> {
  const root = await openRoot()
  const isTaken = (name: string) => pathExists(join(root, name))
  return findFreeName(sanitizeName(desired), isTaken, { lastResort: duzProjectId.slice(0, 8) })
}

/** Asks what there is and hands it to the work; whatever that loads is gone afterwards. */
export async function withImport<T>(
  request: MaterializeRequest,
  warnings: string[],
  tell: (progress: Omit<MaterializeProgress, 'requestId' | 'duzProjectId'>) => void,
  work: (job: Import) => Promise<T>,
): Promise<T> {
  tell({ phase: 'resolving', message: 'KI-Projekt wird gelesen…' })
  const id = encodeURIComponent(request.duzProjectId)
  const detail = await duzGet<DuzProjectDetail>(`/v1/dashboard/projects/${id}`)
  const wished = request.name || detail.name || detail.external_id
  const onProgress = ({ received, total }: Received) => tell({ phase: 'download', received, total })
  return inTempFolder('duz', async (loaded) =>
    work({
      request,
      detail,
      name: await resolveUniqueProjectName(wished, request.duzProjectId),
      renderJobId: request.renderJobId ?? detail.latest_job?.id ?? null,
      warnings,
      tell: (phase, message) => tell({ phase, message }),
      async download(url, fileName) {
        const path = join(loaded, fileName)
        await streamDownload(url, path, { onProgress, silence: SILENCE_MS })
        return path
      },
    }),
  )
}
