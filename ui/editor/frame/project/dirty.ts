import type { EditorState, MediaItem } from '@/common/project'

/** What a person would miss; where they looked last is saved along, but is no reason to save. */
const CONTENT_KEYS = [
  'projectName',
  'fps',
  'tracks',
  'compositions',
  'markers',
  'trackControls',
  'loudnessTarget',
  'canvasSettings',
  'backgroundLayers',
  'linkedPairs',
  'mediaBins',
  'smartBins',
  'masterVolume',
  'projectNotes',
  'sourceMarks',
  'graphicDocument',
  'essentialGraphics',
  'masterTextStyles',
  'transcripts',
  'reviewComments',
  'timelineInPoint',
  'timelineOutPoint',
  'captionExportMode',
  'backgroundExportQueue',
] as const satisfies readonly (keyof EditorState)[]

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
  a === b || (CONTENT_KEYS.every((key) => a[key] === b[key]) && isSamePool(a.media, b.media))
