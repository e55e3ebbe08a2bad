/*
 * Reports for each known model whether it can speak and how much it would load. It first looks at
 * the installed runtime and asks the sidecar only if there is an interpreter. Each failure on the
 * way becomes a reason in the answer, with the models marked as not ready.
 */
import { messageOf } from '@/host/ground'
import { MODEL_SIZES, status, type VoiceModel } from './runtime'
import { askVoices } from './sidecar'

interface EngineProbe {
  models?: Record<string, { importable?: boolean; weights?: boolean; voices?: string[] | null }>
  cuda?: boolean
  freeVramMb?: number
}

const PROBE_STALL_MS = 90_000

const forEachModel = <T>(describe: (name: VoiceModel) => T) =>
  Object.fromEntries(Object.keys(MODEL_SIZES).map((name) => [name, describe(name as VoiceModel)]))

/** Which voices can speak, and what the others would take. Never fails. */
export async function probeVoices() {
  // A failure becomes its message, so a string here means that no status could be read.
  const runtime = await status().catch(messageOf)
  if (typeof runtime === 'string') return { ok: false as const, reason: runtime, models: {} }
  // Adds what the runtime still reports for the model to the size of its own files.
  const approxBytes = (name: VoiceModel) => (runtime.models[name]?.approxBytes ?? 0) + MODEL_SIZES[name]
  const notReady = (reason: string, installable: boolean) => {
    const models = forEachModel((name) => ({ ready: false, installable, approxBytes: approxBytes(name) }))
    return { ...runtime, ok: false as const, reason, installable, models }
  }
  // Missing engine files can't be fixed by installing a model, unlike the two cases below.
  if (!runtime.engineSourceOk) return notReady('Engine-Dateien fehlen', false)
  if (!runtime.pythonPath) return notReady('noch nicht eingerichtet', true)
  const asked = askVoices<EngineProbe>('probe', {}, { stallTimeoutMs: PROBE_STALL_MS })
  const engine = await asked.catch(messageOf)
  if (typeof engine === 'string') return notReady(engine, true)
  const models = forEachModel((name) => {
    const { importable = false, weights = false, voices = null } = engine.models?.[name] ?? {}
    // For piper the voices found decide instead of the weights flag, so an empty list means not
    // ready.
    const hasWeights = name === 'piper' ? Boolean(voices?.length) : weights
    const isReady = importable && hasWeights
    return {
      ready: isReady,
      installed: importable,
      installable: true,
      voices,
      approxBytes: approxBytes(name),
    }
  })
  const device = engine.cuda ? 'cuda' : 'cpu'
  // The runtime is spread first, because its own models field must give way to the list made here.
  return { ...runtime, ok: true as const, models, device, freeVramMb: engine.freeVramMb, engine }
}
