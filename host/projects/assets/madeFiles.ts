import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isOwnPlace } from '@/host/ground'
import { proxyGenerator } from '@/host/media'

/** What is made of a medium and kept under its name, first what the timeline draws. */
const MADE: readonly [folder: string, isOf: (name: string, uuid: string) => boolean][] = [
  ['cache/filmstrips', (name, uuid) => name === uuid],
  ['cache/waveforms', (name, uuid) => name === `${uuid}.json`],
  ['assets/proxies', (name, uuid) => name.startsWith(`${uuid}_`)],
  ['cache/thumbnails', (name, uuid) => name === uuid],
  ['.cache/conformed', (name, uuid) => name === `${uuid}.wav`],
]

const exchanges = new Map<string, number>()
/** How often a medium has got another file. */
export const exchangesOf = (uuid: string) => exchanges.get(uuid) ?? 0

/** What is drawn may come late: it was still read of the former file. */
export async function removeMade(projectPath: string, uuid: string, isLate = false) {
  if (!isLate) {
    exchanges.set(uuid, exchangesOf(uuid) + 1)
    proxyGenerator.leaveFile(projectPath, uuid)
  }
  for (const [folder, isOf] of isLate ? MADE.slice(0, 2) : MADE) {
    const path = join(projectPath, folder)
    if (!(await isOwnPlace(join(path, uuid), projectPath))) continue
    const names = await readdir(path).catch(() => [])
    for (const name of names.filter((name) => isOf(name, uuid)))
      await rm(join(path, name), { recursive: true, force: true })
  }
}
