import {
  type CatalogueVoice,
  castVoices,
  fallbackVoice,
  localVoiceCatalog,
  OPENAI_VOICES,
  providerLabel,
} from '@/common/voices'
import {
  createDefaultTts,
  ElevenLabsClient,
  LocalVoiceClient as LocalVoices,
  type SpeechAudio,
  synthesiseScript,
  type TtsService,
  VoiceStudioClient as VoiceStudio,
} from '@/making/voices'
import { hasKey } from '@/making/world/proxy'
import { scriptOf } from './scriptOf'

/** The voices of the user's own account, cloned ones among them. */
async function accountVoices(): Promise<CatalogueVoice[]> {
  if (!ElevenLabsClient.isAvailable()) return []
  const voices = await ElevenLabsClient.getVoices().catch(() => [])
  return voices.map(({ id, name, gender }) => ({
    id,
    name: `${name} (ElevenLabs)`,
    provider: 'elevenlabs',
    gender: gender ?? undefined,
  }))
}

/** Every voice that can speak now. */
export async function usableVoices(): Promise<CatalogueVoice[]> {
  const [probe, studio, own] = await Promise.all([LocalVoices.probe(), VoiceStudio.health(), accountVoices()])
  const models = { ...probe.models, voicestudio: { ready: studio.ok } }
  return [...localVoiceCatalog({ models }), ...own, ...(hasKey('openai') ? OPENAI_VOICES : [])]
}

/** Lines of a recording that was stopped or lacks others: the next try pays only for what is missing. */
const spokenBefore = new Map<string, SpeechAudio>()

function withEarlierLines(tts: TtsService): TtsService {
  return {
    ...tts,
    speakWithTimestamps: null,
    async speak(text, options = {}) {
      const { provider, voiceId, speed, languageCode, retakeRound } = options
      const line = JSON.stringify([text, provider, voiceId, speed, languageCode, retakeRound])
      const audio = spokenBefore.get(line) ?? (await tts.speak(text, options))
      spokenBefore.set(line, audio)
      return audio
    },
  }
}

const UNREADABLE = 'Was die Stimme für eine Zeile lieferte, ist kein lesbarer Ton.'

interface Job {
  text: string
  language: string
  narrator: CatalogueVoice
  signal: AbortSignal
  onProgress: (share: number) => void
  onNotice: (text: string) => void
}

/** Speaks a text with a voice for each role; answers one sound file and what could not be spoken. */
export async function speakText({ text, language, narrator, signal, onProgress, onNotice }: Job) {
  const { lines, roles } = scriptOf(text)
  const tts = withEarlierLines(await createDefaultTts({ hasKey }))
  const states = await tts.preflight({ chars: text.length, language })
  const catalogue = await usableVoices()
  const voices = castVoices({ storyboard: { entities: roles }, narrator, catalogue, language, states })
  const { results, failures } = await synthesiseScript(lines, {
    tts,
    voices,
    language,
    throwIfCancelled: () => {
      if (signal.aborted) throw Object.assign(new Error('Abgebrochen'), { name: 'AutoVideoCancelled' })
    },
    fallbackVoiceFor: (line, _, dead, taken) =>
      fallbackVoice({ catalogue, dead, taken, speakerId: line.speaker, language, entity: null }),
    onNotice: ({ provider, error }) => onNotice(`${providerLabel(provider)} fällt aus: ${error}`),
    onProgress: (finished, total) => onProgress(finished / total),
  })
  if (results.length === 0) throw new Error(failures[0]?.error ?? 'Es gibt nichts zu sprechen.')
  const spoken = await Promise.all(
    results.map(async ({ lineId, blob }) => ({ id: lineId, data: new Uint8Array(await blob.arrayBuffer()) })),
  )
  const joined = await globalThis.desktopApi!.narration.join({ lines: spoken })
  if (!joined.ok) throw new Error(joined.error)
  // A line may be spoken and still be no sound.
  const unreadable = joined.skipped.map(({ id }) => ({ lineId: id, error: UNREADABLE }))
  // Who has the whole of it and asks again wants to hear it otherwise.
  if (failures.length === 0 || unreadable.length > 0) spokenBefore.clear()
  return { path: joined.wavPath, durationS: joined.durationS, failures: [...failures, ...unreadable] }
}
