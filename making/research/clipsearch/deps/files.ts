import { toLocalMediaUrl, withSlashes } from '@/common/media'
import type { MediaKind } from '@/common/project'
import { desktop, type Section } from '@/host/bridge'
import { persistFileToProject } from '@/making/world/media'

/** Cuts a silent piece of a film and keeps it in the project. */
export async function cutSection(projectPath: string, file: string, stretch: Section) {
  const { ffmpegEncodeAPI, fs } = desktop()
  const cut = await ffmpegEncodeAPI.extractVideoClip(file, { ...stretch })
  if (!cut.success || !cut.path) throw new Error((!cut.success && cut.error) || 'could not cut the clip')
  try {
    const saved = await persistFileToProject(projectPath, cut.path, 'video', 'web')
    return { ...saved, duration: stretch.endS - stretch.startS }
  } finally {
    await fs.deleteTemp(cut.path).catch(() => {})
  }
}

export async function importFile(projectPath: string, file: string, type: MediaKind) {
  const answer = await desktop().assetAPI.import(projectPath, file, 'copy', { type, source: 'web' })
  if (!answer.success || !answer.uuid)
    throw new Error((!answer.success && answer.error) || 'Import fehlgeschlagen')
  const { local_path, width, height, duration } = answer.metadata
  const path = `${withSlashes(projectPath)}/${local_path}`
  return { id: answer.uuid, path, url: toLocalMediaUrl(path), width, height, duration: duration ?? 0 }
}
