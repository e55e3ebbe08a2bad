/*
 * Runs real child processes through `runProgram` to check that each tested way of ending arrives
 * as a result, which `failureOf` then puts into words, and that a child doesn't survive its
 * starter, whether that exits or is killed.
 */
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { transformWithOxc } from 'vite'
import { expect, test } from 'vitest'
import { failureOf, runProgram } from './process'

const node = (script: string, options = {}) => runProgram(process.execPath, ['-e', script], options)

// The abort signal starts counting when this table is built, so it may fire before its case
// begins. Then no child is started and the text says cancelled; otherwise the kill signal is named
// first, hence a pattern with both.
test.each([
  [
    'a failure',
    "console.error('broken pipe'); process.exit(3)",
    {},
    { code: 3 },
    'tool exited with code 3: broken pipe',
  ],
  [
    'a time-out',
    'setTimeout(() => {}, 1e5)',
    { timeoutMs: 300 },
    { killedBy: 'SIGKILL', timedOutMs: 300 },
    /timed out after 300ms/,
  ],
  [
    'too much output',
    "setInterval(() => process.stdout.write('x'.repeat(1e5)))",
    { maxOutput: 1e6 },
    { killedBy: 'SIGKILL' },
    /SIGKILL/,
  ],
  [
    'a cancelled run',
    'setTimeout(() => {}, 1e5)',
    { signal: AbortSignal.timeout(300) },
    { cancelled: true },
    /cancelled|SIGKILL/,
  ],
])('%s ends the program and says so', async (_, script, options, result, failure) => {
  const answer = await node(script, options)
  expect(answer).toMatchObject(result)
  expect(failureOf('tool', answer)).toMatch(failure)
})

test('a program that is not there is an answer, not an exception', async () => {
  expect(failureOf('tool', await runProgram('/nowhere/tool', []))).toContain('ENOENT')
})

test.each([
  ['ends', 'process.exit()'],
  ['crashes', "process.kill(process.pid, 'SIGKILL')"],
])('nothing outlives the process that started it when that %s', async (_, end) => {
  // The starter runs from a string in a Node process of its own, so the types are stripped from
  // the source first.
  const source = await readFile(new URL('./process.ts', import.meta.url), 'utf8')
  const { code } = await transformWithOxc(source, 'process.ts')
  const starter = `${code}
    runProgram('sleep', ['4321'], { onStart: ({ pid }) => setTimeout(() => { console.log(pid); ${end} }, 200) })`
  // A killed starter makes this reject, but the error still carries the printed pid in `stdout`.
  const { stdout } = await promisify(execFile)(process.execPath, [
    '--input-type=module',
    '-e',
    starter,
  ]).catch((error) => error)
  // After SIGKILL no exit handler runs in the starter, so on Linux the child's end then rests on
  // setpriv.
  await expect.poll(() => isRunning(Number(stdout))).toBe(false)
})

/** A dead child stays listed as a zombie where nobody collects orphans. */
const isRunning = async (pid: number) => {
  const { stdout } = await promisify(execFile)('ps', ['-o', 'stat=', '-p', String(pid)]).catch(() => ({
    stdout: '',
  }))
  return stdout.trim() !== '' && !stdout.startsWith('Z')
}
