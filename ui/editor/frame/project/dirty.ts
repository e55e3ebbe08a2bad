import type { EditorState } from '@/common/project'

/** What a person would miss; where they looked last is saved along, but is no reason to save. */
const CONTENT_KEYS = [
  'projectName',
  'fps',
  'media',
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

export const hasSameContent = (a: EditorState, b: EditorState) =>
  a === b || CONTENT_KEYS.every((key) => a[key] === b[key])
