import { copyFile, link } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isRecord } from '@/common/basics'
import { ensureFolder, isEqualOrUnder, pathExists, readJsonFile } from '@/host/ground'
import { fileOfCopy } from '../staged'

export const PACK_MANIFEST = '.zerquill-pack.json'

/** What a finished project brings along from the PC. */
interface PackManifest {
  /** Its folder over there. */
  project: string
  /** The film's place in the project, which travels by itself. */
  film?: string | null
  /** Files that this device sent, and that stayed over there: their place in the project, or their path. */
  fromDevice?: { file: string; name: string; place?: string; path?: string }[]
  chatMessages?: unknown[]
}

export async function readPack(folder: string): Promise<PackManifest> {
  const pack: unknown = await readJsonFile(join(folder, PACK_MANIFEST)).catch(() => null)
  if (!isRecord(pack) || typeof pack.project !== 'string' || !pack.project)
    throw new Error('Der PC hat ein Projekt geschickt, das diese Version nicht versteht.')
  return pack as unknown as PackManifest
}

/** Names in a pack could lead elsewhere. */
function within(folder: string, place: string): string {
  const path = join(folder, place)
  if (!isEqualOrUnder(path, folder) || path === folder)
    throw new Error(`${place} liegt außerhalb des Projekts`)
  return path
}

/** The same file twice takes no room, where the disk allows that. */
const alsoAt = (from: string, to: string) => link(from, to).catch(() => copyFile(from, to))

/** Puts what this device had all along to its place, and says what is gone, and where the rest lies. */
export async function fillIn(folder: string, { fromDevice = [] }: PackManifest) {
  const missing: string[] = []
  const moves: [string, string][] = []
  for (const { file, name, place, path } of fromDevice) {
    const own = fileOfCopy(file)
    if (own && path) moves.push([path, own.path])
    if (!own?.isThere) {
      if (!missing.includes(name)) missing.push(name)
    } else if (place) {
      const target = within(folder, place)
      await ensureFolder(dirname(target))
      // A project changes its own files, never the user's.
      await copyFile(own.path, target)
    }
  }
  return { missing, moves }
}

/** The film that came first finds its place in the project. */
export async function placeFilm(folder: string, place: string | null | undefined, film: string | undefined) {
  if (!place || !film || !(await pathExists(film))) return null
  const target = within(folder, place)
  await ensureFolder(dirname(target))
  if (!(await pathExists(target))) await alsoAt(film, target)
  return place
}
