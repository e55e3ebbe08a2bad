/*
 * Connects the language model to the app's handler channels, for blocking calls, streams, health,
 * the log and the release of the GPU. The registering function creates one log, one transcript,
 * one set of blocking calls and one of streams, and the handlers share them. Blocking calls are
 * cancelled by `requestId` and streams by `streamId`, each through the set that started them.
 */
import { join } from 'node:path'
import { createLogFile } from '@/host/ground/log'
import { handle } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { createCalls, createStreams } from '../chat/calls'
import { chatBody, hasMessages } from '../chat/endpoint'
import { type StreamWords, streamChat } from '../chat/stream'
import { limitsText } from '../chat/watch'
import { createTranscript } from '../transcript'
import { chatBlocking } from './blocking'
import { health } from './health'
import { releaseOllamaModels } from './releaseGpu'
import { addressFault, getConfig } from './settings'

export { releaseOllamaModels } from './releaseGpu'
export { ollamaAddress } from './settings'

const WORDS: StreamWords = {
  prefix: '[stream] ',
  gap: ' ',
  unreachable: (url, seconds) => `Could not reach ${url} within ${seconds}s.`,
  noText: (seconds) =>
    `Qwen accepted the request but didn't send any tokens within ${seconds}s. The model may still be loading on the server.`,
}

/**
 * Returns a function, so the folder is looked up when that function is called and not when the
 * name is given.
 */
const inUserData = (name: string) => () => join(systemFolder('userData'), name)

/** The only road to the language model; its address and key stay here. */
export function registerQwenHandlers() {
  const log = createLogFile({
    name: 'qwen.log',
    path: inUserData('qwen.log'),
    tag: '[qwen]',
    isQuiet: /^(false|0)$/.test(process.env.QWEN_DEBUG ?? ''),
  })
  // Called at once, unlike for the log: the transcript wants a finished path, so the user data
  // folder must be known by the time of registration.
  const transcript = createTranscript({ file: inUserData('qwen-transcript.jsonl')() })
  const blocking = createCalls('qwen request', 'No active blocking request with that id')
  console.log(`[qwen] module loaded — ${limitsText}`)
  const activeStreams = createStreams('qwen')

  handle('qwen:health', health)
  // `run` supplies the signal that cancelling under the same `requestId` relates to; checking the
  // call itself is left to `chatBlocking`.
  handle('qwen:chat-blocking', (sender, call) =>
    blocking.run(sender, call.requestId, (signal) => chatBlocking(call, signal, { log, transcript })),
  )
  handle('qwen:cancel-blocking', (_sender, requestId) => blocking.cancel(requestId))
  handle('qwen:stream', async (sender, call) => {
    const { baseUrl, apiKey, model } = getConfig()
    if (!call.streamId) return { ok: false, error: 'streamId is required' }
    if (!hasMessages(call)) return { ok: false, error: 'messages array is required' }
    // The address has no default here, so an unset one is refused before `addressFault` looks at
    // its form.
    if (!baseUrl) return { ok: false, error: 'QWEN_BASE_URL is not set in .env' }
    // Unlike the address, the key may be missing: the request goes out without one and the log
    // says so.
    if (!apiKey) log.log('[stream] no API key configured — sending unauthenticated')
    const fault = addressFault(baseUrl)
    if (fault) return { ok: false, error: fault }
    const body = chatBody(call, call.model || model, true)
    const url = `${baseUrl}/v1/chat/completions`
    // `streamChat` gets its events and signal from `run`, which ties them to this sender and
    // stream id.
    return activeStreams.run(sender, call.streamId, (events, signal) =>
      streamChat({ url, apiKey, body, signal, events, log, words: WORDS }),
    )
  })
  handle('qwen:cancel', (_sender, streamId) => activeStreams.cancel(streamId))
  handle('qwen:getLog', () => log.read())
  // The wrapper keeps the handler's own arguments, such as the sender, from reaching
  // `releaseOllamaModels`.
  handle('qwen:release-gpu', () => releaseOllamaModels())
}
