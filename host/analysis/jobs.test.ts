/*
 * Checks the order in which analyses run around an installation of speech, and where a record is
 * kept. The engine, runtime, media and card modules are replaced, so no real process starts and
 * the test itself decides when a request ends. The mocks share the `engine` object, through which
 * the test sees what is running and which engine start answered.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Sender } from '@/host/handlers'
import { analyze, ensureRuntime, keepRecord } from './jobs'

/**
 * Vitest moves `vi.mock` calls above the imports, so the state their factories use must be hoisted
 * too. `starts` begins at 1 and grows with each stop, which makes it the number of the current
 * engine process.
 */
const engine = vi.hoisted(() => ({ starts: 1, running: new Map<string, (answer: object) => void>() }))
vi.mock('./sidecar', () => ({
  getSidecar: () => ({
    on() {},
    off() {},
    busy: () => engine.running.size > 0,
    async stop() {
      engine.starts++
    },
    // The promise stays open until the test calls the stored function, and it then reports the
    // start number of that moment.
    request: (id: string) =>
      new Promise((done) =>
        engine.running.set(id, () => {
          engine.running.delete(id)
          done({ start: engine.starts })
        }),
      ),
  }),
}))
vi.mock('./runtime', () => ({
  ensureRuntime: async () => ({ installed: ['speech'] }),
  installedTiers: async () => ['core', 'speech'],
}))
vi.mock('./paths', () => ({ homeDir: () => '/', outputDir: () => '/' }))
vi.mock('@/host/paths', () => ({ validatePath: async (path: string) => path }))
vi.mock('@/host/media', () => ({ streamsOf: async () => ({ microphones: 1 }), heardFrom: () => undefined }))
vi.mock('@/host/engines/card', () => ({ withCard: (_: string, work: () => unknown) => work() }))

test('the film that speech was loaded for waits for the one that is analysed without it', async () => {
  const sender = { notifyKey() {} } as unknown as Sender
  // The test's own file serves as the source, because it is sure to exist.
  const film = (name: string) =>
    analyze(sender, name, { source: import.meta.filename, outDir: `${import.meta.dirname}/${name}` })
  const ends = async (name: string) => {
    await expect.poll(() => engine.running.has(name)).toBe(true)
    engine.running.get(name)!({})
  }
  const first = film('first')
  await expect.poll(() => [...engine.running.keys()]).toEqual(['first'])
  await ensureRuntime(sender, 'install', { tiers: ['speech'] })
  const second = film('second')
  const third = film('third')
  // A request that must not start can't be polled for, so the test allows 50 ms in which a wrong
  // start would show.
  await new Promise((later) => setTimeout(later, 50))
  expect([...engine.running.keys()]).toEqual(['first'])
  await ends('first')
  await ends('second')
  await ends('third')
  // The first film ends on start 1, then one stop raises the number to 2. The third also reports
  // 2, so the engine was not restarted again between the last two.
  expect([await first, await second, await third]).toMatchObject([{ start: 1 }, { start: 2 }, { start: 2 }])
})

test('a record is kept under the folder that is named', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zq-records-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const record = join(folder, 'record.json')
  await writeFile(record, '{"shots":[]}')
  // The `keep` folder does not exist yet, so `keepRecord` has to create it along with the `m1`
  // folder inside.
  const kept = await keepRecord(record, 'm1', join(folder, 'keep'))
  expect(kept).toBe(join(folder, 'keep', 'm1', 'vdm2.json'))
  expect(await readFile(kept!, 'utf8')).toBe('{"shots":[]}')
})
