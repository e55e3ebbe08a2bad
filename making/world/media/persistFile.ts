import { toLocalMediaUrl, withSlashes } from '@/common/media'
import type { MediaKind } from '@/common/project'
import { desktop } from '@/host/bridge'
import type { PersistedMedium } from './persistBlob'

const FOLDERS: Record<MediaKind, string> = { video: 'video', audio: 'audio', image: 'images' }

/** Lists a file that lies in the project already among its media. */
export async function registerFile(
  projectPath: string,
  filePath: string,
  kind: MediaKind,
  source = 'ai-generated',
): Promise<PersistedMedium> {
  const imported = await desktop().assetAPI.import(projectPath, filePath, 'link', { type: kind, source })
  if (!imported.success || !imported.uuid)
    throw new Error((!imported.success && imported.error) || 'Import fehlgeschlagen')
  const path = `${withSlashes(projectPath)}/${imported.metadata.local_path}`
  return { id: imported.uuid, path, url: toLocalMediaUrl(path)! }
}

/** Copies a file into the project, whatever its size, and lists it there. */
export async function persistFileToProject(
  projectPath: string,
  filePath: string,
  kind: MediaKind,
  source = 'ai-generated',
): Promise<PersistedMedium> {
  const { fs } = desktop()
  const folder = withSlashes(projectPath)
  const extension = /\.\w+$/.exec(filePath)?.[0] ?? ''
  const name = `${source.replaceAll('-', '_')}_${Date.now()}_${Math.random().toString(36).slice(2, 8)}${extension}`
  const copied = await fs.copyFile(filePath, `${folder}/assets/media/${FOLDERS[kind]}/${name}`)
  if (!copied.success) throw new Error(copied.error || 'Kopieren fehlgeschlagen')
  return registerFile(projectPath, copied.path, kind, source)
}
