import { isRecord } from '@/common/basics'
import { migrated } from '../migrations'
import type { TimelineFile } from '../timelineFile'
import { withoutDrawn } from './drawn'
import { withoutFlood } from './nested'
import type { Report } from './shape'
import { timelineShape } from './timelineShape'

interface MendedTimeline extends Report {
  /** The record itself when nothing at all had to be changed. */
  timeline: TimelineFile
}

/** Whether all of a project can be used as it is; only fields of the saved file are looked at. */
export function isWhole(content: object): boolean {
  const report: Report = { losses: {}, isWhole: true }
  const file = { tracks: [], ...withoutDrawn(content, report) }
  return Boolean(timelineShape({ ...file, editorExtensions: file }, report)) && report.isWhole
}

/** A saved timeline that nothing stumbles over, whoever wrote the file; null for what is no timeline. */
export function mendTimeline(saved: unknown): MendedTimeline | null {
  const report: Report = { losses: {}, isWhole: true }
  const known = migrated(saved)
  // A new project's file can lack its tracks.
  const isNew =
    isRecord(known) && known.tracks === undefined && (known.saved_at || Array.isArray(known.media))
  const file = isNew ? { ...known, tracks: [] } : known
  const timeline = timelineShape(withoutDrawn(file, report), report)
  return timeline ? { timeline: withoutFlood(timeline as TimelineFile, report), ...report } : null
}
