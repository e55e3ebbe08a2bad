import { appendFile, lstat, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { getGraphicExportMeta } from '@/common/graphics'
import {
  mendTimeline,
  type ProjectManifest,
  refusalOf,
  type TimelineFile,
  type TimelineState,
} from '@/common/project'
import type { Failure } from '@/common/results'
import {
  createKeyedQueue,
  ensureFolder,
  failed,
  isOwnPlace,
  jsonText,
  pathExists,
  readJsonFile,
  readTextFile,
  writeFileWithRetry,
} from '@/host/ground'
import { validatePath } from '@/host/paths'
import { HISTORY, ownPlace } from '../disk/layout'
import { takeInRecords } from '../disk/takeIn'
import { changeManifest, loadManifest } from '../manifest/manifestFile'
import { coverJournal, journalWrites, known } from './journal'
import { relocate } from './relocate'
import { filmSeconds, toTimelineFile } from './timelineRecord'

export { computeTracksDuration, formatDurationLabel } from '@/common/project'

type SaveAnswer = { success: true; savedAt: string; keptOther?: string } | Failure

const MAX_SNAPSHOTS = 50

/** The last state but one, as it lies beside the timeline. */
const BACKUP = 'backup'
/** The timeline as far as it can be read. */
const REMAINS = 'remains'

/** Lists of projects show the format that the film or the graphic has now. */
function formatOf(timeline: TimelineFile): Partial<Pick<ProjectManifest, 'resolution' | 'fps'>> {
  const drawn = getGraphicExportMeta(timeline.editorExtensions?.graphicDocument)
  const { width, height } = drawn ?? timeline.canvasSettings ?? {}
  const fps = drawn?.fpsValue ?? timeline.fps
  return { ...(width && height && { resolution: { width, height } }), ...(fps && { fps }) }
}

/** Timelines that this process has read or written as a whole, by what tells whether they are still the same. */
const usable = new Map<string, string>()

const signOf = (path: string) =>
  stat(path).then(
    ({ ino, size, mtimeMs }) => `${ino}:${size}:${mtimeMs}`,
    () => '',
  )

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
    const path = version ? await versionPath(project, version) : await activePath(project)
    log('LOAD PATH:', path)
    if (!version) usable.delete(path)
    const sign = await signOf(path)
    const { timeline: saved, losses, isWhole } = await readTimeline(path)
    if (!version && !known.has(project)) known.set(project, { sign, savedAt: saved.saved_at })
    // What is missing is for the user to decide: the next save would make it final.
    if (!version && losses) throw new Error(`In der Timeline ist nicht alles lesbar: ${losses}.`)
    if (!version && isWhole) usable.set(path, sign)
    const timeline = await relocate(saved, project)
    const clips = timeline.tracks.reduce((sum, track) => sum + track.clips.length, 0)
    log(`Successfully loaded timeline, ${timeline.tracks.length} tracks, ${clips} clips`)
    return { success: true, timeline }
  } catch (error) {
    logError('Error loading timeline:', error)
    // Perhaps only for a moment: what stands there must not go with whatever takes its place.
    if (!version && !known.has(project)) known.set(project, { sign: '', savedAt: '' })
    return failed(error)
  }
}

export function saveTimeline(
  projectPath: string,
  state: TimelineState,
  createHistory = true,
): Promise<SaveAnswer> {
  const project = resolve(projectPath)
  const journaled = journalWrites(project)
  return saves.enqueue(project, async () => {
    try {
      if (!state || typeof state !== 'object') throw new Error('No timeline state to save')
      await takeInRecords(project)
      const path = await activePath(project)
      const timeline = toTimelineFile(state, new Date().toISOString())
      const text = jsonText(timeline)
      const backup = { writeBackup: createHistory }
      await ensureFolder(dirname(path))
      const sign = await signOf(path)
      // A computer that slept may have missed that another one went on with the project.
      const last = known.get(project)
      const keptOther = last && last.sign !== sign ? await keepState(project, path, last.savedAt) : undefined
      await writeFileWithRetry(path, text, undefined, {
        ...backup,
        isDamaged: usable.get(path) !== sign && !(await isUsable(path)),
      })
      const written = await signOf(path)
      usable.set(path, written)
      known.set(project, { sign: written, savedAt: timeline.saved_at })
      // At once: whoever is killed from here on is not offered less than was saved.
      await coverJournal(project, journaled).catch((error) => logError('Journal not removed:', error))
      if (createHistory) await createSnapshot(project, text)
      // Read anew: a title may have arrived while the timeline was written.
      await changeManifest(
        project,
        (manifest) => ({
          ...manifest,
          ...formatOf(timeline),
          last_saved_at: timeline.saved_at,
          duration: filmSeconds(timeline),
        }),
        backup,
      )
      log('Saved', path)
      return { success: true, savedAt: timeline.saved_at, keptOther }
    } catch (error) {
      logError('Error saving timeline:', error)
      return failed(error)
    }
  })
}

/** A save that leaves a line in the project's logs. */
export async function autoSave(projectPath: string, state: TimelineState): Promise<SaveAnswer> {
  const answer = await saveTimeline(projectPath, state, true)
  const [name, text] = answer.success
    ? ['autosave', 'Auto-save successful']
    : ['errors', `Auto-save failed: ${answer.error}`]
  await addLine(projectPath, `logs/${name}.log`, text).catch((error) =>
    logError('No line in the logs:', error),
  )
  return answer
}

async function addLine(projectPath: string, log: string, text: string) {
  const path = join(projectPath, log)
  const found = await lstat(path).catch(() => null)
  // Behind a link, or by a second name, it would be added to a file of the user's.
  if ((found && (!found.isFile() || found.nlink > 1)) || !(await isOwnPlace(path, projectPath))) return
  await appendFile(path, `${new Date().toISOString()} - ${text}\n`)
}

const snapshotName = (time: number) => `timeline_${new Date(time).toISOString().replace(/[:.]/g, '-')}.json`

/** Later than all that are there: a clock that was ahead for a while would have new states taken for the oldest. */
async function nextSnapshotName(project: string): Promise<string> {
  const [newest = ''] = await snapshotsOf(project).catch(() => [])
  const [, day, h, m, s, ms] = /^timeline_([\d-]{10})T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z\.json$/.exec(newest) ?? []
  return snapshotName(Math.max(Date.now(), (Date.parse(`${day}T${h}:${m}:${s}.${ms}Z`) || 0) + 1))
}

async function createSnapshot(project: string, text: string): Promise<string | undefined> {
  try {
    const filename = await nextSnapshotName(project)
    await writeFileWithRetry(join(project, HISTORY, filename), text, undefined, { writeBackup: false })
    await cleanupHistory(project)
    return filename
  } catch (error) {
    logError('Error creating snapshot:', error)
  }
}

/** Newest first. */
const snapshotsOf = async (projectPath: string) =>
  (await readdir(join(projectPath, HISTORY)))
    .filter((name) => /^timeline_.*\.json$/.test(name))
    .sort()
    .reverse()

/** Keeps the newest snapshots. States that pages keep in the same folder under names of their own stay. */
async function cleanupHistory(projectPath: string) {
  try {
    if (!(await isOwnPlace(join(projectPath, HISTORY, BACKUP), projectPath))) return
    for (const name of (await snapshotsOf(projectPath)).slice(MAX_SNAPSHOTS)) {
      await rm(join(projectPath, HISTORY, name))
      log(`Deleted old history: ${name}`)
    }
  } catch (error) {
    logError('Error cleaning history:', error)
  }
}

async function readTimeline(
  path: string,
): Promise<{ timeline: TimelineFile; losses: string; isWhole: boolean }> {
  const saved = await readJsonFile(await checked(path)).catch(inWords)
  const refusal = refusalOf(saved)
  if (refusal) throw new Error(refusal)
  const mended = mendTimeline(saved)
  if (!mended) throw new Error('In dieser Datei steht keine Timeline.')
  const losses = Object.entries(mended.losses).map(([name, count]) => `${name} (${count}×)`)
  return { timeline: mended.timeline, losses: losses.join(', '), isWhole: mended.isWhole }
}

const checked = (path: string): Promise<string> =>
  validatePath(path).catch(() => {
    throw new Error('Statt der Timeline liegt dort eine Verknüpfung, die aus dem Projekt hinausführt.')
  })

function inWords(error: unknown): never {
  throw error instanceof SyntaxError
    ? new Error('Die Datei der Timeline ist abgeschnitten oder überschrieben.')
    : error
}

async function isUsable(path: string): Promise<boolean> {
  if (!(await pathExists(path))) return true
  return (await readTimeline(path).catch(() => null))?.isWhole ?? false
}

async function versionPath(project: string, version: unknown): Promise<string> {
  if (version === REMAINS) return activePath(project)
  if (version === BACKUP) return `${await activePath(project)}.bak`
  if (typeof version !== 'string' || /\.\.|[/\\]/.test(version)) throw new Error('Invalid version parameter')
  return join(project, HISTORY, `${version}.json`)
}

const activePath = async (project: string) => ownPlace(project, (await loadManifest(project)).active_timeline)

/** Autosaves leave no history: what they wrote last becomes a state that one can return to. */
export function keepLastState(projectPath: string, unlessOf?: string): Promise<string | undefined> {
  const project = resolve(projectPath)
  return saves
    .enqueue(project, async () => keepState(project, await activePath(project), unlessOf))
    .catch(notKept)
}

/** Whoever opens a project sees what others have saved: the next save gives up nothing of theirs. */
export const seeAnew = (projectPath: string) => known.delete(resolve(projectPath))

const notKept = (error: unknown) => void logError('The last state could not be kept:', error)

/** Answers the name that the state has among the project's versions. */
async function keepState(project: string, path: string, unlessOf?: string): Promise<string | undefined> {
  try {
    const { timeline, losses } = await readTimeline(path)
    // Some disks round the times of their files later on.
    if (unlessOf !== undefined && timeline.saved_at === unlessOf) return
    // A new project's file, which nobody has saved yet, has nothing but its tracks.
    if (losses || !timeline.editorExtensions) return
    const text = await readTextFile(path)
    const [newest] = await snapshotsOf(project)
    const kept = newest && (await readTextFile(join(project, HISTORY, newest)).catch(() => null))
    return (kept === text ? newest : await createSnapshot(project, text))?.replace(/\.json$/, '')
  } catch (error) {
    return notKept(error)
  }
}
