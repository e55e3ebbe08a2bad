import { stat } from 'node:fs/promises'
import { basename, extname, isAbsolute, resolve } from 'node:path'
import { filePathOf } from '@/common/media'
import { BUILD_DIR } from '@/host/environment'
import { isEqualOrUnder } from '@/host/ground'
import { validatePath } from '@/host/paths'
import { ShownError } from '../messages/failures'

const inWords = new Intl.ListFormat('de', { type: 'disjunction' })

export const extensionOf = (path: string) => extname(path).toLowerCase()

const refuse = (message: string): never => {
  throw new ShownError(message, 'BAD_PATH')
}

/** The absolute path of a film or picture to write, or an error with the code BAD_PATH. */
export function checkOutputPath(outputPath: unknown, extensions: readonly string[]): string {
  if (typeof outputPath !== 'string' || !isAbsolute(outputPath)) {
    return refuse('Für den Film fehlt ein Speicherort: Wähle einen Ordner und einen Namen.')
  }
  const path = resolve(outputPath)
  if (!extensions.includes(extensionOf(path)))
    refuse(`Der Dateiname muss auf ${inWords.format(extensions)} enden.`)
  if (isEqualOrUnder(path, BUILD_DIR))
    refuse('Im Ordner von Zerquill kann kein Film liegen: Wähle einen anderen.')
  return path
}

/** Names under which projects keep the places of files. */
const PLACES = new Set(['path', 'url', 'src', 'reversedMediaPath'])

/** Each file once that a part of a project names. */
export function filesIn(value: unknown, place = '', found = new Set<string>()) {
  if (typeof value === 'string') {
    if (PLACES.has(place) || value.startsWith('local-media:')) found.add(filePathOf(value))
  } else if (value && typeof value === 'object') {
    for (const [name, entry] of Object.entries(value)) filesIn(entry, name, found)
  }
  return found
}

/** Refuses to replace a file that the film itself is made of: it would be gone from the project and from the disk. */
export async function keepSources(outputPath: string, payload: object): Promise<void> {
  const target = await stat(outputPath).catch(() => null)
  if (!target) return
  for (const path of filesIn(payload)) {
    const source = await stat(path).catch(() => null)
    if (source && source.ino === target.ino && source.dev === target.dev)
      refuse('Diese Datei wird im Film selbst verwendet: Wähle einen anderen Namen.')
  }
}

/** Refuses a film of files that pages may not read: the host would otherwise read them in their place. */
export async function checkSources(payload: object): Promise<void> {
  for (const path of filesIn(payload)) {
    if (!isAbsolute(path) || !(await stat(path).catch(() => null))) continue
    await validatePath(path).catch(() =>
      refuse(`„${basename(path)}“ liegt in einem Ordner, aus dem Filme nichts verwenden dürfen.`),
    )
  }
}
