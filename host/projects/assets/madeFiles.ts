import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isOwnPlace } from '@/host/ground'

/** What is made of a medium and kept under its name. */
const MADE: readonly [folder: string, isOf: (name: string, uuid: string) => boolean][] = [
  ['assets/proxies', (name, uuid) => name.startsWith(`${uuid}_`)],
  ['cache/thumbnails', (name, uuid) => name === uuid],
  ['cache/filmstrips', (name, uuid) => name === uuid],
  ['cache/waveforms', (name, uuid) => name === `${uuid}.json`],
  ['.cache/conformed', (name, uuid) => name === `${uuid}.wav`],
]

export async function removeMade(projectPath: string, uuid: string) {
  for (const [folder, isOf] of MADE) {
    const path = join(projectPath, folder)
    if (!(await isOwnPlace(join(path, uuid), projectPath))) continue
    const names = await readdir(path).catch(() => [])
    for (const name of names.filter((name) => isOf(name, uuid)))
      await rm(join(path, name), { recursive: true, force: true })
  }
}
