import { toLocalMediaUrl, withSlashes } from '@/common/media'
import type { MediaKind } from '@/common/project'
import { desktop, type Section } from '@/host/bridge'
import { persistSection } from '@/making/world/media'

/** Cuts a silent piece of a film and keeps it in the project. */
export async function cutSection(projectPath: string, file: string, stretch: Section) {
  const { startS, endS } = stretch
  const saved = await persistSection(projectPath, file, { startS, endS }, 'web')
  return { ...saved, duration: endS - startS }
}

export async function importFile(projectPath: string, file: string, type: MediaKind) {
  const answer = await desktop().assetAPI.import(projectPath, file, 'copy', { type, source: 'web' })
  if (!answer.success || !answer.uuid)
    throw new Error((!answer.success && answer.error) || 'Import fehlgeschlagen')
  const { local_path, width, height, duration } = answer.metadata
  const path = `${withSlashes(projectPath)}/${local_path}`
  return { id: answer.uuid, path, url: toLocalMediaUrl(path), width, height, duration: duration ?? 0 }
}
