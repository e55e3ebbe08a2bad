import fs from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { knownDisk } from './links'
import { inTurn } from './turns'

type Ask = (path: unknown, ...rest: unknown[]) => Promise<unknown>

const SHORT = ['access', 'lstat', 'open', 'readdir', 'readlink', 'realpath', 'stat'] as const
/** These take as long as a file is large; they begin once its disk has answered something short. */
const LONG = ['copyFile', 'mkdir', 'readFile', 'rename', 'rm', 'unlink', 'writeFile'] as const

const ASK_LINKS = new Set(['lstat', 'readlink', 'rename', 'unlink'])

const isRecursive = (options: unknown) => (options as { recursive?: boolean } | undefined)?.recursive === true

/**
 * Has this whole process ask each disk in turn, whoever wants something from it. Media lie on network drives and sticks,
 * and all that read them would otherwise have to think of the day when one stops answering.
 */
export function askDisksInTurn() {
  const { access } = fs
  const functions = fs as unknown as Record<string, Ask>
  const shortOnes = new Set<string>(SHORT)
  for (const name of [...SHORT, ...LONG]) {
    const ask = functions[name]!
    functions[name] = async (path, ...rest) => {
      const disk = typeof path === 'string' ? knownDisk(path, ASK_LINKS.has(name)) : null
      const isShort = shortOnes.has(name) && !isRecursive(rest[0])
      if (disk && isShort) return inTurn(disk, () => ask(path, ...rest))
      if (disk) await inTurn(disk, () => access(path as string).catch(() => {}))
      return ask(path, ...rest)
    }
  }
  syncBuiltinESMExports()
}
