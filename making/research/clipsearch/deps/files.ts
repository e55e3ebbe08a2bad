/*
 * Brings media files into a project, marked as coming from the web, and returns the fields that a
 * caller needs to use them. A film piece gets its duration from the requested stretch, not from a
 * measurement of the saved file, while an imported file takes it from the asset's metadata.
 */
import { type MediaKind, mediaItemOfAsset } from '@/common/project'
import { orThrow } from '@/common/results'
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
  const { uuid, metadata } = orThrow(answer, 'Import fehlgeschlagen')
  const { width, height, duration, ...item } = mediaItemOfAsset(uuid, metadata, projectPath, undefined)
  return { id: uuid, path: item.path!, url: item.url!, width, height, duration }
}
