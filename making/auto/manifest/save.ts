import { mayFail, messageOf } from '@/common/basics'
import { inNewPlace, withSlashes } from '@/common/media'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoVideoManifest, StoredFile } from '../records'
import { manifestDir, manifestPath, type RunStateFs } from './files'

const MANIFEST_VERSION = 1

type NewRun = Pick<AutoVideoManifest, 'runId' | 'brief'> &
  Partial<Pick<AutoVideoManifest, 'storyboard' | 'engineId' | 'imageEngineId' | 'referenceStyle'>>

export function createManifest(given: NewRun): AutoVideoManifest {
  const now = new Date().toISOString()
  return {
    version: MANIFEST_VERSION,
    createdAt: now,
    updatedAt: now,
    phase: 'script',
    engineId: null,
    imageEngineId: null,
    failures: [],
    keyframesDrawn: 0,
    packViews: 0,
    packEntities: 0,
    references: { packs: {}, stills: {} },
    referenceStyle: null,
    storyboard: null,
    assets: { shots: {}, lines: {}, sfx: {} },
    ...given,
  }
}

/** What found no room on the disk, by its place: it tells of clips that are paid for. */
const unwritten = new Map<string, AutoVideoManifest>()

/** False when it could not be written; the run goes on without. */
export async function saveManifest(
  fs: RunStateFs | null,
  projectPath: string | null,
  manifest: AutoVideoManifest,
): Promise<boolean> {
  if (!fs || !projectPath) return false
  const path = manifestPath(projectPath, manifest.runId)
  const saved = { ...manifest, projectPath, updatedAt: new Date().toISOString() }
  try {
    await fs.mkdir(manifestDir(projectPath))
    await fs.writeFile(path, JSON.stringify(saved, null, 2))
    unwritten.delete(path)
    return true
  } catch (error) {
    unwritten.set(path, saved)
    console.error('[autovideo] could not checkpoint run:', messageOf(error))
    return false
  }
}

/** Closes runs that nobody will go on with, and those in whose place they had come. */
export async function closeRuns(
  fs: RunStateFs | null,
  projectPath: string | null,
  runIds: readonly string[],
): Promise<void> {
  for (const runId of runIds) {
    const run = await loadManifest(fs, projectPath, runId)
    if (!run) continue
    if (run.phase !== 'done') await saveManifest(fs, projectPath, { ...run, phase: 'done' })
    await closeRuns(fs, projectPath, run.brief.replaces ?? [])
  }
}

/** Records that were written by hand or by an earlier version may lack fields. */
function whole(manifest: AutoVideoManifest, runId: string): AutoVideoManifest {
  const brief = { ...DEFAULT_AUTO_BRIEF, ...manifest.brief }
  const empty = createManifest({ runId, brief })
  return { ...empty, ...manifest, brief, assets: { ...empty.assets, ...manifest.assets } }
}

/** Earlier versions did not note it: what a run has made lies in its project. */
const formerFolder = ({ projectPath, assets }: AutoVideoManifest) =>
  projectPath ??
  [assets.shots, assets.lines, assets.sfx]
    .flatMap((made) => Object.values<StoredFile>(made))
    .map(({ path }) => /^(.+)\/assets\//.exec(withSlashes(path ?? ''))?.[1])
    .find(Boolean)

export async function loadManifest(
  fs: RunStateFs | null,
  projectPath: string | null,
  runId: string,
): Promise<AutoVideoManifest | null> {
  if (!fs || !projectPath) return null
  const path = manifestPath(projectPath, runId)
  return mayFail('[autovideo] could not read run manifest:', async () => {
    if (!(await fs.exists(path))) return null
    const last = unwritten.get(path)
    if (last) return last
    const manifest = JSON.parse(new TextDecoder().decode((await fs.readFile(path)) ?? undefined))
    if (manifest?.version !== MANIFEST_VERSION) return null
    const known = whole(manifest, runId)
    // What was paid for must be found again after the project was moved.
    return inNewPlace(known, formerFolder(known) ?? projectPath, projectPath)
  })
}
