/*
 * Offers the local voices as handlers: probing, installing, speaking, preparing references and
 * unloading. An install passes through three layers: a name per request so that it can be
 * cancelled, shared work per model so that several callers wait for one setup, and a queue so that
 * setups run one at a time. The setup itself puts in the packages, restarts the sidecar and then
 * has it load the weights.
 */
import type { OpenRecord } from '@/host/bridge/contract/records'
import { answerOf, type RequestOptions } from '@/host/engines/child'
import { cancelNamed, createSerialQueue, createSharedWork, type Listener, runNamed } from '@/host/ground'
import { handle } from '@/host/handlers'
import { probeVoices } from './probe'
import { ensureModelRuntime, isVoiceModel, type VoiceModel } from './runtime'
import { askVoices, getVoiceSidecar, restartVoices, stopVoices } from './sidecar'
import { ask, cleanRef, mouthActivity, pureRef, sample, speak } from './takes'

/**
 * The request is part of the name, so two callers installing one model can cancel separately:
 * piper with request 7 gives "voices:install:piper:7". Install and cancel must both build the name
 * here.
 */
const nameOf = (model: unknown, request: unknown) => `voices:install:${model}:${request ?? ''}`

/** All models share one environment: two at once would take it from under each other. */
const installs = createSerialQueue()

/** Films and people may wait for the same model: whoever gives up ends only the own wait. */
const shared = createSharedWork<object, OpenRecord>()

async function install(model: unknown, listener: Listener<OpenRecord>) {
  // Checked before anything is shared or queued, so an unknown name never gets a place in either.
  if (!isVoiceModel(model)) throw new Error(`Unbekanntes Stimmmodell: ${model}`)
  if (installs.size > 0) listener.onProgress?.({ phase: 'wait', label: 'Wartet auf die andere Einrichtung' })
  return shared(
    model,
    ({ signal, onProgress }) => installs.enqueue(() => setUp(model, signal, onProgress), signal),
    listener,
  )
}

/**
 * The signal belongs to the shared work, not to a single caller. Both stages get it, so a stop
 * works during the packages as well as the weights.
 */
async function setUp(model: VoiceModel, signal: AbortSignal, onProgress: (step: OpenRecord) => void) {
  const tell = (phase: string, label: string, fraction?: number) => onProgress({ phase, label, fraction })
  tell('pip', 'Python-Pakete', 0)
  await ensureModelRuntime({
    model,
    signal,
    onProgress: (step) => onProgress({ ...step }),
    // Only the end of a log text is passed on, at most 200 characters.
    onLog: (text) => tell('log', text.slice(-200)),
  })
  // Must come after the packages and before the weights, so that the request below isn't answered
  // by a process started with the old packages.
  await restartVoices()
  tell('weights', 'Modelldateien', 0)
  const steps: RequestOptions = {
    signal,
    stallTimeoutMs: 30 * 60_000,
    // Steps without a stage of their own are reported as weights.
    onProgress: ({ stage, summary, fraction }) =>
      tell(stage ?? 'weights', String(summary ?? ''), fraction as number),
  }
  const result = await askVoices<object>('install', { model }, steps).catch(async (error) => {
    // Else it would go on loading gigabytes, while whoever wants a voice waits.
    if (signal.aborted) await restartVoices()
    throw error
  })
  // Reached only when both stages succeeded; an error leaves before it and is the caller's only
  // sign of the end.
  tell('done', 'fertig', 1)
  return result
}

async function unload(): Promise<{ ok: true; unloaded: string[] }> {
  // Without a living sidecar no model is loaded, so none is asked.
  if (!getVoiceSidecar().isAlive()) return { ok: true, unloaded: [] }
  // A failed request is answered like an empty one, so unloading doesn't report errors.
  const { unloaded } = await ask('unload', {}, 1).catch(() => ({ unloaded: [] }))
  return { ok: true, unloaded: Array.isArray(unloaded) ? unloaded : [] }
}

export function registerVoiceHandlers() {
  handle('voices:probe', probeVoices)
  handle('voices:install', (sender, { model, request }) => {
    // The model is added to each step, so that a receiver can tell several installs apart.
    const onProgress = (step: OpenRecord) => sender.notify('voices:progress', { ...step, model })
    const work = (signal: AbortSignal) => install(model, { signal, onProgress })
    return answerOf('EINSTALL', () => runNamed(nameOf(model, request), work, sender.gone))
  })
  handle('voices:cancelInstall', (_, model, request) => cancelNamed(nameOf(model, request)))
  handle('voices:speak', (_, payload) => answerOf('EDEAD', () => speak(payload ?? {})))
  handle('voices:sample', (_, payload) => answerOf('EENGINE', () => sample(payload?.voice)))
  handle('voices:cleanRef', (_, payload) => answerOf('EENGINE', () => cleanRef(payload?.path)))
  handle('voices:pureRef', (_, payload) =>
    answerOf('EENGINE', () => pureRef(payload?.path, payload?.anchorPath)),
  )
  handle('voices:mouthActivity', (_, payload) => answerOf('EENGINE', () => mouthActivity(payload ?? {})))
  handle('voices:unload', unload)
}

export { userDataDir } from './paths'
export { stopVoices }
