import { mkdir, rm } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { TimelineFile, TimelineState } from '@/common/project'
import type { UnsavedWork } from '@/host/bridge'
import { pathExists, readJsonFile, withFileAlone, writeFileWithRetry } from '@/host/ground'
import { ownPlace } from './layout'
import { loadManifest } from './manifestFile'
import { toTimelineFile } from './timelineRecord'

const pathOf = (projectPath: string) => ownPlace(projectPath, 'timeline/unsaved.json')

/** `UnsavedWork` as JSON, kept beside the timeline until that is saved; null when there is nothing unsaved any more. */
export function writeJournal(projectPath: string, text: string | null): Promise<void> {
  const path = pathOf(projectPath)
  return withFileAlone(path, async () => {
    if (!text) return rm(path, { force: true })
    // A project that was moved away must find its place free when it comes back.
    if (!(await pathExists(resolve(projectPath)))) return
    await mkdir(dirname(path), { recursive: true })
    await writeFileWithRetry(path, text, undefined, { writeBackup: false })
  })
}

/** What a process that was killed left; null for nothing, or for what can't be read. */
export async function readJournal(projectPath: string): Promise<UnsavedWork | null> {
  const journal = await readJsonFile<Partial<UnsavedWork>>(pathOf(projectPath)).catch(() => null)
  if (!Array.isArray(journal?.entries) || !Array.isArray(journal.timeline?.tracks)) return null
  return (await isSaved(projectPath, journal.timeline)) ? null : (journal as UnsavedWork)
}

/** What the user made, without where they looked and when. */
function workOf(timeline: TimelineFile) {
  const { saved_at, selectedClipId, selectedClipIds, zoom, scrollPosition, playheadPosition, ...work } =
    JSON.parse(JSON.stringify(timeline)) as TimelineFile
  return work
}

/** A process may end after it has saved and before its journal could go. */
async function isSaved(projectPath: string, timeline: TimelineState): Promise<boolean> {
  try {
    const { active_timeline } = await loadManifest(resolve(projectPath))
    const saved = await readJsonFile<TimelineFile>(ownPlace(projectPath, active_timeline))
    return saved !== null && isDeepStrictEqual(workOf(saved), workOf(toTimelineFile(timeline, '')))
  } catch {
    return false
  }
}
