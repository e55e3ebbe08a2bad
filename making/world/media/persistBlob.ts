import { LARGEST_MESSAGE } from '@/common/largestMessage'
import { contentTypeOf, FILE_TYPES } from '@/common/media'
import type { MediaKind } from '@/common/project'
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { newPlace, registerFile } from './persistFile'

/** Some servers have names of their own. */
const ALSO: Readonly<Record<string, string>> = { 'audio/mp3': 'audio/mpeg', 'audio/x-flac': 'audio/flac' }
const BY_KIND: Record<MediaKind, string> = { image: '.png', video: '.mp4', audio: '.wav' }

/** The extension of a file of which only its type is known, with the dot. */
export function extensionFor(type: string, kind: MediaKind): string {
  const plain = type.split(';')[0]!
  return Object.keys(FILE_TYPES).find((one) => contentTypeOf(one) === (ALSO[plain] ?? plain)) ?? BY_KIND[kind]
}

/** Of a song for a whole match, the host takes no more at once. */
const PIECE_BYTES = LARGEST_MESSAGE / 4

/** Writes a file that only the page has into the project, and says where. */
export async function writeIntoProject(projectPath: string, blob: Blob, kind: MediaKind, name: string) {
  const path = newPlace(projectPath, kind, name, extensionFor(blob.type, kind))
  for (let from = 0; from === 0 || from < blob.size; from += PIECE_BYTES) {
    const piece = await blob.slice(from, from + PIECE_BYTES).arrayBuffer()
    orThrow(await desktop().fs.writeFile(path, piece, from > 0))
  }
  return path
}

/** Keeps a medium that only the page has in the project. */
export async function saveFile(projectPath: string, file: Blob, kind: MediaKind, source = 'ai-generated') {
  const path = await writeIntoProject(projectPath, file, kind, source.split('-')[0]!)
  return registerFile(projectPath, path, kind, source)
}

/** The same where the page's copy will do, too: null when it fails. */
export async function persistBlobToProjectPath(
  projectPath: string | null,
  file: Blob,
  kind: MediaKind,
  source?: string,
) {
  if (!globalThis.desktopApi || !projectPath) return null
  return saveFile(projectPath, file, kind, source).catch((error) => {
    console.warn('[Media] Failed to persist blob to project, using blob URL fallback:', error)
    return null
  })
}
