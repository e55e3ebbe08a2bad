/*
 * Checks the texts written when a page dies or logs, the graphics switches of the page engine, and
 * the running of start and stop steps. The crash and log functions take the time as an argument,
 * so a fixed `now` gives exact strings. The crash tests share one set of last words and override
 * only the fields they are about.
 */
import { expect, test, vi } from 'vitest'
import { consoleLogLine } from './consoleLog'
import { crashMessage, crashRecord, type LastWords, trackCrashLine } from './crashRecord'
import { registerFamilies } from './families'
import { pageEngineSwitches } from './graphicsMode'
import { runStopSteps } from './quit'

/**
 * Months count from 0 here, so 10 is November, as in the expected 2026-11-06.
 */
const now = Date.UTC(2026, 10, 6, 12, 0, 0, 500)
/**
 * The request is 40 ms old. A `heartbeatAt` of 0 means no known time and gives "(unknown)", which
 * the record puts in parentheses once more.
 */
const words: LastWords = {
  request: 'cache:getWaveform 1234',
  requestAt: now - 40,
  heartbeat: null,
  heartbeatAt: 0,
  cachePhase: null,
  graphics: { host: 'pc', vendorId: 4318, deviceId: 7 },
  decodesInSoftware: false,
}
const crash = { reason: 'crashed', exitCode: 5 }

test('the crash record tells in six lines what was going on', () => {
  expect(crashRecord(crash, words, now)).toBe(
    [
      '[RendererCrash] reason=crashed exitCode=5 time=2026-11-06T12:00:00.500Z',
      '  lastAction=cache:getWaveform 1234 (40ms ago)',
      '  lastRenderer=(no heartbeat) ((unknown))',
      '  lastCacheMgrPhase=(none)',
      '  host=pc gpu={"vendorId":4318,"deviceId":7}',
      '  hwVideoDecodeDisabled=false',
    ].join('\n'),
  )
})

// Either the request or the heartbeat is enough: "project:save" matches no request pattern, and
// the last case counts through "compositor:" alone.
test.each([
  ['cache:getWaveform 1', null, true],
  ['proxy:delete', null, true],
  ['project:save', null, false],
  ['project:save', 'compositor: frame 3', true],
])('a death at %s with the page at %s counts as track work: %s', (request, heartbeat, counts) => {
  expect(trackCrashLine(crash, { ...words, request, heartbeat }, now) !== null).toBe(counts)
})

// The reason alone decides, not the exit code: "oom" comes with 0 here and still gets a dialog.
test('every accident gets a dialog, an ordinary end none', () => {
  expect(crashMessage({ reason: 'oom', exitCode: 0 }, true)?.message).toContain('Arbeitsspeicher')
  for (const reason of ['crashed', 'abnormal', 'failed to launch'])
    expect(crashMessage({ reason, exitCode: 1 }, true)?.message).toContain('unerwartet')
  expect(crashMessage({ reason: 'normal', exitCode: 0 }, true)).toBeNull()
})

// The query is cut off before the last path segment is taken. A missing line number leaves the
// colon bare, a missing source drops the whole place.
test.each([
  ['http://a/assets/main-chunk.js?x', 12, ' (main-chunk.js:12)'],
  ['http://a/assets/main-chunk.js', null, ' (main-chunk.js:)'],
  [null, null, ''],
])('a console line names its script %s', (source, line, place) => {
  // The message is cut from 2500 to 2000 characters before the place is added, so the place
  // survives a long text.
  const written = consoleLogLine({ level: 'warning', text: 'x'.repeat(2500), source, line }, now)
  expect(written).toBe(`2026-11-06T12:00:00.500Z WARN ${'x'.repeat(2000)}${place}`)
})

// The expected lists are compared in order. An unknown ZRQ_GPU value gives the same switches on
// Linux as none at all.
test.each([
  ['win32', {}, ['--enable-gpu-rasterization', '--enable-zero-copy', '--disable-accelerated-video-decode']],
  [
    'win32',
    { ZRQ_ENABLE_HW_VIDEO_DECODE: '1', ZRQ_GPU: 'no-raster' },
    ['--disable-zero-copy', '--disable-gpu-rasterization'],
  ],
  ['linux', {}, ['--disable-zero-copy']],
  ['linux', { ZRQ_GPU: 'something' }, ['--disable-zero-copy']],
  ['darwin', { ZRQ_GPU: 'off' }, ['--disable-gpu']],
] as const)('on %s with %o the page engine gets its graphics switches', (platform, env, expected) => {
  // Narrows the comparison to graphics switches, so others may come and go without failing this
  // test.
  const about = /gpu|zero-copy|accelerated-video/
  const switches = pageEngineSwitches({ platform, env, hasGraphicsCard: true })
  expect(switches.filter((name) => about.test(name))).toEqual(expected)
  // The sandbox switch also matches the filter above, so the exact lists show it absent when
  // `isPacked` is not given.
  const packed = pageEngineSwitches({ platform, env, hasGraphicsCard: true, isPacked: true })
  expect(packed.includes('--disable-gpu-sandbox')).toBe(platform === 'win32')
})

test('what fails to register or to stop takes nothing else down', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const done: string[] = []
  // Throws at once instead of returning a rejected promise, so the runners must guard the call
  // itself.
  const fail = () => {
    throw new Error('broken')
  }
  await registerFamilies([
    { label: 'one', register: fail },
    { label: 'two', register: () => void done.push('two') },
  ])
  await runStopSteps([
    { label: 'first', stop: async () => void done.push('first') },
    { label: 'broken', stop: fail },
    { label: 'last', stop: () => void done.push('last') },
  ])
  // The failing step stands before or between working ones, so "two" and "last" show that the run
  // went on.
  expect(done).toEqual(['two', 'first', 'last'])
  vi.restoreAllMocks()
})
