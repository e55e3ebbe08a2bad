import { mayFail } from '@/common/basics'
import { defaultTracks, loadProjectPayload, type ProjectManifest, type TimelineFile } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'

const CLOUD_PREFIX = 'cloud:'
const PENDING_CLOUD_LOAD = 'zq_pending_cloud_load'
const SNAPSHOTS_OFFERED = 10

type OpenedProject =
  | { kind: 'refused'; message: string }
  | { kind: 'opened'; path: string; manifest: ProjectManifest; timeline: TimelineFile; readOnly: boolean }
  | {
      kind: 'unreadable'
      path: string
      manifest: ProjectManifest
      error: string
      versions: TimelineVersion[]
    }

/** An earlier state that can stand in for a timeline that can't be read. */
export interface TimelineVersion {
  id: string
  label: string
}

const EMPTY_ID = 'empty'

export const isCloudPath = (path: string) => path.startsWith(CLOUD_PREFIX)

export async function openProject(
  api: DesktopApi,
  projectPath: string,
  /** Whether the user only wants to look at what somebody else works on. */
  asksToLook: (why: string) => Promise<boolean> = async () => false,
  options: { force?: boolean; keepsOwn?: boolean } = {},
): Promise<OpenedProject> {
  let opened = await api.projectAPI.open(projectPath, options)
  if (!opened.success && opened.locked && opened.lockInfo) {
    const { user, hostname } = opened.lockInfo
    const message = `Projekt ist bereits geöffnet von ${user} auf ${hostname}`
    if (!(await asksToLook(message))) return { kind: 'refused', message }
    opened = await api.projectAPI.open(projectPath, { readOnly: true })
  }
  if (!opened.success) {
    const message = opened.notFound ? opened.error : `Projekt konnte nicht geöffnet werden: ${opened.error}`
    return { kind: 'refused', message }
  }
  const { projectPath: path, manifest, readOnly = false } = opened
  const loaded = await api.timelineAPI.load(path)
  if (loaded.success) return { kind: 'opened', path, manifest, timeline: loaded.timeline, readOnly }
  console.warn('[EditorLayout] Failed to load timeline:', loaded.error)
  const versions = await listVersions(api, path)
  return { kind: 'unreadable', path, manifest, error: loaded.error, versions }
}

/** Names that the host knows beside those of its snapshots. */
const REMAINS: TimelineVersion = { id: 'remains', label: 'Was von der Timeline noch lesbar ist' }
/** Never newer than the newest snapshot, and there when those are gone. */
const BACKUP: TimelineVersion = { id: 'backup', label: 'Sicherungskopie der vorletzten Fassung' }

async function listVersions(api: DesktopApi, path: string): Promise<TimelineVersion[]> {
  const history = await api.fs.listDir(`${path}/timeline/history`)
  const snapshots = history.entries
    .map((name) => /^(timeline_(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z)\.json$/.exec(name))
    .filter((match) => match !== null)
    .sort((a, b) => b[1]!.localeCompare(a[1]!))
    .slice(0, SNAPSHOTS_OFFERED)
    .map(([, id, day, h, m, s, ms]) => ({
      id: id!,
      label: new Date(`${day}T${h}:${m}:${s}.${ms}Z`).toLocaleString('de-DE'),
    }))
  const all = [REMAINS, ...snapshots, BACKUP]
  const answers = await Promise.all(all.map(({ id }) => api.timelineAPI.load(path, id)))
  const readable = all.filter((_, i) => answers[i]!.success)
  return [...readable, { id: EMPTY_ID, label: 'Mit leerer Timeline weiterarbeiten (Medien bleiben)' }]
}

/** Media that were taken out of the pool stay for the clips that show them. Which those were, nobody can read now. */
async function bringMediaBack({ assetAPI }: DesktopApi, path: string) {
  const listed = await assetAPI.list(path)
  if (!listed.success) return listed
  for (const [uuid, { removed }] of Object.entries(listed.assets)) {
    const answer = removed && (await assetAPI.update(path, uuid, { removed: false }))
    if (answer && !answer.success) return answer
  }
  return null
}

/** A state in place of the timeline that can't be read. */
export async function loadVersion(
  api: DesktopApi,
  path: string,
  id: string,
): Promise<{ timeline: Partial<TimelineFile> } | { error: string }> {
  const answer =
    id === EMPTY_ID
      ? { success: true as const, timeline: { tracks: defaultTracks() } }
      : await api.timelineAPI.load(path, id)
  if (!answer.success) return { error: answer.error }
  const failure = await bringMediaBack(api, path)
  if (failure) return { error: failure.error }
  return { timeline: answer.timeline }
}

/** What the home page left for a project that only the cloud has. */
export function takeCloudProject() {
  const text = sessionStorage.getItem(PENDING_CLOUD_LOAD)
  if (!text) return null
  sessionStorage.removeItem(PENDING_CLOUD_LOAD)
  return mayFail('[EditorLayout] Failed to restore cloud project:', () => {
    const pending = JSON.parse(text)
    const timeline = pending.timelineJson ?? pending
    return {
      ...loadProjectPayload(timeline),
      projectDuration: timeline.projectDuration || timeline.duration || 0,
      projectName: pending.projectName || timeline.projectName || 'Cloud Project',
      fps: timeline.fps || 30,
    }
  })
}
