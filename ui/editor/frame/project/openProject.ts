import { loadProjectPayload, type ProjectManifest, type TimelineFile } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'

const CLOUD_PREFIX = 'cloud:'
const PENDING_CLOUD_LOAD = 'zq_pending_cloud_load'
const SNAPSHOTS_OFFERED = 10

type OpenedProject =
  | { kind: 'refused'; message: string }
  | { kind: 'opened'; path: string; manifest: ProjectManifest; timeline: TimelineFile }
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

const BACKUP_ID = 'backup'

export const isCloudPath = (path: string) => path.startsWith(CLOUD_PREFIX)

export async function openProject(api: DesktopApi, projectPath: string): Promise<OpenedProject> {
  const opened = await api.projectAPI.open(projectPath)
  if (!opened.success) {
    if (opened.locked && opened.lockInfo) {
      const { user, hostname } = opened.lockInfo
      return { kind: 'refused', message: `Projekt ist bereits geöffnet von ${user} auf ${hostname}` }
    }
    const message = opened.notFound ? opened.error : `Projekt konnte nicht geöffnet werden: ${opened.error}`
    return { kind: 'refused', message }
  }
  const { projectPath: path, manifest } = opened
  const loaded = await api.timelineAPI.load(path)
  if (loaded.success) return { kind: 'opened', path, manifest, timeline: loaded.timeline }
  console.warn('[EditorLayout] Failed to load timeline:', loaded.error)
  const versions = await listVersions(api, path, manifest)
  return { kind: 'unreadable', path, manifest, error: loaded.error, versions }
}

const backupPath = (path: string, { active_timeline }: ProjectManifest) => `${path}/${active_timeline}.bak`

async function listVersions(
  api: DesktopApi,
  path: string,
  manifest: ProjectManifest,
): Promise<TimelineVersion[]> {
  const [backup, history] = await Promise.all([
    api.fs.exists(backupPath(path, manifest)),
    api.fs.listDir(`${path}/timeline/history`),
  ])
  const snapshots = history.entries
    .map((name) => /^(timeline_(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z)\.json$/.exec(name))
    .filter((match) => match !== null)
    .sort((a, b) => b[1]!.localeCompare(a[1]!))
    .slice(0, SNAPSHOTS_OFFERED)
    .map(([, id, day, h, m, s, ms]) => ({
      id: id!,
      label: new Date(`${day}T${h}:${m}:${s}.${ms}Z`).toLocaleString('de-DE'),
    }))
  return [...(backup.exists ? [{ id: BACKUP_ID, label: 'Sicherungskopie' }] : []), ...snapshots]
}

export async function loadVersion(
  api: DesktopApi,
  path: string,
  manifest: ProjectManifest,
  id: string,
): Promise<{ timeline: TimelineFile } | { error: string }> {
  if (id !== BACKUP_ID) {
    const answer = await api.timelineAPI.load(path, id)
    return answer.success ? { timeline: answer.timeline } : { error: answer.error }
  }
  const file = await api.fs.readFile(backupPath(path, manifest))
  if (!file.success) return { error: file.error }
  try {
    return { timeline: JSON.parse(new TextDecoder().decode(file.data)) as TimelineFile }
  } catch (error) {
    return { error: String(error) }
  }
}

/** What the home page left for a project that only the cloud has. */
export function takeCloudProject() {
  const text = sessionStorage.getItem(PENDING_CLOUD_LOAD)
  if (!text) return null
  sessionStorage.removeItem(PENDING_CLOUD_LOAD)
  try {
    const pending = JSON.parse(text)
    const timeline = pending.timelineJson ?? pending
    return {
      ...loadProjectPayload(timeline),
      projectDuration: timeline.projectDuration || timeline.duration || 0,
      projectName: pending.projectName || timeline.projectName || 'Cloud Project',
      fps: timeline.fps || 30,
    }
  } catch (error) {
    console.error('[EditorLayout] Failed to restore cloud project:', error)
    return null
  }
}
