import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'

const run = promisify(execFile)

/** When a process began, in the system's own words: numbers of ended processes are given out again. */
const READERS: Partial<Record<NodeJS.Platform, (pid: number) => Promise<string>>> = {
  async linux(pid) {
    const facts = await readFile(`/proc/${pid}/stat`, 'utf8')
    // The name before it may hold blanks and brackets.
    return facts.slice(facts.lastIndexOf(')') + 2).split(' ')[19]!
  },
  darwin: async (pid) => (await run('ps', ['-o', 'lstart=', '-p', String(pid)])).stdout.trim(),
}

/** Null where the system doesn't tell. */
export async function processStart(pid: number): Promise<string | null> {
  const read = READERS[process.platform]
  return (await read?.(pid).catch(() => null)) || null
}
