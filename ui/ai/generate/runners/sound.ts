import { loadCloud } from '@/making/generation'
import { ElevenLabsClient, LocalVoiceClient, VoiceStudioClient } from '@/making/voices'
import { MissingKeyError } from '@/making/world/services'
import { SONG } from '../tools'
import type { Runner, VoiceOption } from '../types'

export const NO_VOICE =
  'Es ist keine Stimme bereit: Richte unter „Stimmen“ eine kostenlose ein, oder trage in den Einstellungen unter „API-Schlüssel“ einen Schlüssel für ElevenLabs ein.'

type Speaker = (text: string, voice: VoiceOption) => Promise<Blob>

const speakerHere =
  (model: 'kokoro' | 'chatterbox' | 'piper'): Speaker =>
  async (text, { voice = '', language }) => {
    // This one takes on the voice of a sample.
    const refAudio = model === 'chatterbox' ? await LocalVoiceClient.getSample(voice) : null
    return LocalVoiceClient.speak(text, { model, voiceId: voice, language, refAudio })
  }

/** One way for each provider. Nobody is replaced by another, who may cost money. */
const SPEAKERS: Readonly<Record<VoiceOption['provider'], Speaker>> = {
  voicestudio: (text, { engine = '', voice = '', language = '' }) =>
    VoiceStudioClient.speak(text, { engine, voice, language }),
  kokoro: speakerHere('kokoro'),
  chatterbox: speakerHere('chatterbox'),
  piper: speakerHere('piper'),
  elevenlabs: (text, { id }) => ElevenLabsClient.generateSpeech(text, { voiceId: id }),
  openai: async (text, { id }) => (await loadCloud()).openai.textToSpeech(text, { voice: id }),
}

export const runSpeechGeneration: Runner = async ({ prompt, voice }) => {
  if (!voice) throw new Error(NO_VOICE)
  const audio = await SPEAKERS[voice.provider](prompt, voice)
  return { type: 'audio', url: URL.createObjectURL(audio), spokenBy: `${voice.provider} ${voice.id}` }
}

export const runMusicGeneration: Runner = async ({ prompt, duration, model }, onProgress) => {
  if (!ElevenLabsClient.isAvailable())
    throw new MissingKeyError('ElevenLabs', 'Configure your ElevenLabs API key in Settings')
  onProgress(95, 'Musik entsteht…')
  const music = await ElevenLabsClient.generateMusic(prompt, { duration, instrumental: model !== SONG })
  return { type: 'audio', url: URL.createObjectURL(music) }
}
