/** How much of a scene's pictures must or may be of a kind; shares are parts of their number. */
interface PictureQuotas {
  /** The person the video follows talks to the lens. */
  toCameraMin?: number
  /** People seen from behind or in profile. */
  otherViewMin?: number
  /** The person the video follows is in the picture, or nobody is. */
  protagonistMin?: number
  /** The product is what the picture is about. */
  productMin?: number
  /** The video ends on the product alone. */
  closesOnProduct?: boolean
  /** It ends on the creator who holds the product to the lens. */
  closesWithCreator?: boolean
  /** The video opens close and on something that happens. */
  hookShot?: boolean
  /** Most pictures in which somebody walks. */
  walkMax?: number
  /** Everybody may face the camera all the time. */
  viewsFree?: boolean
  wideMin?: number
  /** People go about their business and never look at the camera. */
  noFaceToCamera?: boolean
}

export interface SubtitlePlace {
  position?: string
  /** A point of the frame, from 0 to 1. */
  at?: { x: number; y: number }
}

/** Who speaks in a kind of video, to whom, and what its pictures are like. */
export interface VideoForm {
  speaker: 'protagonist' | 'narrator'
  person: 'first' | 'second' | 'third'
  address: 'viewer' | 'none'
  concepts?: Readonly<Record<string, string>>
  /** Rules for the pictures, for the model. */
  pictures: string
  shots: PictureQuotas
  pace: string
  /** No spoken sentence takes longer. */
  maxLineSeconds?: number
  cuts?: 'always'
  subtitles?: SubtitlePlace
  music: { mood: string; intensity: 'low' | 'mid' | 'high' } | null
}

/** One thing that a story must be able to say of itself before it is written. */
export interface SpineField {
  key: string
  ask: string
  /** It must speak of this subject, not of any. */
  anchored?: boolean
  minChars?: number
  enum?: readonly string[]
}

export interface SpineList {
  key: string
  ask: string
  min: number
  max: number
  /** False for a list that has nothing to do with how many scenes there are. */
  capByScenes?: boolean
  itemFields: readonly SpineField[]
}

/** What makes a kind of video hold together, and in which order it is delivered. */
export interface StorySpine {
  id: string
  promptLabel: string
  purpose: string
  fields: readonly SpineField[]
  list?: SpineList
  /** Of the parts that scenes deliver; the last scene delivers the last one. */
  order: readonly string[]
  /** Otherwise the first scene delivers the first part. */
  opensFreely?: true
  mustCover: readonly string[]
}

export interface WritingVoice {
  voice: string
  shape: string
  rules: string
}
