import type { EditorAction } from '@/common/editing'
import type { StageEvent } from '@/common/generation'
import type { EditorState, MediaKind } from '@/common/project'
import type { CatalogueVoice } from '@/common/voices'
import type { SystemMemory } from '@/host/bridge'
import type { VideoOptions } from '@/making/generation'
import type { QwenTransport } from '@/making/model'
import type { MusicDeps } from '@/making/music'
import type { Step } from '@/making/runs'
import type { TtsService } from '@/making/voices'
import type { AutoBrief } from './brief'
import type { AutoPhaseEvent } from './events'
import type { RunStateFs } from './manifest'
import type { AutoVideoManifest, MixReading, ReferenceStyle, StoredFile } from './records'

export interface VideoClient {
  generate(
    prompt: string,
    options: VideoOptions,
    onProgress?: (percent: number) => void,
  ): Promise<{ url?: string; outputUrl?: string }>
}

export interface Listening {
  signal: AbortSignal
  onEvent(event: StageEvent): void
}

/** Everything that the steps of an automatic film reach outside of themselves. What is absent, they do without. */
export interface AutoDeps {
  projectPath: string
  /** Tells the user how far the run is. */
  tell(event: AutoPhaseEvent): void
  fs: RunStateFs | null
  /** Keeps a file that the run made; it gets among the project's media only when the film uses it. */
  persist(address: string, kind: MediaKind): Promise<StoredFile & { duration: number }>

  /** The project as it is now, and a change of it as one step, whether an editor has it open or not. */
  projectState(): Promise<EditorState>
  applyToProject(actions: (state: EditorState) => readonly EditorAction[] | null): Promise<unknown>
  /** Gives somebody who is opening the project the time to do so. */
  beforeCommit(onWait: () => void): Promise<void>

  hasKey(service: string, engineId?: string): boolean
  qwen?: QwenTransport | null
  /** By the provider of an engine. */
  clients: Readonly<Partial<Record<string, VideoClient>>>
  tts?: TtsService | null
  voiceCatalogue: readonly CatalogueVoice[]
  /** The library that films take their music from. */
  music?: MusicDeps | null
  /** Why a local engine can't run. */
  explainUnavailable(engineId: string): { code: string; message: string | null }

  systemMemory?(): Promise<SystemMemory>
  releaseLocalEngine?(options: {
    chatModel?: boolean
    keepComfy?: boolean
    onEvent?: (event: StageEvent) => void
  }): Promise<void>
  /** Others keep off the card. */
  gpuBusy?(isBusy: boolean): Promise<unknown>

  resolveReferenceStyle?(
    reference: NonNullable<AutoBrief['reference']>,
    on: Listening,
  ): Promise<ReferenceStyle>
  resolveMix?(brief: AutoBrief, on: Listening): Promise<MixReading | null>
}

export type AutoStep = Step<AutoVideoManifest, Partial<AutoVideoManifest>, AutoDeps>
