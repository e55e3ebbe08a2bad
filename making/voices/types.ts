/*
 * Describes what passes through the voice code: script lines and speech options go in, a service
 * speaks them, and spoken lines with sound and length come out. Types only, so nothing here runs.
 */
import type { TranscriptWord } from '@/common/captions'
import type { CastEntry, ProviderState } from '@/common/voices'
import type { SpeechAudio } from './fault'
import type { InstallOptions, LocalEngine, PureSample } from './localVoices'

export interface ScriptLine {
  id: string
  text?: string
  /**
   * A missing speaker counts as "narrator" when a script is cast.
   */
  speaker?: string
  /**
   * Lines of the kind "beat" are passed over when a neighbour's text is looked up as context.
   */
  kind?: string
  tone?: string | null
  delivery?: readonly string[] | string | null
}

export interface SpeechOptions extends Partial<Omit<CastEntry, 'designed' | 'protagonist'>> {
  modelId?: string
  /**
   * Goes before language where the default service reads both.
   */
  languageCode?: string
  language?: string
  instructions?: string
  style?: number
  stability?: number
  previousText?: string
  nextText?: string
}

export interface TimedSpeech {
  blob: SpeechAudio
  words: TranscriptWord[]
  model?: string
}

export interface TtsService {
  provider: string
  install(engine: LocalEngine, options?: InstallOptions): Promise<object>
  unload(): Promise<object>
  cleanSample: ((path: string, signal?: AbortSignal) => Promise<string>) | null
  pureSample: ((path: string, options?: { anchorPath?: string }) => Promise<PureSample>) | null
  preflight(script?: { chars?: number; language?: string }): Promise<Record<string, ProviderState>>
  speak(text: string, options?: SpeechOptions): Promise<SpeechAudio>
  /**
   * When null, lines are spoken through speak and have no word times.
   */
  speakWithTimestamps: ((text: string, options?: SpeechOptions) => Promise<TimedSpeech>) | null
  soundEffect: ((text: string, options?: { duration?: number; influence?: number }) => Promise<Blob>) | null
}

export interface SpokenLine {
  lineId: string
  text?: string
  speaker?: string
  blob: Blob
  durationS: number
  words: TranscriptWord[] | null
  voiceModel: string | null
  /**
   * How many pieces were joined; set only from two up.
   */
  split?: number
  converted?: boolean
  convertError?: string
  /**
   * Added by synthesiseScript; a line spoken on its own comes without it.
   */
  voiceId?: string | null
  voiceProvider?: string | null
}
