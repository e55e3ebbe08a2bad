/*
 * Drives postForm against a scripted gateway that is started afresh for each test and reached
 * through stubbed environment variables. A test queues an answer, posts a form and then compares
 * what the gateway received with the news that came back. The temporary folder is shared by all
 * tests and holds the film that is sent from disk.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { FormDataField, GatewayNews } from '@/host/bridge'
import {
  recordedCut,
  type ScriptedEdit,
  type ScriptedGateway,
  startGateway,
} from '@/platform/standins/gateway'
import { postForm } from './post'

let folder: string
let gateway: ScriptedGateway

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'zq-gateway-'))
})
afterAll(() => rm(folder, { recursive: true }))
beforeEach(async () => {
  gateway = await startGateway()
  for (const [name, value] of Object.entries(gateway.env)) vi.stubEnv(name, value)
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await gateway.close()
})

const cut = (more: Partial<ScriptedEdit> = {}): ScriptedEdit => ({
  events: recordedCut({ requestId: 'r1', instruction: 'Clip [A]: Main Track from 0 for 2 s' }),
  ...more,
})

/**
 * Hands back the promise without awaiting it, so that a test can read the news or abort while the
 * request is still running.
 */
function post(form: FormDataField[], stop = new AbortController()) {
  const news: GatewayNews[] = []
  const done = postForm(
    { endpoint: '/v1/pro/edit', form },
    { signal: stop.signal, progress: (item) => void news.push(item) },
  )
  return { news, done, stop }
}
const textOf = (news: readonly GatewayNews[]) =>
  news.map((item) => ('text' in item ? item.text : '')).join('')

test('videos travel from the disk, with their names and the key that only the host knows', async () => {
  const path = join(folder, 'a.mp4')
  // Large enough to be read from the disk in many pieces, so that order and completeness are
  // tested too.
  const film = Buffer.alloc(3_000_001, 'film')
  await writeFile(path, film)
  gateway.add(cut())
  // Line breaks, quotes and umlauts are what a multipart form can garble: the value has to arrive
  // unchanged, and the quotes must not end the file name early.
  const { news, done } = post([
    { field: 'prompt', value: 'Schön\r\nschneiden' },
    { field: 'target_video', filename: 'Größe "1".mp4', contentType: 'video/mp4', path },
    { field: 'vdm2', filename: 'vdm2.json', contentType: 'application/json', value: Buffer.from('{}') },
  ])
  expect(await done).toEqual({ status: 200 })
  const [edit] = gateway.edits()
  expect(edit!.text('prompt')).toBe('Schön\r\nschneiden')
  expect(edit!.fields[1]).toMatchObject({ type: 'video/mp4', size: film.length })
  expect(edit!.files('target_video')).toEqual(['Größe "1".mp4'])
  expect(Buffer.from(edit!.fields[1]!.bytes!).equals(film)).toBe(true)
  const sent = news.flatMap((item) => ('sent' in item ? [item] : []))
  expect(sent.at(-1)!.sent).toBe(sent.at(-1)!.total)
  expect(textOf(news)).toContain('event: plan_ready')
})

test('what the gateway says comes while it still works, and it learns when nobody listens any more', async () => {
  gateway.add(cut({ staysOpen: true }))
  const { news, done, stop } = post([{ field: 'prompt', value: 'a' }])
  // Waits for text of an answer that is still open; if postForm collected the answer first, this
  // would never appear.
  await expect.poll(() => textOf(news)).toContain('"request_id":"r1","instruction"')
  stop.abort(new Error('stopped'))
  // After an abort the caller's own reason comes through, not the message for a failed connection.
  await expect(done).rejects.toThrow('stopped')
  await expect.poll(() => gateway.requests[0]!.end).toBe('given up')
})

test.each([
  ['VITE_MGW_BASE_URL', 'VITE_MGW_BASE_URL not set'],
  ['VITE_MGW_API_KEY', 'VITE_MGW_API_KEY not set'],
])('nothing leaves without %s', async (name, reason) => {
  vi.stubEnv(name, '')
  // Address and key are checked before the form is built, so an empty form is enough here.
  await expect(post([]).done).rejects.toThrow(reason)
  expect(gateway.requests).toEqual([])
})
