// `npm test`: sets up what is missing, then checks and tests the whole tree and sums the results.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setUp } from './setup.mjs'

const root = resolve(import.meta.dirname, '..')
if (!(await setUp({ forTests: true }))) process.exit(1)

const bin = (name) => join(root, 'node_modules', '.bin', name)
const run = (title, command, args, env = {}) => {
  const started = Date.now()
  console.log(`\n=== ${title}`)
  const { status } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...env },
  })
  console.log(
    `=== ${title}: ${status === 0 ? 'ok' : 'FAILED'} after ${Math.round((Date.now() - started) / 1000)} s`,
  )
  return status === 0
}

let passed = 0
let failed = 0
const count = (ok) => (ok ? passed++ : failed++)

count(run('Format and lint', bin('biome'), ['ci', '.']))
count(run('Imports', process.execPath, ['scripts/check-imports.mjs']))
count(run('Types', bin('tsc'), ['-p', '.']))

const folder = mkdtempSync(join(tmpdir(), 'zerquill-results-'))
for (const project of ['unit', 'app', 'live']) {
  const report = join(folder, `${project}.json`)
  const ok = run(`Tests (${project})`, bin('vitest'), [
    'run',
    '--project',
    project,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  ])
  const result = JSON.parse(readFileSync(report, 'utf8'))
  passed += result.numPassedTests
  failed += result.numFailedTests
  // A file that could not be loaded fails without a failed test.
  if (!ok && result.numFailedTests === 0) failed++
}
rmSync(folder, { recursive: true, force: true })

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
