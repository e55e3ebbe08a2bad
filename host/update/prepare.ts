import { execFile } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { readdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { ensureFolder, makeWhole, messageOf, pathExists } from '@/host/ground'
import { requireFreeDisk } from '@/host/ground/download'
import { send } from '@/host/ground/http'
import type { Release } from './feed'

const SILENCE_MS = 60_000

/** The archive, what is in it, and its copy in the application's place. */
const ROOM = 5

async function download({ url, sha512 }: Release, path: string) {
  const answer = await send({ url, silence: SILENCE_MS })
  try {
    if (!answer.isOk) throw new Error(`download answered ${answer.status}`)
    // The last room belongs to the user's work.
    await requireFreeDisk(dirname(path), 'the update', ROOM * Number(answer.headers['content-length'] ?? 0))
  } catch (error) {
    answer.body.on('error', () => {}).destroy()
    throw error
  }
  const hash = createHash('sha512')
  const measure = new Transform({
    transform(piece, _, next) {
      hash.update(piece)
      next(null, piece)
    },
  })
  await pipeline(answer.body, measure, createWriteStream(path))
  if (hash.digest('base64') !== sha512) throw new Error('the download is damaged (checksum differs)')
}

/** The system's own program keeps links and rights. */
const UNPACKERS: Partial<Record<NodeJS.Platform, (archive: string, folder: string) => [string, string[]]>> = {
  darwin: (archive, folder) => ['ditto', ['-x', '-k', archive, folder]],
  win32: (archive, folder) => ['tar', ['-xf', archive, '-C', folder]],
}
const unpackCommand =
  UNPACKERS[process.platform] ??
  ((archive: string, folder: string): [string, string[]] => ['unzip', ['-q', archive, '-d', folder]])

async function unpack(archive: string, folder: string) {
  const [program, args] = unpackCommand(archive, folder)
  await promisify(execFile)(program, args).catch((error) => {
    throw new Error(`unpacking failed: ${error.stderr?.trim() || messageOf(error)}`)
  })
}

/** One with the ending of its system, or a folder with the host's script. */
async function findApp(folder: string): Promise<string> {
  for (const name of await readdir(folder))
    if (name.endsWith('.app') || (await pathExists(join(folder, name, 'host', 'main.js'))))
      return join(folder, name)
  throw new Error('the download holds no application')
}

/** Archives that arrived whole and can't be unpacked here: loading them every hour would change nothing. */
const useless = new Set<string>()

async function fetchRelease(release: Release, folder: string) {
  if (useless.has(release.sha512)) throw new Error('this version could not be unpacked before')
  await rm(folder, { recursive: true, force: true })
  await ensureFolder(folder)
  const archive = join(folder, 'update.zip')
  await download(release, archive)
  useless.add(release.sha512)
  await unpack(archive, folder)
  useless.delete(release.sha512)
  await rm(archive)
}

/**
 * Brings a release into the folder of updates, checked and unpacked; answers the new application. An older one that
 * waits there stays until then: this one may never arrive.
 */
export async function prepare(release: Release, dir: string): Promise<string> {
  const folder = join(dir, release.version)
  const ready = join(folder, 'ready')
  if (!(await pathExists(ready))) {
    await makeWhole(folder, () => fetchRelease(release, folder))
    await writeFile(ready, '')
  }
  const app = await findApp(folder)
  const others = (await readdir(dir)).filter((name) => name !== release.version)
  for (const name of others) await rm(join(dir, name), { recursive: true, force: true })
  return app
}
