// `npm test`: sets up what is missing, then checks and tests the whole tree and sums the results.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative, resolve } from 'node:path'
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
const failures = []
const check = (title, command, args) => (run(title, command, args) ? passed++ : failures.push(title))

check('Format and lint', bin('biome'), ['ci', '.'])
check('Imports', process.execPath, ['scripts/check-imports.mjs'])
check('Types', bin('tsc'), ['-p', '.'])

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
  const broken = result.testResults.flatMap(({ name, message, assertionResults }) => {
    const tests = assertionResults.filter(({ status }) => status === 'failed')
    // A file that could not be loaded fails without a failed test.
    if (!tests.length && message) return [`${relative(root, name)}\n${message}`]
    return tests.map(
      (test) => `${relative(root, name)}: ${test.fullName}\n${test.failureMessages.join('\n')}`,
    )
  })
  failures.push(...broken)
  if (!ok && !broken.length) failures.push(`Tests (${project})`)
}
rmSync(folder, { recursive: true, force: true })

// Once more, so that the end of a long log tells what to mend.
for (const failure of failures) console.log(`\nFAILED ${failure.slice(0, 3000)}`)
console.log(`\n${passed} passed, ${failures.length} failed`)
process.exit(failures.length === 0 ? 0 : 1)
