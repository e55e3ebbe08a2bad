import type { HeatmapPart } from '@/host/bridge'
import type { ArchivePicture } from '@/making/lookup'
import type { StockAttribution, StockItem } from '@/making/stock'
import type { NormalBox } from '../framing'

export type Wish = 'picture' | 'video'

/** An insert of an edit, as a plan names it; what else stands there is carried along. */
export interface InsertSlot {
  name?: string
  query?: string
  queries?: readonly string[]
  want?: string
  kind?: string
  /** How long it is on screen. */
  seconds?: number
  /** Width to height of its box. */
  aspect?: number
  zoom_pct?: number
  /** Spoken at the insert, the whole sentence in the edit, and while it is on screen. */
  sentence?: string
  context?: string
  said?: string
  topic?: string
  /** Of the insert in the reference. */
  function?: string
  job?: string
  /** What the sentence names, and what kind of thing that is. */
  named?: string
  named_kind?: string
  /** What every insert of the edit shows. */
  one_subject?: string
  /** What the picture must be of. */
  subject?: string | readonly string[]
  place?: string
  person?: string
  era?: string
  list_item?: string
  list_id?: string | number
  list_category?: string
  /** From 0. */
  list_index?: number | string
  list_len?: number | string
  /** Titles of the user's own videos. */
  own_videos?: readonly string[]
  /** How many of the reference's pictures carry printed text. */
  reference_picture_text_share?: number | string | null
  reference?: { picture_text_share?: number | string | null }
  /** The search adds these. */
  other_list_items?: readonly string[]
  research?: SlotResearch
}

export type ResearchPicture = Pick<ArchivePicture, 'url'> & Partial<ArchivePicture>

/** What the encyclopedia says of a slot's subject. */
export interface SlotResearch {
  named: string
  kind: string
  title: string
  summary: string
  language: string
  /** The page is about what was named. */
  matched: boolean
  picture: Pick<ResearchPicture, 'url' | 'credit'> | null
  pictures: readonly ResearchPicture[]
}

export interface ClipCandidate {
  /** "c1" and so on, in its slot. */
  key: string
  kind: Wish
  source: string
  title: string
  description: string
  /** Where it stands. */
  url: string
  /** The file itself. */
  mediaUrl?: string
  thumbnail: string | null
  width?: number | null
  height?: number | null
  /** Seconds; 0 when unknown. */
  duration?: number
  channel?: string
  site?: string
  credit?: string
  stock?: StockItem
  /** What found it. */
  query: string
  /** It stands on the page of what the slot names. */
  named?: boolean
  /** Added while it is looked at. */
  info?: { duration?: number; heatmap?: readonly HeatmapPart[] }
  frames?: string[]
  frameSize?: { width: number; height: number }
  /** The stretch could not be laid on one shot. */
  partClean?: boolean
  seen?: SeenMoment
  fetching?: Promise<FetchedSection>
}

/** A stretch of a video, and why it was chosen. */
export interface VideoSection {
  startS: number
  endS: number
  how: string
  said?: string
  shows?: string
}

export interface SeenMoment {
  atS: number
  shows: string
  fits: number | null
  frames: number
}

/** A stretch of a video that lies on this computer. */
export interface FetchedSection {
  section: VideoSection
  /** What the file holds, or is to be cut to; in the video's time. */
  span: { startS: number; endS: number }
  path: string
  /** Where the span begins in the file. */
  at: number
  whole: boolean
  title: string
  /** The file holds more than the span. */
  trim: boolean
  clean?: boolean
  cuts?: number
}

/** What the vision model says of a candidate. */
export interface Look {
  /** 0 to 10; null when it didn't say. */
  fit: number | null
  shows: string
  talking?: boolean
  named?: boolean
  showsItem?: boolean
  watermark?: boolean
  graphic?: boolean
  matchesSubject?: number
  repeats?: number
  textWords?: number
  subjectBox?: NormalBox
  keepBox?: NormalBox
  textBox?: NormalBox
  marks?: NormalBox[]
}

export interface LookedCandidate extends Look {
  c: ClipCandidate
  score: number
  /** The fit with all that speaks for and against it. */
  judged: number | null
}

/** A file in the project, with what is known of its picture. */
export interface PickedMedia {
  id: string
  url: string | null
  path?: string
  type: 'image' | 'video'
  width: number | null
  height: number | null
  duration: number
  title: string
  attribution?: string | StockAttribution
  thumbnail: string | null
  /** Where its clean stretch begins. */
  partStartS?: number
  sourceUrl?: string
  section?: VideoSection
  hash?: string | null
  webSource: string
  /** Words and logos, to be left out. */
  marks: NormalBox[]
  subjectBox: NormalBox | null
  keepBox: NormalBox | null
  graphic: boolean
  textWords: number | null
}

export interface TriedCandidate {
  c: ClipCandidate
  error: string
}

/** What the search found for a slot; without `media` nothing was taken. */
export interface SlotPick {
  media: PickedMedia | null
  picked: ClipCandidate | null
  /** One line for people. */
  log: string
  tried: TriedCandidate[]
  count: number
  ordered: ClipCandidate[]
  /** For the project's log of choices. */
  decision: Record<string, unknown> & { reject_fallback?: boolean }
}
