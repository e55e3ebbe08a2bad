// `npm start`: sets up what is missing, builds what is stale and opens the application.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { alone } from './alone.mjs'
import { setUp } from './setup.mjs'

const root = resolve(import.meta.dirname, '..')
const dist = join(root, 'dist')
const host = join(dist, 'host', 'main.js')
const SOURCES = [
  'common',
  'host',
  'platform',
  'ui',
  'making',
  'resources',
  'scripts/build.mjs',
  'package-lock.json',
]

function filesOf(path) {
  const full = join(root, path)
  if (!existsSync(full)) return []
  if (!statSync(full).isDirectory()) return path.includes('.test.') ? [] : [path]
  return readdirSync(full).flatMap((name) => filesOf(`${path}/${name}`))
}

function hashOfSources() {
  const hash = createHash('sha256')
  for (const source of SOURCES) {
    for (const file of filesOf(source)) hash.update(file).update(readFileSync(join(root, file)))
  }
  return hash.digest('hex')
}

async function buildWhenStale() {
  const stamp = join(dist, 'sources')
  const sources = hashOfSources()
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === sources) return
  console.log('Zerquill wird gebaut…')
  const { buildAll } = await import('./build.mjs')
  const unfinished = join(root, '.cache', 'dist.new')
  await buildAll(unfinished)
  writeFileSync(join(unfinished, 'sources'), sources)
  rmSync(dist, { recursive: true, force: true })
  renameSync(unfinished, dist)
}

// A running copy comes to the front; its pages must not change under it.
if (existsSync(host)) {
  const { status } = spawnSync(process.execPath, [host, '--hand-over'], { cwd: root, stdio: 'inherit' })
  if (status === 0) process.exit(0)
}

// Two first starts at once would install and build over each other.
await alone(join(root, '.cache', 'setting-up'), async () => {
  if (await setUp()) return buildWhenStale()
  if (!existsSync(host)) {
    console.error(
      '\nDie Node-Pakete ließen sich nicht laden. Prüfe die Internetverbindung und starte noch einmal.',
    )
    process.exit(1)
  }
  console.log('Die neuen Node-Pakete ließen sich nicht laden: Es startet der letzte Stand.')
})

const running = spawn(process.execPath, [host, ...process.argv.slice(2)], {
  cwd: root,
  stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
})
running.once('message', () =>
  console.log('\nZerquill läuft. Strg+C beendet es hier; was noch kommt, ist sein Protokoll.\n'),
)
// The host ends everything in order before it goes.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => running.kill(signal))
// npm ends without telling the scripts it runs.
const { ppid } = process
setInterval(() => process.ppid !== ppid && running.kill('SIGTERM'), 500).unref()
running.on('exit', (code) => process.exit(code ?? 1))
