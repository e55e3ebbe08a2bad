import { createHash } from 'node:crypto'
import { copyFile, link, lstat, open, rm } from 'node:fs/promises'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { succeeds } from '@/common/async'
import { mediaKindOf } from '@/common/media'
import type { ImportMode, MediaKind } from '@/common/project'
import { createSerialQueue, ensureFolder, openFile, replaceFile, shareBytes } from '@/host/ground'
import { makeReadable, pictureOf, probe } from '@/host/media'
import { MEDIA_FOLDERS } from '../disk/layout'

export const determineAssetType = (path: string): MediaKind | 'unknown' => mediaKindOf(path) ?? 'unknown'

/** Some containers hold films and sounds alike; only a look inside tells. */
export async function kindOfFile(path: string): Promise<MediaKind | 'unknown'> {
  const kind = determineAssetType(path)
  if (kind !== 'video') return kind
  const probed = await probe(path).catch(() => null)
  const isSound = probed?.streams?.some(({ codec_type }) => codec_type === 'audio') && !pictureOf(probed)
  return isSound ? 'audio' : kind
}

export async function calculateChecksum(
  path: string,
  options: { signal?: AbortSignal } = {},
): Promise<string> {
  const hash = createHash('sha256')
  await pipeline((await openFile(path)).createReadStream(), hash, options)
  return hash.digest('hex')
}

/** A source below the project's assets folder needs no second copy: its path there, or null. */
function pathInsideAssets(projectPath: string, source: string): string | null {
  const path = relative(join(projectPath, 'assets'), source)
  const isInside = path !== '' && path !== '..' && !path.startsWith(`..${sep}`) && path !== source
  return isInside ? `assets/${path.replaceAll('\\', '/')}` : null
}

interface PlacedFile {
  /** Relative to the project folder; null when the file stays where it is. */
  localPath: string | null
  /** Ends a move once the record is written. */
  finish(): Promise<void>
  /** Takes back what was placed when the import fails. */
  undo(): Promise<void>
}

const nothing = async () => {}

/** Takes a file in as one that pages open. The source stays in any case: the copy is not the same. */
export async function placeReadable(
  projectPath: string,
  source: string,
  name: string,
  kind: MediaKind,
): Promise<PlacedFile> {
  const localPath = `${MEDIA_FOLDERS[kind]}/${name}`
  const target = join(projectPath, localPath)
  await makeReadable(source, target)
  // It may have been written anew in its own place.
  const undo = resolve(source) === resolve(target) ? nothing : () => rm(target, { force: true })
  return { localPath, undo, finish: nothing }
}

/** Node has four threads for all files, and each copy keeps one to its end: nothing could be saved or played meanwhile. */
const copies = createSerialQueue(2)

/** Brings the file to where its record will say it is. The source stays until the record is written. */
export async function placeFile(
  projectPath: string,
  source: string,
  name: string,
  kind: MediaKind,
  mode: ImportMode,
): Promise<PlacedFile> {
  if (mode === 'link')
    return { localPath: pathInsideAssets(projectPath, source), finish: nothing, undo: nothing }
  if (mode !== 'copy' && mode !== 'move') throw new Error(`Unknown import mode: ${mode}`)
  const localPath = `${MEDIA_FOLDERS[kind]}/${name}`
  const target = join(projectPath, localPath)
  await ensureFolder(dirname(target))
  if (resolve(source) === resolve(target)) return { localPath, finish: nothing, undo: nothing }
  const undo = () => rm(target, { force: true })
  // A second name for the same bytes takes no time; other disks and some file systems have none. That of a link would be
  // one more link.
  const isLinked =
    mode === 'move' && !(await lstat(source)).isSymbolicLink() && (await succeeds(link(source, target)))
  const copy = async (part: string) => (await shareBytes(source, part)) || copyFile(source, part)
  if (!isLinked) await copies.enqueue(() => replaceFile(target, copy))
  const finish = async () => {
    // A power failure may take what is not on the disk yet.
    const file = await open(target, 'r+')
    await file.sync().finally(() => file.close())
    await rm(source)
  }
  return { localPath, undo, finish: mode === 'move' ? finish : nothing }
}
