import type { StyleLook, VideoEngine } from '@/common/generation'
import type { Reading } from '@/making/chat/reading'
import type { AttemptListeners, QwenTransport } from '@/making/model'
import type { ReferenceItem, RoomPlan, ShotLayout, ShotState } from './seen'

/** The script of a video: who and what is shown, what is said, and a picture for each sentence. */
export interface Storyboard {
  version: 1
  id: string
  brief: ScriptBrief
  title: string
  logline: string
  styleBible: StyleBible
  /** The parts of the story as its kind of video asks for them. */
  spine: Record<string, unknown> | null
  entities: Entity[]
  scenes: Scene[]
  music: Music | null
  estimate: null
  /** Rough models of the places. */
  layouts?: Record<string, RoomPlan>
  referenceItems?: ReferenceItem[]
}

/** What a script is written for; a run's brief carries more, which stays as it is. */
export interface ScriptBrief {
  prompt: string
  targetSeconds: number
  videoTypeId: string
  styleId: string
  ratioId: string
  language: string
  /** False makes one unbroken take in each place. */
  cuts: boolean
  subtitles: boolean
  engineId: string | null
  imageModelId: string | null
  voiceId: string | null
  voiceProvider: string | null
  reference: unknown
  seriesId: string | null
  styleLora: boolean
  styleHint?: string
  episodeNo?: number | string | null
  /** What the language model has read in the request; null while it gives no answer. */
  reading?: Reading | null
  /** Measured from a reference film. */
  referenceRhythm?: ReferenceStyleMeasure | null
}

/** How a reference film is made, in numbers; it is stored with the facts of a project. */
export interface ReferenceStyleMeasure {
  /** All lengths in seconds. */
  durationS: number
  width: number | null
  height: number | null
  shotCount: number
  shotSeconds: number[]
  medianShotS: number | null
  cutsPerMinute: number | null
  cutsMeasured: boolean
  /** Camera moves by their share of the film, the largest first. */
  cameraMix: { move: string; share: number }[]
  grade: string | null
  brightness: number | null
  contrast: number | null
  warmth: number | null
  text: {
    events: number
    perMinute: number | null
    placement: 'oben' | 'mitte' | 'unten' | null
    samples: string[]
  } | null
  speech: { wpm: number; speakingShare: number | null; medianPauseS: number | null } | null
  music: { tempoBpm: number; key: string | null; sections: number | null } | null
}

/** The look of all pictures; the second half is only known of a look read off a film. */
export interface StyleBible extends StyleLook {
  medium?: string
  realism?: string
  lighting?: string
  lens?: string
  texture?: string
  /** Films that it looks like. */
  films?: string
}

export interface Music {
  present: boolean
  mood: string
  intensity: 'low' | 'mid' | 'high'
}

export type EntityKind = 'character' | 'object' | 'environment'

/** Where a thing stands in its place, as the establishing camera sees it. */
export interface Spot {
  side?: 'left' | 'centre' | 'right'
  depth?: 'front' | 'middle' | 'back'
}

export interface Entity {
  id: string
  kind: EntityKind
  name: string
  /** What they are, whatever happens to them: so their pictures show them. */
  descriptor: string
  /** How they are when the film begins, as far as a story changes that: wet hair; unlit; tidy. */
  atFirst?: string
  /** The same at the moment that is read. */
  byNow?: string
  /** What somebody wears when the film begins; of things and places, how series of earlier versions left them. */
  leftAs?: string
  /** Who has the same face, a twin or the same person at another age; the same place in other years. */
  sameAs?: string
  must: string[]
  never: string[]
  real: boolean
  /** Not a human being: it stands as its kind does, and wears nothing by itself. */
  animal?: true
  /** Of a choir or a flock, who are always seen together. */
  heads?: number
  wardrobe: string
  gear: string
  /** The person of a reference film who plays this character. */
  figure: string
  /** "male", "female", "neutral"; empty for someone who does not speak. */
  voice: string
  voiceAge: string
  voiceQuality: string
  /** The fixed things of a place. */
  anchors: string[]
  anchorPositions?: ({ name: string } & Spot)[]
  lighting: string
  ambience: string
  /** Of a thing. */
  position?: Spot
  research?: { title: string; source: string; query: string }
  /** What the request, or a note, makes different about somebody or something that was drawn before. */
  change?: string
  /** The words of the request that make it so. */
  ordered?: string
  /** It comes from the reference film. */
  fromCensus?: boolean
  /** The user missed it. */
  fromNote?: boolean
}

export interface Scene {
  id: string
  title: string
  environmentId: string | null
  /** How its place is lit while it plays; scripts of before have only the light of the place. */
  light?: string
  narration: NarrationLine[]
  shots: Shot[]
}

export interface NarrationLine {
  id: string
  /** "narrator" or a character; null while nobody speaks. */
  speaker: string | null
  text: string
  pauseAfterMs: number
  emphasis: 'neutral' | 'excited' | 'calm'
  kind: 'speech' | 'beat'
  tone: string
  delivery?: string[]
  /** What the speaker does, as the screenplay has it. */
  action?: string
  /** Who must be in the picture; whoever speaks and isn't in it is only heard. */
  inFrame?: string[]
  /** Where the voice of somebody comes from who isn't there: "the telephone". */
  heardFrom?: string
  sound: 'speech' | 'sfx' | 'silence'
  sfx?: string
  beatSeconds?: number
  covers?: string
}

export const FRAMINGS = ['wide', 'full', 'medium', 'close', 'detail'] as const
export const FACINGS = ['front', 'three_quarter', 'profile', 'back'] as const
export const VIEWPOINTS = ['master', 'left', 'right', 'opposite', 'over_shoulder', 'pov'] as const
export const ANGLES = ['eye', 'low', 'high', 'overhead', 'dutch'] as const
export const SIDES = ['left', 'centre', 'right'] as const
export const FACES = ['left', 'right', 'camera', 'away'] as const
export const DEPTHS = ['near', 'mid', 'far'] as const

type Framing = (typeof FRAMINGS)[number]
export type Side = (typeof SIDES)[number]
export type Faces = (typeof FACES)[number]
export type Depth = (typeof DEPTHS)[number]
export type Travel = 'away' | 'toward' | 'across' | ''

export interface StageEntry {
  id: string
  side: Side
  faces: Faces
  depth: Depth
}

/** One picture, which becomes one clip. */
export interface Shot {
  id: string
  sceneId: string
  order: number
  lineId: string | null
  /** The first picture of the same line. */
  partOf?: string
  action: string
  camera: string
  entityIds: string[]
  /** Who else is seen of whom no entity tells: a hand, a crowd. */
  others?: string
  /** What can be read in the picture. */
  lettering?: string
  /** How it is lit, where that is another way than the rest of its scene. */
  light?: string
  framing: Framing
  facing: (typeof FACINGS)[number]
  viewpoint: (typeof VIEWPOINTS)[number]
  angle: (typeof ANGLES)[number]
  position: string
  subjectAction: string
  secondaryMotion: string
  /** What a viewer sees that makes the line true. */
  proves: string
  pace: string
  weight: number
  sfx: string | null
  expression: string
  stage: StageEntry[]
  target: string
  travel: Travel
  /** What is different in the place from now on. */
  changes: string[]
  continuity: ShotContinuity
  /** Its person is seen speaking the line. */
  wantsDialogue?: boolean
  /** The framing before the camera went close to a speaking face. */
  framedForLips?: Framing | null
  state?: ShotState
  /** What the user wants somebody to have on from this picture on. */
  wears?: Readonly<Record<string, string>>
  /** All of how somebody, something or the place looks who is otherwise in this picture than in the film. */
  looks?: Readonly<Record<string, string>>
  layout?: ShotLayout
  /** Its clip takes the place of one that is as long. */
  lasts?: Record<'requestedSeconds' | 'wantedSeconds' | 'quantisedSeconds', number>
}

export type JoinReason =
  'first' | 'place' | 'part' | 'flow' | 'subject' | 'viewpoint' | 'angle' | 'framing' | 'rhythm' | 'follow'

/** A person as the camera of one shot sees them. */
export type SeenPosition = Pick<StageEntry, 'side' | 'faces' | 'depth'>

export interface ShotContinuity {
  /** The shot whose last picture opens this one. */
  chainFromShotId: string | null
  join: 'continue' | 'cut'
  joinReason: JoinReason
  firstFrameHint: string
  lastFrameHint: string
  sides?: Record<string, SeenPosition>
  direction?: string
  opensWith?: string
  stillTrue?: string[]
  speakerId?: string
  returnsTo?: PlaceReturn | null
}

/** A scene comes back to a place, and finds it as it was. */
export interface PlaceReturn {
  placeId: string
  placeName: string
  stillTrue: string[]
}

/** What the script needs to know of the engine that makes the clips. */
export type ClipEngine = Pick<VideoEngine, 'id' | 'durations'> &
  Partial<Pick<VideoEngine, 'audioDriven' | 'local'>>

/** What everybody needs who writes a part of a script. */
export interface ScriptWork extends Pick<AttemptListeners, 'onRequestId'> {
  brief: ScriptBrief
  transport: QwenTransport
  /** Makes the clips, and so limits their length. */
  engine?: ClipEngine | null
  throwIfCancelled?: () => void
}
