import { loadCloud } from '@/making/generation'
import { ElevenLabsClient, VoiceStudioClient } from '@/making/voices'
import { MissingKeyError } from '@/making/world/services'
import type { MusicTaskTrack, Runner, RunnerInput } from '../types'

const spoken = (audio: Blob) => ({ type: 'audio' as const, url: URL.createObjectURL(audio) })

const NO_SERVICE =
  'Kein TTS-Dienst verfügbar. Bitte OpenAI oder ElevenLabs API-Key in .env konfigurieren — oder Zozid Arevid starten.'

async function speakInStudio({ prompt, voice }: RunnerInput): Promise<Blob | null> {
  if (voice?.provider !== 'voicestudio') return null
  try {
    const { engine = '', voice: name = '', language = '' } = voice
    return await VoiceStudioClient.speak(prompt, { engine, voice: name, language })
  } catch (error) {
    console.warn('[KI-TTS] Zozid Arevid konnte nicht sprechen — nächster Anbieter:', error)
    return null
  }
}

/** Has a text spoken by the chosen voice, else by the next that can. */
export const runSpeechGeneration: Runner = async (input) => {
  const { prompt, voice } = input
  const studio = await speakInStudio(input)
  if (studio) return spoken(studio)
  const { openai } = await loadCloud()
  const isEleven = voice?.provider === 'elevenlabs'
  if (isEleven && ElevenLabsClient.isAvailable())
    return spoken(await ElevenLabsClient.generateSpeech(prompt, { voiceId: voice.id }))
  if (openai.isAvailable()) {
    const name = voice?.provider === 'openai' ? voice.id : 'alloy'
    return spoken(await openai.textToSpeech(prompt, { voice: name, model: 'tts-1-hd' }))
  }
  if (ElevenLabsClient.isAvailable()) return spoken(await ElevenLabsClient.generateSpeech(prompt))
  throw new Error(NO_SERVICE)
}

const MUSIC_SECONDS = 30

const isMusicAvailable = (): boolean => ElevenLabsClient.isAvailable()

async function generateMusicTracks(
  prompt: string,
  { instrumental = false, duration = MUSIC_SECONDS } = {},
): Promise<MusicTaskTrack[]> {
  const music = await ElevenLabsClient.generateMusic(prompt, { duration, instrumental })
  const title = prompt || 'Generated Music'
  return [{ id: `el_${Date.now()}`, audioUrl: URL.createObjectURL(music), title, duration }]
}

export const runMusicGeneration: Runner = async ({ prompt }, onProgress) => {
  if (!isMusicAvailable())
    throw new MissingKeyError('ElevenLabs', 'Configure your ElevenLabs API key in Settings')
  onProgress(95, 'Musik entsteht…')
  return { type: 'audio-tracks', url: '', tracks: await generateMusicTracks(prompt, { instrumental: true }) }
}
