/*
 * Starts real programs and checks both what `runProgram` answers and the sentence that `failureOf`
 * makes of it. Node runs short scripts that fail, flood, hang or ignore signals. The pipe cases
 * need `mkfifo`, `ffmpeg` and `ffprobe` on the machine, and would hang if either program opened
 * the pipe.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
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
    'somebody who listens and has no use for it',
    "setInterval(() => process.stdout.write('x'))",
    {
      // What a listener throws ends the program, and its message stands alone, without the tool's
      // name in front.
      onOutput() {
        throw new Error('Hier ist nichts.')
      },
    },
    { code: null },
    /^Hier ist nichts\.$/,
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
      // The script writes 'ready' after its SIGTERM handler is set, so the abort can't arrive
      // before the handler.
      onError: () => cancelOnce.abort(),
    })
  // `cancelled` reads this variable at each call; an aborted controller stays aborted, so the
  // second run needs a new one.
  let cancelOnce = new AbortController()
  expect(await cancelled("process.on('SIGTERM', () => process.exit(7))")).toMatchObject({ code: 7 })
  cancelOnce = new AbortController()
  expect(await cancelled("process.on('SIGTERM', () => {})")).toMatchObject({ killedBy: 'SIGKILL' })
})

test.each([
  ['a pipe', 'wait.mp4', /„.*wait\.mp4“ ist keine Datei/],
  ['a list of files, one of them a pipe,', 'list.mp4', /whitelist/],
  ['a playlist with a pipe', 'playlist.mp4', /whitelist/],
])('%s in the place of a film is told, not waited for', async (_, name, failure) => {
  const folder = mkdtempSync(join(tmpdir(), 'zq-pipe-'))
  execFileSync('mkfifo', [join(folder, 'wait.mp4')])
  // The content decides the format, not the name: this is read as `concat`, which `FILE_FORMATS`
  // lacks.
  writeFileSync(join(folder, 'list.mp4'), 'ffconcat version 1.0\nfile wait.mp4\n')
  const piece = '#EXTINF:9,\nwait.mp4\n#EXT-X-ENDLIST\n'
  writeFileSync(join(folder, 'playlist.mp4'), `#EXTM3U\n#EXT-X-TARGETDURATION:9\n${piece}`)
  const film = join(folder, name)
  // Here `-f null` follows `-i` and so describes the output; the whitelist still guards the input.
  const runs = [runProgram('ffmpeg', ['-i', film, '-f', 'null', '-']), runProgram('ffprobe', [film])]
  for (const answer of await Promise.all(runs)) expect(failureOf('tool', answer)).toMatch(failure)
  rmSync(folder, { recursive: true })
})

test('a program that is not there is an answer, not an exception', async () => {
  expect(failureOf('tool', await runProgram('/nowhere/tool', []))).toContain('ENOENT')
})
