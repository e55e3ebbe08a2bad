import type { FrameRate } from '@/common/time'
import type { BlendMode } from './blendModes'

export type { FrameRate }

export type Vec2 = readonly [number, number]

/** Handles are relative to their vertex; the three lists have the same length. */
export interface BezierPath {
  vertices: readonly Vec2[]
  inTangents: readonly Vec2[]
  outTangents: readonly Vec2[]
  closed: boolean
}

export type GraphicValue = number | string | readonly number[] | BezierPath

export type Interpolation = 'linear' | 'bezier' | 'hold'

/** How fast a value arrives or leaves, in units a second, and for how many percent of the way it shows. */
export interface KeyEase {
  speed: number
  influence: number
}

/** The bend of a point's way, relative to the key's value. */
export interface KeySpatial {
  inTangent: readonly number[]
  outTangent: readonly number[]
  /** Follows the neighbouring keys instead. */
  auto?: boolean
}

export interface GraphicKey {
  id: string
  /** Ticks of the composition. */
  t: number
  v: GraphicValue
  inInterp: Interpolation
  outInterp: Interpolation
  easeIn: KeyEase
  easeOut: KeyEase
  spatial?: KeySpatial
  /** Its time follows from the length of the way between its fixed neighbours. */
  roving?: boolean
}

interface Entry {
  uid: string
  /** Names the entry in paths; never translated. */
  matchName: string
  /** Shown to users. */
  name: string
}

export interface GraphicLeaf extends Entry {
  /** Used while there are no keys. */
  value: GraphicValue
  keys: readonly GraphicKey[]
  /** 1 for a number or text, the length of a list, 0 for a path. */
  dims: number
  expression?: { src: string; enabled: boolean }
}

export interface GraphicGroup extends Entry {
  children: readonly GraphicProperty[]
}

export type GraphicProperty = GraphicLeaf | GraphicGroup

export type LayerKind = 'shape' | 'text' | 'solid' | 'null' | 'precomp' | 'adjustment'

export interface LayerSwitches {
  visible: boolean
  solo: boolean
  locked: boolean
  shy: boolean
  fx: boolean
  /** A precomposition gives its layers to the composition above instead of one picture. */
  collapse?: boolean
  motionBlur?: boolean
}

export type MatteMode = 'alpha' | 'alphaInverted' | 'luma' | 'lumaInverted'

export interface TrackMatte {
  layerId: string
  mode: MatteMode
}

/** What a shape layer was drawn as; its contents are built from it. */
export interface ShapeDescription extends Partial<BezierPath> {
  type: string
  points?: number
  innerRatio?: number
  roundness?: number
}

/** Stored text and typography; what is missing falls back to the defaults of the text fields. */
export interface TextSource {
  content?: string
  font?: string
  weight?: number
  italic?: boolean | string
  size?: number
  color?: string
  strokeColor?: string
  strokeWidth?: number
  strokeOverFill?: boolean | number
  tracking?: number
  leading?: number | 'auto'
  baselineShift?: number
  caps?: string
  align?: string
  /** Makes it paragraph text in a frame. */
  box?: { w: number; h: number }
  indentLeft?: number
  indentRight?: number
  indentFirst?: number
  spaceBefore?: number
  spaceAfter?: number
}

/** Each kind of layer reads its own fields. */
export interface LayerSource {
  shape?: ShapeDescription
  text?: TextSource
  color?: string
  /** Address of a picture that fills a solid. */
  image?: string
  radius?: number
  compId?: string
}

export interface GraphicLayer {
  id: string
  name: string
  kind: LayerKind
  /** Ticks of the composition; the layer exists from `inPoint` until just before `outPoint`. */
  inPoint: number
  outPoint: number
  /** Whether it ends there however long the composition becomes, such as the last scene. */
  hasOwnEnd?: boolean
  /** Where the layer's own time 0 lies. */
  startTime: number
  /** Percent; missing is 100, negative plays backwards. */
  stretch?: number
  switches: LayerSwitches
  blendMode: BlendMode
  trackMatte: TrackMatte | null
  parentId: string | null
  root: GraphicGroup
  /** 0 for none, else one of the sixteen label colours. */
  label: number
  source?: LayerSource
}

export interface MotionBlurSettings {
  enabled: boolean
  /** Degrees. */
  shutterAngle: number
  shutterPhase: number
  samples: number
}

export interface GraphicCompBody {
  width: number
  height: number
  pixelAspect: number
  fps: FrameRate
  /** Ticks. */
  duration: number
  /** #rrggbb or "transparent". */
  background: string
  workArea: readonly [number, number]
  /** The first one lies on top. */
  layers: readonly GraphicLayer[]
  markers: readonly unknown[]
  motionBlur?: MotionBlurSettings
}

export interface GraphicComp {
  id: string
  name: string
  kind: 'comp'
  comp: GraphicCompBody
}

/** A motion graphic. Never changed in place: what did not change is shared between the old and the new one. */
export interface GraphicDocument {
  settings: {
    /** The one that is open in the editor. */
    activeCompId: string | null
    /** The one that films and clips show; the first one when nobody has named another. */
    mainCompId?: string
    /** Built from the clips of a timeline and not edited since. */
    migratedFromTracks?: boolean
  }
  items: readonly GraphicComp[]
}
