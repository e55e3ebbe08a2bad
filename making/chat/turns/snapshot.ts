import { messageOf } from '@/common/basics'
import { fnv1aHash32 } from '@/common/hash'
import { type DesktopApi, desktop } from '@/host/bridge'
import type { EditorAgent } from '@/making/runs'
import type { TurnSnapshot } from '../messages'
import { type Timeline, withoutView } from './flatten'

export type TurnApi = Pick<DesktopApi, 'timelineAPI' | 'assetAPI' | 'fs'>

/** Rejects with the reason. */
export async function readTimeline(api: TurnApi, projectPath: string, version?: string): Promise<Timeline> {
  const loaded = await api.timelineAPI.load(projectPath, version)
  if (loaded.success) return loaded.timeline as unknown as Timeline
  const missing = version
    ? 'Der gespeicherte Stand ist nicht mehr da.'
    : 'Die Timeline des Projekts konnte nicht gelesen werden.'
  console.warn('[turnUndo]', missing, loaded.error)
  throw new Error(missing)
}

/** What the open editor shows must be on the disk before anybody compares or replaces it. */
export async function saveEditor(agent: EditorAgent | null | undefined): Promise<void> {
  if (agent && !(await agent.save(false)))
    throw new Error('Das geöffnete Projekt konnte nicht gespeichert werden.')
}

/** Keeps a state of a project. States that say the same share one file. */
export async function keepTimeline(
  api: TurnApi,
  projectPath: string,
  timeline: Timeline,
): Promise<TurnSnapshot> {
  const turnText = JSON.stringify(withoutView(timeline))
  const version = `turn_${fnv1aHash32(turnText).toString(16)}_${turnText.length.toString(36)}`
  const known = await api.timelineAPI.load(projectPath, version).catch(() => null)
  const isKept =
    known?.success && JSON.stringify(withoutView(known.timeline as unknown as Timeline)) === turnText
  if (!isKept) {
    const written = await api.fs
      .writeFile(`${projectPath}/timeline/history/${version}.json`, JSON.stringify(timeline))
      .catch((error) => ({ success: false as const, error: messageOf(error) }))
    if (!written.success) throw new Error(written.error || 'nicht gespeichert')
  }
  return { projectPath, version }
}

interface SnapshotOptions {
  projectPath: string
  agent?: EditorAgent | null
  api?: TurnApi
}

export async function takeTurnSnapshot(options: SnapshotOptions): Promise<TurnSnapshot> {
  const { projectPath, agent = null, api = desktop() } = options
  await saveEditor(agent)
  return keepTimeline(api, projectPath, await readTimeline(api, projectPath))
}
