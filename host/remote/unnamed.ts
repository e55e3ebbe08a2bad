import { createReadStream } from 'node:fs'
import { readdir, realpath, rm, stat, writeFile } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { isEqualOrUnder, onHostEvent, pathExists } from '@/host/ground'
import { systemFolder } from '@/host/paths'
import { openRoot } from '@/host/projects'

const WEEK_MS = 7 * 24 * 60 * 60 * 1000
/** A project wherever it lies plays a file of this folder. */
const KEPT = '.kept'
/** When it was last looked through. */
const LOOKED = '.looked'
/** Names that can't stand for anything else. */
const UNMISTAKABLE = /^[\w-]{12,64}$/
const TEXTS = /\.(jsonl?|bak|md|txt)$/i
/** Nothing that names files; pages speak for themselves. */
const NO_RECORDS = new Set([
  'browser',
  'cache',
  'from-pc',
  'voices',
  'venv',
  '.venv',
  'models',
  'node_modules',
])

const folderOfPc = () => join(systemFolder('userData'), 'from-pc')
const changedAt = async (path: string) => (await stat(path).catch(() => null))?.mtimeMs ?? Date.now()

async function isOld(folder: string): Promise<boolean> {
  const names = await readdir(folder, { recursive: true })
  const times = await Promise.all(['.', ...names].map((name) => changedAt(join(folder, name))))
  return Date.now() - Math.max(...times) > WEEK_MS
}

/** Folders that have not changed for a week, by their names. */
async function oldFolders(root: string): Promise<Map<string, string>> {
  const found = new Map<string, string>()
  for (const place of [root, join(root, 'films')])
    for (const entry of await readdir(place, { withFileTypes: true }).catch(() => [])) {
      const path = join(place, entry.name)
      const mayGo = entry.isDirectory() && UNMISTAKABLE.test(entry.name)
      if (mayGo && !(await pathExists(join(path, KEPT))) && (await isOld(path))) found.set(entry.name, path)
    }
  return found
}

function strike(text: string, names: Map<string, string>) {
  for (const name of [...names.keys()]) if (text.includes(name)) names.delete(name)
}

/** Leaves only those that no text in a folder names, also behind its links. */
async function strikeNamed(folder: string, names: Map<string, string>, seen = new Set<string>()) {
  const place = await realpath(folder)
  if (seen.has(place)) return
  seen.add(place)
  for (const name of await readdir(folder)) {
    if (names.size === 0) return
    const path = join(folder, name)
    const facts = await stat(path).catch(() => null)
    if (facts?.isDirectory()) {
      if (!NO_RECORDS.has(name)) await strikeNamed(path, names, seen)
    } else if (facts?.isFile() && TEXTS.test(name)) {
      let last = ''
      for await (const piece of createReadStream(path, { encoding: 'latin1', highWaterMark: 1 << 20 })) {
        strike(last + piece, names)
        last = piece.slice(-64)
      }
    }
  }
}

/**
 * Clears away what once came from the PC and what no chat, project or run names any more; `named` is what pages know.
 * What can't be read ends it: it may name something.
 */
export async function clearUnnamed(named: readonly string[]): Promise<number> {
  const root = folderOfPc()
  const last = await stat(join(root, LOOKED)).catch(() => null)
  if (!(await pathExists(root)) || (last && Date.now() - last.mtimeMs < WEEK_MS)) return 0
  const names = await oldFolders(root)
  for (const text of named) strike(text, names)
  if (names.size > 0) {
    const seen = new Set<string>()
    for (const folder of [await openRoot(), systemFolder('userData')]) await strikeNamed(folder, names, seen)
  }
  // Something new may have come meanwhile.
  for (const path of names.values()) if (await isOld(path)) await rm(path, { recursive: true, force: true })
  await writeFile(join(root, LOOKED), '')
  return names.size
}

/** Remembers what a project plays from where it lies: the project may be on a disk that is away. */
export function keepWhatProjectsPlay() {
  onHostEvent('mediumImported', async ({ record }) => {
    const root = folderOfPc()
    const path = record.original_path
    if (record.storage !== 'external' || !path || !isEqualOrUnder(path, root)) return
    const [first = '', second = ''] = relative(root, path).split(sep)
    await writeFile(join(root, first, first === 'films' ? second : '', KEPT), '')
  })
}
