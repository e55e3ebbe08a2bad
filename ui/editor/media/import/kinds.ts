/*
 * Sorts a file by its name into one of six kinds and weighs its bytes against the limits of that
 * kind. The kind has to be known first, because the limits are looked up by it.
 */
import { CLIP_FILES, mediaKindOf } from '@/common/media'

export type ImportKind = 'video' | 'audio' | 'image' | 'psd' | '3dModel' | 'template'

const MIB = 1024 ** 2
const GIB = 1024 ** 3

const KIND_BY_EXTENSION: readonly [ImportKind, readonly string[]][] = [
  ['template', ['mogrt']],
  ['psd', ['psd']],
  ['3dModel', CLIP_FILES.models],
]

/** From these sizes on a file gets a word of warning or is refused. */
export const IMPORT_SIZE_LIMITS: Readonly<Partial<Record<ImportKind, { warn: number; rejected: number }>>> = {
  video: { warn: 2 * GIB, rejected: 16 * GIB },
  image: { warn: 50 * MIB, rejected: 500 * MIB },
  audio: { warn: 300 * MIB, rejected: 2 * GIB },
}

/**
 * The extension decides before the type: layers.psd that comes as video/mp4 is a psd. The type
 * counts when the name tells nothing, and what neither of them settles is taken for an image.
 */
export function importKindOf({ name, type = '' }: { name: string; type?: string }): ImportKind {
  const extension = name.toLowerCase().split('.').pop() ?? ''
  const special = KIND_BY_EXTENSION.find(([, extensions]) => extensions.includes(extension))
  if (special) return special[0]
  const known = mediaKindOf(name)
  if (known) return known
  return type.startsWith('video') ? 'video' : type.startsWith('audio') ? 'audio' : 'image'
}

export function importSizeClass(kind: ImportKind, bytes: number) {
  const limits = IMPORT_SIZE_LIMITS[kind]
  // Kinds without limits, such as psd, and a size of 0 pass as ok.
  if (!limits || !bytes) return 'ok'
  if (bytes >= limits.rejected) return 'rejected'
  return bytes >= limits.warn ? 'warn' : 'ok'
}

export function formatImportSize(bytes: number): string {
  if (bytes >= GIB) return `${(bytes / GIB).toFixed(1)} GB`
  return bytes >= MIB ? `${Math.round(bytes / MIB)} MB` : `${Math.round(bytes / 1024)} KB`
}
