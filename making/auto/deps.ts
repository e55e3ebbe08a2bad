import type { EditorAction } from '@/common/editing'
import type { ImageEngine, StageEvent } from '@/common/generation'
import type { Picture } from '@/common/media'
import type { EditorState, MediaKind } from '@/common/project'
import type { CatalogueVoice } from '@/common/voices'
import type { DesktopApi, SystemMemory, VisionQuestion } from '@/host/bridge'
import type { CraftSession } from '@/making/craft'
import type {
  generateFoley,
  ReferenceImage,
  upscaleVideo,
  VideoOptions,
  waitForGpu,
} from '@/making/generation'
import type { AskVision, FetchBytes } from '@/making/lookup'
import type { QwenTransport } from '@/making/model'
import type { MusicDeps } from '@/making/music'
import type { RunIo, Step } from '@/making/runs'
import type { upscaleFile } from '@/making/upscale'
import type { TtsService } from '@/making/voices'
import type { AutoBrief } from './brief'
import type { AutoPhaseEvent } from './events'
import type { RunStateFs } from './manifest'
import type { AutoVideoManifest, MixReading, ReferenceStyle, StoredFile } from './records'
import type { BlockoutClient } from './rooms/blockout'

/** Services tell their job as soon as they have it. */
export type ClipOptions = VideoOptions & { onJob?(job: object): void }

export interface VideoClient {
  generate(
    prompt: string,
    options: ClipOptions,
    onProgress?: (percent: number) => void,
  ): Promise<{ url?: string }>
  /** Waits for a job of before; answers the clip's address. */
  resume?(job: object, onProgress: (percent: number) => void): Promise<string>
}

export interface Listening {
  signal: AbortSignal
  onEvent(event: StageEvent): void
}

/** A file of the run, with its length in seconds; 0 for pictures. */
export type KeptFile = StoredFile & { duration: number }

/** Fits a picture into a size, as the host's tools take it. */
interface Fitted {
  fit?: object
}

export type FramePosition = 'first' | 'last' | number
export type FrameOptions = Fitted & { box?: readonly number[] }

/** What is cut out of films and sounds, and measured of them. Places are seconds; what fails is raised. */
export interface FootageServices {
  /** The first or the last picture of a clip, or the one at a moment. */
  frameOf(path: string, position: FramePosition): Promise<Picture>
  extractFrameAt(path: string, atS: number, options?: FrameOptions): Promise<Picture>
  /** The path of a voice sample. */
  extractAudioAt(
    path: string,
    startS: number,
    endS: number,
    options?: { ranges?: unknown; keepAs?: string },
  ): Promise<string>
  extractVideoAt(path: string, startS: number, endS: number, options?: Fitted): Promise<KeptFile>
  extractMotionAt(
    path: string,
    startS: number,
    endS: number,
    options?: Fitted,
  ): Promise<Pick<Picture, 'base64' | 'mimeType'>>
  /** As long as asked for: behind the end of a recording it is silent. */
  sliceAudio(path: string, sourceInS: number, durationS: number, speed?: number): Promise<string>
  /** Null when it stays as it is. */
  smoothClip(clip: Pick<StoredFile, 'path'>, options?: { fps?: number }): Promise<KeptFile | null>
  measureMotion: DesktopApi['ffmpeg']['measureMotion']
  probeAudio: DesktopApi['ffmpeg']['probeAudio']
  normalizeAudio: DesktopApi['ffmpeg']['normalizeAudio']
}

export interface Release {
  /** Takes the language model off the card. */
  chatModel?: boolean
  keepComfy?: boolean
  onEvent?: (event: StageEvent) => void
}

/** Who has the graphics card, and the server that works on it. */
export interface CardServices {
  systemMemory?(): Promise<SystemMemory>
  releaseLocalEngine?(options: Release): Promise<void>
  /** Others keep off the card. */
  gpuBusy?(isBusy: boolean): Promise<unknown>
  /** Raises when the card stays full. */
  waitForGpu?(...options: Parameters<typeof waitForGpu>): Promise<unknown>
  /** False when it did not come back. */
  restartLocalServer?(): Promise<boolean>
}

/** Lets mouths follow recordings. What fails is raised. */
export interface LipsEngine {
  probe(): Promise<{ ready: boolean; installable: boolean; reason: string }>
  install(onProgress: (progress: { label: string; fraction: number | null }) => void): Promise<void>
  sync(
    videoPath: string,
    audioPath: string,
  ): Promise<{ path: string; framesWithFace: number; seconds: number }>
  unload(): Promise<unknown>
}

export interface LocalVideoOptions {
  distilled: boolean
  upscale: boolean
  layoutLora: boolean
  styleLora: boolean
  /** Lets people in clips speak like a recording. */
  voiceLora: boolean
  /** By the engine that draws. */
  styleLoraImage: Readonly<Record<string, boolean>> | false
  vramFreeMb: number | null
}

export interface PictureOrder extends Listening {
  engine: ImageEngine
  prompt: string
  negative: string
  seed: number
  /** Such as "16:9". */
  aspectRatio: string
  references: readonly ReferenceImage[]
  styleLora: boolean
}

/** How bright a picture is, as a whole and in each cell of a grid. */
export interface Brightness {
  mean: number
  thumb: ArrayLike<number>
}

export interface PictureServices {
  /** Null for an answer that can't be read; what fails is raised. */
  drawPicture(order: PictureOrder): Promise<Picture | null>
  /** Null when it can't be read. */
  measureStill(picture: Picture): Promise<Brightness | null>
}

/** A model on this computer that sees. */
export interface VisionServices {
  ask(question: VisionQuestion & { label: string }): Promise<{ ok: boolean; answer?: string; error?: string }>
  /** Loads it when it is missing. */
  ensure?(): Promise<{ ok: boolean; model?: string; pulled?: boolean; error?: string }>
}

/** Everything that the steps of an automatic film reach outside of themselves. What is absent, they do without. */
export interface AutoDeps extends CardServices, Partial<FootageServices>, Partial<PictureServices> {
  projectPath: string
  tell(event: AutoPhaseEvent): void
  fs: RunStateFs | null
  /** Where series are remembered; null outside of the application. */
  libraryPath?: string | null
  /** Keeps a file that the run made; it gets among the project's media only when the film uses it. */
  persist(address: string, kind: MediaKind): Promise<KeptFile>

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
  designVoice?(description: string, options: { name: string; seed: number }): Promise<{ voiceId: string }>
  lips?: LipsEngine | null
  /** Draws places and shots as grey models. */
  blockout?: BlockoutClient | null
  /** Makes the sounds of what a clip shows; only where the server has the model. */
  generateFoley?: typeof generateFoley
  /** Two roads to a larger clip; the first is quick, and closed on some machines. */
  upscaleFile?: typeof upscaleFile
  upscaleVideo?: typeof upscaleVideo
  /** The one clip that is made again: the others stay as they are in the film. */
  onlyShot?: string
  /** What is spoken in it from now on. */
  onlyWords?: string
  vision?: VisionServices | null
  /** What looks things up in the web, and a model that looks at photos. */
  lookups?: { fetchBytes: FetchBytes; ask: AskVision | null } | null
  /** The library that films take their music from. */
  music?: MusicDeps | null
  explainUnavailable(engineId: string): { code: string; message: string | null }

  localVideoOptions: LocalVideoOptions

  /** What the user is asked while the film is made. */
  craft?: CraftSession | null

  /** Shows the user what is planned, and waits for their word. */
  awaitReview?: RunIo['awaitReview']

  resolveReferenceStyle?(
    reference: NonNullable<AutoBrief['reference']>,
    on: Listening,
  ): Promise<ReferenceStyle>
  resolveMix?(brief: AutoBrief, on: Listening): Promise<MixReading | null>
}

export interface AutoStep extends Step<AutoVideoManifest, Partial<AutoVideoManifest>, AutoDeps> {
  /** The files of the run that it makes: it runs again where one of them is lost. */
  makes?: 'lines' | 'sfx' | 'shots'
}
