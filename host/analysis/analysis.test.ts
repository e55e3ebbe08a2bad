/*
 * Checks how the analysis gets its interpreter and packages, runs its jobs and guards its files.
 * Most tests of the setup work with a shell script that plays Python, packed into an archive and
 * served by a local server that a manifest points to. The runtime finds both through environment
 * variables, so these are set before its modules are imported inside the tests. The later tests
 * run a real film through the interpreter of the system. All of them share one temporary folder,
 * whose installed part is emptied before each test.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { runHandler, type Sender } from '@/host/handlers'
import { ffmpeg } from '@/tests/fixtures/keptMedia'

const folder = mkdtempSync(join(tmpdir(), 'zq-vdm2-'))
/**
 * Where the runtime puts what it installs, below the folder given as ZRQ_USER_DATA.
 */
const home = join(folder, 'vdm2')
let server: Server

/** Stands for an interpreter: makes environments, and writes down what it is asked to install. */
const PYTHON = `#!/bin/sh
case "$*" in
  "-m venv "*) mkdir -p "$3/bin"; cp "$0" "$3/bin/python";;
  "-m pip install"*) echo "$*" >> "${folder}/pip"; case "$*" in *broken*) echo "no such package" >&2; exit 1;; esac;;
  "-m pip freeze"*) echo "numpy==2.0.0";;
  *) echo "ModuleNotFoundError: No module named 'cv2'" >&2; exit 1;;
esac
`

// Builds the archive first, since the manifest needs its checksum, and starts the server before
// that, since the manifest needs its port, too.
beforeAll(async () => {
  mkdirSync(join(folder, 'python/bin'), { recursive: true })
  writeFileSync(join(folder, 'python/bin/python3'), PYTHON, { mode: 0o755 })
  // The script lies in the archive as python/bin/python3, below the one top folder "python" that
  // the unpacking counts on.
  execFileSync('tar', ['-czf', join(folder, 'python.tar.gz'), '-C', folder, 'python'])
  const archive = readFileSync(join(folder, 'python.tar.gz'))
  server = createServer((_, response) => response.end(archive)).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise((ready) => server.once('listening', ready))
  const sha256 = createHash('sha256').update(archive).digest('hex')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/python.tar.gz`
  const tier = (packages: string[], more = {}) => ({
    label: packages[0],
    approxBytes: 1000,
    packages,
    ...more,
  })
  // Each tier has its part in a test: "core" has packages by platform, "detect" needs "core" and
  // brings extra ones, "heavy" is marked as unused, the script refuses the package of "bad", and
  // "huge" asks for more room than a disk has.
  const manifest = {
    pythonVersion: '3.12.14',
    runtime: { [`${process.platform}-${process.arch}`]: { url, sha256 } },
    pipTiers: {
      core: tier(['numpy'], { platformPackages: { default: ['onnxruntime'], win32: ['directml'] } }),
      detect: tier(['detector'], { requiresTiers: ['core'], extraPackages: ['more'] }),
      audio: tier(['listener']),
      heavy: tier(['gigabytes'], { isUnused: true }),
      bad: tier(['broken']),
      huge: tier(['huge'], { approxBytes: 1e18 }),
    },
  }
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest))
  vi.stubEnv('ZRQ_USER_DATA', folder)
  vi.stubEnv('ZQ_VDM2_MANIFEST', join(folder, 'manifest.json'))
})
// Starts each test without an installation and without a usable interpreter of the system; tests
// that want one set the variable again.
beforeEach(() => {
  vi.stubEnv('ZQ_ANALYSIS_PYTHON', '/nowhere/python')
  rmSync(home, { recursive: true, force: true })
  rmSync(join(folder, 'pip'), { force: true })
})
afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true })
})

/**
 * What the script was asked to install so far, one line for each call of pip, or nothing when
 * there was none.
 */
const installed = () => (existsSync(join(folder, 'pip')) ? readFileSync(join(folder, 'pip'), 'utf8') : '')

test('a runtime is loaded once, with the packages that are used and what they need', async () => {
  const { ensureRuntime, status } = await import('./runtime')
  expect(await status()).toMatchObject({ installed: false, isReady: false, installable: true })
  const phases: string[] = []
  const onProgress = ({ phase }: { phase: string }) => phases.push(phase)
  // "heavy" is dropped because it is unused, and "core", which nobody asked for, comes in before
  // "detect" because that requires it.
  const result = await ensureRuntime({ tiers: ['heavy', 'detect'], onProgress })
  expect(result.tiers).toEqual(['core', 'detect'])
  expect(phases).toEqual(expect.arrayContaining(['done', 'extract', 'environment', 'packages']))
  // Three calls of pip: the packages of "core" with those of the platform, then "detector", then
  // its extra package in a call of its own.
  expect(installed()).toMatch(/numpy onnxruntime\n.*detector\n.*more\n$/)
  expect(readFileSync(join(home, 'requirements-installed.txt'), 'utf8')).toBe('numpy==2.0.0\n')
  const calls = installed()
  // Asking again for what is there must not start pip, so the list of calls stays as it was.
  await ensureRuntime({ tiers: ['core', 'detect'] })
  expect(installed()).toBe(calls)
})

test('speech is offered with its size, and loaded beside an interpreter of the system', async () => {
  vi.stubEnv('ZQ_ANALYSIS_PYTHON', '/usr/bin/python3')
  const { ensureRuntime, status } = await import('./runtime')
  // The interpreter of the system is enough as long as no tier is named, so nothing is installed.
  expect(await ensureRuntime()).toMatchObject({ interpreter: '/usr/bin/python3', installed: [] })
  const { downloadBytes, speechBytes } = await status()
  expect(downloadBytes).toBe(0)
  // Two tiers of 1000 bytes each make 2000; the interpreter's archive may come on top.
  expect(speechBytes).toBeGreaterThanOrEqual(2000)
  // Speech needs an environment that can be written to, so the managed one is made, with "core"
  // installed there as well.
  expect(await ensureRuntime({ tiers: ['core', 'audio'] })).toMatchObject({ installed: ['core', 'audio'] })
  expect(installed()).toMatch(/numpy onnxruntime\n.*listener\n$/)
  const { interpreter } = await status()
  expect(interpreter).toContain(home)
  // Whoever asks for less goes on with it.
  expect(await ensureRuntime()).toMatchObject({ interpreter, installed: [] })
})

test('when the packages of the system are gone, others are offered before they are loaded', async () => {
  const python = join(folder, 'python3')
  // A link of its own can be removed later without touching the interpreter of the system.
  symlinkSync('/usr/bin/python3', python)
  vi.stubEnv('ZQ_ANALYSIS_PYTHON', python)
  const { ensureRuntime, status } = await import('./runtime')
  // Finds the link usable first, so that the status below has to notice the loss and can't go by
  // what was found before.
  await ensureRuntime()
  rmSync(python)
  expect(await status()).toMatchObject({ isReady: false, installable: true })
})

test('a chosen interpreter counts at once, and the one of the system when that is gone', async () => {
  vi.stubEnv('ZQ_ANALYSIS_PYTHON', '')
  const python = join(folder, 'chosen')
  const { registerVdm2Handlers } = await import('.')
  // The handlers get a shell that can do nothing but answer the file dialog, each time with the
  // same path.
  registerVdm2Handlers({ shell: { openFileDialog: async () => [python] } } as never)
  // The sender is declared further down; that works because it is read only when the test runs,
  // after the whole module was loaded.
  const choose = () => runHandler(sender, 'vdm2:choose-python', [])
  for (const [last, lack] of [
    [`echo "ModuleNotFoundError: No module named 'cv2'" >&2`, 'cv2 fehlt'],
    // As with packages that were made for another processor.
    ['kill -ILL $$', 'es endet ohne Meldung'],
  ]) {
    // The first script says what is missing and ends with 1. The second kills itself before its
    // last line and leaves no message, so the answer has to speak of that instead.
    writeFileSync(python, `#!/bin/sh\n${last}\nexit 1`, { mode: 0o755 })
    expect(await choose()).toMatchObject({ error: `Damit läuft die Analyse nicht: ${lack}.` })
  }
  // The script must go first, since a link can't be made where a file already is.
  rmSync(python)
  symlinkSync('/usr/bin/python3', python)
  expect(await choose()).toEqual({ success: true, chosen: true })
  const { ensureRuntime, status } = await import('./runtime')
  expect(await status()).toMatchObject({ installed: true, interpreter: python })
  // With the chosen interpreter gone and the variable empty, the one of the system is found
  // without anybody choosing again.
  rmSync(python)
  expect(await status()).toMatchObject({ isReady: true, interpreter: '/usr/bin/python3' })
  expect(await ensureRuntime()).toMatchObject({ interpreter: '/usr/bin/python3', installed: [] })
})

test('engines that are set up at the same time load their interpreter once', async () => {
  const { makeEnvironment } = await import('.')
  const loads: string[] = []
  // Counts nothing but the unpacking, which happens once for each time an interpreter is really
  // loaded.
  const onProgress = ({ phase }: { phase: string }) => phase === 'extract' && loads.push(phase)
  const folders = ['one', 'two'].map((name) => join(home, name))
  // Both start before either has an interpreter. One waits for the other's lock and then finds it
  // in place, so a single unpacking serves two environments.
  await Promise.all(folders.map((path) => makeEnvironment(path, { onProgress })))
  expect(loads).toHaveLength(1)
  for (const path of folders) expect(existsSync(join(path, 'bin/python'))).toBe(true)
})

test('what fails is said, and what was installed before it counts', async () => {
  const { ensureRuntime, installedTiers } = await import('./runtime')
  // The room is checked before anything is loaded, so no interpreter is left behind by the
  // refusal.
  await expect(ensureRuntime({ tiers: ['huge'] })).rejects.toMatchObject({ code: 'ENOSPC_PREFLIGHT' })
  expect(existsSync(join(home, 'runtime/python'))).toBe(false)
  // "core" is complete before "bad" fails, and pip's own message reaches the caller. The tiers are
  // asked for afterwards to see that the first one still counts.
  await expect(ensureRuntime({ tiers: ['core', 'bad'] })).rejects.toThrow('no such package')
  expect(await installedTiers()).toEqual(['core'])
})

/**
 * Gathers what the jobs report, in the order it comes; the text key between message and payload is
 * left out.
 */
const events: [string, object][] = []
const sender = {
  notify() {},
  notifyKey: (message: string, _: string, payload: object) => events.push([message, payload]),
  gone: new AbortController().signal,
} as unknown as Sender

test('a film is analysed on the interpreter of the system, and its record is kept', async () => {
  vi.stubEnv('ZQ_ANALYSIS_PYTHON', '/usr/bin/python3')
  const jobs = await import('./jobs')
  const { faceBoxes } = await import('./faceBoxes')
  const projectPath = join(folder, 'project')
  mkdirSync(projectPath, { recursive: true })
  const source = join(projectPath, 'film.mp4')
  // 30 red and 45 blue pictures at 25 a second: three seconds with one cut at 1.2.
  const colours = 'color=red:s=320x180:r=25:d=1.2[a];color=blue:s=320x180:r=25:d=1.8[b];[a][b]concat'
  ffmpeg('-filter_complex', colours, source)

  expect(await jobs.ensureRuntime(sender, 'install')).toMatchObject({ tiers: ['core'], installed: [] })
  // A media id of ".." would lead out of the analysis folder, so it must turn into "__" in the
  // paths below.
  const request = { source, projectPath, mediaId: '..', preset: 'fast' }
  // Two jobs for the same film under different ids. The second still waits for the first, so
  // cancelling it ends it without its ever having run.
  const twins = [jobs.analyze(sender, 'one', request), jobs.analyze(sender, 'two', request)]
  // An id that is in use is refused, even while its job only waits.
  await expect(jobs.analyze(sender, 'two', request)).rejects.toThrow('already running')
  expect(jobs.cancel('two')).toMatchObject({ cancelled: true, wasRunning: false })
  await expect(twins[1]).rejects.toMatchObject({ code: 'ECANCELLED' })
  const result = await twins[0]!
  expect(result.jsonPath).toBe(join(projectPath, 'analysis/__/vdm2.json'))
  expect(result.keptPath).toBe(join(home, 'keep/__/vdm2.json'))
  const record = JSON.parse(readFileSync(result.keptPath!, 'utf8'))
  expect(record.stages.shots.shots.map(({ start_s }: { start_s: number }) => start_s)).toEqual([0, 1.2])
  expect(events.map(([name]) => name)).toEqual(expect.arrayContaining(['vdm2:progress', 'vdm2:done']))

  // Given the kept record, the job takes over the stages whose results still fit, and names them
  // in the new record.
  const again = await jobs.analyze(sender, 'three', { ...request, baseRecord: result.keptPath })
  const reused = JSON.parse(readFileSync(again.jsonPath, 'utf8')).run.reusedStages
  expect(reused).toEqual(['music', 'shots', 'flow', 'color', 'quality'])
  // The most thorough one looks at more pictures than the record knows.
  const closer = { ...request, baseRecord: result.keptPath, preset: 'exhaustive', only: ['shots', 'quality'] }
  const looked = await jobs.analyze(sender, 'closer', closer)
  expect(JSON.parse(readFileSync(looked.jsonPath, 'utf8')).run.reusedStages).not.toContain('quality')

  // Neither a project nor a source may lie outside the places the application may use.
  const outside = jobs.analyze(sender, 'four', { ...request, projectPath: '/etc' })
  await expect(outside).rejects.toThrow('Access denied')
  const foreign = jobs.analyze(sender, 'five', { ...request, source: '/etc/passwd' })
  await expect(foreign).rejects.toThrow('Access denied')
  // A plain film has no faces, yet the answer still has an entry for the moment asked for, with
  // the size of the picture.
  expect(await faceBoxes([{ id: 'a', video: source, times: [0.5] }])).toEqual({
    results: { a: [{ t: 0.5, w: 320, h: 180, faces: [] }] },
  })
  // Ends the engine's process, which would otherwise outlive the test and the folder it works in.
  await jobs.shutdown()
}, 300_000)

test('only reports are written, and only beside a record', async () => {
  const { readRecord, writeArtifact } = await import('./records')
  const outDir = join(folder, 'out')
  mkdirSync(outDir)
  // Has to come before the record is written: the name is allowed here, and only the missing
  // vdm2.json refuses it.
  await expect(writeArtifact(outDir, 'vdm2-report.md', 'x')).rejects.toThrow('no vdm2.json')
  writeFileSync(join(outDir, 'vdm2.json'), '{}')
  await expect(writeArtifact(outDir, '../x.md', 'x')).rejects.toThrow('is not a VDM2 artifact')
  // The size is counted in bytes, not letters: "ä" takes two in UTF-8.
  expect(await writeArtifact(outDir, 'transcript.srt', 'ä')).toMatchObject({ bytes: 2 })
  await expect(readRecord(join(outDir, 'transcript.srt'))).rejects.toThrow('only reads vdm2.json')
})
