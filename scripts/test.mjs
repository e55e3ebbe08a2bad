// `npm test`: sets up what is missing, then checks and tests the whole tree and sums the results.
// `npm test -- --keep-times` also writes down how long each file takes, which says what starts first.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { alone } from './alone.mjs'
import { setUp } from './setup.mjs'
import { sharingTests } from './sharingTests.mjs'
import { countPassed, failuresOf, readResults, remarksOn, secondsOf } from './testResults.mjs'

const root = resolve(import.meta.dirname, '..')
if (!(await alone(join(root, '.cache', 'setting-up'), () => setUp({ forTests: true })))) process.exit(1)

const bin = (name) => join(root, 'node_modules', '.bin', name)

/** What runs beside something else shows its output when it has ended. */
async function run(title, command, args, { isBeside = false } = {}) {
  const started = Date.now()
  if (!isBeside) console.log(`\n=== ${title}`)
  const child = spawn(command, args, {
    cwd: root,
    stdio: ['ignore', ...Array(2).fill(isBeside ? 'pipe' : 'inherit')],
  })
  const output = []
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (chunk) => output.push(chunk))
  const status = await new Promise((end) => child.once('error', end).once('close', end))
  if (isBeside) console.log(`\n=== ${title}\n${Buffer.concat(output)}`)
  const seconds = Math.round((Date.now() - started) / 1000)
  console.log(`=== ${title}: ${status === 0 ? 'ok' : 'FAILED'} after ${seconds} s`)
  return status === 0
}

let passed = 0
const failures = []
const files = []

async function check(title, command, args) {
  if (await run(title, command, args, { isBeside: true })) passed++
  else failures.push(title)
}

const folder = mkdtempSync(join(tmpdir(), 'zerquill-results-'))
async function test(title, args, options) {
  const report = join(folder, `${title}.json`)
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const ok = await run(`Tests (${title})`, bin('vitest'), ['run', ...args, ...reporters], options)
  const tested = readResults(report, root)
  files.push(...tested)
  const broken = failuresOf(tested)
  failures.push(...broken)
  if (!ok && !broken.length) failures.push(`Tests (${title})`)
}

/** Loading `ui` fills the world of `making`, so those two never share. */
const SHARING = { making: ['common', 'making'], ui: ['ui'], host: ['host', 'platform', 'scripts'] }

async function testUnits() {
  const beside = ['--project', 'unit', '--maxWorkers=2']
  const others = []
  for (const [title, folders] of Object.entries(SHARING)) {
    const sharing = folders.flatMap((folder) => sharingTests(root, folder))
    others.push(...sharing.map((file) => `--exclude=${file}`))
    await test(`sharing in ${title}`, [...beside, '--no-isolate', ...sharing], { isBeside: true })
  }
  await test('unit', [...beside, ...others], { isBeside: true })
}

// Window tests mostly wait, and leave room for the others.
await Promise.all([
  check('Format and lint', bin('biome'), ['ci', '.']),
  check('Imports', process.execPath, ['scripts/check-imports.mjs']),
  check('Types', bin('tsc'), ['-p', '.']),
  test('app', ['--project', 'app']),
  testUnits(),
])
await test('live', ['--project', 'live'])
rmSync(folder, { recursive: true, force: true })
passed += countPassed(files)

if (process.argv.includes('--keep-times')) {
  const times = join(root, 'tests/seconds.json')
  const known = JSON.parse(readFileSync(times, 'utf8'))
  writeFileSync(times, `${JSON.stringify(secondsOf(files, known), null, 2)}\n`)
}

console.log(`\n${remarksOn(files)}`)
// Once more, so that the end of a long log tells what to mend.
for (const failure of failures) console.log(`\nFAILED ${failure.slice(0, 3000)}`)
console.log(`\n${passed} passed, ${failures.length} failed`)
process.exit(failures.length === 0 ? 0 : 1)
