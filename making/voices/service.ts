/*
 * Gathers the speech clients behind one object. Which keys and bridges exist is settled once, at
 * creation; after that speak picks a client for each call, from the provider in its options or
 * else the usual one. Members that are null tell callers what this installation can't do.
 * preflight goes another way: it asks the services anew, each time, whether they could speak a
 * script of a given length and language.
 */
import { getOrMake } from '@/common/basics'
import { germanName, stripDeliveryTags } from '@/common/speech'
import {
  isLocalProvider,
  type ProviderState,
  parseLocalVoiceId,
  providerSpeaks,
  splitVoiceStudioId,
  voiceStudioVoicesFor,
} from '@/common/voices'
import { loadCloud } from '@/making/generation'
import { exaggerationFor, retakeSeed } from './directLine'
import type { SpeechAudio, VoiceFault } from './fault'
import type { SpeechOptions, TtsService } from './types'

const NOTHING_SPEAKS =
  'Für die Vertonung wird ein ElevenLabs- oder OpenAI-API-Key benötigt — oder die kostenlosen lokalen Stimmen, die es nur in der App gibt.'
const ENGINES = ['kokoro', 'chatterbox', 'piper'] as const

/**
 * Imported on demand and side by side, when a service is created. The clients' type is derived
 * from this result, so a client added here is known to the functions below.
 */
const loadClients = async () => {
  const [elevenlabs, { openai }, local, studio] = await Promise.all([
    import('./elevenlabs'),
    loadCloud(),
    import('./localVoices'),
    import('./voiceStudio'),
  ])
  return { elevenlabs, openai, local, studio }
}
type Clients = Awaited<ReturnType<typeof loadClients>>

/**
 * Only two-letter codes are turned into a German name; anything else, such as "de-AT", is shown as
 * it came.
 */
const nameOf = (language: string) => (/^[a-z]{2}$/i.test(language) ? germanName(language) : language)

/** One service over every voice that this installation can use. */
export async function createDefaultTts({
  hasKey,
}: {
  hasKey: (service: string) => boolean
}): Promise<TtsService> {
  const clients = await loadClients()
  const { elevenlabs, openai, local, studio } = clients
  // Read once, unlike in preflight, which calls hasKey again: a key entered later shows up there,
  // but speak needs a new service to use it.
  const hasElevenLabs = hasKey('elevenlabs')
  const hasLocal = local.isAvailable()
  const hasStudio = studio.isAvailable()
  if (!hasElevenLabs && !hasKey('openai') && !hasLocal && !hasStudio) throw new Error(NOTHING_SPEAKS)
  // The order of the conditions matters: this health check may start the speech server, so it's
  // left out where ElevenLabs is the usual provider anyway.
  const isStudioUp = !hasElevenLabs && hasStudio && (await studio.health({ start: true })).ok
  const samples = new Map<string, Promise<string | null>>()
  // The map holds promises rather than paths, so lines spoken at the same time can share one
  // lookup per voice.
  const sampleOf = (voice: string) => (voice ? getOrMake(samples, voice, () => local.getSample(voice)) : null)
  const usual = hasElevenLabs ? 'elevenlabs' : isStudioUp ? 'voicestudio' : 'openai'

  async function speak(text: string, options: SpeechOptions = {}): Promise<SpeechAudio> {
    const provider = options.provider || usual
    const plain = stripDeliveryTags(text)
    const { speed, retakeRound = 0, refAudio } = options
    const language = options.languageCode || options.language || ''
    // Round 0 sends no seed at all. From round 1 on the seed comes from text, voice and round, so
    // the same round can be asked for again and the next one sounds different.
    const seedFor = (voice: string) => (retakeRound ? { seed: retakeSeed(text, voice, retakeRound) } : {})
    const { voice: voiceId } = parseLocalVoiceId(options.voiceId)
    if (provider === 'voicestudio') {
      const asked = splitVoiceStudioId(voiceId)
      // An id that names no voice gets the first studio voice for the language, or for English
      // when no language is given; if there is none, the id's own parts go through as they are.
      const { engine, voice } = asked.voice ? asked : (voiceStudioVoicesFor(language || 'en')[0] ?? asked)
      return studio.speak(plain, { engine, voice, language, ...(speed && { speed }), ...seedFor(voice) })
    }
    if (provider === 'kokoro' || provider === 'chatterbox' || provider === 'piper') {
      // Only Chatterbox takes a reference: the one given, or else the voice's own sample. With a
      // given one, convert may be passed on and speed is left out.
      const isClone = provider === 'chatterbox'
      return local.speak(plain, {
        model: provider,
        voiceId,
        language,
        refAudio: isClone ? refAudio || (await sampleOf(voiceId)) : null,
        ...(isClone && refAudio && options.convert && { convert: true }),
        exaggeration: exaggerationFor(text, options),
        ...(speed && !(isClone && refAudio) && { speed }),
        ...seedFor(voiceId),
      })
    }
    // Without an ElevenLabs key this also catches requests that name ElevenLabs, so the last
    // return is reached only with a key.
    if (provider === 'openai' || !hasElevenLabs) {
      const { instructions } = options
      return openai.textToSpeech(plain, {
        voice: options.voiceId || 'alloy',
        ...(instructions && { instructions }),
      })
    }
    // The one client that gets the text with its delivery tags; the others above get the plain
    // text.
    return elevenlabs.generateSpeech(text, options)
  }

  return {
    provider: hasElevenLabs || isStudioUp ? usual : hasKey('openai') ? 'openai' : 'kokoro',
    install: local.install,
    async unload() {
      if (hasStudio) await studio.unload()
      return local.unload()
    },
    cleanSample: hasLocal
      ? async (path, signal) => {
          const { models } = await local.probe()
          if (!models.demucs?.ready) await local.install('demucs', { signal })
          return local.cleanRef(path)
        }
      : null,
    pureSample: hasLocal ? local.pureRef : null,
    preflight: ({ chars = 0, language = '' } = {}) =>
      checkProviders(clients, { hasKey, hasLocal, hasStudio, chars, language }),
    speak,
    speakWithTimestamps: hasElevenLabs ? elevenlabs.generateSpeechWithTimestamps : null,
    soundEffect: hasElevenLabs ? elevenlabs.generateSoundEffect : null,
  }
}

interface Script {
  hasKey: (service: string) => boolean
  hasLocal: boolean
  hasStudio: boolean
  chars: number
  language: string
}

/**
 * A service without a key gets no entry, and neither does a studio that doesn't answer.
 * describeProviderState words such a gap as a missing key.
 */
async function checkProviders(clients: Clients, script: Script): Promise<Record<string, ProviderState>> {
  const { openai, local, studio } = clients
  const { hasKey, chars, language } = script
  const states: Record<string, ProviderState> = {}
  if (script.hasStudio && providerSpeaks('voicestudio', language)) {
    const health = await studio.health({ start: true })
    if (health.ok) states.voicestudio = { ok: true, local: true, device: health.device ?? 'unknown' }
  }
  if (script.hasLocal) {
    const probe = await local.probe()
    for (const engine of ENGINES) states[engine] = localState(engine, probe, language)
  }
  if (hasKey('elevenlabs')) states.elevenlabs = await elevenLabsState(clients, chars)
  if (hasKey('openai')) {
    const { ok, error, errorCode } = await openai.reachable()
    // Connection errors are known by their text, and that goes before the client's own code:
    // "ECONNREFUSED" gives "unreachable" whatever errorCode says. With neither, the key is blamed.
    const isAway = /ECONNREFUSED|ENOTFOUND|ETIMEDOUT|nicht erreichbar/i.test(error ?? '')
    states.openai = ok
      ? { ok }
      : { ok, faultCode: isAway ? 'unreachable' : errorCode || 'auth', reason: error ?? undefined }
  }
  return states
}

type Probe = Awaited<ReturnType<Clients['local']['probe']>>

function localState(engine: (typeof ENGINES)[number], probe: Probe, language: string): ProviderState {
  // Asked before the installation, so nobody is offered a download for an engine that can't speak
  // the language.
  if (isLocalProvider(engine) && !providerSpeaks(engine, language)) {
    const reason = `spricht ${nameOf(language)} nicht`
    return { ok: false, faultCode: 'unsupported', local: true, reason }
  }
  const state = probe.models[engine]
  if (state?.ready) return { ok: true, local: true, device: probe.device ?? 'cpu' }
  // Only an explicit false rules out installing. An engine that the probe doesn't mention counts
  // as installable, with 0 bytes as its size.
  const installable = state?.installable !== false
  const reason = installable ? 'noch nicht eingerichtet' : probe.reason || 'nicht verfügbar'
  return {
    ok: false,
    faultCode: 'missing',
    local: true,
    installable,
    approxBytes: state?.approxBytes ?? 0,
    reason,
  }
}

async function elevenLabsState({ elevenlabs }: Clients, chars: number): Promise<ProviderState> {
  const inGerman = (value: number) => value.toLocaleString('de-DE')
  try {
    const { used, limit, remaining, resetsAt } = await elevenlabs.getSubscription()
    // Without a script, chars is 0 and one character left is enough. With 500 left, a script of
    // 800 is refused, and the reason names the 800.
    if (remaining >= Math.max(1, chars)) return { ok: true, remaining, limit }
    const need = chars ? `, das Skript braucht ${inGerman(chars)}` : ''
    const reset = resetsAt ? `; neu ab ${new Date(resetsAt).toLocaleDateString('de-DE')}` : ''
    const reason = `Zeichen-Kontingent aufgebraucht (${inGerman(used)} von ${inGerman(limit)} Zeichen${need}${reset})`
    return { ok: false, faultCode: 'quota', remaining, limit, resetsAt, reason }
  } catch (error) {
    const { faultCode = 'unreachable', message } = error as VoiceFault
    // A key may be allowed to speak, but not to tell what is left.
    return /\buser_read\b/.test(message) ? { ok: true } : { ok: false, faultCode, reason: message }
  }
}
