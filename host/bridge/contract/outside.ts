import type { HandlerResult } from '@/common/results'
import { family, notice, request } from '../kinds'

/** What comes from the web and goes there: videos by their links, searches, finished films. */

export interface Section {
  startS: number
  endS: number
}

export interface LinkOptions {
  /** Progress is told and the download cancelled by it. */
  jobId?: string
  /** Words to search for; the first short video found stands for the link. */
  search?: string
  section?: Section
  /** `analysis` loads less: such a video is only looked at. */
  quality?: 'best' | 'analysis'
  /** Two letters; the video's own sound otherwise. */
  language?: string
  /** Seconds; a longer video is not loaded, and its length is told. */
  longestS?: number
}

export interface LoadedLink {
  path: string
  fileName: string
  title: string
  /** It was loaded earlier. */
  reused: boolean
}

export interface LinkProgress {
  jobId: string
  phase: 'install' | 'update' | 'download' | 'done'
  percent?: number
}

export const link = family('link:', {
  download: request<[url: string, opts?: LinkOptions], HandlerResult<LoadedLink, { lengthS: number }>>(),
  cancel: request<[jobId: string], HandlerResult<{ cancelled: boolean }>>(),
  /** Where a loaded file came from, and the language that it was asked for in. */
  urlForPath: request<[filePath: string], HandlerResult<{ url: string | null; language?: string }>>(),
  /** Removes a loaded file that nobody plays from where it lies. */
  forget: request<[filePath: string], HandlerResult>(),
  onProgress: notice<LinkProgress>(),
})

export interface HeatmapPart {
  start_time: number
  end_time: number
  value: number
}

export interface VideoFacts {
  id: string
  title: string
  description: string
  /** Seconds, 0 when unknown. */
  duration: number
  url: string
  thumbnail: string
  width: number | null
  height: number | null
  channel: string
  /** How often each part is played; empty when the site doesn't tell. */
  heatmap: HeatmapPart[]
  language: string
}

export type FoundVideo = Pick<
  VideoFacts,
  'id' | 'title' | 'description' | 'duration' | 'url' | 'thumbnail' | 'channel'
> & { views: number }

/** Small pictures of a whole video, many on each sheet. */
export interface Storyboard {
  /** Seconds between two of them. */
  intervalS: number
  count: number
  cols: number
  rows: number
  tileW: number
  tileH: number
  sheets: string[]
}

export interface FoundPicture {
  title: string
  image: string
  thumbnail: string
  width: number | null
  height: number | null
  /** Where it stands. */
  page: string
  source: string
}

export interface LocalQuestion {
  /** `look` and `text` stand for the models that the settings name for it. */
  model: string
  /** The question can be given up by it. */
  questionId?: string
  prompt: string
  /** Web or data addresses. */
  imageUrls?: string[]
  /** What the prompt calls the pictures. */
  imageKeys?: string[]
  /** A JSON schema of the answer. */
  format?: unknown
  numCtx?: number
  /** Ends an answer that only repeats itself. */
  watchLoops?: boolean
}

export interface LocalAnswer {
  answer: string
  model: string
  /** Asked for, but not installed. */
  insteadOf?: string
  /** Pictures that could not be sent. */
  missing: string[]
  took: { loadMs: number; promptMs: number; answerMs: number; answerTokens: number }
  /** The keys of those that were sent. */
  included?: string[]
}

export const webSearch = family('webSearch:', {
  youtube: request<[query: string, opts?: { count?: number }], HandlerResult<{ items: FoundVideo[] }>>(),
  videoInfo: request<[url: string], HandlerResult<{ info: VideoFacts }>>(),
  subtitles: request<
    [url: string, opts?: { langs?: string; needed?: boolean }],
    HandlerResult<{ vtt: string | null; lang: string | null }>
  >(),
  storyboard: request<[url: string], HandlerResult<{ board: Storyboard }>>(),
  images: request<[query: string], HandlerResult<{ images: FoundPicture[] }>>(),
  ask: request<[question: LocalQuestion], HandlerResult<LocalAnswer, { missing: string[] }>>(),
  stopAsking: request<[questionId: string], HandlerResult<{ stopped: boolean }>>(),
  unload: request<[models?: string[]], HandlerResult<{ unloaded: string[] }>>(),
})

/** In the order of every list. */
export const SOCIAL_PLATFORMS = ['youtube', 'instagram', 'tiktok'] as const
export type SocialPlatform = (typeof SOCIAL_PLATFORMS)[number]

export interface SocialState {
  label: string
  idLabel: string
  secretLabel: string
  /** How to get an application of one's own there. */
  setup: string
  visibilities: string[]
  hasCredentials: boolean
  connected: boolean
  account: { name: string } | null
  redirectUri: string
}

export interface SocialVideo {
  filePath: string
  title?: string
  description?: string
  visibility?: string
}

export interface SocialPost {
  url: string | null
  id: string
  visibility: string
  /** Why the platform set another visibility. */
  note?: string
  /** It was still processing the video when we stopped waiting. */
  pending?: boolean
}

export interface SocialProgress {
  jobId: string
  platform: SocialPlatform
  sent: number
  total: number
  phase?: string
}

export const social = family('social:', {
  status: request<[], HandlerResult<{ platforms: Record<SocialPlatform, SocialState> }>>(),
  setCredentials: request<
    [platform: SocialPlatform, credentials: { id: string; secret: string }],
    HandlerResult<{ platform: SocialState }>
  >(),
  connect: request<[platform: SocialPlatform], HandlerResult<{ platform: SocialState }>>(),
  disconnect: request<[platform: SocialPlatform], HandlerResult<{ platform: SocialState }>>(),
  post: request<
    [platform: SocialPlatform, video: SocialVideo, jobId: string],
    HandlerResult<{ result: SocialPost }>
  >(),
  /** Of an upload by its id, or "connect" for a sign-in. */
  cancel: request<[jobId: string], HandlerResult<{ cancelled: boolean }>>(),
  open: request<[url: string], HandlerResult>(),
  onProgress: notice<SocialProgress>(),
})
