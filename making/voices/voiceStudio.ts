/*
 * Speaks through the bridge that the desktop app puts on globalThis. Asking for health or voices
 * gives an answer even without a bridge, while speak throws a VoiceFault. Its code decides what a
 * script does next: try the line again, or give up the provider.
 */
import { messageOf } from '@/common/basics'
import { type SpeechAudio, speechAudio, unloaded, VoiceFault } from './fault'

const ONLY_IN_APP = 'Zozid Arevid gibt es nur in der App.'

export interface StudioHealth {
  ok: boolean
  reason?: string
  device?: string
}

/**
 * Looked up on each call, never kept, so a bridge that appears later is found.
 */
const bridge = () => globalThis.desktopApi?.voiceStudio

export const isAvailable = () => typeof bridge()?.speak === 'function'

/** Whether the speech server answers; with `start` the host starts the one that is installed. Never fails. */
export async function health({ start = false } = {}): Promise<StudioHealth> {
  const studio = bridge()
  if (!studio) return { ok: false, reason: ONLY_IN_APP }
  const failed = (error: unknown) => ({ ok: false, reason: messageOf(error) })
  // A rejected call becomes an answer with its reason, and an undefined one is replaced below.
  const answer = (await studio.health({ start }).catch(failed)) as StudioHealth | undefined
  return answer ?? failed('keine Antwort')
}

export async function voices(): Promise<object[]> {
  const answer = await bridge()
    ?.voices()
    .catch(() => null)
  // No bridge, a failed call and an odd answer all give an empty list.
  return answer?.ok && Array.isArray(answer.voices) ? answer.voices : []
}

export interface StudioSpeech {
  engine?: string
  voice?: string
  language?: string
  speed?: number
  seed?: number
}

export async function speak(text: string, options: StudioSpeech = {}): Promise<SpeechAudio> {
  const studio = bridge()
  if (!studio) throw new VoiceFault(ONLY_IN_APP, 'unreachable')
  const { engine = '', voice = '', language = '', speed, seed } = options
  // A speed of 0 is left out like a missing one, but a seed of 0 is a real seed and is sent.
  const line = { text, engine, voice, language, ...(speed && { speed }), ...(seed !== undefined && { seed }) }
  const answer = await studio.speak(line).catch((error) => {
    throw new VoiceFault(messageOf(error), 'unreachable')
  })
  if (!answer.ok) {
    const { error, code = '' } = answer as { error?: string; code?: string }
    // These two codes concern this take alone, so the script repeats the line and keeps the
    // provider. Other codes count as a studio that is gone, which is given up once the repeats are
    // used up.
    const isTake = code === 'EENGINE' || code === 'EEMPTY'
    throw new VoiceFault(error || 'Zozid Arevid konnte nicht sprechen.', isTake ? 'failed' : 'unreachable')
  }
  const { data, durationS, model } = answer
  return speechAudio(data, 'audio/wav', { model: model || `voicestudio:${engine}:${voice}`, durationS })
}

export const unload = () => unloaded(bridge())
