import type { ExportTimelinePayload, MediaItem } from '@/common/project'
import type { Timeline } from './types'

export const exportedTimeline = ({ tracks, media, editorState }: ExportTimelinePayload): Timeline => ({
  tracks,
  trackControls: editorState.trackControls,
  compositions: editorState.compositions,
  mediaById: new Map((media as MediaItem[]).map((item) => [item.id, item])),
})
