import type { MediaKind } from '@/common/project'
import type { VoiceProvider } from '@/common/voices'
import type { FilmPart } from '@/ui/ai/clipTools'
import type { MadeMedium } from './jobs/keep'
import type { ServiceJob } from './jobs/orders'

/** A medium of the project that a service gets along with the prompt. */
export interface GenerationAttachment extends FilmPart {
  name: string
  type: MediaKind
  previewUrl: string | null
}

export interface VoiceOption {
  id: string
  name: string
  provider: VoiceProvider
  desc?: string
  gender?: string
  engine?: string
  voice?: string
  language?: string
}

export interface RunnerInput {
  prompt: string
  model: string | null
  ratio: string
  /** Seconds. */
  duration: number
  attachment: GenerationAttachment | null
  voice: VoiceOption | null
  /** How a figure speaks that its service draws: a voice of that service. */
  avatarVoice?: string | null
  /** The picture that a film ends with, where the model can. */
  endPicture?: GenerationAttachment | null
  /** What somebody in the film says, where the model can move mouths. */
  recording?: GenerationAttachment | null
  /** Ends the wait, and the work itself where that can be ended. */
  signal?: AbortSignal
  /** Is told what a service works on, where that can be asked for again. */
  onOrdered?: (job: ServiceJob) => void
}

export interface GenerationResult {
  type: 'image' | 'video' | 'audio'
  /** Empty when the service gave none. */
  url: string
  /** Offered for saving. */
  downloadName?: string
  /** What it is a larger one of. */
  original?: MadeMedium
  /** The voice that speaks, and nothing else is heard. */
  spokenBy?: string
}

export type OnRunnerProgress = (percent: number, caption?: string) => void
export type Runner = (input: RunnerInput, onProgress: OnRunnerProgress) => Promise<GenerationResult>
