// Holds the direction of imports, that no files or folders import each other in a circle, that folders of `ui`,
// `making` and `host` are used through their index, that no literal hides misspelled fields from the compiler behind
// a spread, and that texts keep to the glossary.
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { wordFaults } from './check-words.mjs'
import { circlesIn } from './circles.mjs'

const root = resolve(import.meta.dirname, '..')

// What each top folder may import. `bridge` is the contract between pages and host.
const MAY_IMPORT = {
  common: ['common'],
  bridge: ['bridge', 'common'],
  platform: ['platform', 'common'],
  host: ['host', 'bridge', 'platform', 'common'],
  making: ['making', 'bridge', 'common'],
  ui: ['ui', 'making', 'bridge', 'common'],
}

// Folders of `ui` that hold units one level further down.
const GROUPS = new Set([
  'ui/shell',
  'ui/editor',
  'ui/render',
  'ui/settings',
  'ui/graphics',
  'ui/ai',
  'ui/ai/chat',
  'making/world',
  'making/chat',
  'host/ground',
  'host/engines',
])

const topOf = (file) => (file.startsWith('host/bridge/') ? 'bridge' : file.split('/')[0])

/** The folder whose index.ts is the way in, or null for files that stand outside of one. */
function unitOf(file) {
  const parts = file.split('/')
  if (!['ui', 'making', 'host'].includes(parts[0])) return null
  let depth = 2
  while (GROUPS.has(parts.slice(0, depth).join('/')) && parts.length > depth + 1) depth++
  return parts.length > depth ? parts.slice(0, depth).join('/') : null
}

const files = execFileSync(
  'git',
  ['ls-files', '-co', '--exclude-standard', '*.ts', '*.tsx', '*.mjs', '*.cjs'],
  {
    cwd: root,
    encoding: 'utf8',
  },
)
  .split('\n')
  .filter(Boolean)

const faults = []
/** From file to file, types included. */
const imports = new Map(files.map((file) => [file, new Set()]))
/** From folder to folder, with a file that makes the way. */
const ways = new Map()
for (const file of files) {
  const allowed = MAY_IMPORT[topOf(file)]
  let text
  try {
    text = readFileSync(join(root, file), 'utf8')
  } catch {
    continue // deleted, not committed yet
  }
  // Elements of a page may take their properties that way.
  for (const spread of text.matchAll(/(?<!\{)\.\.\.\{\s*[\w$'"[.]/g))
    faults.push(
      `${file}:${text.slice(0, spread.index).split('\n').length}: write the fields themselves, not ...{ }`,
    )
  // Tests quote, and the glossary names what it forbids.
  if ((allowed || file.startsWith('scripts/')) && !/\.test\.|\/words\.mjs$/.test(file))
    faults.push(...wordFaults(file, text))
  for (const [, spec] of text.matchAll(/(?:^|[^\w.])(?:from|import)\s*\(?\s*['"]([^'"]+)['"]/g)) {
    let target
    if (spec.startsWith('@/')) target = spec.slice(2)
    else if (spec.startsWith('.')) target = relative(root, resolve(root, dirname(file), spec))
    else continue
    if (/\?|\.css$/.test(target)) continue
    const found = ['', '.ts', '.tsx', '/index.ts', '/index.tsx'].find((end) => imports.has(target + end))
    if (found !== undefined) imports.get(file).add(target + found)
    if (!allowed) continue
    // Outside services stand in for tests of every layer.
    if (/(\.test|\/testing)\.tsx?$/.test(file) && /^platform\/(standins|collaboration)\b/.test(target))
      continue
    // What tests of several layers need stands with the tests of the whole.
    if (/\.test\.tsx?$/.test(file) && /^tests\/(fixtures|sheets)\b/.test(target)) continue
    noteWay(file, target)
    const top = topOf(`${target}/`)
    if (!allowed.includes(top)) faults.push(`${file}: ${topOf(file)} must not import ${target}`)
    // The way in may be written with or without /index; a test may look inside its own unit only.
    const unit = unitOf(`${target}/index`)
    // `feature` is the light way in for the list of features.
    // What a unit offers to the tests of others stands in its `testing`.
    const ends = ['', '/index', '/index.ts', '/feature', ...(/\.test\.tsx?$/.test(file) ? ['/testing'] : [])]
    const isDeep = unit && !ends.some((end) => target === unit + end)
    if (isDeep && unit !== unitOf(file) && top !== 'bridge')
      faults.push(`${file}: reach ${unit} through its index, not ${target}`)
  }
}

function noteWay(file, target) {
  const [from, to] = [unitOf(file), unitOf(`${target}/index`)]
  // Tests and development pages may use what lies above them.
  if (!from || !to || from === to || /\.(test|dev)\.tsx?$/.test(file)) return
  if (!ways.has(from)) ways.set(from, new Map())
  if (!ways.get(from).has(to)) ways.get(from).set(to, file)
}

for (const circle of circlesIn(ways)) {
  const steps = circle.map((from, i) => {
    const to = circle[(i + 1) % circle.length]
    return `  ${from} → ${to} (${ways.get(from).get(to)})`
  })
  faults.push(`These folders import each other in a circle:\n${steps.join('\n')}`)
}
for (const circle of circlesIn(imports))
  faults.push(`These files import each other in a circle:\n  ${[...circle, circle[0]].join('\n  → ')}`)

for (const fault of faults) console.error(fault)
if (faults.length > 0) process.exit(1)
