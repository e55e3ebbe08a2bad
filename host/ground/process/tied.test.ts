/*
 * Runs the shown source in a second Node process that starts a long sleep, then ends that process
 * in an orderly or a violent way and watches by process id whether the sleep goes too.
 */
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { transformWithOxc } from 'vite'
import { expect, test } from 'vitest'

test.each([
  ['ends', 'process.exit()'],
  ['crashes', "process.kill(process.pid, 'SIGKILL')"],
])('nothing outlives the process that started it when that %s', async (_, end) => {
  const source = await readFile(new URL('./tied.ts', import.meta.url), 'utf8')
  const { code } = await transformWithOxc(source, 'tied.ts')
  const starter = `${code}
    const { pid } = spawnTied('sleep', ['4321'], { stdio: 'ignore' })
    // A program is only tied once it has begun.
    setTimeout(() => { console.log(pid); ${end} }, 2000)`
  // A starter that kills itself makes this reject; the error still carries what was printed
  // before, so the id can be read in both cases.
  const { stdout } = await promisify(execFile)(process.execPath, [
    '--input-type=module',
    '-e',
    starter,
  ]).catch((error) => error)
  // The sleep would last 4321 seconds, so within this minute it can't simply have run out.
  await expect.poll(() => isRunning(Number(stdout)), { timeout: 60_000 }).toBe(false)
})

/** A dead child stays listed as a zombie where nobody collects orphans. */
const isRunning = async (pid: number) => {
  const { stdout } = await promisify(execFile)('ps', ['-o', 'stat=', '-p', String(pid)]).catch(() => ({
    stdout: '',
  }))
  return stdout.trim() !== '' && !stdout.startsWith('Z')
}
