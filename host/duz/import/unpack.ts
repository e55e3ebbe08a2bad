import { createWriteStream, existsSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { extract } from 'tar-stream'
import { ensureFolder, expectRoom, freeBytes, messageOf, NoRoomError, openFile } from '@/host/ground'
import { runProgram } from '@/host/ground/process'
import { NoProjectError } from './staged'

/** Where an entry belongs, without the folder that all lie in; null for what would lie outside. */
export function placeInside(name: string): string | null {
  if (/^([/\\]|[a-z]:)/i.test(name)) return null
  const parts = name.split(/[/\\]/).filter((part) => part && part !== '.')
  return parts.length > 1 && !parts.includes('..') ? join(...parts.slice(1)) : null
}

/** Of the disk, for all who write there meanwhile. */
const LEFT_FREE = 256 * 1024 ** 2

/** Links are left out: what comes behind one would be written wherever it leads. */
async function readArchive(archive: string, folder: string): Promise<void> {
  const entries = extract()
  const reading = pipeline((await openFile(archive)).createReadStream(), createGunzip(), entries)
  // Whoever reads the entries hears of it too.
  reading.catch(() => {})
  for await (const entry of entries) {
    const { name, type } = entry.header
    const place = placeInside(name)
    if (place && type === 'directory') await ensureFolder(join(folder, place))
    if (place && (type === 'file' || type === 'contiguous-file')) {
      await expectRoom(folder, name, entry.header.size, LEFT_FREE)
      await ensureFolder(dirname(join(folder, place)))
      await pipeline(entry, createWriteStream(join(folder, place)))
    } else entry.resume()
  }
  await reading
}

/** Whatever the system's program made that is neither a file nor a folder. */
async function removeLinks(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) await removeLinks(path)
    else if (!entry.isFile()) await rm(path, { force: true })
  }
}

/** Some archives are read by the system's program alone, which looks at no disk. */
async function requireRoomForAll(archive: string, folder: string): Promise<void> {
  const free = (await freeBytes(folder)) ?? Number.POSITIVE_INFINITY
  let bytes = LEFT_FREE
  const count = async (pieces: AsyncIterable<Buffer>) => {
    for await (const { length } of pieces) if ((bytes += length) > free) return
  }
  const reading = pipeline((await openFile(archive)).createReadStream(), createGunzip(), count)
  // What is damaged further on is left to that program.
  await reading.catch(() => {})
  await expectRoom(folder, archive, 0, bytes)
}

function systemTar(): string {
  if (process.platform !== 'win32') return 'tar'
  // The first one on the path can be one that takes the letter of a drive for another computer.
  const own = join(process.env.SystemRoot || 'C:\\Windows', 'System32', 'tar.exe')
  if (!existsSync(own)) throw new Error('Archiv konnte nicht entpackt werden (kein tar verfügbar).')
  return own
}

/** What the disk refuses names a call of the system; the rest is said of the archive. */
const isOfDisk = (error: unknown) => error instanceof Error && 'syscall' in error

/** Unpacks a project's archive into an empty folder; nothing of it ends up elsewhere. */
export async function extractTarGz(archive: string, folder: string, warnings: string[]): Promise<void> {
  let failure: unknown
  try {
    return await readArchive(archive, folder)
  } catch (error) {
    // A small archive can hold more than any disk: then no other program gets to unpack it either.
    if (error instanceof NoRoomError) throw error
    failure = error
  }
  await requireRoomForAll(archive, folder)
  const options = ['-xzf', archive, '-C', folder, '--strip-components=1']
  const { code, stderr, spawnError } = await runProgram(systemTar(), options)
  if (code !== 0) {
    console.warn(`[DuzMaterializer] tar ${code}:`, (spawnError ?? stderr).trim().slice(-300))
    throw isOfDisk(failure) ? failure : new NoProjectError('Das Archiv des Projekts ist beschädigt.')
  }
  warnings.push(`Das Archiv wurde mit tar entpackt (${messageOf(failure)}).`)
  await removeLinks(folder)
}
