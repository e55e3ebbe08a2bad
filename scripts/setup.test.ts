/*
 * Runs the set-up scripts in Nodes of their own, mostly on a makeshift computer: a temporary
 * folder with copies of the scripts, shell scripts posing as programs, and an empty package list.
 * `computer` builds one and notes its folder in `folders`, which is emptied after each test. Its
 * `setUp` waits for the end, so tests that need a running process use `spawn` instead.
 */
import { spawn, spawnSync } from 'node:child_process'
import {
  chmodSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterEach, expect, test } from 'vitest'

const root = resolve(import.meta.dirname, '..')
const folders: string[] = []
afterEach(() => {
  // `splice(0)` hands over the folders and empties the list at once, so the next test doesn't
  // delete them again.
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true })
})

/** A computer with just these programs, each a few lines of shell, and a checkout that needs no packages. */
function computer(programs: Record<string, string>) {
  const home = mkdtempSync(join(tmpdir(), 'zq-setup-'))
  folders.push(home)
  const bin = join(home, 'bin')
  const put = (name: string, script: string) => {
    writeFileSync(join(bin, name), `#!/bin/bash\n${script}\n`)
    chmodSync(join(bin, name), 0o755)
  }
  mkdirSync(bin)
  for (const [name, script] of Object.entries(programs)) put(name, script)
  for (const folder of ['scripts', 'platform/programs'])
    cpSync(join(root, folder), join(home, folder), { recursive: true })
  mkdirSync(join(home, 'node_modules'))
  // With no packages listed nothing can be outdated. Together with the matching .node-version
  // below, the set-up takes the packages for fresh and never calls npm.
  for (const file of ['package.json', 'package-lock.json', 'node_modules/.package-lock.json'])
    writeFileSync(join(home, file), '{"packages":{}}')
  writeFileSync(join(home, 'node_modules/.node-version'), process.version)
  const setUp = (env: NodeJS.ProcessEnv = {}, options = {}) => {
    // The import starts from the working folder, so the copied script runs and takes `home` for
    // its root.
    const script = `const { setUp } = await import('./scripts/setup.mjs'); console.log('ready', await setUp(${JSON.stringify(options)}))`
    const { status, stdout, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', script], {
      cwd: home,
      env: { PATH: bin, HOME: home, BIN: bin, ...env },
      encoding: 'utf8',
    })
    // Refusals go to stderr and the rest to stdout, so tests look in both; stdout stands first,
    // whatever came first.
    return { status, told: stdout + stderr }
  }
  return { home, setUp }
}

/** Installs what it is asked for as programs that do nothing, and refuses all when it doesn't know one. */
const PACKAGES = `
for word in "$@"; do
  case "$word" in
    chromium|chromium-browser|ffmpeg) programs="$programs $word" ;;
    xvfb) programs="$programs Xvfb" ;;
    install|update|-y|--*|fonts-*|xdg-utils) ;;
    *) echo "E: Unable to locate package $word"; exit 100 ;;
  esac
done
for program in $programs; do
  echo "#!/bin/bash" > $BIN/$program; /bin/chmod +x $BIN/$program
  [ $program = ffmpeg ] && /bin/cp $BIN/ffmpeg $BIN/ffprobe
done
exit 0`
/**
 * The set-up calls `apt-cache show <name>`, so $2 is the name. The spaces around it make whole
 * words match: "chromium" isn't found in "chromium-browser".
 */
const KNOWS = (names: string) => `case " ${names} " in *" $2 "*) exit 0 ;; *) exit 100 ;; esac`

const isRoot = process.getuid?.() === 0

// Anyone else would only be told what to type, since the child has no terminal to ask on.
test.runIf(isRoot)('a system that lacks some of the packages gets the others', () => {
  // chromium is unknown here, so the second name must be taken, and unknown extras such as
  // chromium-l10n left out. One wrong name makes the fake apt-get install nothing.
  const { setUp } = computer({
    'apt-get': PACKAGES,
    'apt-cache': KNOWS('chromium-browser ffmpeg xvfb fonts-liberation xdg-utils'),
  })
  expect(setUp()).toMatchObject({ status: 0, told: expect.stringContaining('ready true') })
})

const NOTHING = 'exit 0'
// No package manager is there, so nothing gets installed. Xvfb has a sentence for doing without
// it, so its lack ends with 0; a lack of FFmpeg or Chromium ends with 1.
test.each([
  [{ chromium: NOTHING, ffmpeg: NOTHING, ffprobe: NOTHING }, 0, 'nur der Export dauert länger'],
  [{ 'google-chrome': NOTHING, ffmpeg: NOTHING, ffprobe: NOTHING, Xvfb: NOTHING }, 0, 'ready true'],
  [{ chromium: NOTHING, Xvfb: NOTHING }, 1, 'Es fehlt: FFmpeg. Installiere das'],
  [{ ffmpeg: NOTHING, ffprobe: NOTHING, Xvfb: NOTHING }, 1, 'Es fehlt: Chromium. Installiere das'],
])('with the programs %o it ends with %i and says "%s"', (programs, status, told) => {
  const answer = computer(programs).setUp()
  expect(answer).toMatchObject({ status, told: expect.stringContaining(told) })
})

const ALL = { chromium: NOTHING, ffmpeg: NOTHING, ffprobe: NOTHING, Xvfb: NOTHING }

test.each([
  ['eng', true],
  ['deu\neng', false],
])('of a Tesseract that reads %j German is asked for: %s', (languages, isMissing) => {
  const { told } = computer({ ...ALL, tesseract: `echo "${languages}"` }).setUp({}, { forTests: true })
  // Only this title is looked for, as other test programs are missing too and stand in the same
  // sentence.
  expect(/Es fehlt: .*German for Tesseract/.test(told)).toBe(isMissing)
})

test('another Node gets its packages anew, by the npm that started it; the old ones go only for new ones', () => {
  const { home, setUp } = computer(ALL)
  // The name matters: the set-up runs `npm_execpath` with its own Node only if it ends in
  // npm-cli.js.
  const npm = join(home, 'npm-cli.js')
  const packages = join(home, 'node_modules')
  const anotherNode = () => writeFileSync(join(packages, '.node-version'), 'v20.0.0')
  writeFileSync(join(packages, 'old'), '')
  anotherNode()
  // Half of them came, then the connection went.
  const half = "require('node:fs').mkdirSync('node_modules/new', { recursive: true })"
  writeFileSync(npm, `${half}; process.exit(1)`)
  expect(setUp({ npm_execpath: npm }).told).toContain('ready false')
  // npm worked in .cache/packages, so its half-filled folder never touched this one.
  expect(readdirSync(packages)).toEqual(['.node-version', '.package-lock.json', 'old'])

  // Leaves the list of installed packages that a later start compares with the lock file.
  const whole = "require('node:fs').copyFileSync('package-lock.json', 'node_modules/.package-lock.json')"
  writeFileSync(npm, `${half}; ${whole}; console.log('asked to', process.argv[2])`)
  expect(setUp({ npm_execpath: npm }).told).toMatch(/asked to ci\nready true/)
  // The folder is swapped as a whole, not merged: "old" is gone, and .node-version was written
  // anew afterwards.
  expect(readdirSync(packages)).toEqual(['.node-version', '.package-lock.json', 'new'])
  // Nothing but this line may come: a call of npm would have printed "asked to ci" before it.
  expect(setUp({ npm_execpath: npm }).told).toBe('ready true\n')
})

test('a set-up that is broken off leaves no npm at work', async () => {
  const { home } = computer(ALL)
  // Without the folder the packages don't count as fresh, so npm has to run.
  rmSync(join(home, 'node_modules'), { recursive: true })
  const npm = join(home, 'npm-cli.js')
  // Like the real one, it would rather tidy up first.
  writeFileSync(
    npm,
    "process.on('SIGINT', () => {}); console.log('at work'); setTimeout(() => console.log('tidied up'), 10_000)",
  )
  const script = "await (await import('./scripts/setup.mjs')).setUp()"
  const starting = spawn(process.execPath, ['--input-type=module', '-e', script], {
    cwd: home,
    env: { PATH: join(home, 'bin'), npm_execpath: npm },
  })
  let told = ''
  starting.stdout.on('data', (chunk) => {
    told += chunk
    // The signal goes to the set-up alone, and only once npm runs. npm ignores SIGINT anyway, so
    // just the set-up's SIGKILL can end it.
    if (told.endsWith('at work\n')) starting.kill('SIGINT')
  })
  // Whoever still writes keeps the output open.
  await new Promise((ended) => starting.on('close', ended))
  // An npm left alive would hold back the end of the output and add "tidied up" to it.
  expect(told).toMatch(/at work\n$/)
})

test.each([
  ['18.20.4', 1],
  ['20.12.0', 1],
  ['20.19.0', 0],
  ['21.7.3', 1],
  ['22.11.0', 1],
  ['22.12.0', 0],
  ['24.1.0', 0],
])('Node %s ends with %i, and an old one says what is needed', (version, expected) => {
  // `process.versions` can't simply be assigned to, so the property is defined anew before the
  // script reads it. 21.7.3 fails because 21 is neither above 22 nor listed in OLDEST.
  const script = `Object.defineProperty(process, 'versions', { value: { node: '${version}' } }); require('./scripts/node.cjs')`
  const { status, stderr } = spawnSync(process.execPath, ['-e', script], { cwd: root, encoding: 'utf8' })
  expect(status).toBe(expected)
  expect(stderr.includes('braucht Node 20.19')).toBe(expected === 1)
})

test('of two starts one waits for the other, and for none that was killed', async () => {
  const { home } = computer({})
  writeFileSync(join(home, 'busy'), '999999999')
  const script = `
    const { alone } = await import('./scripts/alone.mjs')
    await alone('busy', async () => {
      const { appendFileSync } = await import('node:fs')
      appendFileSync('log', 'a')
      await new Promise((resolve) => setTimeout(resolve, 300))
      appendFileSync('log', 'b')
    })`
  // Started without waiting, so that all three really compete.
  const start = () =>
    new Promise((resolve) =>
      spawn(process.execPath, ['--input-type=module', '-e', script], { cwd: home }).on('exit', resolve),
    )
  expect(await Promise.all([start(), start(), start()])).toEqual([0, 0, 0])
  // Two at work together would put an "a" between another's "a" and "b", which lie 300 ms apart,
  // as in "aabb".
  expect(readFileSync(join(home, 'log'), 'utf8')).toBe('ababab')
})
