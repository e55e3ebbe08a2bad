import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { failureOf, runProgram } from '.'

const node = (script: string, options = {}) => runProgram(process.execPath, ['-e', script], options)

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

test('a cancelled program may put its things in order, but not for ever', async () => {
  const cancelled = (script: string) =>
    node(`${script}; console.error('ready'); setInterval(() => {}, 1e5)`, {
      signal: cancelOnce.signal,
      graceMs: 500,
      onError: () => cancelOnce.abort(),
    })
  let cancelOnce = new AbortController()
  expect(await cancelled("process.on('SIGTERM', () => process.exit(7))")).toMatchObject({ code: 7 })
  cancelOnce = new AbortController()
  expect(await cancelled("process.on('SIGTERM', () => {})")).toMatchObject({ killedBy: 'SIGKILL' })
})

test('a pipe in the place of a film is told, not waited for', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-pipe-'))
  const pipe = join(folder, 'film.mp4')
  execFileSync('mkfifo', [pipe])
  const runs = [runProgram('ffmpeg', ['-i', pipe, '-f', 'null', '-']), runProgram('ffprobe', [pipe])]
  for (const answer of await Promise.all(runs))
    expect(failureOf('tool', answer)).toBe(`„${pipe}“ ist keine Datei.`)
  rmSync(folder, { recursive: true })
})

test('a program that is not there is an answer, not an exception', async () => {
  expect(failureOf('tool', await runProgram('/nowhere/tool', []))).toContain('ENOENT')
})
