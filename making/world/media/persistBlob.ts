import { withSlashes } from '@/common/media'
import type { MediaKind } from '@/common/project'
import { FOLDERS, registerFile } from './persistFile'

const EXTENSIONS: Record<string, string> = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/webp': '.webp',
  'image/gif': '.gif',
  'video/mp4': '.mp4',
  'video/webm': '.webm',
  'audio/wav': '.wav',
  'audio/mpeg': '.mp3',
  'audio/mp3': '.mp3',
  'audio/ogg': '.ogg',
  'audio/flac': '.flac',
  'audio/x-flac': '.flac',
}
const BY_KIND: Record<MediaKind, string> = { image: '.png', video: '.mp4', audio: '.wav' }

/** Writes a medium that only the page has into the project. Null when that fails: the page's copy is still there. */
export async function persistBlobToProjectPath(
  projectPath: string | null,
  blobAddress: string,
  kind: MediaKind,
  source = 'ai-generated',
) {
  const api = globalThis.desktopApi
  if (!api || !projectPath) return null
  try {
    const blob = await (await fetch(blobAddress)).blob()
    const extension = EXTENSIONS[blob.type.split(';')[0]!] ?? BY_KIND[kind] ?? '.bin'
    const name = `${source.split('-')[0]}_${Date.now()}_${Math.random().toString(36).slice(2, 11)}${extension}`
    const path = `${withSlashes(projectPath)}/assets/media/${FOLDERS[kind]}/${name}`
    const written = await api.fs.writeFile(path, await blob.arrayBuffer())
    if (!written.success) throw new Error(`fs:writeFile failed: ${written.error}`)
    return await registerFile(projectPath, path, kind, source)
  } catch (error) {
    const message = error instanceof Error ? error.message : error
    console.warn('[Media] Failed to persist blob to project, using blob URL fallback:', message)
    return null
  }
}
