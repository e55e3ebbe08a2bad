import { CONTENT_FIELDS, type EditorState, type MediaItem } from '@/common/project'

/** How files come into a project is no step of work, and yet somebody has decided it. */
const WORK_FIELDS = [...CONTENT_FIELDS.filter((field) => field !== 'media'), 'ingestSettings' as const]

/** Thumbnails arrive after a project has opened and are not saved. */
const isSameItem = (a: MediaItem, b: MediaItem | undefined) =>
  a === b ||
  (b !== undefined &&
    [...new Set([...Object.keys(a), ...Object.keys(b)])].every(
      (key) => key === 'thumbnail' || a[key as keyof MediaItem] === b[key as keyof MediaItem],
    ))

const isSamePool = (a: MediaItem[], b: MediaItem[]) =>
  a === b || (a.length === b.length && a.every((item, index) => isSameItem(item, b[index])))

export const hasSameContent = (a: EditorState, b: EditorState) =>
  a === b || (WORK_FIELDS.every((key) => a[key] === b[key]) && isSamePool(a.media, b.media))
