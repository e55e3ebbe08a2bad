import { readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { attempt } from '@/common/basics'
import { mayFail, replaceFileNow } from '@/host/ground'
import { systemFolder } from './folders'

const MOST_KEPT = 5000
const listPath = () => join(systemFolder('userData'), 'chosen-files.json')

let chosen: Set<string> | undefined

/** Whoever allowed it would allow everything, for all time. */
const isRoot = (path: string) => dirname(path) === path

function load(): Set<string> {
  const list: unknown = attempt(() => JSON.parse(readFileSync(listPath(), 'utf8')))
  const isKept = (path: unknown) => typeof path === 'string' && !isRoot(path)
  return new Set(Array.isArray(list) ? list.filter(isKept) : [])
}

/**
 * What the user picked in a dialog or dropped on a window is theirs to use, wherever it lies. Kept over restarts,
 * since projects link such files.
 */
export function allowChosen(paths: readonly string[]) {
  chosen ??= load()
  const added = paths.map((path) => resolve(path)).filter((path) => !isRoot(path) && !chosen!.has(path))
  if (!added.length) return
  chosen = new Set([...chosen, ...added].slice(-MOST_KEPT))
  mayFail('[Paths] the chosen files could not be noted:', () =>
    replaceFileNow(listPath(), JSON.stringify([...chosen!])),
  )
}

/** What the user picked: this path, or the nearest folder around it. */
export function chosenAround(path: string): string | null {
  chosen ??= load()
  for (let at = path; dirname(at) !== at; at = dirname(at)) if (chosen.has(at)) return at
  return null
}
