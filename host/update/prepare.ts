import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ensureFolder, messageOf, pathExists } from '@/host/ground'
import { send } from '@/host/ground/http'
import type { Release } from './feed'

const SILENCE_MS = 60_000

async function download({ url, sha512 }: Release, path: string) {
  const answer = await send({ url, silence: SILENCE_MS })
  if (!answer.isOk) {
    answer.body.on('error', () => {}).destroy()
    throw new Error(`download answered ${answer.status}`)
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
  const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'] })
  let said = ''
  child.stderr.on('data', (piece) => {
    said += piece
  })
  const code = await new Promise<number | null>((done, fail) => {
    child.on('error', fail)
    child.on('close', done)
  }).catch((error) => {
    throw new Error(`unpacking failed: ${messageOf(error)}`)
  })
  if (code !== 0) throw new Error(`unpacking failed: ${said.trim()}`)
}

/** One with the ending of its system, or a folder with the host's script. */
async function findApp(folder: string): Promise<string> {
  for (const name of await readdir(folder))
    if (name.endsWith('.app') || (await pathExists(join(folder, name, 'host', 'main.js'))))
      return join(folder, name)
  throw new Error('the download holds no application')
}

/**
 * Brings a release into the folder of updates, checked and unpacked; answers the new application. An older one that
 * waits there stays until then: this one may never arrive.
 */
export async function prepare(release: Release, dir: string): Promise<string> {
  const folder = join(dir, release.version)
  const ready = join(folder, 'ready')
  if (!(await pathExists(ready))) {
    await rm(folder, { recursive: true, force: true })
    await ensureFolder(folder)
    const archive = join(folder, 'update.zip')
    await download(release, archive)
    await unpack(archive, folder)
    await rm(archive)
    await writeFile(ready, '')
  }
  const app = await findApp(folder)
  const others = (await readdir(dir)).filter((name) => name !== release.version)
  for (const name of others) await rm(join(dir, name), { recursive: true, force: true })
  return app
}
