import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { installGeneration } from '@/platform/standins/generation'
import { startServer } from '@/platform/standins/server'
import { runsServer } from './processes'
import { comfyAddress, hasSageAttention, inspect, launchArgs } from './settings'

const folder = mkdtempSync(join(tmpdir(), 'zq-comfy-'))
const root = join(folder, 'ComfyUI')
/**
 * Processes the tests spawn themselves; stopComfy does not end them, so afterEach does.
 */
const strangers: ChildProcess[] = []
let comfy: typeof import('./supervisor')

/**
 * Lets a server take a port and closes it again before handing the number on.
 */
async function freePort(): Promise<string> {
  const server = await startServer(() => {})
  await server.close()
  return String(server.port)
}

beforeAll(async () => {
  await installGeneration(root, ['wan-2.2-5b-local'])
  // An empty folder is enough: hasSageAttention only checks that it exists, and from then on sage
  // is the default mode.
  mkdirSync(join(root, '.venv/lib/python3.12/site-packages/sageattention'), { recursive: true })
}, 300_000)
beforeEach(async () => {
  vi.stubEnv('COMFYUI_HOME', root)
  vi.stubEnv('COMFYUI_PORT', await freePort())
  vi.stubEnv('ZRQ_USER_DATA', folder)
  // Without this the import would return the module already loaded, with the state of the previous
  // test.
  vi.resetModules()
  comfy = await import('./supervisor')
})
afterEach(async () => {
  await comfy.stopComfy()
  for (const child of strangers.splice(0)) child.kill('SIGKILL')
  vi.unstubAllEnvs()
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** A server from somebody's terminal. */
function startByHand(...args: string[]) {
  // Run from root with a relative main.py, as from a terminal; runsServer resolves the script
  // against the working directory.
  const port = process.env.COMFYUI_PORT!
  const child = spawn(join(root, '.venv/bin/python'), [...args, '--port', port], {
    cwd: root,
    stdio: 'ignore',
  })
  strangers.push(child)
  return child
}
const answers = async () => (await comfy.comfyStatus()).running

it('only asks a server of another computer, and starts or ends none there', async () => {
  const other = createServer((_request, response) => response.end('{}')).listen(0, '127.0.0.2')
  await once(other, 'listening')
  const generation = `http://127.0.0.2:${(other.address() as AddressInfo).port}`
  // doMock is not hoisted and affects later imports only, hence the reset and second import.
  vi.doMock('@/host/servers', () => ({ ownServers: () => ({ generation }) }))
  vi.resetModules()
  comfy = await import('./supervisor')
  expect(await comfy.startComfy()).toMatchObject({ running: true, ownedByUs: false, baseUrl: generation })
  expect(await comfy.ensureAttention('sage')).toMatchObject({ changed: false, foreign: true })
  // Drops connections kept open, so that the next probe finds nobody.
  other.closeAllConnections()
  other.close()
  const error = `ComfyUI antwortet nicht unter ${generation}.`
  expect(await comfy.restartComfy()).toMatchObject({ running: false, error })
  expect(await comfy.comfyStatus()).toMatchObject({ installed: true, running: false, error })
  vi.doUnmock('@/host/servers')
})

it('starts one server for all who ask, tells how it is, and ends it', async () => {
  const [first, second] = await Promise.all([comfy.startComfy(), comfy.startComfy()])
  // The same object, not an equal one: the second call got the promise of the first.
  expect(second).toBe(first)
  expect(first).toMatchObject({ installed: true, running: true, starting: false, error: null })
  expect(first).toMatchObject({ ownedByUs: true, attention: 'sage' })
  expect(first.models).toMatchObject({ 'wan-2.2-5b-local': 'ready', foley: 'missing' })
  expect(await comfy.comfyMemoryMb()).toBeGreaterThan(10)
  expect(comfy.comfyLog()).toContain('To see the GUI go to')
  expect(readFileSync(join(folder, 'comfyui.log'), 'utf8')).toContain('[comfy] ready on')
  expect(await comfy.stopComfy()).toEqual({ ok: true, stopped: true })
  expect(await comfy.comfyStatus()).toMatchObject({ running: false, ownedByUs: false, attention: null })
  // Null needs both: no server of our own and no foreign one found by the process search.
  expect(await comfy.comfyMemoryMb()).toBeNull()
}, 300_000)

it('restarts its server in the other mode, once', async () => {
  await comfy.startComfy()
  // The plain start had no wish for a mode and took sage, so nothing has to change.
  expect(await comfy.ensureAttention('sage')).toEqual({ mode: 'sage', changed: false })
  expect(await comfy.ensureAttention('pytorch')).toEqual({ mode: 'pytorch', changed: true })
  expect(await comfy.ensureAttention('pytorch')).toEqual({ mode: 'pytorch', changed: false })
  expect(await comfy.comfyStatus()).toMatchObject({ running: true, attention: 'pytorch' })
}, 300_000)

it('goes to another address or folder once that is named', async () => {
  await comfy.startComfy()
  vi.stubEnv('COMFYUI_PORT', await freePort())
  // The new port makes the running server's place differ from the current one, so it is stopped
  // and another launched.
  expect(await comfy.startComfy()).toMatchObject({ running: true, baseUrl: comfyAddress() })
  const moved = join(folder, 'moved')
  // The files are the same, but places are compared as text, so the other path alone forces a
  // restart in an unchanged mode.
  symlinkSync(root, moved)
  vi.stubEnv('COMFYUI_HOME', moved)
  expect(await comfy.ensureAttention('sage')).toEqual({ mode: 'sage', changed: true })
}, 60_000)

describe('a server that somebody else started', () => {
  it('is adopted and never stopped, and keeps its mode', async () => {
    const stranger = startByHand('main.py')
    await expect.poll(answers, { timeout: 20_000 }).toBe(true)
    expect(await comfy.startComfy()).toMatchObject({ running: true, ownedByUs: false, attention: null })
    // The mode of an adopted server is unknown, hence null.
    expect(await comfy.ensureAttention('pytorch')).toEqual({ mode: null, changed: false, foreign: true })
    expect(await comfy.stopComfy()).toEqual({ ok: true, stopped: false })
    expect(await answers()).toBe(true)
    expect(stranger.exitCode).toBeNull()
  }, 300_000)

  it('gives way to ours on demand, and whoever only has its file open stays', async () => {
    const server = startByHand('main.py')
    // Its command line contains main.py, so the search finds it, but neither its process name nor
    // its first argument is Python.
    const editor = spawn('sleep', ['600'], { argv0: `vim ${root}/main.py` })
    // After exec it calls itself python in its arguments, while the process name stays sleep.
    const shell = spawn('bash', ['-c', `exec -a python sleep 600 # ${root}/main.py`])
    strangers.push(editor, shell)
    await expect.poll(answers, { timeout: 20_000 }).toBe(true)
    // Listens before the restart, as an exit during it would otherwise be missed.
    const ended = once(server, 'exit')
    expect(await comfy.restartComfy()).toMatchObject({ running: true, ownedByUs: true })
    await ended
    // A process ended by a signal has a null exitCode too, so signalCode is checked as well.
    expect([editor.exitCode, editor.signalCode, shell.exitCode, shell.signalCode]).toEqual(
      Array(4).fill(null),
    )
  }, 300_000)
})

it('says what is missing, and why a server did not come up', async () => {
  // This folder exists but has no .venv of its own; the installation lies one level deeper.
  vi.stubEnv('COMFYUI_HOME', folder)
  const error = `ComfyUI ist nicht installiert unter ${folder}.`
  expect(await comfy.startComfy()).toMatchObject({ installed: false, running: false, error })
  const broken = join(folder, 'broken')
  vi.stubEnv('COMFYUI_HOME', broken)
  // The failure of the last start is not repeated here, as the status describes the current
  // settings.
  expect(await comfy.comfyStatus()).toMatchObject({ installed: false, root: broken, error: null })
  mkdirSync(join(broken, '.venv/bin'), { recursive: true })
  // Node plays the interpreter and runs main.py as JavaScript, so the server exits with code 3
  // before it answers.
  symlinkSync(process.execPath, join(broken, '.venv/bin/python'))
  writeFileSync(join(broken, 'main.py'), 'process.exit(3)')
  vi.stubEnv('COMFYUI_HOME', broken)
  expect(await comfy.startComfy()).toMatchObject({
    running: false,
    error: 'ComfyUI wurde beendet, bevor der Server bereit war.',
  })
  expect(comfy.comfyLog()).toContain('exited code=3')
}, 300_000)

it.each([
  [['python', '/x/ComfyUI/main.py', '--port', '1'], '/', true],
  [['/x/.venv/bin/python3.11', '-u', 'main.py', '--port', '1'], '/x/ComfyUI', true],
  [['python', '/x/ComfyUI/main.py', '--port', '2'], '/', false],
  [['python', '/x/ComfyUI/main.py'], '/', false],
  [['python', '-c', 'print("ComfyUI/main.py")', '--port', '1'], '/', false],
  [['python', 'edit.py', '/x/ComfyUI/main.py', '--port', '1'], '/', false],
  [['vim', '/x/ComfyUI/main.py', '--port', '1'], '/', false],
])('%o in %s runs our server: %s', (args, cwd, isServer) => {
  // Replaces the free port from beforeEach; the row without --port counts as 8188 and so does not
  // match.
  vi.stubEnv('COMFYUI_PORT', '1')
  expect(runsServer({ args, cwd })).toBe(isServer)
})

it('reads its settings at each use', () => {
  const { COMFYUI_PORT: port } = process.env
  expect(launchArgs('sage')).toEqual([
    'main.py',
    '--listen',
    '127.0.0.1',
    '--port',
    port,
    '--use-sage-attention',
    '--fast-disk',
  ])
  vi.stubEnv('COMFYUI_FAST_DISK', '0')
  // Five are left without the two optional flags: main.py, --listen, its address, --port and its
  // number.
  expect(launchArgs('pytorch')).toHaveLength(5)
  expect(hasSageAttention(root)).toBe(true)
  vi.stubEnv('COMFYUI_SAGE_ATTENTION', '0')
  expect(hasSageAttention(root)).toBe(false)
  const missing = join(root, 'models/foley')
  mkdirSync(missing, { recursive: true })
  // Empty is enough, since only the existence of the .part file counts. It stays in the shared
  // folder, so the test that expects foley to be missing has to run earlier.
  writeFileSync(join(missing, 'vae_128d_48k_fp16.safetensors.part'), '')
  expect(inspect().models.foley).toBe('downloading')
})
