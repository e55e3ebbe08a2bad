// Installs what a fresh machine lacks: the Node packages, a browser and FFmpeg, and Xvfb for quick exports.
// Tests also need what single features use: OpenCV, Tesseract, a speaking voice and Blender.
import { spawn, spawnSync } from 'node:child_process'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statfsSync,
  writeFileSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { createInterface } from 'node:readline/promises'
import { findBrowser, findProgram } from '../platform/programs/find.mjs'

const root = resolve(import.meta.dirname, '..')
const packages = join(root, 'node_modules')
/** Names the Node that the packages were installed for: some of them bring programs that fit one only. */
const INSTALLED_FOR = '.node-version'
const NEEDED_BYTES = 1.5 * 1024 ** 3

const isThere =
  (...names) =>
  () =>
    findProgram(...names) !== null

const hasOpenCv = () =>
  ['/usr/bin/python3', 'python3'].some(
    (python) => spawnSync(python, ['-c', 'import cv2, numpy'], { stdio: 'ignore' }).status === 0,
  )

const readsGerman = () =>
  /^deu\s*$/m.test(spawnSync('tesseract', ['--list-langs'], { encoding: 'utf8' }).stdout ?? '')

/** For windows that nobody sees; only some systems have it. */
const HEADLESS = 'chromium-headless-shell'

/** What is needed, with the packages that bring it, by the program that installs them; the first one that it knows. */
const NEEDED = [
  {
    title: 'Chromium',
    isThere: () => findBrowser() !== null,
    packages: {
      'apt-get': ['chromium', 'chromium-browser'],
      dnf: ['chromium'],
      pacman: ['chromium'],
      zypper: ['chromium'],
      brew: ['--cask google-chrome'],
    },
    // Fonts and language files make the browser's own few texts German and readable, and emojis in titles coloured.
    extras: {
      'apt-get': [
        'chromium-sandbox',
        'chromium-l10n',
        HEADLESS,
        'fonts-liberation',
        'fonts-noto-core',
        'fonts-noto-color-emoji',
        'xdg-utils',
      ],
      dnf: ['xdg-utils', 'google-noto-color-emoji-fonts'],
      pacman: ['xdg-utils', 'noto-fonts-emoji'],
    },
  },
  {
    title: 'FFmpeg',
    isThere: () => findProgram('ffmpeg') !== null && findProgram('ffprobe') !== null,
    packages: {
      'apt-get': ['ffmpeg'],
      dnf: ['ffmpeg', 'ffmpeg-free'],
      pacman: ['ffmpeg'],
      zypper: ['ffmpeg'],
      brew: ['ffmpeg'],
    },
    extras: { dnf: ['openh264'] },
  },
  ...(process.platform === 'linux'
    ? [
        {
          title: 'Xvfb',
          isThere: isThere('Xvfb'),
          packages: {
            'apt-get': ['xvfb'],
            dnf: ['xorg-x11-server-Xvfb'],
            pacman: ['xorg-server-xvfb'],
            zypper: ['xorg-x11-server-Xvfb'],
          },
          without: 'Ohne Xvfb läuft alles, nur der Export dauert länger.',
        },
      ]
    : []),
]

const quiet = (program, args) => spawnSync(program, args, { stdio: 'ignore' }).status === 0

const FOR_TESTS = [
  {
    title: 'Headless Chromium',
    isThere: () => findProgram(HEADLESS) !== null || !quiet('apt-cache', ['show', HEADLESS]),
    packages: { 'apt-get': [HEADLESS] },
    without: 'Ohne chromium-headless-shell prüft der Test dasselbe, er dauert nur länger.',
  },
  {
    title: 'OpenCV for Python',
    isThere: hasOpenCv,
    packages: {
      'apt-get': ['python3-opencv'],
      dnf: ['python3-opencv'],
      pacman: ['python-opencv'],
      brew: ['opencv'],
    },
    extras: { 'apt-get': ['opencv-data'] },
  },
  {
    title: 'Tesseract',
    isThere: isThere('tesseract'),
    packages: {
      'apt-get': ['tesseract-ocr'],
      dnf: ['tesseract'],
      pacman: ['tesseract'],
      brew: ['tesseract'],
    },
  },
  {
    title: 'German for Tesseract',
    isThere: readsGerman,
    packages: {
      'apt-get': ['tesseract-ocr-deu'],
      dnf: ['tesseract-langpack-deu'],
      pacman: ['tesseract-data-deu'],
      brew: ['tesseract-lang'],
    },
  },
  {
    title: 'eSpeak NG',
    isThere: isThere('espeak-ng'),
    packages: { 'apt-get': ['espeak-ng'], dnf: ['espeak-ng'], pacman: ['espeak-ng'], brew: ['espeak-ng'] },
  },
  {
    title: 'Blender',
    isThere: isThere('blender'),
    packages: { 'apt-get': ['blender'], dnf: ['blender'], pacman: ['blender'], brew: ['--cask blender'] },
  },
]

const MANAGERS = {
  'apt-get': {
    prepare: ['apt-get', 'update'],
    install: ['apt-get', 'install', '-y', '--no-install-recommends'],
    knows: (name) => quiet('apt-cache', ['show', name]),
  },
  dnf: { install: ['dnf', 'install', '-y'], knows: (name) => quiet('dnf', ['-q', 'info', name]) },
  pacman: {
    install: ['pacman', '-S', '--noconfirm', '--needed'],
    knows: (name) => quiet('pacman', ['-Si', name]),
  },
  zypper: { install: ['zypper', '--non-interactive', 'install'], knows: () => true },
  brew: { install: ['brew', 'install'], knows: () => true, withoutRights: true },
}

/** Says in one sentence what to do, and ends. */
function giveUp(sentence) {
  console.error(`\n${sentence}`)
  process.exit(1)
}

const run = ([program, ...args]) => spawnSync(program, args, { cwd: root, stdio: 'inherit' }).status === 0

/** Whether every package stands there in the version that the lock file names, installed for this Node. */
function arePackagesFresh() {
  try {
    const read = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages
    const installed = read('node_modules/.package-lock.json')
    return (
      readFileSync(join(packages, INSTALLED_FOR), 'utf8') === process.version &&
      Object.entries(read('package-lock.json')).every(
        ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
      )
    )
  } catch {
    return false
  }
}

function freeBytes() {
  try {
    const { bavail, bsize } = statfsSync(root)
    return bavail * bsize
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

/** The npm that started us is there, whatever the search path says and however this system names it. */
const npm = /npm-cli\.js$/.test(process.env.npm_execpath ?? '')
  ? [process.execPath, process.env.npm_execpath]
  : ['npm']

/** Ends at once when we are ended: it would go on writing while the next start installs. */
async function runNpm(args, cwd) {
  const [program, ...first] = npm
  // Windows starts its command files through a shell only.
  const shell = process.platform === 'win32' && program !== process.execPath
  const child = spawn(program, [...first, ...args], { cwd, stdio: 'inherit', shell })
  const stop = () => {
    child.kill('SIGKILL')
    process.exit(1)
  }
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  for (const signal of signals) process.on(signal, stop)
  const status = await new Promise((end) => child.once('error', end).once('close', end))
  for (const signal of signals) process.off(signal, stop)
  return status === 0
}

/** Answers false when the packages are old and new ones can't be had; the old ones stay then. */
async function installPackages() {
  if (arePackagesFresh()) return true
  if (freeBytes() < NEEDED_BYTES)
    giveUp('Auf diesem Datenträger sind weniger als 1,5 GB frei: Schaffe Platz und starte noch einmal.')
  console.log('Die Node-Pakete werden geladen. Das kann ein paar Minuten dauern…')
  const unfinished = join(root, '.cache', 'packages')
  rmSync(unfinished, { recursive: true, force: true })
  mkdirSync(unfinished, { recursive: true })
  for (const file of ['package.json', 'package-lock.json'])
    copyFileSync(join(root, file), join(unfinished, file))
  // Their own scripts only advertise, or fill in what we don't use.
  const install = ['ci', '--no-audit', '--no-fund', '--ignore-scripts']
  if (!(await runNpm(install, unfinished))) return false
  const old = join(unfinished, 'old')
  try {
    if (existsSync(packages)) renameSync(packages, old)
    renameSync(join(unfinished, 'node_modules'), packages)
  } catch {
    // One of the folders lies on another disk, or is in use.
    if (!(await runNpm(install, root))) {
      if (existsSync(old)) {
        rmSync(packages, { recursive: true, force: true })
        renameSync(old, packages)
      }
      return false
    }
  }
  writeFileSync(join(packages, INSTALLED_FOR), process.version)
  rmSync(unfinished, { recursive: true, force: true })
  return true
}

const asLine = (commands) => commands.map((command) => command.join(' ')).join(' && ')

/** The commands as this user has to type them; asks before rights are used. */
async function withRights(commands, titles) {
  if (process.getuid?.() === 0) return commands
  if (!process.stdin.isTTY || !findProgram('sudo')) {
    const typed = findProgram('sudo')
      ? asLine(commands.map((command) => ['sudo', ...command]))
      : `su - -c '${asLine(commands)}'`
    return { toType: typed }
  }
  const asTyped = commands.map((command) => ['sudo', ...command])
  const terminal = createInterface({ input: process.stdin, output: process.stdout })
  const question = `Es fehlt: ${titles}. Jetzt „${asLine(asTyped)}“ ausführen? [J/n] `
  // Strg+C is an answer, too.
  const answer = await terminal.question(question).catch(() => giveUp('Abgebrochen.'))
  terminal.close()
  return /^(y.*|j.*|)$/i.test(answer.trim()) ? asTyped : { toType: asLine(asTyped) }
}

async function installPrograms(missing) {
  const name = Object.keys(MANAGERS).find((program) => findProgram(program))
  const titles = missing.map(({ title }) => title).join(', ')
  const isVital = missing.some(({ without }) => !without)
  const goOn = (sentence) => {
    if (isVital) giveUp(sentence)
    for (const { without } of missing) console.log(without)
  }
  if (!name) {
    const how = process.platform === 'win32' ? ' („winget install Google.Chrome Gyan.FFmpeg“)' : ''
    return goOn(`Es fehlt: ${titles}. Installiere das${how} und starte noch einmal.`)
  }

  const { prepare, install, knows, withoutRights } = MANAGERS[name]
  // Lists that were never fetched know no package at all.
  if (prepare && process.getuid?.() === 0) run(prepare)
  const packages = missing.flatMap(({ packages, extras }) => [
    ...[packages[name]?.find(knows) ?? packages[name]?.[0]].filter(Boolean),
    ...(extras?.[name] ?? []).filter(knows),
  ])
  const commands = [
    ...(prepare && process.getuid?.() !== 0 ? [prepare] : []),
    [...install, ...packages.flatMap((words) => words.split(' '))],
  ]
  const typed = withoutRights ? commands : await withRights(commands, titles)
  if (typed.toType)
    return goOn(`Es fehlt: ${titles}. Installiere es so und starte noch einmal:\n\n  ${typed.toType}`)
  console.log(`Installiert wird: ${packages.join(', ')}…`)
  for (const command of typed) run(command)
  const left = missing.filter((program) => !program.isThere())
  for (const { without } of left) if (without) console.log(without)
  const vital = left.filter(({ without }) => !without)
  if (vital.length > 0)
    giveUp(
      `${new Intl.ListFormat('de').format(vital.map(({ title }) => title))} ${vital.length === 1 ? 'ließ' : 'ließen'} sich nicht installieren (siehe oben). Installiere das von Hand und starte noch einmal.`,
    )
}

/** Answers whether everything is as the sources want it; false when only an earlier build can run. */
export async function setUp({ forTests = false } = {}) {
  // What may ask the user comes before what takes minutes.
  const missing = [...NEEDED, ...(forTests ? FOR_TESTS : [])].filter((program) => !program.isThere())
  if (missing.length > 0) await installPrograms(missing)
  return installPackages()
}
