import { randomUUID } from 'node:crypto'
import { lstat, readdir, realpath } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { validateProjectName } from '@/common/names'
import type { Requests } from '@/host/bridge'
import { failed, isEqualOrUnder, pathExists, writeJsonFile } from '@/host/ground'
import { bytesOf, filesOf, watchDisks } from '../archive/files'
import { keepElsewhere } from '../disk/elsewhere'
import { freeNameIn, placeNamed } from '../disk/freeName'
import {
  DELETED_MARKER,
  LOCK,
  MANIFEST,
  manifestPath,
  ORIGIN_SIDECAR,
  TRASHED_WITH,
  UNFINISHED,
} from '../disk/layout'
import { makeWritable, removeTree } from '../disk/removeTree'
import { isAbandoned, makeFolder } from '../disk/wholeFolder'
import { readManifest } from '../manifest/manifestFile'
import { isListed } from './contents'
import { copyTree } from './copyTree'
import { linkedMedia, takeAlong } from './linkedMedia'

/** What belongs to the original alone. Edits that it has not saved yet are offered there. */
const LEFT_BEHIND = new Set([
  LOCK,
  DELETED_MARKER,
  TRASHED_WITH,
  MANIFEST,
  ORIGIN_SIDECAR,
  'logs',
  'timeline/unsaved.json',
])

const isCopied = (name: string) =>
  !UNFINISHED.test(name) && !LEFT_BEHIND.has(name.split('/')[0]!) && !LEFT_BEHIND.has(name)

interface CopyOptions {
  /** The folder of the copy; else it lies beside the project. */
  place?: string
  /** Whether what lies in other folders comes along there, too. */
  withLinked?: boolean
  onProgress?(percent: number): void
  signal?: AbortSignal
}

/** Copies a project with all its media. The copy is a project of its own. */
export async function copyProject(
  projectPath: string,
  name: string,
  { place, withLinked = false, onProgress, signal }: CopyOptions = {},
): Promise<ReturnType<Requests['project:copy']>> {
  const check = validateProjectName(name)
  if (!check.valid) return failed(check.error)
  try {
    const parent = dirname(resolve(place ?? projectPath))
    const wanted = await placeNamed(parent, name)
    // Its folder may lie on another disk, behind a link.
    const source = await realpath(projectPath)
    // The editing backend has one project, which belongs to the original.
    const { duz_origin: _, copied_from: __, ...manifest } = await readManifest(source)
    if (await pathExists(manifestPath(wanted)))
      return failed('Ein Projekt mit diesem Namen existiert bereits')
    const target = join(parent, await freeNameIn(parent, name))
    if (isEqualOrUnder(await realpath(parent), source))
      return failed(
        'In seinem eigenen Ordner kann das Projekt nicht noch einmal liegen: Wähle einen anderen.',
      )
    // Half a copy, of a stick that was pulled out, would keep its room for ever.
    for (const name of await readdir(parent)) {
      const path = join(parent, name)
      if (await isAbandoned(path).catch(() => false)) await removeTree(path, 0, 0)
    }
    const projectId = randomUUID()
    const identity = { project_id: projectId, name, created_at: new Date().toISOString() }
    // Beside the project, the copy plays them from where they are.
    const linked = place && withLinked ? await linkedMedia(source) : null
    await makeFolder(target, async (folder) => {
      const { files, links: places } = await filesOf(source, withLinked)
      const areThere = await watchDisks(
        ...[source, folder, ...(withLinked ? places.map(({ target }) => target) : [])],
      )
      const all = (await bytesOf(source, files, lstat)) + (linked?.bytes ?? 0) || 1
      let done = 0
      const onBytes = (bytes: number) => onProgress?.(Math.min(99, Math.floor(((done += bytes) / all) * 100)))
      const links = !place ? 'kept' : withLinked ? 'followed' : 'left'
      await copyTree(source, folder, { isWanted: isCopied, links, onBytes, signal })
      if (linked) await takeAlong(folder, linked, { onBytes, signal })
      await makeWritable(folder)
      await areThere()
      await writeJsonFile(manifestPath(folder), { ...manifest, ...identity }, { writeBackup: false })
    })
    if (!(await isListed(parent))) keepElsewhere(target)
    return { success: true, projectPath: target, projectId, away: linked?.away ?? [] }
  } catch (error) {
    signal?.throwIfAborted()
    console.error('[ProjectManager] Error copying project:', error)
    return failed(error)
  }
}
