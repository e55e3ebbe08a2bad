import { dirname, join, resolve } from 'node:path'
import { attempt } from '@/common/basics'
import { mayFail, readJsonNow, replaceFileNow } from '@/host/ground'
import { systemFolder } from './folders'

const MOST_KEPT = 5000
const listPath = () => join(systemFolder('userData'), 'chosen-files.json')

let chosen = new Set<string>()
let isRead = false

/** Whoever allowed it would allow everything, for all time. */
const isRoot = (path: string) => dirname(path) === path

/** While the list can't be read, only what was chosen since the start is known. */
function known(): ReadonlySet<string> {
  if (isRead) return chosen
  const list = attempt(() => readJsonNow(listPath()))
  isRead = list !== undefined
  const isKept = (path: unknown): path is string => typeof path === 'string' && !isRoot(path)
  chosen = new Set([...(Array.isArray(list) ? list.filter(isKept) : []), ...chosen])
  return chosen
}

/**
 * What the user picked in a dialog or dropped on a window is theirs to use, wherever it lies. Kept over restarts,
 * since projects link such files.
 */
export function allowChosen(paths: readonly string[]) {
  const before = known()
  const added = paths.map((path) => resolve(path)).filter((path) => !isRoot(path) && !before.has(path))
  if (!added.length) return
  chosen = new Set([...before, ...added].slice(-MOST_KEPT))
  if (isRead)
    mayFail('[Paths] the chosen files could not be noted:', () =>
      replaceFileNow(listPath(), JSON.stringify([...chosen])),
    )
}

/** What the user picked: this path, or the nearest folder around it. */
export function chosenAround(path: string): string | null {
  const all = known()
  for (let at = path; dirname(at) !== at; at = dirname(at)) if (all.has(at)) return at
  return null
}
