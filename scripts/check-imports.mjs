// Holds the direction of imports, and that folders of `ui` and `host` are used through their index.
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')

// What each top folder may import. `bridge` is the contract between pages and host.
const MAY_IMPORT = {
  common: ['common'],
  bridge: ['bridge', 'common'],
  platform: ['platform', 'common'],
  host: ['host', 'bridge', 'platform', 'common'],
  ui: ['ui', 'bridge', 'common'],
}

// Folders of `ui` that hold units one level further down.
const GROUPS = new Set(['ui/shell', 'ui/editor', 'ui/render', 'ui/graphics', 'ui/ai', 'host/ground', 'host/engines'])

const topOf = (file) => (file.startsWith('host/bridge/') ? 'bridge' : file.split('/')[0])

/** The folder whose index.ts is the way in, or null for files that stand outside of one. */
function unitOf(file) {
  const parts = file.split('/')
  if (parts[0] !== 'ui' && parts[0] !== 'host') return null
  const depth = GROUPS.has(`${parts[0]}/${parts[1]}`) && parts.length > 3 ? 3 : 2
  return parts.length > depth ? parts.slice(0, depth).join('/') : null
}

const files = execFileSync('git', ['ls-files', '-co', '--exclude-standard', '*.ts', '*.tsx'], {
  cwd: root,
  encoding: 'utf8',
})
  .split('\n')
  .filter(Boolean)

const faults = []
for (const file of files) {
  const allowed = MAY_IMPORT[topOf(file)]
  let text
  try {
    text = readFileSync(join(root, file), 'utf8')
  } catch {
    continue // deleted, not committed yet
  }
  if (!allowed) continue
  for (const [, spec] of text.matchAll(/(?:^|[^\w.])(?:from|import)\s*\(?\s*['"]([^'"]+)['"]/g)) {
    let target
    if (spec.startsWith('@/')) target = spec.slice(2)
    else if (spec.startsWith('.')) target = relative(root, resolve(root, dirname(file), spec))
    else continue
    if (/\?|\.css$/.test(target)) continue
    // Outside services stand in for tests of every layer.
    if (/\.test\.tsx?$/.test(file) && target.startsWith('platform/standins/')) continue
    const top = topOf(`${target}/`)
    if (!allowed.includes(top)) faults.push(`${file}: ${topOf(file)} must not import ${target}`)
    // The way in may be written with or without /index; a test may look inside its own unit only.
    const unit = unitOf(`${target}/index`)
    // `feature` is the light way in for the list of features.
    const isDeep = unit && !['', '/index', '/index.ts', '/feature'].some((end) => target === unit + end)
    if (isDeep && unit !== unitOf(file) && top !== 'bridge')
      faults.push(`${file}: reach ${unit} through its index, not ${target}`)
  }
}

for (const fault of faults) console.error(fault)
if (faults.length > 0) process.exit(1)
