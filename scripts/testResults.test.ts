/*
 * A real run of Vitest over four tiny files in a temporary folder writes a JSON report, and the
 * functions that read such reports are checked against it. That way the test notices when the
 * shape of the report changes.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/**
 * One file for each outcome: slow but sound, passed at the second try, failed twice, and failed
 * before any test began. The 1600 ms round to 2 s, just enough to be kept.
 */
const TESTS = {
  'whole.test.js': "test('slow', () => new Promise((end) => setTimeout(end, 1600)))",
  'lucky.test.js':
    "let tries = 0\ntest('lucky', () => { if (!tries++) throw new Error('The click was lost') })",
  'broken.test.js': "test('broken', () => { throw new Error('Really broken') })",
  'unreadable.test.js': "throw new Error('Not even loaded')",
}

test('a run ends with what failed, what is slow and what needed a second try', async () => {
  // Plain script, like the run that calls it.
  const results = await import('./testResults.mjs' as string)
  const folder = mkdtempSync(join(tmpdir(), 'zq-results-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const [name, text] of Object.entries(TESTS)) writeFileSync(join(folder, name), text)
  const report = join(folder, 'report.json')
  const vitest = resolve('node_modules/vitest/vitest.mjs')
  const options = ['--globals', '--retry=1', '--reporter=json', `--outputFile=${report}`]
  spawnSync(process.execPath, [vitest, 'run', '--root', folder, ...options])

  const files = results.readResults(report, folder)
  expect(results.countPassed(files)).toBe(2)
  const failures = results.failuresOf(files).join('\n')
  expect(failures).toMatch(/broken\.test\.js: broken\n.*Really broken/)
  expect(failures).toMatch(/unreadable\.test\.js\n.*Not even loaded/)
  expect(failures).not.toContain('lucky')
  // Splitting at the lines that end in a colon leaves nothing, the slowest tests and the retried
  // ones.
  const [, slowest, again] = results.remarksOn(files).split(/.*:$/m)
  expect(slowest).toMatch(/^\s+2 s {2}whole\.test\.js: slow/)
  expect(again.trim()).toMatch(/^lucky\.test\.js: lucky\n.*The click was lost$/)
  // The retried file keeps its known 7, and one that did not run is dropped.
  expect(results.secondsOf(files, { 'lucky.test.js': 7, 'gone.test.js': 9 })).toEqual({
    'lucky.test.js': 7,
    'whole.test.js': 2,
  })
})
