import { answerOf, newId, type RequestOptions } from '@/host/engines/child'
import { cancelNamed, createSerialQueue, runNamed } from '@/host/ground'
import { handle, type Sender } from '@/host/handlers'
import { probeVoices } from './probe'
import { ensureModelRuntime, isVoiceModel, type VoiceModel } from './runtime'
import { getVoiceSidecar, stopVoices } from './sidecar'
import { ask, cleanRef, mouthActivity, pureRef, sample, speak } from './takes'

const nameOf = (model: unknown) => `voices:install:${model}`

/** All models share one environment: two at once would take it from under each other. */
const installs = createSerialQueue()

async function installInTurn(sender: Sender, model: unknown, signal: AbortSignal) {
  if (!isVoiceModel(model)) throw new Error(`Unbekanntes Stimmmodell: ${model}`)
  if (installs.size > 0)
    sender.notify('voices:progress', { model, phase: 'wait', label: 'Wartet auf die andere Einrichtung' })
  return installs.enqueue(() => install(sender, model, signal), signal)
}

async function install(sender: Sender, model: VoiceModel, signal: AbortSignal) {
  const tell = (phase: string, label: string, fraction?: number) =>
    sender.notify('voices:progress', { model, phase, label, fraction })
  tell('pip', 'Python-Pakete', 0)
  await ensureModelRuntime({
    model,
    signal,
    onProgress: (progress) => sender.notify('voices:progress', { ...progress, model }),
    onLog: (text) => tell('log', text.slice(-200)),
  })
  // A running engine does not see packages that have come since.
  await stopVoices()
  tell('weights', 'Modelldateien', 0)
  const steps: RequestOptions = {
    signal,
    stallTimeoutMs: 30 * 60_000,
    onProgress: ({ stage, summary, fraction }) =>
      tell(stage ?? 'weights', String(summary ?? ''), fraction as number),
  }
  const loading = getVoiceSidecar().request<object>(newId(), 'install', { model }, steps)
  const result = await loading.catch(async (error) => {
    // Else it would go on loading gigabytes, while whoever wants a voice waits.
    if (signal.aborted) await stopVoices()
    throw error
  })
  tell('done', 'fertig', 1)
  return result
}

async function unload(): Promise<{ ok: true; unloaded: string[] }> {
  if (!getVoiceSidecar().isAlive()) return { ok: true, unloaded: [] }
  const { unloaded } = await ask('unload', {}, 1).catch(() => ({ unloaded: [] }))
  return { ok: true, unloaded: Array.isArray(unloaded) ? unloaded : [] }
}

export function registerVoiceHandlers() {
  handle('voices:probe', () => probeVoices(newId))
  handle('voices:install', (sender, payload) =>
    answerOf('EINSTALL', () =>
      runNamed(
        nameOf(payload?.model),
        (signal) => installInTurn(sender, payload?.model, signal),
        sender.gone,
      ),
    ),
  )
  handle('voices:cancelInstall', (_, model) => cancelNamed(nameOf(model)))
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
