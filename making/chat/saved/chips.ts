/*
 * Turns a saved item into what a new message can start from: a row of chips for its videos, or one
 * example film. Both ways pick files by role, and both attach a mark with the item's id, kind and
 * name, by which later code can tell where a video came from. What has no usable video gives an
 * empty list or null, except a style, which gives one chip without a path.
 */
import type { SavedFile, SavedItem, SavedMark } from './types'

/** A saved item's video on its way into a message. */
export interface SavedItemChip {
  slot: 'reference' | 'target'
  /** Missing for a style, which has no video. */
  path: string | null
  fileName: string
  thumbnail: string | null
  saved: SavedMark
}

/**
 * Files with an empty path drop out here, so the numbering of a plan's videos does not count them.
 */
const withRole = ({ files }: SavedItem, role: SavedFile['role']) =>
  files.filter((file) => file.role === role && file.path)

const nameOf = ({ fileName, path }: SavedFile) => fileName || path.split(/[\\/]/).at(-1)!

export function chipsForItem(item: SavedItem): SavedItemChip[] {
  const { id, kind, name, thumbnail } = item
  const saved: SavedMark = { id, kind, name }
  // An empty array for a missing video lets callers spread or return the result without a check.
  const chip = (slot: SavedItemChip['slot'], file: SavedFile | undefined): SavedItemChip[] =>
    file ? [{ slot, path: file.path, fileName: nameOf(file), thumbnail, saved }] : []
  if (kind === 'editing_style') return [{ slot: 'reference', path: null, fileName: name, thumbnail, saved }]
  if (kind !== 'editing_plan')
    return chip(kind === 'reference_analysis' ? 'reference' : 'target', withRole(item, 'video')[0])
  // Filtering keeps the stored order, which `index` and `of` then record: two videos become 1 of 2
  // and 2 of 2.
  const targets = withRole(item, 'target_video')
  const example = withRole(item, 'reference_video')[0]
  return [
    ...chip('reference', example),
    ...targets.map(
      (file, index): SavedItemChip => ({
        slot: 'target',
        path: file.path,
        fileName: nameOf(file),
        thumbnail: null,
        saved: {
          id,
          kind: 'plan_target',
          name,
          index: index + 1,
          of: targets.length,
          ...(!example && { hasNoExample: true }),
        },
      }),
    ),
  ]
}

/** A saved analysis as the example of a film; null for what has none. */
export function savedReferenceFor(item: SavedItem) {
  const { id, kind, name, thumbnail } = item
  if (kind === 'editing_style') return null
  const file = withRole(item, kind === 'editing_plan' ? 'reference_video' : 'video')[0]
  if (!file) return null
  return {
    kind: 'video' as const,
    name: name || nameOf(file),
    sourcePath: file.path,
    sizeBytes: 0,
    mimeType: 'video/mp4',
    durationS: 0,
    thumbnailUrl: thumbnail,
    saved: { id, kind, name },
  }
}
