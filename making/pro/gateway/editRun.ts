/*
 * Runs one edit on the gateway and yields its events while the answer is still arriving. open()
 * starts the request and puts parsed events in a queue, which next() empties; runProPipeline
 * builds the form once, repeats the request while the gateway is busy, and then passes the events
 * on. The queue, the status and the failure are shared between the callbacks of the request and
 * next(). One Clock spans all attempts, and its timing is the last event of a run that does not
 * throw.
 */
import { mayFail, messageOf } from '@/common/basics'
import { desktop, type GatewayNews } from '@/host/bridge'
import { buildProEditForm } from './editForm'
import { createEventReader } from './events'
import { whileBusy } from './patience'
import { isOk } from './request'
import { gatewayBase } from './settings'
import type { ProRunOptions, ProStreamEvent } from './types'

/**
 * Once one of these has come, the end of the stream is a proper one; without them NO_END is
 * yielded before the timing.
 */
const ENDS = new Set(['plan_ready', 'final_video', 'questions', 'narration_script', 'clip_wishes'])
const MOST_OF_REFUSAL = 2000

const NO_END: ProStreamEvent = {
  event: 'error',
  data: {
    step: 'gateway_stream',
    message:
      'Das Gateway hat den Stream ohne final_video, plan_ready, questions oder narration_script beendet — entweder ist die Verbindung abgerissen oder das Gateway läuft mit einem älteren Build.',
  },
}

/** When what happened; 0 for what has not. */
class Clock {
  private readonly start = performance.now()
  uploaded = 0
  first = 0
  end = 0

  timing(): ProStreamEvent {
    // A span with an unknown edge is 0. Uploaded at 1000 and first event at 1250 gives 250; with
    // no upload mark it gives 0.
    const between = (from: number, to: number) => (from && to ? Math.max(0, Math.round(to - from)) : 0)
    return {
      event: 'timing',
      data: {
        uploadMs: between(this.start, this.uploaded),
        firstByteMs: between(this.uploaded, this.first),
        renderMs: between(this.first, this.end),
        totalMs: Math.round(performance.now() - this.start),
      },
    }
  }
}

/** Sends the request and hears the answer while it still grows. */
function open(options: ProRunOptions, form: Awaited<ReturnType<typeof buildProEditForm>>, clock: Clock) {
  const stop = new AbortController()
  const read = createEventReader()
  const queue: ProStreamEvent[] = []
  // Does nothing until next() waits, so news that comes earlier just stays in the queue.
  let wake = () => {}
  let said = ''
  let status: number | null = null
  let failure: unknown

  const tell = (callback: () => void) => {
    mayFail('[ProPipeline] listener of the upload failed:', callback)
  }
  const hear = (news: GatewayNews) => {
    if ('text' in news) {
      // Kept for the message of a refusal, whose body need not be events. Collecting stops once
      // the limit is reached, so a long answer does not pile up here.
      if (said.length < MOST_OF_REFUSAL) said += news.text.slice(0, MOST_OF_REFUSAL)
      queue.push(...read(news.text))
      return wake()
    }
    const { sent, total } = news
    tell(() => options.onUploadProgress?.({ loaded: sent, total }))
    if (sent < total) return
    clock.uploaded = performance.now()
    tell(() => options.onUploadComplete?.())
  }
  desktop()
    .gateway.post({ endpoint: '/v1/pro/edit', form }, { signal: stop.signal, onProgress: hear })
    .then(
      (answer) => {
        status = answer.status
        if (!isOk(status))
          failure = new Error(`pro/edit returned ${status}: ${said.slice(0, MOST_OF_REFUSAL)}`)
      },
      (cause) => {
        // A stop passes on the caller's own reason, so it can be told from a broken connection.
        failure = stop.signal.aborted
          ? stop.signal.reason
          : new Error(`Network error during pro/edit: ${messageOf(cause)}`, { cause })
      },
    )
    .finally(() => wake())

  return {
    stop: (reason?: unknown) => stop.abort(reason),
    /** 0 while it is not known. */
    status: () => status ?? 0,
    /** The next event; null at the end of a good answer. */
    async next(): Promise<ProStreamEvent | null> {
      for (;;) {
        // The order matters: events that came before a refusal are handed out first, then the
        // failure is thrown, and only then does a known status mean the end.
        const event = queue.shift()
        if (event) return event
        if (failure) throw failure
        if (status !== null) return null
        // Nothing is awaited between the checks above and setting wake, so no news can slip in
        // between and leave this waiting.
        await new Promise<void>((resolve) => {
          wake = resolve
        })
      }
    },
  }
}

/** Has the gateway plan a cut, and hands out each event as it comes. Whoever stops reading ends the request too. */
export async function* runProPipeline(options: ProRunOptions): AsyncGenerator<ProStreamEvent, void> {
  const { signal } = options
  await gatewayBase()
  const form = await buildProEditForm(options)
  // Building the form takes time, and an abort that has already happened fires no event for the
  // listener added below.
  signal?.throwIfAborted()
  const clock = new Clock()
  let answer: ReturnType<typeof open> | undefined
  const stopped = () => answer?.stop(signal!.reason)
  // Waits for the first event to learn how the attempt went. A failure is returned, not thrown, so
  // that whileBusy can see a 429. Once an event has arrived the status is given as 0, and the run
  // is not repeated.
  const begin = async () => {
    answer = open(options, form, clock)
    const begun = { answer, event: null as ProStreamEvent | null, failure: undefined as unknown }
    try {
      begun.event = await answer.next()
    } catch (error) {
      begun.failure = error
    }
    return { ...begun, status: begun.event ? 0 : answer.status() }
  }
  signal?.addEventListener('abort', stopped)
  let plan: Record<string, unknown> | null = null
  try {
    const begun = await whileBusy(begin, options)
    if (begun.failure) throw begun.failure
    for (let { event } = begun; event; event = await begun.answer.next()) {
      clock.first ||= performance.now()
      // The draft comes in an event of its own; it is kept to be added to a later plan_ready or
      // final_video.
      if (event.event === 'editing_plan') plan = event.data ?? null
      if (ENDS.has(event.event)) clock.end = performance.now()
      const isPlan = event.event === 'plan_ready' || event.event === 'final_video'
      yield isPlan && plan && event.data && typeof event.data === 'object'
        ? { ...event, data: { ...event.data, app_editing_plan: plan } }
        : event
    }
    if (!clock.end) yield NO_END
    yield clock.timing()
  } finally {
    // Runs as well when the reader breaks off its loop, which is what ends the open request then.
    signal?.removeEventListener('abort', stopped)
    answer?.stop()
  }
}
