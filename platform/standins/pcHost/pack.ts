/*
 * Packs a project folder into a gzipped tar and returns the archive's size in bytes. It lists the
 * files, compares them with what devices sent, writes a manifest first and then streams the files
 * that remain. The film and the device's files are named in the manifest but have no contents
 * here, so unpacking has to put them back by it.
 */
import { createReadStream, createWriteStream, readdirSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join, relative, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGzip } from 'node:zlib'
import { pack } from 'tar-stream'
import type { KeptFile } from './files'

/** What can be made again, and what is of use on one computer alone. */
const LEFT_BEHIND = /^(cache|\.cache|logs|assets\/proxies|\.lock$|timeline\/unsaved\.json$)/

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)))
    .filter((place) => !LEFT_BEHIND.test(place))

async function isSameFile(one: string, other: string): Promise<boolean> {
  // Sizes are compared first, so files of different length are not read into memory.
  if (statSync(one).size !== statSync(other).size) return false
  return (await readFile(one)).equals(await readFile(other))
}

interface Finished {
  project: string
  video: string | null
  chatMessages: unknown[]
}

/** A project as it travels: without its film, which travels by itself, and without what the device sent. */
export async function writePack(
  target: string,
  { project, video, chatMessages }: Finished,
  sent: readonly KeptFile[],
): Promise<number> {
  const places = filesIn(project)
  const film = video && places.find((place) => resolve(project, place) === resolve(video))
  const fromDevice: { file: string; name: string; place?: string; path?: string }[] = []
  for (const { id, name, path } of sent) {
    let isInside = false
    for (const place of places) {
      // JSON files are packed even if the device sent the same bytes. A sent file found at two
      // places gets two entries, and both places are left out.
      if (place.endsWith('.json') || !(await isSameFile(path, join(project, place)))) continue
      fromDevice.push({ file: id, name, place, path })
      isInside = true
    }
    if (!isInside) fromDevice.push({ file: id, name, path })
  }
  const archive = pack()
  // Reading begins before anything is added; otherwise a large entry would fill the buffers and
  // stall.
  const writing = pipeline(archive, createGzip(), createWriteStream(target))
  const manifest = { project, film, fromDevice, chatMessages }
  archive.entry({ name: 'project/.zerquill-pack.json' }, JSON.stringify(manifest))
  const stays = new Set([film, ...fromDevice.map(({ place }) => place)])
  for (const place of places.filter((one) => !stays.has(one))) {
    const path = join(project, place)
    const entry = archive.entry({ name: `project/${place}`, size: statSync(path).size })
    await pipeline(createReadStream(path), entry)
  }
  archive.finalize()
  // The size on disk is final only when this has ended.
  await writing
  return statSync(target).size
}
