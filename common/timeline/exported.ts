import type { ExportTimelinePayload, MediaItem, TimelineClip } from '@/common/project'
import type { Timeline } from './types'

/** The clips of an exported film, also those within its compositions. */
export const exportedClips = ({ tracks, editorState }: ExportTimelinePayload): TimelineClip[] =>
  [{ tracks }, ...(editorState.compositions ?? [])].flatMap((one) => one.tracks.flatMap(({ clips }) => clips))

export const exportedTimeline = ({ tracks, media, editorState }: ExportTimelinePayload): Timeline => ({
  tracks,
  trackControls: editorState.trackControls,
  compositions: editorState.compositions,
  mediaById: new Map((media as MediaItem[]).map((item) => [item.id, item])),
})
