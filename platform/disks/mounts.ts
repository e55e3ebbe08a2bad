import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { parse, sep } from 'node:path'
import { attempt } from '@/common/basics'

const LIST_COUNTS_MS = 1000

interface Mount {
  point: string
  /** What tells the disk from others: shares of one server fall silent together. */
  disk: string
}

let list: { mounts: Mount[]; own: Set<string | null>; readAt: number } | undefined

const unescaped = (text: string) =>
  text.replace(/\\(\d{3})/g, (_, code) => String.fromCharCode(Number.parseInt(code, 8)))

/** The system's own list: reading it asks no disk. */
function readMounts(): Mount[] {
  const text = attempt(() => readFileSync('/proc/self/mountinfo', 'utf8'), '')
  const mounts = text.split('\n').flatMap((line) => {
    const point = line.split(' ')[4]
    const source = line.split(' - ')[1]?.split(' ')[1] ?? ''
    const [, server] = /^(?:\/\/)?([\w.@-]+|\[[^\]]+\]):?\//.exec(source) ?? []
    return point ? [{ point: unescaped(point), disk: server ?? unescaped(point) }] : []
  })
  // The last one at a place lies above the others.
  return mounts.reverse().sort((a, b) => b.point.length - a.point.length)
}

const isUnder = (path: string, point: string) =>
  path === point || point === '/' || path.startsWith(point + sep)

const diskIn = (mounts: readonly Mount[], path: string) =>
  mounts.find(({ point }) => isUnder(path, point))?.disk ?? null

function onLinux(path: string): string | null {
  const now = performance.now()
  if (!list || now - list.readAt > LIST_COUNTS_MS) {
    const mounts = readMounts()
    const own = new Set(['/', homedir(), tmpdir()].map((folder) => diskIn(mounts, folder)))
    list = { mounts, own, readAt: now }
  }
  const disk = diskIn(list.mounts, path)
  return list.own.has(disk) ? null : disk
}

/**
 * The disk that a path names; null for those that the system and the user's home lie on, without which nothing works
 * anyway. Links stay unfollowed.
 */
export function diskOf(path: string): string | null {
  if (process.platform === 'linux') return onLinux(path)
  if (process.platform === 'darwin') return /^\/Volumes\/[^/]+/.exec(path)?.[0] ?? null
  const { root } = parse(path)
  return root.toLowerCase() === parse(homedir()).root.toLowerCase() ? null : root.toLowerCase()
}
