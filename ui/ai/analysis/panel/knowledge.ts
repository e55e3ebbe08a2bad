/*
 * Turns an analysis record into a summary, cut times and transcript for the assistant, and writes
 * them into the medium's metadata in the project on disk.
 */
import type { Vdm2Record } from '@/common/analysis'
import { applyActionsToProjectOnDisk } from '@/making/world/projects'
import { findingsOf } from './findings'

/** What the assistant reads of an analysis when somebody asks it about a medium. */
export function knowledgeOf(record: Vdm2Record) {
  const { shots, asr } = record.stages ?? {}
  // Starts at 0 are falsy and dropped like missing ones: shots from 0 and 20 give [20].
  return {
    summary: findingsOf(record)
      .map(([name, text]) => `${name}: ${text}`)
      .join('\n'),
    sceneTimes: shots?.shots?.flatMap(({ start_s }) => start_s || []) ?? [],
    transcriptSegments: asr?.segments?.map(({ start, end, text }) => ({ start, end, text })) ?? [],
  }
}

export const noteFindings = (projectPath: string, mediaId: string, record: Vdm2Record) =>
  applyActionsToProjectOnDisk({
    projectPath,
    actions: [
      { type: 'UPDATE_MEDIA_METADATA', payload: { mediaId, metadata: { vdm2: knowledgeOf(record) } } },
    ],
  })
