import { messageOf } from '@/host/ground'
import { handle, type Sender } from '@/host/handlers'
import { probeVoices } from './probe'
import { ensureModelRuntime, isVoiceModel } from './runtime'
import { getVoiceSidecar, stopVoices } from './sidecar'
import { ask, cleanRef, mouthActivity, newId, pureRef, sample, speak } from './takes'

/** Every answer is a record: a page tells a dead engine from a failed take by its code. */
async function answer<T extends object>(usualCode: string, work: () => Promise<T>) {
  try {
    return { ok: true as const, ...(await work()) }
  } catch (error) {
    const { code } = error as { code?: string }
    return { ok: false as const, error: messageOf(error), code: code ?? usualCode }
  }
}

async function install(sender: Sender, model: unknown) {
  if (!isVoiceModel(model)) throw new Error(`Unbekanntes Stimmmodell: ${model}`)
  const tell = (phase: string, label: string, fraction?: number) =>
    sender.notify('voices:progress', { model, phase, label, fraction })
  tell('pip', 'Python-Pakete', 0)
  await ensureModelRuntime({
    model,
    signal: sender.gone,
    onProgress: (progress) => sender.notify('voices:progress', { ...progress, model }),
    onLog: (text) => tell('log', text.slice(-200)),
  })
  // A running engine does not see packages that have come since.
  await stopVoices()
  tell('weights', 'Modelldateien', 0)
  const result = await getVoiceSidecar().request<object>(
    newId(),
    'install',
    { model },
    {
      stallTimeoutMs: 30 * 60_000,
      onProgress: ({ stage, summary, fraction }) =>
        tell(stage ?? 'weights', String(summary ?? ''), fraction as number),
    },
  )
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
  handle('voices:install', (sender, payload) => answer('EINSTALL', () => install(sender, payload?.model)))
  handle('voices:speak', (_, payload) => answer('EDEAD', () => speak(payload ?? {})))
  handle('voices:sample', (_, payload) => answer('EENGINE', () => sample(payload?.voice)))
  handle('voices:cleanRef', (_, payload) => answer('EENGINE', () => cleanRef(payload?.path)))
  handle('voices:pureRef', (_, payload) =>
    answer('EENGINE', () => pureRef(payload?.path, payload?.anchorPath)),
  )
  handle('voices:mouthActivity', (_, payload) => answer('EENGINE', () => mouthActivity(payload ?? {})))
  handle('voices:unload', unload)
}

export { stopVoices }
