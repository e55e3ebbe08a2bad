import { aspectRatioById } from '@/common/geometry'
import { type ClipDurations, durationRange } from './durations'

/** Services that are paid for each clip. */
export type CloudVideoProvider = 'fal' | 'runway' | 'kling'
type VideoProvider = CloudVideoProvider | 'comfy'

/** A model that makes clips. Prices are US dollars, times seconds. */
export interface VideoEngine {
  id: string
  name: string
  provider: VideoProvider
  /** Whose key, or whose reachability, it needs. */
  keyService: VideoProvider
  local: boolean
  ratios: readonly string[]
  durations: ClipDurations
  t2v: boolean
  i2v: boolean
  v2v: boolean
  /** Whether a given first picture is held exactly. */
  firstFrameFidelity: 'strong' | 'weak'
  lastFrame?: boolean
  /** Its clips come with speech and sound. */
  nativeAudio?: boolean
  /** Its clips have some sound of their own. */
  ownSound?: boolean
  /** People in its clips can speak a recorded voice. */
  audioDriven?: boolean
  speaksPrompt?: boolean
  voicedClipHasLine?: boolean
  referenceImages?: boolean
  /** Letters that a description may have. */
  mostLetters?: number
  seed?: boolean
  costPerSecondUsd: number
  /** Seconds of work for each second of film. */
  latencyFactor: number
  latencyFactorDistilled?: number
  maxPollSeconds: number
  fps?: number
  /** Free memory of the card that it waits for, in MB. */
  vramMb?: number
  /** Styles that it is good at. */
  strengths: readonly string[]
  /** For whoever chooses. */
  caveat: string
  pricedAt: string
}

export const PRICED_AT = '2026-09'
const DEFAULT_ENGINE_FPS = 30
export const DEFAULT_VIDEO_ENGINE_ID = 'ltx-2.5-local'
const OFFERED_VIDEO_ENGINE_IDS = ['ltx-2.5-local', 'wan-2.2-s2v-local', 'hunyuan-1.5-local'] as const

const LOCAL_STRENGTHS = ['photoreal', 'cinematic', 'cartoon3d']

type Row = Partial<VideoEngine> &
  Pick<VideoEngine, 'ratios' | 'durations' | 'latencyFactor' | 'maxPollSeconds' | 'caveat'>

const engine = (id: string, name: string, provider: VideoProvider, row: Row): VideoEngine => ({
  id,
  name,
  provider,
  keyService: provider,
  local: provider === 'comfy',
  t2v: true,
  i2v: true,
  v2v: false,
  firstFrameFidelity: 'strong',
  costPerSecondUsd: 0,
  strengths: [],
  pricedAt: PRICED_AT,
  ...row,
})

const local = (id: string, name: string, row: Omit<Row, 'ratios'>) =>
  engine(id, name, 'comfy', {
    ratios: ['16:9', '9:16'],
    seed: true,
    strengths: LOCAL_STRENGTHS,
    ...row,
  })

const among = (...values: number[]): ClipDurations => ({ kind: 'set', values })
const between = (min: number, max: number, step: number): ClipDurations => ({
  kind: 'range',
  min,
  max,
  step,
})

export const VIDEO_ENGINES: readonly VideoEngine[] = [
  engine('seedance-1.5', 'Seedance 1.5 Pro', 'fal', {
    ratios: ['16:9', '9:16', '1:1', '4:3', '21:9'],
    durations: between(4, 12, 1),
    nativeAudio: true,
    seed: true,
    costPerSecondUsd: 0.15,
    latencyFactor: 8,
    maxPollSeconds: 360,
    strengths: ['anime', 'cartoon3d', 'cinematic', 'photoreal'],
    caveat: 'Längste Clips der Audio-Modelle — die wenigsten Generierungen pro Minute Video.',
  }),
  engine('gen4.5', 'Runway Gen-4.5', 'runway', {
    ratios: ['16:9', '9:16'],
    durations: between(2, 10, 1),
    mostLetters: 1000,
    costPerSecondUsd: 0.05,
    latencyFactor: 6,
    maxPollSeconds: 300,
    strengths: ['cgi', 'duotone', 'cinematic'],
    caveat: 'Günstig und schnell, erzeugt aber keinen Ton — Vertonung kommt nur aus der Sprachspur.',
  }),
  local('wan-vace-1.3b-local', 'Wan 2.1 VACE (lokal)', {
    durations: among(3, 4, 5),
    referenceImages: true,
    latencyFactor: 75,
    latencyFactorDistilled: 9,
    maxPollSeconds: 900,
    fps: 16,
    vramMb: 9000,
    caveat:
      'Kostenlos auf diesem PC und kann ein Startbild übernehmen — 480p, ohne Ton, rund 6 Minuten je 5-Sekunden-Clip (mit Schnell-LoRA unter einer Minute).',
  }),
  local('wan-2.2-5b-local', 'Wan 2.2 5B (lokal)', {
    durations: among(3, 4, 5),
    latencyFactor: 65,
    maxPollSeconds: 1200,
    fps: 24,
    vramMb: 12_500,
    caveat:
      'Kostenlos auf diesem PC, 720p und kann ein Startbild übernehmen — ohne Ton, rund 5,5 Minuten je 5-Sekunden-Clip. Download etwa 11 GB.',
  }),
  local('wan-2.2-14b-local', 'Wan 2.2 14B (lokal)', {
    durations: among(3, 4, 5, 6),
    lastFrame: true,
    latencyFactor: 60,
    maxPollSeconds: 1200,
    fps: 16,
    vramMb: 14_000,
    caveat:
      'Kostenlos auf diesem PC, das genaueste lokale Modell — 720p, auf 1080p hochgerechnet, ohne Ton, rund 4 Minuten je 5-Sekunden-Clip, braucht die ganze Grafikkarte. Download etwa 58 GB.',
  }),
  local('wan-2.2-s2v-local', 'Wan 2.2 14B + Stimme (lokal)', {
    durations: between(1, 24, 0.1),
    lastFrame: true,
    audioDriven: true,
    latencyFactor: 60,
    maxPollSeconds: 1200,
    fps: 16,
    vramMb: 14_500,
    caveat:
      'Wie Wan 2.2 14B, und Figuren SPRECHEN ihre aufgenommene Stimme — ein Clip je Satz, bis 24 Sekunden, rund 1,5 Minuten je 5 Sekunden. 480p (sprechende Clips), auf 1080p hochgerechnet, ohne eigenen Ton. Download etwa 16 GB zusätzlich.',
  }),
  local('hunyuan-1.5-local', 'HunyuanVideo 1.5 (lokal)', {
    durations: among(3, 4, 5),
    latencyFactor: 77,
    maxPollSeconds: 1800,
    fps: 24,
    vramMb: 14_000,
    caveat:
      'Kostenlos auf diesem PC — 480p, ohne Ton, rund 6,5 Minuten je 5-Sekunden-Clip. Download etwa 28 GB.',
  }),
  local('ltx-2.5-local', 'LTX 2.5 (lokal)', {
    durations: between(1, 20, 0.1),
    lastFrame: true,
    audioDriven: true,
    ownSound: true,
    voicedClipHasLine: true,
    speaksPrompt: true,
    latencyFactor: 32,
    maxPollSeconds: 1800,
    fps: 24,
    vramMb: 14_000,
    caveat:
      'Kostenlos auf diesem PC — 720p mit Ton, 24 Bilder/s, rund 2,5 Minuten je 5-Sekunden-Clip. Download etwa 40 GB.',
  }),
  engine('kling-v2-master', 'Kling v2 Master', 'kling', {
    ratios: ['16:9', '9:16', '1:1', '4:3', '3:2'],
    durations: among(5, 10),
    mostLetters: 2500,
    costPerSecondUsd: 0.09,
    latencyFactor: 10,
    maxPollSeconds: 300,
    strengths: ['cgi', 'surreal', 'anime'],
    caveat: 'Guter Bildanschluss, aber kein Ton.',
  }),
]

export const videoEngineById = (id?: string | null): VideoEngine | null =>
  VIDEO_ENGINES.find((one) => one.id === id) ?? null

const offeredVideoEngines = (): VideoEngine[] =>
  OFFERED_VIDEO_ENGINE_IDS.flatMap((id) => videoEngineById(id) ?? [])
export const isOfferedVideoEngine = (id?: string | null): boolean =>
  (OFFERED_VIDEO_ENGINE_IDS as readonly (string | null | undefined)[]).includes(id)
export const textToVideoEngines = (): VideoEngine[] => offeredVideoEngines().filter(({ t2v }) => t2v)

/** Pictures a second of an engine's clips; without an engine, those of the usual one. */
export function engineFps(id?: string | null): number {
  const fps = videoEngineById(id || DEFAULT_VIDEO_ENGINE_ID)?.fps ?? 0
  return fps > 0 && Number.isFinite(fps) ? fps : DEFAULT_ENGINE_FPS
}

export const engineSupportsRatio = (one: VideoEngine | null | undefined, ratio: string): boolean =>
  Boolean(one?.ratios.includes(ratio))

/** The shape of the clips for a film: where their engine doesn't know that of the film, they fill its frame. */
export function clipRatio(filmRatio: string, one = videoEngineById(DEFAULT_VIDEO_ENGINE_ID)): string {
  if (engineSupportsRatio(one, filmRatio)) return filmRatio
  const film = aspectRatioById(filmRatio)
  return film && film.width < film.height ? '9:16' : '16:9'
}

export function videoEngineSummary(one: VideoEngine) {
  const { min, max } = durationRange(one)
  const { id, name, caveat: desc, provider } = one
  return { id, name, desc, provider, paid: true, minDuration: min, maxDuration: max }
}
