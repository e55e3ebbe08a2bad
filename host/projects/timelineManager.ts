/*
 * Reads and writes a project's timeline as JSON and keeps earlier states as snapshots beside it.
 * The manifest names the active file, so a load or save reads the manifest first. A save then
 * writes the timeline, the snapshot if one is wanted, and the manifest, in that order. Saves of
 * one project wait for each other in a shared queue, while loads read without it. Errors from
 * loading, saving and cleaning up come back as `Failure` answers.
 */
import { appendFile, readdir, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { ProjectManifest, TimelineFile, TimelineState } from '@/common/project'
import type { Failure } from '@/common/results'
import { createKeyedQueue, failed, jsonText, readJsonFile, writeFileWithRetry } from '@/host/ground'
import { loadIndex } from './assetIndex'
import { HISTORY } from './layout'
import { changeManifest, readManifest } from './manifestFile'
import { relocate } from './relocate'
import { toTimelineFile } from './timelineRecord'

export { computeTracksDuration, formatDurationLabel } from '@/common/project'

export type SaveAnswer = { success: true; savedAt: string } | Failure

const MAX_SNAPSHOTS = 50

const log = (text: string, ...values: unknown[]) => console.log(`[TimelineManager] ${text}`, ...values)
const logError = (text: string, error: unknown) => console.error(`[TimelineManager] ${text}`, error)

/** Saves of one project run in the order they were asked for, so the newest state always wins. */
const saves = createKeyedQueue()

export async function loadTimeline(
  projectPath: string,
  version?: string | null,
): Promise<{ success: true; timeline: TimelineFile } | Failure> {
  const project = resolve(projectPath)
  try {
    // An empty `version` counts as none and opens the active timeline; otherwise it is a
    // snapshot's file name without `.json`.
    const path = version ? snapshotPath(project, version) : activePath(project, await readManifest(project))
    log('LOAD PATH:', path)
    const saved = await readJsonFile<TimelineFile>(path)
    // An index that cannot be loaded does not stop the load: the timeline is then answered just as
    // it was read.
    const index = await loadIndex(project).catch(() => null)
    const timeline = index ? relocate(saved, index, project) : saved
    // The type is only asserted for what was parsed, so missing tracks or clips count as 0 here.
    const clips = timeline.tracks?.reduce((sum, track) => sum + (track.clips?.length ?? 0), 0) ?? 0
    log(`Successfully loaded timeline, ${timeline.tracks?.length ?? 0} tracks, ${clips} clips`)
    return { success: true, timeline }
  } catch (error) {
    logError('Error loading timeline:', error)
    return failed(error)
  }
}

export function saveTimeline(
  projectPath: string,
  state: TimelineState,
  createHistory = true,
): Promise<SaveAnswer> {
  // The resolved path is the key of the queue, so a relative and an absolute spelling of one
  // folder wait for each other.
  const project = resolve(projectPath)
  return saves.enqueue(project, async () => {
    try {
      // `typeof null` is 'object' too, hence the first check; nothing has been written when this
      // throws.
      if (!state || typeof state !== 'object') throw new Error('No timeline state to save')
      // Read inside the queued task, so the path is the one that the manifest names when the
      // save's turn comes.
      const path = activePath(project, await readManifest(project))
      const timeline = toTimelineFile(state, new Date().toISOString())
      const text = jsonText(timeline)
      const backup = { writeBackup: createHistory }
      // If this throws, neither snapshot nor manifest is touched, and `last_saved_at` keeps naming
      // the save before.
      await writeFileWithRetry(path, text, undefined, backup)
      // A failing snapshot is only logged, so the save still counts as successful.
      if (createHistory) await createSnapshot(project, text)
      // Read anew: a title may have arrived while the timeline was written.
      await changeManifest(
        project,
        (manifest) => ({ ...manifest, last_saved_at: timeline.saved_at, duration: timeline.duration }),
        backup,
      )
      log('Saved', path)
      return { success: true, savedAt: timeline.saved_at }
    } catch (error) {
      logError('Error saving timeline:', error)
      return failed(error)
    }
  })
}

/** A save that leaves a line in the project's logs. */
export async function autoSave(projectPath: string, state: TimelineState): Promise<SaveAnswer> {
  const line = (text: string) => `${new Date().toISOString()} - ${text}\n`
  try {
    const answer = await saveTimeline(projectPath, state, true)
    if (answer.success) await appendFile(join(projectPath, 'logs/autosave.log'), line('Auto-save successful'))
    return answer
  } catch (error) {
    logError('Error during auto-save:', error)
    await appendFile(join(projectPath, 'logs/errors.log'), line(`Auto-save failed: ${failed(error).error}`))
    return failed(error)
  }
}

async function createSnapshot(project: string, text: string) {
  // Colons cannot stand in Windows file names: 10:20:30.456Z becomes 10-20-30-456Z. The parts have
  // fixed widths, so sorting by name sorts by time.
  const filename = `timeline_${new Date().toISOString().replace(/[:.]/g, '-')}.json`
  try {
    await writeFileWithRetry(join(project, HISTORY, filename), text, undefined, { writeBackup: false })
    await cleanupHistory(project)
  } catch (error) {
    logError('Error creating snapshot:', error)
  }
}

/** Keeps the newest snapshots. States that pages keep in the same folder under names of their own stay. */
export async function cleanupHistory(
  projectPath: string,
  keep = MAX_SNAPSHOTS,
): Promise<{ success: true; deleted: number } | Failure> {
  try {
    const folder = join(projectPath, HISTORY)
    const snapshots = (await readdir(folder)).filter((name) => /^timeline_.*\.json$/.test(name))
    // Newest first, so the slice holds the oldest: of 53 snapshots with `keep` at 50, the last
    // three go. With 50 or fewer it is empty.
    const old = snapshots.sort().reverse().slice(keep)
    // The first file that cannot be removed ends the loop; those before it stay deleted.
    for (const name of old) {
      await rm(join(folder, name))
      log(`Deleted old history: ${name}`)
    }
    return { success: true, deleted: old.length }
  } catch (error) {
    logError('Error cleaning history:', error)
    return failed(error)
  }
}

function snapshotPath(project: string, version: unknown): string {
  // Without separators or `..`, the name can only stand for an entry directly in the history
  // folder.
  if (typeof version !== 'string' || /\.\.|[/\\]/.test(version)) throw new Error('Invalid version parameter')
  return join(project, HISTORY, `${version}.json`)
}

/**
 * Subfolders are allowed, but any `..` is refused, even within a name such as `a..b.json`. The
 * callers turn the error into their `Failure` answer.
 */
function activePath(project: string, { active_timeline: active }: ProjectManifest): string {
  if (!active || typeof active !== 'string' || active.includes('..'))
    throw new Error(`Invalid or missing active_timeline in manifest`)
  return join(project, active)
}
