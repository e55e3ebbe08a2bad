import type { MediaKind } from '@/common/project'
import type { FoundPicture, FoundVideo, LocalAnswer, Section, Storyboard, VideoFacts } from '@/host/bridge'
import type { ArchivePicture, Article, WebResult } from '@/making/lookup'
import type { StockClients } from '@/making/stock'
import type { SteadyDeps } from '../../framing'
import type { SearchSession } from '../session'
import type { PickedMedia, SlotResearch } from '../types'

export type NamedResearch = Omit<SlotResearch, 'named' | 'kind'>

export interface KeyedPicture {
  /** What the question calls it. */
  key: string
  url: string
}

export interface SheetTile {
  url: string
  label: string
}

export interface VisionAnswer {
  answer: string
  /** The keys of the pictures that the model got. */
  included: string[]
  took?: LocalAnswer['took']
}

interface Loaded {
  path: string
  title?: string
}

type SavedFile = Pick<PickedMedia, 'id' | 'url'> &
  Partial<Pick<PickedMedia, 'path' | 'width' | 'height' | 'duration'>>

/** All that the clip search does outside. What is missing makes the search narrower, and nothing else. */
export interface WebSearchDeps extends Pick<SteadyDeps, 'signatureOf' | 'signatures'>, Partial<StockClients> {
  youtube?(phrase: string): Promise<FoundVideo[]>
  searchWeb?(phrase: string): Promise<WebResult[]>
  ddgImages?(phrase: string): Promise<FoundPicture[]>
  openverse?(phrase: string): Promise<ArchivePicture[]>
  commons?(phrase: string): Promise<ArchivePicture[]>
  wikipedia?(phrase: string): Promise<Article | null>
  research?(name: string, about: { language: string; kind?: string }): Promise<NamedResearch | null>
  videoInfo?(link: string): Promise<VideoFacts | null>
  storyboard?(link: string): Promise<Storyboard | null>
  /** The pictures in the named cells of a preview sheet. */
  sheetTiles?(sheet: string, board: Storyboard, cells: readonly number[]): Promise<string[]>
  subtitles?(link: string): Promise<string | null>
  askText?(
    prompt: string,
    options: { numCtx?: number; format?: unknown; signal?: AbortSignal },
  ): Promise<string>
  /** With `plain` the model isn't told the pictures' keys. */
  askVision?(
    prompt: string,
    pictures: readonly KeyedPicture[],
    options?: { format?: unknown; plain?: boolean; signal?: AbortSignal },
  ): Promise<VisionAnswer>
  /** A picture as the model takes it. */
  readPicture?(address: string): Promise<string>
  contactSheet?(tiles: readonly SheetTile[]): Promise<string>
  frameAt?(file: string, seconds: number): Promise<{ url: string; width: number; height: number } | null>
  unloadModels?(models: readonly string[]): Promise<unknown>
  downloadSection?(link: string, section: Section, signal?: AbortSignal): Promise<Loaded>
  /** Fails for what is longer. */
  downloadWhole?(link: string, limit: { longestS: number }, signal?: AbortSignal): Promise<Loaded>
  cutSection?(projectPath: string, file: string, section: Section): Promise<SavedFile>
  importFile?(projectPath: string, file: string, kind: MediaKind): Promise<SavedFile>
  downloadPicture?(projectPath: string, address: string): Promise<SavedFile & { hash: string | null }>
  removeAsset?(projectPath: string, id: string): Promise<unknown>
}

/** One question to the models of this computer at a time. */
export type ModelLine = <T>(ask: () => Promise<T>) => Promise<T>

/** The operations, with what belongs to one search. */
export interface SearchDeps extends WebSearchDeps {
  session: SearchSession
  line: ModelLine
  /** Goes in front of every question. */
  principles: string
  signal?: AbortSignal
}
