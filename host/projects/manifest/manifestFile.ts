import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { isRecord, jsonOrNull, mayFail } from '@/common/basics'
import type { ProjectManifest } from '@/common/project'
import { pathExists, readTextFile, type SafeWriteOptions, withFileAlone, writeJsonFile } from '@/host/ground'
import { MANIFEST, manifestPath, readOwnText, TIMELINE } from '../disk/layout'
import { mendManifest, salvageManifest } from './mendManifest'

export const isManifest = (value: unknown): value is ProjectManifest =>
  isRecord(value) && typeof value.project_id === 'string' && value.project_id !== ''

/** Null for a manifest that is missing or damaged; what can't be read at the moment fails. */
async function readSound(
  projectPath: string,
): Promise<{ manifest: ProjectManifest; isWhole: boolean } | null> {
  const value = jsonOrNull(await readOwnText(projectPath, MANIFEST))
  if (!isManifest(value)) return null
  const manifest = await withTimeline(projectPath, mendManifest(value, basename(projectPath)))
  return { manifest, isWhole: isDeepStrictEqual(manifest, value) }
}

/** A manifest that names a timeline which is gone leads to the usual one, if that is there. */
async function withTimeline(projectPath: string, manifest: ProjectManifest): Promise<ProjectManifest> {
  const { active_timeline: active } = manifest
  if (active === TIMELINE || (await pathExists(join(projectPath, active)))) return manifest
  return (await pathExists(join(projectPath, TIMELINE)))
    ? { ...manifest, active_timeline: TIMELINE }
    : manifest
}

/** The manifest of a project; fails for a folder that has none of its own. */
export async function readManifest(projectPath: string): Promise<ProjectManifest> {
  const sound = await readSound(projectPath)
  if (sound) return sound.manifest
  // Says why, with the name of the file.
  await readTextFile(manifestPath(projectPath))
  throw new Error('Die Datei project.json ist beschädigt.')
}

/** A lost manifest from its backup, from the rest of the file, else from the timeline that is there. */
async function recover(projectPath: string): Promise<ProjectManifest> {
  const name = basename(projectPath)
  // Without its disk a project has not lost its files: says that the folder is gone.
  await stat(projectPath)
  const backup = jsonOrNull(await readOwnText(projectPath, `${MANIFEST}.bak`))
  if (isManifest(backup)) {
    console.warn(`[ProjectManager] Recovered manifest for "${name}" from backup`)
    return mendManifest(backup, name)
  }
  const rest = salvageManifest(await readOwnText(projectPath, MANIFEST))
  const timeline = await stat(join(projectPath, TIMELINE)).catch(() => null)
  // Other programs have files of these names too.
  if (!timeline && !isManifest(rest)) throw new Error('Dieser Ordner enthält kein Projekt.')
  console.warn(`[ProjectManager] Recovered manifest for "${name}" from what is left`)
  const { mtime = new Date() } = timeline ?? {}
  return mendManifest({ last_saved_at: mtime.toISOString(), ...rest }, name)
}

/** Every change of a manifest goes through here: saves, titles and cover runs must not undo each other. */
export const changeManifest = (
  projectPath: string,
  change: (manifest: ProjectManifest) => ProjectManifest | undefined,
  options?: SafeWriteOptions,
): Promise<ProjectManifest> =>
  withFileAlone(manifestPath(projectPath), async () => {
    const sound = await readSound(projectPath)
    const manifest = sound?.manifest ?? (await recover(projectPath))
    const next = change(manifest)
    if (next === undefined) return manifest
    await writeJsonFile(manifestPath(projectPath), next, { ...options, isDamaged: !sound?.isWhole })
    return next
  })

/** The manifest as far as it can be had. A recovered one is written down, since its identity has to last. */
export async function loadManifest(projectPath: string): Promise<ProjectManifest> {
  const sound = await readSound(projectPath)
  if (sound) return sound.manifest
  return withFileAlone(manifestPath(projectPath), async () => {
    // A change that was under way may have ended since.
    const now = await readSound(projectPath)
    if (now) return now.manifest
    const recovered = await recover(projectPath)
    await mayFail('[ProjectManager] Could not rewrite recovered manifest: ', () =>
      writeJsonFile(manifestPath(projectPath), recovered, { isDamaged: true }),
    )
    return recovered
  })
}
