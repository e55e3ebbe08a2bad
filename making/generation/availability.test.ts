/*
 * Checks what the app believes about the local generation server from its last refresh. The server
 * module is replaced by two functions that each test can swap, and the module under test is loaded
 * anew each time. Tests set the answers first, then refresh, then read the verdicts, which ask
 * nothing themselves.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'

const server = { probe: vi.fn(), files: vi.fn() }
vi.mock('./server', () => ({
  probe: () => server.probe(),
  availableModelFiles: () => server.files(),
}))
let local: typeof import('./availability')

beforeEach(async () => {
  // The last answer and the running refresh live in the module, so without a reset one test would
  // see the answer of another.
  vi.resetModules()
  server.probe = vi.fn(async () => ({ ok: true, code: 'ok', vramFreeMb: 5 }))
  // `local` is read when the list is asked for, by which time the import below has set it.
  server.files = vi.fn(async () => new Set(Object.values(local.REQUIRED_FILES).flat()))
  local = await import('./availability')
})

it('says that the server is down before anybody asked it', () => {
  expect(local.explainLocalModel('wan-2.2-5b-local')).toEqual({
    code: 'unreachable',
    message: 'ComfyUI läuft nicht — starte den lokalen Server (Port 8188).',
  })
  expect(local.lastLocalProbe()).toEqual({ ok: false, code: 'unreachable', checkedAt: null })
})

it('names the file that a model lacks', async () => {
  server.files = vi.fn(async () => new Set(local.REQUIRED_FILES['hunyuan-1.5-local']!.slice(1)))
  await local.refreshLocalAvailability()
  expect(local.explainLocalModel('hunyuan-1.5-local')).toEqual({
    code: 'model-missing',
    message:
      'ComfyUI läuft, aber die Modelldateien fehlen. (fehlt: hunyuanvideo1.5_480p_t2v_cfg_distilled_fp8_scaled.safetensors)',
  })
  // A model without an entry requires no files, so none can be missing.
  expect(local.isLocalModelReady('a model of tomorrow')).toBe(true)
})

// An unknown list counts as nothing missing for a model, but as not listed for an optional
// feature.
describe('a file list that could not be read', () => {
  it('lets models run and leaves out what they can do without', async () => {
    server.files = vi.fn(async () => {
      throw new Error('no')
    })
    await local.refreshLocalAvailability()
    expect([local.isLocalModelReady('foley'), local.isLocalFileListed('foley')]).toEqual([true, false])
  })
})

// `bridge-error` yields `warn`, and only `block` makes a model not ready. Other services are left
// to the given key check.
it('takes a failed check for a warning only', async () => {
  server.probe = vi.fn(async () => ({ ok: false, code: 'bridge-error', detail: 'x' }))
  await local.refreshLocalAvailability()
  const isReady = local.withLocalAvailability((service) => service === 'fal')
  expect([isReady('comfy'), isReady('fal'), isReady('runway', 'gen')]).toEqual([true, true, false])
})

// `force` skips the age check but still joins a refresh under way, hence one call for two. The
// third finds a fresh answer. At exactly 30 s the answer is no longer fresh.
it('asks the server once for all who ask at a time, and again after half a minute', async () => {
  vi.useFakeTimers()
  const force = { force: true }
  await Promise.all([local.refreshLocalAvailability(force), local.refreshLocalAvailability(force)])
  await local.refreshLocalAvailability()
  expect(server.probe).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(30_000)
  await local.refreshLocalAvailability()
  expect(server.probe).toHaveBeenCalledTimes(2)
  expect([local.isLocalFileListed('foley'), local.localVramFreeMb()]).toEqual([true, 5])
  vi.useRealTimers()
})
