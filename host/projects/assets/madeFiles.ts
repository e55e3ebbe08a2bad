import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isOwnPlace } from '@/host/ground'
import { proxyGenerator } from '@/host/media'

/** What is made of a medium and kept under its name, first what the timeline draws. */
const MADE: readonly [folder: string, isOf: (name: string, uuid: string) => boolean][] = [
  ['cache/filmstrips', (name, uuid) => name === uuid],
  ['cache/waveforms', (name, uuid) => name === `${uuid}.json`],
  ['cache/thumbnails', (name, uuid) => name === uuid],
  ['assets/proxies', (name, uuid) => name.startsWith(`${uuid}_`)],
  ['.cache/conformed', (name, uuid) => name === `${uuid}.wav`],
]

const exchanges = new Map<string, number>()
/** How often a medium has got another file. */
export const exchangesOf = (uuid: string) => exchanges.get(uuid) ?? 0

/** What the timeline draws may come late: it was still read of the former file. */
const ONLY = { late: 2, drawn: 3 }

export async function removeMade(projectPath: string, uuid: string, only?: keyof typeof ONLY) {
  if (only !== 'late') {
    exchanges.set(uuid, exchangesOf(uuid) + 1)
    proxyGenerator.leaveFile(projectPath, uuid)
  }
  for (const [folder, isOf] of MADE.slice(0, only && ONLY[only])) {
    const path = join(projectPath, folder)
    if (!(await isOwnPlace(join(path, uuid), projectPath))) continue
    const names = await readdir(path).catch(() => [])
    for (const name of names.filter((name) => isOf(name, uuid)))
      await rm(join(path, name), { recursive: true, force: true })
  }
}
