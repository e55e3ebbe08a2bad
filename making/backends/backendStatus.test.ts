/*
 * Checks what the app reports about its two backends: whether each can be reached, and if not,
 * which reason the user reads. `load` sets up a fake desktop bridge and imports the modules
 * afresh, and `answers` plays the network behind it. Its calls are counted too, because the number
 * of requests shows when a second address is tried and when a report comes from memory.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const answers = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()
const DUZ = { duzAPI: { health: async () => ({ ok: true, status: 200 }) } }

/** The modules as a page finds them that has just loaded. */
async function load(gateway: string | null, bridge: object | null = DUZ) {
  // The modules remember their last report; without the reset one case would be given the answer
  // of the case before.
  vi.resetModules()
  const apiProxy = {
    getConfig: async () => gateway,
    hasKey: async () => gateway !== null,
    async ask({ url, service }: { url: string; service: string }) {
      try {
        // The service name travels in the headers only so that a test can see it among the
        // arguments of the mock.
        const answer = await answers(url, { headers: { service } })
        return { status: answer.status, body: await answer.text() }
      } catch (error) {
        // A request that got no answer also has status 500; `transportError` sets it apart from a
        // server that really answers 500. The first is expected as `unreachable`, the second as
        // `http`.
        return { status: 500, body: { error: (error as Error).message }, transportError: true }
      }
    },
  }
  // Has to be in place before the imports below, so that the modules find the bridge even if they
  // look for it while loading.
  vi.stubGlobal('desktopApi', bridge ? { ...bridge, apiProxy } : undefined)
  const [status, { probeGatewayDiagnose }] = await Promise.all([
    import('./backendStatus'),
    import('./diagnosis'),
  ])
  return { ...status, probeGatewayDiagnose }
}
const gateway = 'http://gateway'
const status =
  (code: number, body = '') =>
  async () =>
    new Response(body, { status: code })

// Direct requests end in the same mock as those through the bridge, so they are counted too and
// none reaches the network.
beforeEach(() => void vi.stubGlobal('fetch', answers))
afterEach(() => {
  answers.mockReset()
  vi.unstubAllGlobals()
})

// Each row holds the answer, the expected part of the report and the number of requests. A 404 or
// no answer at `/health` leads on to a second address, while 200, 401 and 500 settle the matter at
// once.
it.each<[string, (url: string, init: RequestInit) => Promise<Response>, object, number]>([
  [
    'is well',
    status(200),
    { ok: true, reason: null, raw: { address: 'http://gateway/health', status: 200 } },
    1,
  ],
  [
    'has its health elsewhere',
    async (url) => new Response(null, { status: url.endsWith('/health') ? 404 : 200 }),
    { ok: true, raw: { address: 'http://gateway/v1/models' } },
    2,
  ],
  ['refuses the key', status(401), { code: 'auth', reason: expect.stringContaining('VITE_MGW_API_KEY') }, 1],
  ['is broken', status(500, 'trace'), { code: 'http', raw: { body: 'trace' } }, 1],
  [
    'has no health',
    status(404),
    { code: 'http', reason: 'Kein passender Health-Endpoint (letzter Status 404).' },
    2,
  ],
  [
    'has no health and says nothing else',
    async (url) => {
      // The first address answers 404 and the second not at all: the later outcome decides the
      // report.
      if (!url.endsWith('/health')) throw new Error('refused')
      return new Response(null, { status: 404 })
    },
    { code: 'unreachable', reason: 'refused' },
    2,
  ],
  ['is gone', () => Promise.reject(new Error('refused')), { code: 'unreachable', reason: 'refused' }, 2],
])('tells that the gateway %s', async (_, answer, expected, asked) => {
  const { probeBackends } = await load(gateway)
  answers.mockImplementation(answer)
  const report = await probeBackends()
  expect(report).toMatchObject({ duz: { ok: true }, mgw: { label: 'Qwen (MGW)', ...expected } })
  expect(answers).toHaveBeenCalledTimes(asked)
  // The very same object comes back and the count stays as it was, so nothing was asked again;
  // `force` then repeats all the requests.
  expect(await probeBackends()).toBe(report)
  expect(answers).toHaveBeenCalledTimes(asked)
  await probeBackends({ force: true })
  expect(answers).toHaveBeenCalledTimes(asked * 2)
})

// A bridge without `health` and one whose handler isn't registered lead to the same advice to
// restart; a reason that the backend gives itself is passed on.
it.each([
  [null, 'VITE_DUZ_BASE_URL und VITE_DUZ_API_KEY nicht gesetzt (.env).'],
  [{ duzAPI: {} }, /Starte Zerquill neu/],
  [
    { duzAPI: { health: () => Promise.reject(new Error("No handler registered for 'duz:health'")) } },
    /Starte Zerquill neu/,
  ],
  [
    { duzAPI: { health: async () => ({ ok: false, code: 'http', reason: 'DUZ antwortet mit HTTP 500.' }) } },
    'HTTP 500',
  ],
])('says why the editing backend is missing: %o', async (bridge, reason) => {
  const { probeDuz } = await load(null, bridge)
  expect(await probeDuz()).toMatchObject({
    ok: false,
    label: 'Video Editing (DUZ)',
    reason: expect.stringMatching(typeof reason === 'string' ? reason.replace(/[().]/g, '\\$&') : reason),
  })
})

// The source is read out of the `zq` text only when `analysis_source` is missing: in the second
// row `Twelve` wins over `x`. Names are trimmed and put in lower case, and empty ones are dropped,
// so `[' VDM2 ', '']` becomes `['vdm2']`.
it.each<[object, object]>([
  [
    { duz: 'ERROR: gone', zq: 'x ANALYSIS_SOURCE=VDM2 y' },
    { needsDuz: true, analysisSource: 'vdm2', analysisSources: null },
  ],
  [
    { analysis_source: 'Twelve', analysis_sources: [' VDM2 ', ''], zq: 'ANALYSIS_SOURCE=x' },
    { needsDuz: false, analysisSource: 'twelve', analysisSources: ['vdm2'] },
  ],
])('reads what the gateway says about itself: %o', async (answer, expected) => {
  const { probeGatewayDiagnose } = await load(gateway)
  answers.mockImplementation(status(200, JSON.stringify(answer)))
  expect(await probeGatewayDiagnose()).toMatchObject({ ok: true, deps: answer, ...expected })
  expect(answers.mock.lastCall).toMatchObject([
    'http://gateway/v1/pro/diagnose',
    { headers: { service: 'gateway' } },
  ])
})

// A refused connection becomes a result that callers can read; only an aborted signal makes the
// promise reject.
it('fails only when the caller gives up', async () => {
  const { probeGatewayDiagnose } = await load(gateway)
  answers.mockRejectedValue(new Error('refused'))
  expect(await probeGatewayDiagnose()).toMatchObject({ code: 'unreachable', needsDuz: false, deps: null })
  await expect(probeGatewayDiagnose({ signal: AbortSignal.abort() })).rejects.toThrow('aborted')
})
