import type { PictureTraits } from '../media/traits'
import type { MediaKind } from '../media/types'
import type { ClipProps } from './clip'
import type { EffectInstance } from './effects'

export type { MediaKind }

export type ProxyStatus = 'pending' | 'generating' | 'ready' | 'failed'

export interface ConformStatus {
  status: 'conforming' | 'done' | 'error'
  /** Percent. */
  progress?: number
  reason?: string
  error?: string
}

export interface MediaInterpretation {
  alphaMode?: string
  conformFrameRate?: number | null
  fieldOrder?: string
  inputColorSpace?: string
}

/** What tells a file from another one under its name. */
export interface FileMark {
  /** Bytes. */
  size: number
  /** When it was last written, in milliseconds. */
  time: number
  /** A sum over parts of its content. */
  looks: string
}

export interface MediaItem {
  id: string
  name: string
  type: MediaKind
  title?: string
  /** Bytes. */
  size?: number
  /** Seconds. */
  duration?: number
  width?: number
  height?: number
  fps?: number
  frameRate?: number
  codec?: string | null
  pixelFormat?: string | null
  /** How its pictures are stored, as far as anybody looked. */
  traits?: PictureTraits
  /** HDR footage in an HDR film; set by the host for the film's page. */
  isBright?: boolean
  hasAudio?: boolean
  thumbnail?: string | null
  /** Picked file, in memory only. */
  file?: unknown
  url?: string | null
  path?: string | null
  /** Whether it lies in the project's folder. */
  storage?: 'internal' | 'external'
  assetUUID?: string
  displayUrl?: string | null
  originalPath?: string | null
  /** What was imported, where the project has a copy of it. */
  original_path?: string | null
  originalUrl?: string | null
  /** Its file is gone, or another one lies in its place. */
  status?: 'offline' | 'replaced' | (string & {})
  /** The file that clips were cut from, as this computer saw it first. */
  fileMark?: FileMark

  /** Its card was taken out of the media list; clips go on playing it. */
  removed?: boolean
  isVFR?: boolean
  /** The file is cut off from this second on; 0 for a picture. */
  missingFrom?: number
  isGrowing?: boolean
  needsProxy?: boolean
  proxyStatus?: ProxyStatus | null
  proxyPath?: string | null
  ingestStatus?: { status: string; progress: number }
  conformStatus?: ConformStatus | null
  conformedPath?: string | null
  vfrConformStatus?: ConformStatus | null

  source?: string
  /** Which of the editor's own sounds it is. */
  sfxId?: string
  attribution?: unknown
  /** It was found for a gap of a film; the words that it was found by. */
  outsideClip?: boolean
  outsideQuery?: string
  /** The page that it comes from. */
  sourceUrl?: string
  /** A short piece of another medium, and the second at which it begins there. */
  excerptOf?: string
  excerptStartS?: number
  /** The film that it is another sound of, its name there, and how many times as fast that runs by now. */
  soundOf?: { mediaId: string; title: string; pace?: number }
  /** The recording that it says in another language, and the second with which it begins there. */
  translationOf?: { mediaId: string; from: number }
  /** What a tool made its picture of, and the second with which it begins there. */
  changeOf?: { mediaId: string; from: number; tool: string }
  /** The film of whose picture it is a larger part, the second with which it begins there, and where both lie in the frame. */
  partOf?: { mediaId: string; from: number; wholePlace: ClipProps; place: ClipProps }
  /** The voice that says what was written for it. */
  spokenBy?: string
  /** What a run's narrator says in it, and when. */
  said?: readonly { text: string; start: number; end: number }[]
  /** The music whose parts it is made of, and the second with which it begins there. */
  remixOf?: { mediaId: string; from: number }
  /** It covers for a medium that was not found. */
  standInFor?: string
  /** Cut out, to lie over the film. */
  sticker?: boolean
  /** It lies whole in its place; others fill theirs and lose their edges. */
  fitContain?: boolean
  color?: string
  metadata?: Record<string, unknown>
  interpretation?: MediaInterpretation
  /** The file itself, where a copy that was written as someone meant it plays instead. */
  interpretedFrom?: string | null
  hdrInfo?: unknown
  masterClipEffects?: EffectInstance[]

  isSubclip?: boolean
  parentMediaId?: string
  subclipIn?: number
  subclipOut?: number
}

export const hasLostFile = ({ status }: MediaItem) => status === 'offline' || status === 'replaced'

/** How media say what they were made of. */
export const ORIGINS = ['excerptOf', 'soundOf', 'translationOf', 'changeOf', 'partOf', 'remixOf'] as const

/** How a medium says that it was made of another one; by its own id, of any. */
export const originsIn = (item: MediaItem, mediaId: string) =>
  ORIGINS.filter((name) => item[name] && [item.id, item[name], Object(item[name]).mediaId].includes(mediaId))

export interface MediaBin {
  id: string
  name: string
  color: string | null
  parentId: string | null
  mediaIds: string[]
}

export interface SmartBin {
  id: string
  name?: string
  [key: string]: unknown
}

/** In and out marks and playhead of a medium in the source monitor, in source seconds. */
export interface SourceMarks {
  in?: number | null
  out?: number | null
  playhead?: number | null
}
