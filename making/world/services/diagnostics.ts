/*
 * Asks services a small question each, to learn whether their stored keys work, and words the
 * results as a report for the console. A single test looks up the service, checks that a key is
 * known, sends one GET and turns the status into a verdict. The full run does this at once for
 * every listed service with a key. The tools are put on the global object as soon as the module
 * loads.
 */
import { lookUp, messageOf } from '@/common/basics'
import { apiRequest, hasKey } from '@/making/world/proxy'
import { apiBodyText, formatApiError } from './answerText'

interface ServiceTest {
  label: string
  url: string
  headers?: Record<string, string>
}

/** For each service a question that changes nothing and needs the key. */
const SERVICE_TESTS: Readonly<Record<string, ServiceTest>> = {
  stability: { label: 'Stability AI', url: 'https://api.stability.ai/v2beta/stable-image/generate/sd3' },
  elevenlabs: { label: 'ElevenLabs', url: 'https://api.elevenlabs.io/v1/voices' },
  assemblyai: { label: 'AssemblyAI', url: 'https://api.assemblyai.com/v2/transcript?limit=1' },
  runway: {
    label: 'Runway',
    url: 'https://api.dev.runwayml.com/v1/organization',
    headers: { 'X-Runway-Version': '2024-11-06' },
  },
  heygen: { label: 'HeyGen', url: 'https://api.heygen.com/v3/users/me' },
  huggingface: { label: 'Hugging Face', url: 'https://huggingface.co/api/whoami-v2' },
  twelvelabs: { label: 'Twelve Labs', url: 'https://api.twelvelabs.io/v1.3/indexes?page_limit=1' },
  replicate: { label: 'Replicate', url: 'https://api.replicate.com/v1/models' },
  fal: { label: 'fal.ai', url: 'https://queue.fal.run/' },
  sync: { label: 'Sync.so', url: 'https://api.sync.so/v2/generations' },
  revai: { label: 'Rev AI', url: 'https://api.rev.ai/speechtotext/v1/jobs?limit=1' },
  googleCloud: { label: 'Google Cloud', url: 'https://speech.googleapis.com/v1/operations' },
  youtube: {
    label: 'YouTube Data API',
    url: 'https://www.googleapis.com/youtube/v3/videoCategories?part=snippet&regionCode=US',
  },
}

/**
 * These come before the general wording, so the service's own text is not shown for them.
 */
const VERDICTS: Readonly<Record<number, string>> = {
  401: 'Auth failed — key invalid or expired',
  403: 'Access denied — API not enabled for this key',
  404: 'Endpoint not found — API version may be outdated',
  405: 'OK (method not allowed on test endpoint, but key was accepted)',
  429: 'Rate limited / quota exceeded',
}

const isSuccess = (status: number) => status >= 200 && status <= 299

/**
 * The order decides: success, then a fixed verdict, then a server error, and only then the body. A
 * 400 with `{ error: 'bad' }` gives 'Error 400: bad', and without any text 'Unexpected status
 * 400'.
 */
function describeTestStatus(status: number, body: unknown): string {
  if (isSuccess(status)) return 'OK'
  if (VERDICTS[status]) return VERDICTS[status]
  if (status >= 500) return `Server error (${status})`
  const text = apiBodyText(body)
  return text ? `Error ${status}: ${text}` : `Unexpected status ${status}`
}

/** The status is 0 when nothing was asked or nobody answered. */
async function testService(service: string) {
  const test = lookUp(SERVICE_TESTS, service)
  const label = test?.label
  // The shared base of each failed result; what is spread later replaces its fields.
  const untested = { service, label, ok: false, status: 0, latencyMs: 0 }
  if (!test) return { ...untested, message: `Unknown service: ${service}` }
  // `hasKey` reads the loaded key status, so before `initKeyStatus` has run through the host, each
  // service ends here without a request.
  if (!hasKey(service)) return { ...untested, message: 'No API key configured' }
  const begin = performance.now()
  const latencyMs = () => Math.round(performance.now() - begin)
  try {
    const { url, headers } = test
    const { status, body } = await apiRequest({ service, url, method: 'GET', headers })
    // A 405 refuses the method, not the key, so it passes. `describeTestStatus` words it as OK as
    // well; the two have to agree.
    const ok = isSuccess(status) || status === 405
    return { service, label, ok, status, message: describeTestStatus(status, body), latencyMs: latencyMs() }
  } catch (error) {
    // A request that throws becomes a result like any other, so one broken line doesn't reject the
    // whole run. The time until the failure is still told.
    return { ...untested, message: `Network error: ${messageOf(error)}`, latencyMs: latencyMs() }
  }
}

export type ServiceTestResult = Awaited<ReturnType<typeof testService>>

/**
 * The tests run side by side, yet the results keep the order of `SERVICE_TESTS`, whichever answer
 * comes first.
 */
const testAllServices = (): Promise<ServiceTestResult[]> =>
  Promise.all(Object.keys(SERVICE_TESTS).filter(hasKey).map(testService))

function formatReport(results?: readonly ServiceTestResult[] | null): string {
  if (!results?.length) return 'No services configured.'
  const lines = results.map(({ ok, label, service, message, latencyMs }) => {
    // A latency of 0 means that nothing was measured, or less than half a millisecond, and is left
    // out.
    const took = latencyMs > 0 ? ` (${latencyMs}ms)` : ''
    // An unknown service has no label and shows its own name. Padding to 18 lines up the messages:
    // 'fal.ai' gets 12 spaces, and one more follows.
    return `  ${ok ? '✅' : '❌'} ${(label ?? service).padEnd(18)} ${message}${took}`
  })
  // Whatever is not ok counts as failed, also a service that was never asked.
  const passed = results.filter(({ ok }) => ok).length
  const failed = results.length - passed
  return [
    ...['', '═══ AI Service Diagnostics ═══', '', ...lines, ''],
    `  ${passed} passed, ${failed} failed out of ${results.length} configured services`,
    '',
  ].join('\n')
}

/** Tells from the page's console which stored keys their services accept. */
export const aiDiagnostics = { testService, testAllServices, formatReport, formatApiError }

Object.assign(globalThis, { __aiDiagnostics: aiDiagnostics })
