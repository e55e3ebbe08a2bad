import { isRecord } from '@/common/basics'
import type { TimelineFile } from '../timelineFile'
import type { Losses } from './shape'
import { timelineShape } from './timelineShape'

export interface MendedTimeline {
  /** The record itself when all of it is sound. */
  timeline: TimelineFile
  /** Clips, tracks and media that nothing could be made of. */
  losses: Losses
}

/** A saved timeline that nothing stumbles over, whoever wrote the file; null for what is no timeline. */
export function mendTimeline(saved: unknown): MendedTimeline | null {
  const losses: Losses = {}
  // A new project's file can lack its tracks.
  const isNew =
    isRecord(saved) && saved.tracks === undefined && (saved.saved_at || Array.isArray(saved.media))
  const file = isNew ? { ...saved, tracks: [] } : saved
  const timeline = timelineShape(file, losses)
  return timeline ? { timeline: timeline as TimelineFile, losses } : null
}
