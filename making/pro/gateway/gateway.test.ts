/*
 * Tests the gateway client against a scripted gateway that is reached with real fetch calls. A
 * small host, set up as globalThis.desktopApi, stands between the two and takes its address and
 * key from one shared object, which is filled anew before each test. Tests queue answers with
 * gateway.add, run the client, and then look at the events it yields and at the requests the
 * gateway recorded. The forms are checked apart from that, straight from buildProEditForm.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ApiProxyRequest, FormDataField, GatewayNews } from '@/host/bridge'
import {
  recordedCut,
  type ScriptedEdit,
  type ScriptedGateway,
  startGateway,
} from '@/platform/standins/gateway'
import type { ProStreamEvent } from '.'

interface Watch {
  signal?: AbortSignal
  onProgress?: (news: GatewayNews) => void
}

/** Stands where the host stands: it passes on what the page asks, with the key. */
const host = vi.hoisted(() => {
  // Read at each call, not copied, so a test can change the key halfway and the next request uses
  // the new one.
  const target = { base: '', key: '' }
  const headers = () => ({ Authorization: `Bearer ${target.key}` })
  async function ask({ url, method, body, responseType, headers: more }: ApiProxyRequest, watch?: Watch) {
    const answer = await fetch(url, {
      method,
      body: body as string,
      headers: { ...more, ...headers() },
      signal: watch?.signal,
    })
    // Takes the answer whole, unlike post, which passes it on in pieces.
    const bytes = new Uint8Array(await answer.arrayBuffer())
    const said = responseType === 'arraybuffer' ? bytes : new TextDecoder().decode(bytes)
    return { status: answer.status, headers: {}, body: said }
  }
  async function post({ endpoint, form }: { endpoint: string; form: FormDataField[] }, watch: Watch) {
    const body = new FormData()
    for (const part of form) {
      if (typeof part.value === 'string') body.append(part.field, part.value)
      else {
        // The disk is not read: a part with a path gets the path's text as its content, which is
        // enough where only names and fields are checked.
        const bytes = part.path ?? new Uint8Array(part.value)
        body.append(part.field, new Blob([bytes], { type: part.contentType }), part.filename)
      }
    }
    const { signal, onProgress } = watch
    const answer = await fetch(target.base + endpoint, { method: 'POST', body, headers: headers(), signal })
    // fetch tells nothing of the progress of an upload, so it is reported as complete once the
    // answer begins. Without this the client would never mark the upload as done.
    onProgress?.({ sent: 1, total: 1 })
    // The stream decoder holds back a character that is split between two chunks, so the client
    // gets whole characters, though lines may still be cut anywhere.
    for await (const text of answer.body!.pipeThrough(new TextDecoderStream())) onProgress?.({ text })
    return { status: answer.status }
  }
  const apiProxy = {
    getConfig: async () => target.base,
    hasKey: async () => target.key !== '',
    ask,
    request: ask,
  }
  // Any path with 'there' in it counts as staged; that is how a row of the form table below asks
  // for a copy.
  const remote = { stagedBlob: (path: string) => (path.includes('there') ? 'blob-1' : null) }
  Object.assign(globalThis, { desktopApi: { apiProxy, remote, gateway: { post } } })
  return target
})

/**
 * Loaded only here, when desktopApi is in place, in case a module looks for it while it loads.
 */
const client = await import('.')
const { buildProEditForm, runProPipeline } = client

let gateway: ScriptedGateway
// A new gateway for each test keeps the recorded requests apart: requests[0] is the first one of
// the running test.
beforeEach(async () => {
  gateway = await startGateway()
  Object.assign(host, { base: gateway.url, key: gateway.key })
})
afterEach(() => gateway.close())

/**
 * Has a place and a name but no bytes, so fileField takes its branch for paths and needs no Blob.
 */
const file = (name: string) => ({ path: `/v/${name}`, name })
const json = new Blob(['{}'])
/**
 * The least that a first run needs, with a prompt of its own to recognise it by.
 */
const first = { prompt: 'Schneide', referenceVideo: file('r.mp4'), targetVideos: [file('a.mp4')] }
const cut = (more: Partial<ScriptedEdit> = {}): ScriptedEdit => ({
  events: recordedCut({ requestId: 'r1', instruction: 'Clip [A]: Main Track from 0 for 2 s' }),
  ...more,
})

/**
 * Collects until the stream ends; if the stream throws, the promise rejects and the events so far
 * are lost, which is why some tests call next() themselves.
 */
async function drain(events: AsyncIterable<ProStreamEvent>) {
  const all: ProStreamEvent[] = []
  for await (const event of events) all.push(event)
  return all
}
const read = (options = {}) => drain(runProPipeline({ ...first, ...options }))

// The pauses split the answer inside plan_ready, so the event reader has to join a line from
// several pieces, with either kind of line break.
test.each<[string, Partial<ScriptedEdit>]>([
  ['whole', {}],
  ['with the line breaks of a proxy', { crlf: true }],
  ['cut in the middle of the plan', { pauseIn: { event: 'plan_ready', ms: 300 } }],
  ['cut there with such breaks', { crlf: true, pauseIn: { event: 'plan_ready', ms: 30 } }],
])('a plan arrives once, %s, with the draft that came before it', async (_, how) => {
  gateway.add(cut(how))
  const events = await read()
  // The exact list also shows that no event comes twice and that no error stands before the
  // timing.
  expect(events.map(({ event }) => event)).toEqual([
    ...['prompt_expanded', 'reference_analyzed', 'target_analyzed', 'video_type', 'editing_plan'],
    ...['plan_ready', 'timing'],
  ])
  // Place 5 is plan_ready. The summary came with editing_plan and is found here because the
  // pipeline adds that draft.
  expect(events[5]!.data).toMatchObject({
    request_id: 'r1',
    app_editing_plan: { summary: 'Drei ruhige Einstellungen' },
  })
})

test('a plan is handed out while the request is open, and whoever stops reading ends the request', async () => {
  gateway.add(cut({ staysOpen: true, pauseIn: { event: 'plan_ready', ms: 50 } }))
  for await (const { event } of runProPipeline(first)) {
    if (event !== 'plan_ready') continue
    // The answer is still open at this point, so the plan cannot have waited for its end.
    expect(gateway.requests[0]!.end).toBeUndefined()
    // Leaving the loop makes the generator run its finally block, which aborts the request.
    break
  }
  // The gateway notices the closed connection a little later, so this is polled.
  await expect.poll(() => gateway.requests[0]!.end).toBe('given up')
})

test('an answer without an end says so, and a refusal comes behind what was said before it', async () => {
  const events = cut().events!.slice(0, 2)
  // The first answer breaks off within an event, which never gets its empty line and so is never
  // handed out. The second gives two events and then a 404.
  gateway.add({ events, raw: 'event: plan_ready\ndata: {"cut' }, { events, status: 404, raw: 'gone' })
  const said = await read()
  // The two whole events are skipped; what remains is the error that the client adds itself and
  // the timing, which has no step.
  expect(said.slice(2).map(({ event, data }) => [event, data.step])).toEqual([
    ['error', 'gateway_stream'],
    ['timing', undefined],
  ])
  const reader = runProPipeline(first)
  await reader.next()
  await reader.next()
  // The message starts with the events because it quotes all the text heard, not just what
  // followed them.
  await expect(reader.next()).rejects.toThrow(/^pro\/edit returned 404: event: prompt_expanded/)
})

test('a request that was stopped before it began sends nothing; one that is stopped later ends there', async () => {
  // This signal is aborted from the start, so the run throws after building the form and before
  // posting it.
  await expect(read({ signal: AbortSignal.abort() })).rejects.toMatchObject({ name: 'AbortError' })
  expect(gateway.requests).toEqual([])
  const stop = new AbortController()
  gateway.add(cut({ staysOpen: true }))
  const reader = runProPipeline({ ...first, signal: stop.signal })
  await reader.next()
  stop.abort()
  await expect(drain(reader)).rejects.toMatchObject({ name: 'AbortError' })
  await expect.poll(() => gateway.requests[0]!.end).toBe('given up')
})

test('a busy gateway is waited for and gets the same request again; a stop ends the wait', async () => {
  // Only these two are faked, which lets the pauses be skipped while performance.now keeps its
  // real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const busy = { status: 429, raw: '{"detail":"one run at a time"}' }
  gateway.add(busy, busy, cut())
  const onBusy = vi.fn()
  const reading = read({ onBusy })
  for (const waits of [1, 2]) {
    // The refusal arrives over a real connection, so the clock may be moved only after the pause
    // has been announced.
    await expect.poll(() => onBusy.mock.calls.length).toBe(waits)
    // Longer than either of the first two pauses, which are 5 and 15 seconds.
    await vi.advanceTimersByTimeAsync(60_000)
  }
  expect((await reading).map(({ event }) => event)).toContain('plan_ready')
  // Two refusals and one success make three requests, all built from the same form.
  expect(gateway.requests.map(({ edit }) => edit!.text('prompt'))).toEqual(Array(3).fill('Schneide'))

  gateway.add(busy)
  const stop = new AbortController()
  // Stops from within onBusy, just as the wait is announced; the run must reject and not ask
  // again.
  await expect(read({ signal: stop.signal, onBusy: () => stop.abort() })).rejects.toMatchObject({
    name: 'AbortError',
  })
})

/**
 * Without a reference, so its videos stay at home unless a row adds narration, or a reference
 * together with resendVideos.
 */
const followUp = { parentRequestId: 'r0', targetVideos: [file('a.mp4')] }
// Each row gives a name, the options and the whole form in order. A file is written as
// field:filename, a text as field=value, so a field too many or in the wrong place fails too.
test.each<[string, object, string[]]>([
  [
    'two videos with one analysis: none travels',
    { ...first, targetVideos: [file('a.mp4'), file('b.mp4')], targetAnalyses: [json] },
    ['prompt=Schneide', 'reference_video:r.mp4', 'target_video:a.mp4', 'target_video:b.mp4', 'auto=true'],
  ],
  [
    'an analysis for each',
    {
      ...first,
      referenceAnalysis: json,
      targetAnalyses: [json],
      targetReports: [json],
      uploadNames: ['x.mp4'],
    },
    [
      'prompt=Schneide',
      'reference_video:r.mp4',
      'target_video:x.mp4',
      'reference_analysis:vdm2.json',
      'target_analysis:target-1-vdm2.json',
      'target_report:target-1-vdm2-report.md',
      'auto=true',
    ],
  ],
  [
    'a style in place of a reference',
    { referenceStyle: json, clips: 'generated', research: ' ' },
    ['prompt=Edit the video', 'reference_style:style_pack.json', 'clips=generated', 'auto=true'],
  ],
  [
    'a copy that is there already is only named',
    { ...first, sourcePaths: { targets: ['/there/a.mp4'] } },
    [
      'prompt=Schneide',
      'reference_video:r.mp4',
      'staged_files={"target_video":[{"blob":"blob-1","name":"a.mp4"}]}',
      'auto=true',
    ],
  ],
  [
    'a follow-up without videos',
    { ...followUp, auto: false, answers: { length: 'short' } },
    ['prompt=ok', 'auto=false', 'parent_request_id=r0', 'answers={"length":"short"}'],
  ],
  [
    'a follow-up with a voice brings what it is cut to',
    { ...followUp, narration: { lines: [] } },
    [
      'prompt=Edit the video',
      'target_video:a.mp4',
      'narration={"lines":[]}',
      'auto=true',
      'parent_request_id=r0',
      'answers={}',
    ],
  ],
  [
    'a follow-up of a run that was forgotten',
    { ...followUp, referenceVideo: file('r.mp4'), resendVideos: true },
    [
      'prompt=ok',
      'reference_video:r.mp4',
      'target_video:a.mp4',
      'auto=true',
      'parent_request_id=r0',
      'answers={}',
    ],
  ],
])('the form of %s', async (_, options, fields) => {
  const form = await buildProEditForm(options)
  expect(
    form.map(({ field, filename, value }) => (filename ? `${field}:${filename}` : `${field}=${value}`)),
  ).toEqual(fields)
})

test('a first request needs something to follow', async () => {
  await expect(buildProEditForm({ targetVideos: [file('a.mp4')] })).rejects.toThrow(
    'a reference video (or a saved style)',
  )
})

test('small questions get their answers, and a refusal names what was asked', async () => {
  expect(await client.fetchAnalysisSkim([12.345, null])).toMatchObject({ targets: [{}, {}] })
  // A length that is not known goes out as 0.00 and keeps its place in the list.
  expect(gateway.requests[0]!.query).toEqual({ target_durations: '12.35,0.00' })
  expect(await client.fetchPrinciples(['vlog', 'kurz'])).toBe('Rules for vlog,kurz')
  // The lookups below need a run that the gateway remembers, so one is carried out first, under
  // the id r1.
  gateway.add(cut())
  await read()
  expect(await client.proRunExists('r1')).toBe(true)
  expect(await client.proRunExists('r2')).toBe(false)
  expect(await client.findLatestProRun('a.mp4')).toMatchObject({ request_id: 'r1' })
  expect(await client.findLatestProRun('b.mp4')).toBeNull()
  expect(await client.fetchRunPart('r1', 'plan')).toMatchObject({ editing_plan: {} })
  await expect(client.fetchRunPart('r1', 'style')).rejects.toThrow('Gateway 404: no part style')
  host.key = 'wrong'
  await expect(client.fetchRequestRead({ prompt: 'a' })).rejects.toThrow(
    '/v1/pro/request/read antwortete 401: {"detail":"wrong key"}',
  )
  // With a refused key the answer is neither yes nor no: null is kept apart from the false of a
  // run that is not there.
  expect(await client.proRunExists('r1')).toBeNull()
  host.key = ''
  await expect(client.rankMusic([1], [])).rejects.toThrow('VITE_MGW_API_KEY not set')
})

test('a reference becomes a style; frames without a picture leave their number free', async () => {
  // The middle frame has no data and the last is a PNG, to show that numbers follow the place and
  // that the name ends in .jpg regardless.
  const styleFrames = [{ data: btoa('one') }, { data: null }, { data: btoa('three'), mimeType: 'image/png' }]
  const form = await client.buildReferenceStyleForm({ referenceAnalysis: json, styleFrames })
  expect(await client.postReferenceStyle(form)).toMatchObject({ style_bible: { camera: 'on a tripod' } })
  expect(gateway.requests[0]!.edit!.files('style_frames')).toEqual(['style_frame_1.jpg', 'style_frame_3.jpg'])
})
