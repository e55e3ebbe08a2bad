/*
 * Takes the voices through installation, speech, a crash and the keeping of samples, with the
 * engine from platform/standins/voices. The tests build on each other: the first one names the
 * interpreter in ZQ_VOICES_PYTHON, which stays set for the rest, and they share one user folder
 * and one sidecar.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { newId } from '@/host/engines/child'
import { runHandler, type Sender } from '@/host/handlers'
import { registerVoiceHandlers } from '.'
import { probeVoices } from './probe'
import { MODEL_SIZES } from './runtime'
import { getVoiceSidecar, stopVoices } from './sidecar'
import { cleanRef, sample, speak } from './takes'

const folder = mkdtempSync(join(tmpdir(), 'zq-voices-'))
beforeAll(() => {
  vi.stubEnv('ZRQ_USER_DATA', folder)
  vi.stubEnv('ZQ_VOICE_ENGINE_DIR', resolve('platform/standins/voices'))
})
afterAll(async () => {
  await stopVoices()
  rmSync(folder, { recursive: true })
})

test('a voice is set up, speaks, survives a crash, and leaves no take behind', async () => {
  expect(await probeVoices()).toMatchObject({
    ok: false,
    reason: 'noch nicht eingerichtet',
    models: { chatterbox: { ready: false, installable: true } },
  })
  // An interpreter is enough for the probe to be ok; whether a model is ready is told separately
  // for each one.
  vi.stubEnv('ZQ_VOICES_PYTHON', '/usr/bin/python3')
  expect(await probeVoices()).toMatchObject({ ok: true, models: { kokoro: { ready: false } } })
  // Goes straight to the engine, past the install handler and ensureModelRuntime.
  await getVoiceSidecar().request(newId(), 'install', { model: 'kokoro' })
  const probe = await probeVoices()
  expect(probe.models).toMatchObject({ kokoro: { ready: true }, piper: { ready: false } })
  // The size told must exceed the weights alone, because packages come on top of them.
  expect(Object.values(probe.models)[0]!.approxBytes).toBeGreaterThan(MODEL_SIZES.kokoro)

  const line = { model: 'kokoro', voice: 'af_heart', language: 'de', text: 'Guten Tag.' }
  // This text makes the engine die. A crash doesn't raise the count of restarts, so askVoices
  // passes the error on instead of asking again.
  const taken = speak({ ...line, text: 'kill' })
  await expect(taken).rejects.toThrow(/abgestürzt \(Signal SIGKILL\)/)
  // The next request has to start a new process by itself. The outPath given here must be ignored,
  // since speak sets its own.
  const take = await speak({ ...line, outPath: '/etc/passwd' })
  expect(take.data.subarray(0, 4).toString()).toBe('RIFF')
  // Polled because speak answers without waiting for the take to be deleted.
  await expect.poll(() => readdirSync(join(folder, 'voices/takes')), { timeout: 60_000 }).toEqual([])
  await expect(speak({ ...line, refAudio: '/etc/passwd' })).rejects.toMatchObject({ code: 'EPARAM' })
})

test('models are set up one after the other, and one that waits can be given up', async () => {
  registerVoiceHandlers()
  const steps: string[] = []
  const page = {
    notify: (_: string, { model, phase }: { model: string; phase: string }) =>
      steps.push(`${model} ${phase}`),
    gone: new AbortController().signal,
  } as unknown as Sender
  const install = (model: string) => runHandler(page, 'voices:install', [{ model }])
  // All three are asked for before any is awaited, so kokoro gets the first turn and the other two
  // have to wait.
  const [first, second, third] = [install('kokoro'), install('piper'), install('demucs')]
  await runHandler(page, 'voices:cancelInstall', ['piper'])
  expect(await second).toMatchObject({ ok: false })
  expect(await first).toMatchObject({ ok: true })
  expect(await third).toMatchObject({ ok: true })
  // Only those that wait report it, in the order in which they asked, and before kokoro reports
  // anything.
  expect(steps.slice(0, 2)).toEqual(['piper wait', 'demucs wait'])
  // The packages of demucs may begin only after kokoro is done, which shows that installations
  // don't overlap.
  expect(steps.indexOf('kokoro done')).toBeLessThan(steps.indexOf('demucs pip'))
}, 60_000)

test('who gives up waiting for a voice ends nobody else who waits for the same one', async () => {
  const page = { notify() {}, gone: new AbortController().signal } as unknown as Sender
  // The request tells apart two callers who wait for the same model, so a cancellation can name
  // one of them.
  const install = (request: string) => runHandler(page, 'voices:install', [{ model: 'chatterbox', request }])
  const [film, other] = [install('a'), install('b')]
  expect(await runHandler(page, 'voices:cancelInstall', ['chatterbox', 'a'])).toBe(true)
  expect(await film).toMatchObject({ ok: false })
  expect(await other).toMatchObject({ ok: true })
}, 60_000)

test('a sample is made once; an empty one of a broken run does not count', async () => {
  const path = join(folder, 'voices/refs/af_sky.wav')
  // An empty file such as a broken run could leave. The folder isn't created here, so this test
  // needs the earlier ones to have run.
  writeFileSync(path, '')
  expect(await sample('af_sky')).toMatchObject({ path, cached: false })
  // An exact comparison: an answer from the disk has these two fields and none from the engine.
  expect(await sample('af_sky')).toEqual({ path, cached: true })
  expect(readFileSync(path).length).toBeGreaterThan(10_000)
  expect(await cleanRef(path)).toMatchObject({ path: join(folder, 'voices/refs/af_sky.clean.wav') })
  // The full listing also proves that no part file was left beside the finished ones.
  expect(readdirSync(join(folder, 'voices/refs'))).toEqual(['af_sky.clean.wav', 'af_sky.wav'])
  await expect(cleanRef('')).rejects.toThrow('Keine Stimmprobe angegeben.')
})
