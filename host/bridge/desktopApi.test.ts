/*
 * Runs the page's object against a host that lives in memory. What the page requests or sends
 * lands in `asked`, subscriptions lie in `listeners` under their full message name, and `tell`
 * plays the host by calling them. The globals are stubbed before each test because
 * `buildDesktopApi` reads the platform and registers its `pagehide` listener at once. The last
 * table checks the banner's text by itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { HostConnection } from './connection'
import { buildDesktopApi, runJob } from './desktopApi'
import { bannerText } from './remoteBanner'

type Listener = (payload: unknown) => void
const asked: [string, unknown[]][] = []
const listeners = new Map<string, Set<Listener>>()
let unload: () => void

/**
 * Requests and sends share one list, so a test can compare them in order. `readNow` gives null,
 * which makes every `value` member null here.
 */
const host: HostConnection = {
  request: async (message, args) => void asked.push([message, args]),
  send: (message, args) => void asked.push([message, args]),
  readNow: () => null,
  // Unsubscribing takes out one listener and leaves the set in place even when it is empty; the
  // OAuth test relies on this when it expects a size of 0.
  subscribe(message, listener) {
    const set = listeners.get(message) ?? new Set()
    listeners.set(message, set.add(listener))
    return () => set.delete(listener)
  },
  unsubscribeAll: (message) => void listeners.delete(message),
}
const tell = (message: string, payload?: unknown) => {
  for (const listener of listeners.get(message) ?? []) listener(payload)
}

beforeEach(() => {
  asked.length = 0
  listeners.clear()
  // The event's name is ignored and the latest listener is kept, so calling `unload()` stands for
  // the page going away.
  vi.stubGlobal('addEventListener', (_: string, listener: () => void) => {
    unload = listener
  })
  vi.stubGlobal('navigator', { platform: 'Linux x86_64' })
  // With these the wait of 120 000 ms for a code passes at once.
  vi.useFakeTimers()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('some requests reach the host in another form than the page gives them', async () => {
  const api = buildDesktopApi(host)
  await api.voices.install('kokoro')
  await api.voices.pureRef('/a.wav', { anchorPath: '/b.wav' })
  await api.voiceStudio.health()
  await api.fs.copyFile('/a', '/b')
  api.diagAPI.heartbeat()
  // `heartbeat()` without an action still sends one argument, the empty text, while `copyFile`
  // passes its arguments on unchanged.
  expect(asked).toEqual([
    ['voices:install', [{ model: 'kokoro' }]],
    ['voices:pureRef', [{ anchorPath: '/b.wav', path: '/a.wav' }]],
    ['voiceStudio:health', [{}]],
    ['fs:copyFile', ['/a', '/b']],
    ['diag:heartbeat', ['']],
  ])
})

test('a keyed subscription hears its own stream until it ends', () => {
  const api = buildDesktopApi(host)
  const heard: unknown[] = []
  const stop = api.qwen.onChunk('s1', (piece) => heard.push(piece.text))
  tell('qwen:chunk:s2', { text: 'fremd' })
  tell('qwen:chunk:s1', { text: 'a' })
  stop()
  tell('qwen:chunk:s1', { text: 'b' })
  expect(heard).toEqual(['a'])
})

// Both notices are told after `unload()`, but only the one that is kept may still arrive: `/b.mp4`
// must be missing and `/p` present.
test('notices of a project end with the page, the one about its media stays', () => {
  const api = buildDesktopApi(host)
  const heard: string[] = []
  api.menu.onMediaImport((paths) => heard.push(...paths))
  api.projectAPI.onReleaseMedia((path) => heard.push(path))
  tell('menu:mediaImport', ['/a.mp4'])
  unload()
  tell('menu:mediaImport', ['/b.mp4'])
  tell('project:releaseMedia', '/p')
  expect(heard).toEqual(['/a.mp4', '/p'])
})

test('a job hears only its own progress, until it ends, and is cancelled by its signal', async () => {
  const cancel = new AbortController()
  const heard: unknown[] = []
  let finish = () => {}
  // Its work stays pending until `finish()` is called, which leaves room for progress and a cancel
  // in between; only the cancel itself is answered at once.
  const busy: HostConnection = {
    ...host,
    request: (message, args) => {
      asked.push([message, args])
      return message === 'job:cancel'
        ? Promise.resolve()
        : new Promise<void>((resolve) => {
            finish = resolve
          })
    },
  }
  const onProgress = (value: unknown) => heard.push(value)
  const work = runJob(busy, 'media:measure', { path: '/a.mp4' }, { onProgress, signal: cancel.signal })
  // The key is random, so it has to be taken from what was asked before progress can be told under
  // it.
  const [, [key, input]] = asked[0] as [string, [string, unknown]]
  expect(input).toEqual({ path: '/a.mp4' })
  tell(`job:progress:${key}`, 0.5)
  tell('job:progress:another', 0.9)
  // The cancel has to go out within `abort()` itself, as the next line looks for it without
  // awaiting anything.
  cancel.abort()
  expect(asked[1]).toEqual(['job:cancel', [key]])
  // The host's work succeeds in spite of the abort, and `work` is then expected to resolve, not to
  // fail.
  finish()
  await work
  tell(`job:progress:${key}`, 1)
  expect(heard).toEqual([0.5])
})

test('a code counts only with the state it was asked for', async () => {
  const api = buildDesktopApi(host)
  // All three wait on the same message and differ only in their state. `s9` matches none of them,
  // `s1` brings its code, `s2` ends with null because of the error, and `s3` runs out of time.
  const mine = api.waitForOAuthCode({ state: 's1' })
  const refused = api.waitForOAuthCode({ state: 's2' })
  const late = api.waitForOAuthCode({ state: 's3' })
  tell('oauth:callback', { code: 'fremd', state: 's9', error: null })
  tell('oauth:callback', { code: 'abc', state: 's1', error: null })
  tell('oauth:callback', { code: null, state: 's2', error: 'access_denied' })
  await vi.advanceTimersByTimeAsync(120_000)
  expect(await Promise.all([mine, refused, late])).toEqual(['abc', null, null])
  expect(listeners.get('oauth:callback')?.size).toBe(0)
  expect(await api.waitForOAuthCode({ state: '' })).toBeNull()
})

const uploading = (sent: number, total: number) => ({ uploading: { name: 'Clip', sent, total } })
// Shares are rounded: 1 of 200 is 0.5 % and shows as 1, 199 of 200 is 99.5 % and shows as 100. A
// finished upload and a total of 0 give no text, and being offline wins over an upload.
test.each([
  [false, uploading(1, 200), 'Clip wird zum PC gesendet: 1 %'],
  [false, uploading(199, 200), 'Clip wird zum PC gesendet: 100 %'],
  [false, uploading(200, 200), ''],
  [false, uploading(0, 0), ''],
  [false, { online: true }, ''],
  [
    true,
    uploading(1, 2),
    'Verbindung zum PC unterbrochen – die Arbeit läuft dort weiter, ich verbinde mich neu…',
  ],
])('the banner, offline %s, for %o', (offline, state, text) => expect(bannerText(offline, state)).toBe(text))
