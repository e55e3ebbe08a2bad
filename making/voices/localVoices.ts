/*
 * Speaks and prepares voice samples with engines on the user's own computer, reached through the
 * bridge that the desktop app puts on globalThis. No state is kept here; each call looks the
 * bridge up anew. Its answers carry an ok flag, which is turned into a result or a VoiceFault.
 * Installing, speaking and working on samples throw when the bridge is absent, whereas probe
 * reports the failure in its result and getSample and mouthActivity give null.
 */
import { withStop } from '@/common/async'
import { generateId, messageOf, pick } from '@/common/basics'
import type { VoiceProbe } from '@/common/voices'
import { type SpeechAudio, type SpeechFaultCode, speechAudio, unloaded, VoiceFault } from './fault'

const ONLY_IN_APP = 'Lokale Stimmen gibt es nur in der App.'

export type LocalEngine = 'kokoro' | 'chatterbox' | 'piper' | 'demucs'

export interface LocalVoiceProbe extends VoiceProbe {
  ok: boolean
  reason?: string
  models: Record<string, { ready?: boolean; installable?: boolean; approxBytes?: number } | undefined>
  device?: string
}

export interface InstallStep {
  model?: string
  phase?: string
  label?: string
  fraction?: number
}

/**
 * Undefined outside the desktop app, so every use has to allow for that.
 */
const bridge = () => globalThis.desktopApi?.voices

export const isAvailable = () => typeof bridge()?.probe === 'function'

/** Which engines can speak. Never fails. */
export async function probe(): Promise<LocalVoiceProbe> {
  // Keeps the shape of a real answer, with an empty models, so callers can look up an engine
  // without checking first.
  const failed = (error: unknown) => ({ ok: false, reason: messageOf(error), models: {} })
  if (!isAvailable()) return failed(ONLY_IN_APP)
  return (await bridge()!.probe().catch(failed)) as LocalVoiceProbe
}

export interface InstallOptions {
  onProgress?: (step: InstallStep) => void
  signal?: AbortSignal
}

/** Whoever gives up ends only the own wait: others may want the same voice. */
export async function install(engine: LocalEngine, { onProgress, signal }: InstallOptions = {}) {
  const voices = bridge()
  if (!voices) throw new VoiceFault(ONLY_IN_APP, 'unreachable')
  // Must come before the listener and the request, so that a call already given up starts neither.
  signal?.throwIfAborted()
  // Steps of all engines arrive on the same channel; those of others, or without a model, are
  // passed over.
  const stop = onProgress && voices.onProgress((step) => void (step.model === engine && onProgress(step)))
  // Marks this one wait, so that cancelInstall can end it without touching another call for the
  // same engine.
  const request = generateId('voice')
  const giveUp = () => voices.cancelInstall(engine, request)
  // The listener is removed however the wait ends: done, failed or given up.
  const answer = await withStop(signal, giveUp, () => voices.install(engine, request)).finally(stop)
  if (!answer.ok)
    throw new VoiceFault(answer.error || `${engine} konnte nicht eingerichtet werden.`, 'missing')
  return answer
}

/** Tells a dead engine from a take that may work the next time. */
export function faultOf(code = '', error = ''): SpeechFaultCode {
  if (code === 'EUNSUPPORTED') return 'unsupported'
  // The text outweighs the code here: EENGINE with "No module named 'torch'" means a missing
  // installation, not a failed take, and so has to be tested before the last line.
  if (code === 'EMISSING' || /ModuleNotFoundError|No module named/i.test(error)) return 'missing'
  if (code === 'EEMPTY' || code === 'EPARAM') return 'failed'
  // An engine that names an exception was alive to do so: "RuntimeError: bad shape" is 'failed'.
  // EENGINE with "Killed", or no code at all, is 'unreachable'.
  return code === 'EENGINE' && /^[A-Za-z_.]*(Error|Exception)\b/.test(error) ? 'failed' : 'unreachable'
}

/** What engines say of a recording. */
const TOLD = ['durationS', 'device', 'converted', 'convertError', 'speed', 'speedError']

export interface LocalSpeech {
  model: 'kokoro' | 'chatterbox' | 'piper'
  voiceId?: string
  language?: string
  refAudio?: string | null
  exaggeration?: number
  cfg?: number
  speed?: number
  convert?: boolean
  seed?: number
}

export async function speak(text: string, options: LocalSpeech): Promise<SpeechAudio> {
  const voices = bridge()
  if (!voices) throw new VoiceFault(ONLY_IN_APP, 'unreachable')
  const { model, voiceId = '', language = 'en', refAudio = null, exaggeration = 0.5, cfg = 0.5 } = options
  const { speed = 1, convert, seed } = options
  // A seed of 0 is a real seed and is passed on, which a plain truth test would prevent.
  const answer = await voices.speak({
    model,
    text,
    voice: voiceId,
    language,
    refAudio,
    exaggeration,
    cfg,
    speed,
    ...(convert && { convert: true }),
    ...(seed !== undefined && seed !== null && { seed }),
  })
  if (!answer.ok) {
    const { code, error } = answer as { code?: string; error?: string }
    throw new VoiceFault(error || `${model} konnte nicht sprechen.`, faultOf(code, error))
  }
  // The model comes from the request, the other facts from the answer. Data without sound still
  // throws, even after an ok.
  return speechAudio(answer.data as Uint8Array, 'audio/wav', { model, ...pick(answer, TOLD) })
}

/** The path of a voice's sample on disk; null where there is none. */
export async function getSample(voice: string): Promise<string | null> {
  // A missing bridge, a failed call and an unknown voice all end as null, so no caller needs to
  // catch anything.
  const answer = await bridge()
    ?.sample(voice)
    .catch(() => null)
  return answer?.ok ? ((answer.path as string) ?? null) : null
}

export async function cleanRef(path: string): Promise<string> {
  const voices = bridge()
  // Asks for the method as well as the bridge, as an app may have the one without the other.
  if (!voices?.cleanRef)
    throw new VoiceFault('Diese App-Version kann keine Musik aus Stimmproben entfernen.', 'unreachable')
  const answer = await voices.cleanRef(path)
  // An ok without a path is treated as a failure, since callers go on to use the file.
  if (answer.ok && answer.path) return answer.path as string
  const { error } = answer as { error?: string }
  throw new VoiceFault(error || 'Musik konnte nicht entfernt werden.', 'unreachable')
}

/** A recording with only one of its voices, and how much of it that is. */
export interface PureSample {
  path?: string
  seconds?: number
  totalS?: number
  /** Pieces. */
  kept?: number
  dropped?: number
  /** How alike they sound. */
  match?: number
}

export async function pureRef(
  path: string,
  { anchorPath }: { anchorPath?: string } = {},
): Promise<PureSample> {
  const voices = bridge()
  if (!voices?.pureRef)
    throw new VoiceFault('Diese App-Version kann Stimmproben nicht trennen.', 'unreachable')
  // Without an anchor the second argument is left out altogether rather than passed with an
  // undefined field.
  const answer = await (anchorPath ? voices.pureRef(path, { anchorPath }) : voices.pureRef(path))
  if (answer.ok && answer.path) return answer as PureSample
  const { error } = answer as { error?: string }
  throw new VoiceFault(error || 'Stimmprobe konnte nicht getrennt werden.', 'failed')
}

export async function mouthActivity(request: {
  video: string
  frameSize: object
  questions: readonly object[]
}) {
  const answer = await bridge()
    ?.mouthActivity({ ...request })
    .catch(() => null)
  return answer?.ok ? answer : null
}

export const unload = () => unloaded(bridge())
