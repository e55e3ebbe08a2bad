import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join, resolve } from 'node:path'

const KEPT_MEDIA = resolve(import.meta.dirname, '../.cache/test-media')
const KEPT_DAYS = 14

/** Removes what no test has asked for in two weeks. */
export function removeOldMedia() {
  if (!existsSync(KEPT_MEDIA)) return
  const oldest = Date.now() - KEPT_DAYS * 24 * 60 * 60 * 1000
  for (const name of readdirSync(KEPT_MEDIA)) {
    const path = join(KEPT_MEDIA, name)
    if (statSync(path).mtimeMs < oldest) rmSync(path, { force: true })
  }
}

/** Tests may have a folder for temporary files of their own. */
const TEMPORARY = tmpdir()

/** Where files of this process were made to, with the time of their last change: what is made of them is kept, too. */
const made = new Map<string, { name: string; changed: number }>()

function nameOfMade(path: string): string | null {
  const { name, changed } = made.get(path) ?? {}
  return name && existsSync(path) && statSync(path).mtimeMs === changed ? name : null
}

/** What FFmpeg is asked for, whatever its files are called; null when it reads other ones than those made here. */
function orderOf(options: readonly string[]): string | null {
  const order = options.map((option, at) =>
    options[at - 1] === '-i' && options[at - 2] !== 'lavfi' ? nameOfMade(option) : option,
  )
  return order.some((option) => option?.includes(TEMPORARY) ?? true) ? null : JSON.stringify(order)
}

/** Makes a file, or copies it from an earlier run whose options were the same. */
function makeOnce(options: readonly string[], make: () => Buffer): Buffer {
  const path = options.at(-1)!
  // A number in its name stands for many files.
  const order = extname(path) && !path.includes('%') ? orderOf(options.slice(0, -1)) : null
  if (!order) return make()
  const name = createHash('sha256').update(order).digest('hex').slice(0, 24) + extname(path)
  const kept = join(KEPT_MEDIA, name)
  const isKept = existsSync(kept)
  const said = isKept ? Buffer.alloc(0) : make()
  if (isKept) {
    copyFileSync(kept, path)
    const now = new Date()
    utimesSync(kept, now, now)
  } else {
    mkdirSync(KEPT_MEDIA, { recursive: true })
    copyFileSync(path, `${kept}.${process.pid}`)
    renameSync(`${kept}.${process.pid}`, kept)
  }
  made.set(path, { name, changed: statSync(path).mtimeMs })
  return said
}

/** Answers what FFmpeg writes to its output, which is "-" then. */
export const ffmpeg = (...options: string[]) =>
  makeOnce(options, () => execFileSync('ffmpeg', ['-v', 'error', '-y', ...options], { maxBuffer: 1024 ** 3 }))
