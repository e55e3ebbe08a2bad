export interface TimeRange {
  start: number
  end: number
}

/** What one person says without another one speaking in between. */
export interface SpeechTurn extends TimeRange {
  speaker: string | null
  text: string
  /** The speaker as the engine heard them, where a face told them apart. */
  voiceOf?: string
  /** The face whose mouth moved. */
  mouthBy?: string
  mouthScore?: number
  /** The label of who speaks. */
  person?: string | null
}

export type Box = readonly [x1: number, y1: number, x2: number, y2: number]

/** A face at one moment of the film, in pixels. */
export interface FaceMoment {
  id: string
  t: number
  x1: number
  y1: number
  x2: number
  y2: number
  h: number
  /** Of the frame. */
  share: number
  /** From 0.5 at the edge to 1 in the middle. */
  centre: number
  score: number | null
  /** Faces at the same moment. */
  crowd: number
  biggest: boolean
}

/** A moment and a crop that show a person. */
export interface FaceView {
  t: number
  box: Box
  face?: Box
  from?: 'face while speaking' | 'face box' | 'person box'
  speaking?: boolean
}

/** Where a person can be heard. */
export interface VoiceClip extends TimeRange {
  ranges: TimeRange[]
  seconds: number
}

export interface ReferencePerson {
  /** The analysis' own. */
  label: string
  name: string
  looks: string
  /** In how many shots or moments. */
  seen: number
  view: FaceView | null
  voiceClip: VoiceClip | null
  /** The surest piece of their voice. */
  voiceAnchor?: TimeRange & { text: string }
  voices?: string[]
}

/** A moment that shows a place. */
export interface SceneFrame {
  t: number
  seconds: number
  environment: string
  /** From 0, filled by a person, to 1, nobody there. */
  wide?: number | null
  people?: number | null
  size?: string
  sizeFrom?: string
}

export interface FaceSample {
  t: number
  faces: Record<string, number>
  boxes: Record<string, Box>
}

export interface ReferenceShot extends TimeRange {
  size: string
  labels: string[]
  text: boolean
  people?: number
  sizeFrom?: string
  /** Largest height of each face, as a part of the frame. */
  faces?: Record<string, number>
  frames?: FaceSample[]
  frameH?: number
}

export interface ReferenceStory {
  /** For the writer. */
  text: string
  sceneCount: number
  durationS: number
  people: ReferencePerson[]
  transcriptChars: number
  transcriptLines: string[]
  turns: SpeechTurn[]
  sceneFrames: SceneFrame[]
  /** Wide moments with people, the best first. */
  candidateTimes: number[]
  shots: ReferenceShot[]
}
