// Installs what a fresh machine lacks: the Node packages, Chromium, FFmpeg and, for quick exports, Xvfb.
// Tests also need what single features use: OpenCV, Tesseract, a speaking voice and Blender.
import { spawnSync } from 'node:child_process'
import { accessSync, constants, readFileSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import { createInterface } from 'node:readline/promises'

const root = resolve(import.meta.dirname, '..')
const OLDEST_NODE = [20, 12]

const PROGRAMS = [
  { title: 'Chromium', names: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'] },
  { title: 'FFmpeg', names: ['ffmpeg'] },
  { title: 'FFprobe', names: ['ffprobe'] },
  ...(process.platform === 'linux' ? [{ title: 'Xvfb', names: ['Xvfb'] }] : []),
]

const hasOpenCv = () =>
  ['/usr/bin/python3', 'python3'].some(
    (python) => spawnSync(python, ['-c', 'import cv2, numpy'], { stdio: 'ignore' }).status === 0,
  )

const TEST_PROGRAMS = [
  { title: 'OpenCV for Python', isThere: hasOpenCv },
  { title: 'Tesseract', names: ['tesseract'] },
  { title: 'eSpeak NG', names: ['espeak-ng'] },
  { title: 'Blender', names: ['blender'] },
]

// Fonts and language files make the browser's own few texts German and readable.
const MANAGERS = [
  {
    program: 'apt-get',
    prepare: ['apt-get', 'update'],
    install: ['apt-get', 'install', '-y', '--no-install-recommends'],
    packages: [
      'chromium',
      'chromium-sandbox',
      'chromium-l10n',
      'ffmpeg',
      'fonts-liberation',
      'fonts-noto-core',
      'xdg-utils',
      'xvfb',
    ],
    forTests: ['python3-opencv', 'opencv-data', 'tesseract-ocr', 'tesseract-ocr-deu', 'espeak-ng', 'blender'],
  },
  {
    program: 'dnf',
    install: ['dnf', 'install', '-y'],
    packages: ['chromium', 'ffmpeg-free', 'xdg-utils', 'xorg-x11-server-Xvfb'],
    forTests: ['python3-opencv', 'tesseract', 'tesseract-langpack-deu', 'espeak-ng', 'blender'],
  },
  {
    program: 'pacman',
    install: ['pacman', '-S', '--noconfirm', '--needed'],
    packages: ['chromium', 'ffmpeg', 'xdg-utils', 'xorg-server-xvfb'],
    forTests: ['python-opencv', 'tesseract', 'tesseract-data-deu', 'espeak-ng', 'blender'],
  },
  {
    program: 'brew',
    install: ['brew', 'install'],
    packages: ['chromium', 'ffmpeg'],
    forTests: ['opencv', 'tesseract', 'tesseract-lang', 'espeak-ng', 'blender'],
    withoutRights: true,
  },
]

function isInstalled(name) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, name), constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}

function run([program, ...args]) {
  const { status, error } = spawnSync(program, args, { cwd: root, stdio: 'inherit' })
  if (status !== 0) {
    console.error(`${program} ${args.join(' ')} failed${error ? `: ${error.message}` : ''}`)
    process.exit(status || 1)
  }
}

/** Whether every package stands there in the version that the lock file names. */
function arePackagesFresh() {
  try {
    const read = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages
    const installed = read('node_modules/.package-lock.json')
    return Object.entries(read('package-lock.json')).every(
      ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
    )
  } catch {
    return false
  }
}

async function installPrograms(missing, forTests) {
  const manager = MANAGERS.find(({ program }) => isInstalled(program))
  if (!manager) {
    console.error(`Please install ${missing.join(' and ')} and start again.`)
    process.exit(1)
  }
  const packages = [...manager.packages, ...(forTests ? manager.forTests : [])]
  const commands = [manager.prepare, [...manager.install, ...packages]].filter(Boolean)
  const needsRights = !manager.withoutRights && process.getuid?.() !== 0
  const asTyped = commands.map((command) => (needsRights ? ['sudo', ...command] : command))
  if (needsRights) {
    const asLine = (list) => list.map((command) => command.join(' ')).join(' && ')
    const typed = asLine(asTyped)
    if (!process.stdin.isTTY || !isInstalled('sudo')) {
      const told = isInstalled('sudo') ? typed : `su - -c '${asLine(commands)}'`
      console.error(`${missing.join(', ')} missing. Install with:\n\n  ${told}\n`)
      process.exit(1)
    }
    const terminal = createInterface({ input: process.stdin, output: process.stdout })
    const answer = await terminal.question(`${missing.join(', ')} missing. Run "${typed}" now? [Y/n] `)
    terminal.close()
    if (!/^(y.*|j.*|)$/i.test(answer.trim())) process.exit(1)
  }
  console.log(`Installing ${packages.join(', ')} …`)
  for (const command of asTyped) run(command)
}

export async function setUp({ forTests = false } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < OLDEST_NODE[0] || (major === OLDEST_NODE[0] && minor < OLDEST_NODE[1])) {
    console.error(`Node ${OLDEST_NODE.join('.')} or newer is needed; this is ${process.versions.node}.`)
    process.exit(1)
  }
  if (!arePackagesFresh()) {
    console.log('Installing the Node packages …')
    run([process.platform === 'win32' ? 'npm.cmd' : 'npm', 'ci', '--no-audit', '--no-fund'])
  }
  const missing = [...PROGRAMS, ...(forTests ? TEST_PROGRAMS : [])]
    .filter(({ names, isThere }) => !(isThere ? isThere() : names.some(isInstalled)))
    .map(({ title }) => title)
  const hasOwnChromium = process.env.ZRQ_CHROMIUM && missing[0] === 'Chromium'
  if (hasOwnChromium) missing.shift()
  if (missing.length > 0) await installPrograms(missing, forTests)
}
