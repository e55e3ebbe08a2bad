/*
 * Connects the editing model to the app's handler channels: health checks, blocking chat,
 * streaming, cancelling and reading the log. All of them are set up by one function, which creates
 * the log and the set of active streams that the handlers share. A streaming call is checked first
 * and refused with `ok` false; only a complete one reaches `activeStreams.run`, which supplies the
 * events and the signal for `streamChat`.
 */
import { join } from 'node:path'
import { createLogFile } from '@/host/ground/log'
import { handle } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { createStreams } from '../chat/calls'
import { chatBody, hasMessages } from '../chat/endpoint'
import { type StreamWords, streamChat } from '../chat/stream'
import { limitsText } from '../chat/watch'
import { chat } from './blocking'
import { augmentationHealth, health } from './health'
import { addressOf, getConfig } from './settings'

/**
 * Wording for the shared `streamChat`, whose messages and log lines thereby fit this server.
 */
const WORDS: StreamWords = {
  prefix: '',
  gap: '  ',
  unreachable: (url, seconds) =>
    `Could not reach ${url} within ${seconds}s. Check (1) the Linux PC is on, (2) ZQ_MODEL_API_URL in .env still matches its IP — DHCP may have changed it; run "hostname -I" on the Linux box to verify.`,
  noText: (seconds) =>
    `The server accepted the request but didn't send any tokens within ${seconds}s. Likely causes: (1) the model is still loading on the server, (2) the response uses a non-standard SSE format, or (3) the server is buffering. Set ZQ_MODEL_DEBUG=true in .env and read the raw response in the terminal of the main process.`,
  logsPieces: true,
}

const NO_KEY = 'API_KEY (or ZQ_MODEL_API_KEY) is not set in .env (main process). Add it and try again.'

/** The self-hosted model that looks at footage before it answers. */
export function registerZqEditorHandlers() {
  // Quiet only if ZQ_MODEL_DEBUG is exactly `false` or `0`; unset or any other value leaves it
  // loud. This is evaluated once, at registration.
  const log = createLogFile({
    name: 'zq-editor.log',
    // A function, so the folder is looked up when the log asks for the path and not while these
    // options are built.
    path: () => join(systemFolder('userData'), 'zq-editor.log'),
    tag: '[zqEditor]',
    isQuiet: /^(false|0)$/.test(process.env.ZQ_MODEL_DEBUG ?? ''),
  })
  console.log(`[zqEditor] module loaded — ${limitsText}`)
  const activeStreams = createStreams('zq-editor')

  handle('zq-editor:health', health)
  handle('zq-editor:augmentation-health', augmentationHealth)
  // `gone` belongs to the sender and serves as the abort signal; the cancel channel below concerns
  // streams only.
  handle('zq-editor:chat-blocking', ({ gone }, call) => chat(call, log, gone))
  handle('zq-editor:stream', async (sender, call) => {
    // Read for each call and not once at registration, so address, key and model belong together
    // within one request.
    const { baseUrl, apiKey, model } = getConfig()
    // Cancelling finds a stream by this id, so one without it could not be stopped by the caller.
    if (!call.streamId) return { ok: false, error: 'streamId is required' }
    if (!hasMessages(call)) return { ok: false, error: 'messages array is required' }
    if (!apiKey) return { ok: false, error: NO_KEY }
    const url = addressOf('/v1/chat/completions', baseUrl)
    if (!url) return { ok: false, error: 'Invalid ZQ_MODEL_API_URL: Invalid URL' }
    const body = chatBody(call, call.model || model, true)
    return activeStreams.run(sender, call.streamId, (events, signal) =>
      streamChat({ url, apiKey, body, signal, events, log, words: WORDS }),
    )
  })
  handle('zq-editor:cancel', (_sender, streamId) => activeStreams.cancel(streamId))
  handle('zq-editor:getLog', () => log.read())
}
