import { join } from 'node:path'
import type { AssetIndex, ProjectManifest } from '@/common/project'
import type { RecipeSource } from '@/common/recipe'
import { isEqualOrUnder, messageOf, pathExists, readJsonFile } from '@/host/ground'

/** Names in a project that came from elsewhere may lead out of it; such a file counts as missing. */
function within(folder: string, name: unknown): string | null {
  const path = typeof name === 'string' && name ? join(folder, name) : null
  return path && isEqualOrUnder(path, folder) ? path : null
}

async function readInside<T>(folder: string, name: unknown, usual: string): Promise<T> {
  const path = within(folder, name || usual)
  if (!path) throw new Error(`${name} liegt außerhalb des Projekts`)
  return readJsonFile<T>(path)
}

const assetsOf = async (folder: string, name?: unknown) =>
  Object.values((await readInside<AssetIndex>(folder, name, 'assets/index.json')).assets ?? {})

/** The archive has arrived whole, and is no project: another try brings the same one. */
export class NoProjectError extends Error {}

const noProject = (error: unknown): never => {
  throw new NoProjectError(messageOf(error))
}

/** Fails for what can't be opened as a project; a missing medium is only noted. */
export async function validateStaged(folder: string, warnings: string[]): Promise<ProjectManifest> {
  const manifest = await readJsonFile<ProjectManifest>(join(folder, 'project.json')).catch(noProject)
  if (!manifest.project_id) throw new NoProjectError('project.json ohne project_id')
  await readInside(folder, manifest.active_timeline, 'timeline/timeline_v1.json').catch(noProject)
  try {
    for (const { storage, local_path, filename, uuid } of await assetsOf(folder, manifest.assets_index)) {
      if (storage !== 'internal' || !local_path) continue
      const path = within(folder, local_path)
      if (!path || !(await pathExists(path))) warnings.push(`Asset fehlt im Archiv: ${filename || uuid}`)
    }
  } catch (error) {
    warnings.push(`assets/index.json unlesbar: ${messageOf(error)}`)
  }
  return manifest
}

/** By which a medium is known again. */
export const sizesIn = async (folder: string) =>
  Object.fromEntries((await assetsOf(folder).catch(() => [])).map(({ uuid, size }) => [uuid, size]))

type SourceFiles = Record<string, string | number | null>

/** Which of the backend's sources each medium is: the project has ids of its own. Null is the only source. */
export async function buildSourceFileMap(
  folder: string,
  sources: readonly RecipeSource[] | undefined,
): Promise<SourceFiles> {
  const assets = await assetsOf(folder).catch(() => [])
  if (!Array.isArray(sources) || sources.length === 0) {
    const videos = assets.filter(({ type }) => type === 'video')
    return videos.length === 1 ? { [videos[0]!.uuid]: null } : {}
  }
  const known = assets.flatMap(({ uuid, filename, size }) => {
    const named = sources.filter((one) => one.filename && one.filename === filename)
    // Cards of two cameras have the same names on them.
    const source = named.length > 1 ? named.find((one) => one.file_size === size) : named[0]
    return source?.id === undefined ? [] : [[uuid, source.id] as const]
  })
  return Object.fromEntries(known)
}
