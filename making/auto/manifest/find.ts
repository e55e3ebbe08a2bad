import type { AutoAssets, AutoVideoManifest, StoredFile } from '../records'
import { manifestDir, type RunStateFs } from './files'
import { loadManifest } from './save'

const RUN_FILE = /^run_(.+)\.json$/

/** The runs of a project, the newest first. */
export async function loadManifests(
  fs: RunStateFs | null,
  projectPath: string | null,
): Promise<AutoVideoManifest[]> {
  if (!fs || !projectPath) return []
  const names = await fs.listDir(manifestDir(projectPath)).catch(() => [])
  const ids = names.flatMap((name) => RUN_FILE.exec(name)?.[1] ?? [])
  const manifests = await Promise.all(ids.map((id) => loadManifest(fs, projectPath, id)))
  return manifests
    .filter((manifest) => manifest !== null)
    .sort((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1))
}

/** The newest film that can go on; one whose price was refused only for who asks for that. */
export const findUnfinishedManifest = async (
  fs: RunStateFs | null,
  projectPath: string | null,
  isRefused = false,
): Promise<AutoVideoManifest | null> =>
  (await loadManifests(fs, projectPath)).find(
    ({ phase, isDeclined = false }) => phase !== 'done' && isDeclined === isRefused,
  ) ?? null

/** The series that the films of a project were begun for, that of the newest film first. */
export const seriesOfProject = async (fs: RunStateFs | null, projectPath: string | null): Promise<string[]> =>
  (await loadManifests(fs, projectPath)).flatMap(({ series }) => series?.id ?? [])

export interface MadeShot {
  manifest: AutoVideoManifest
  shotId: string
}

/** The run and the shot that each medium was made for, also of earlier takes and of pictures in place of a clip. */
export async function shotsByMedium(
  fs: RunStateFs | null,
  projectPath: string | null,
): Promise<Map<string, MadeShot>> {
  const found = new Map<string, MadeShot>()
  for (const manifest of await loadManifests(fs, projectPath)) {
    const { assets, shotHistory = {}, standIns = {} } = manifest
    for (const [shotId, { mediaId }] of Object.entries(assets.shots)) found.set(mediaId, { manifest, shotId })
    for (const [shotId, mediaId] of Object.entries(standIns)) found.set(mediaId, { manifest, shotId })
    for (const [shotId, earlier] of Object.entries(shotHistory))
      for (const { mediaId } of earlier) found.set(mediaId, { manifest, shotId })
  }
  return found
}

/** What an earlier attempt has left: files that are still there. Stills in place of clips are tried again. */
export async function reusableAssets(
  fs: RunStateFs | null,
  manifest: Pick<AutoVideoManifest, 'assets'>,
): Promise<AutoAssets> {
  const isThere = async ({ path, substituted }: StoredFile & { substituted?: boolean }) =>
    Boolean(path) && !substituted && ((await fs?.exists(path).catch(() => false)) ?? false)
  async function existing<Asset extends StoredFile>(assets: Record<string, Asset>) {
    const entries = Object.entries(assets)
    const found = await Promise.all(entries.map(([, asset]) => isThere(asset)))
    return Object.fromEntries(entries.filter((_, index) => found[index])) as Record<string, Asset>
  }
  const { shots, lines, sfx } = manifest.assets
  const [keptShots, keptLines, keptSfx] = await Promise.all([existing(shots), existing(lines), existing(sfx)])
  return { shots: keptShots, lines: keptLines, sfx: keptSfx }
}
