import type { BezierHandles, ClipProps, MaskVertex, Point, TimelineClip } from '@/common/project'
import { valuesEqual } from '../model/checks'
import type { GradientStop } from '../path/lists'

/** What a shape clip keeps of its look; everything may be missing or, in old projects, wrong. */
export interface ClipShape {
  shapeType?: string
  width?: number
  height?: number
  roundness?: number
  radiusX?: number
  radiusY?: number
  points?: number
  outerRadius?: number
  innerRadius?: number
  /** Percent. */
  outerRoundness?: number
  innerRoundness?: number
  startPoint?: Point
  endPoint?: Point
  pathData?: string
  /** An outline that can be keyed, in percent of the frame. */
  shapeVertices?: MaskVertex[]
  shapeVerticesClosed?: boolean
}

export interface GradientMoment {
  time: number
  stops?: Partial<GradientStop>[]
}

export interface ClipGradient {
  angle?: number
  stops?: Partial<GradientStop>[]
  keyframes?: GradientMoment[]
  gradientMode?: string
  type?: string
  /** Of a radial one, in percent of the shape's box. */
  cx?: number
  cy?: number
  r?: number
}

/** How a stroke's width changes on its way. */
export interface ClipTaper {
  startWidth?: number
  endWidth?: number
  startEase?: number
  endEase?: number
  wave?: { amplitude?: number; frequency?: number; phase?: number }
}

export interface ClipFill {
  type?: string
  color?: string
  opacity?: number
  gradient?: ClipGradient
  /** Where one ready-made shape keeps its gradient. */
  stops?: Partial<GradientStop>[]
  angle?: number
}

export interface ClipStroke {
  color?: string
  width?: number
  opacity?: number
  lineCap?: string
  lineJoin?: string
  dashArray?: unknown
  dashOffset?: number
  gradient?: ClipGradient
  taper?: ClipTaper | null
  paintStyle?: string
}

/** Round ends would close the gaps of a wide outline that got those of a thin one. */
export const dashesFor = (width: unknown): number[] => [4, 3].map((by) => by * (Number(width) || 2))

/** Those that nobody has set go on suiting their outline when it gets another width. */
export const dashesAt = (next: unknown, { dashArray, width }: ClipStroke) =>
  valuesEqual(dashArray, dashesFor(width)) ? dashesFor(next) : dashArray

export interface ClipTrim {
  start?: number
  end?: number
  offset?: number
  mode?: string
}

interface RepeaterTransform {
  posX?: number
  posY?: number
  scaleX?: number
  scaleY?: number
  rotation?: number
  startOpacity?: number
  endOpacity?: number
}

export interface ClipRepeater {
  copies?: number
  stagger?: number
  startOpacity?: number
  endOpacity?: number
  transform?: RepeaterTransform
}

export interface PathModifierEntry {
  type: string
  params?: Readonly<Record<string, unknown>> | null
  /** Seconds that it had moved before a cut. */
  headStart?: number
}

export interface MotionPathPoint extends Point, BezierHandles {
  /** Share of the clip's length. */
  time: number
}

export interface ShapeEffect {
  type: string
  params?: Record<string, number | string>
}

interface ShapeWiggle {
  positionAmount?: number
  rotationAmount?: number
  scaleAmount?: number
  seed?: number
  headStart?: number
}

export interface ShapeClipProps extends ClipProps {
  shape?: ClipShape
  fill?: ClipFill | null
  stroke?: ClipStroke | null
  fills?: ClipFill[]
  strokes?: ClipStroke[]
  trimPaths?: ClipTrim | null
  trimPathsArray?: ClipTrim[]
  repeater?: ClipRepeater | null
  operatorOrder?: string[]
  modifiers?: PathModifierEntry[]
  mergePaths?: { mode?: string } | null
  twist?: { angle?: number; center?: number } | null
  wigglePaths?: { size?: number; speed?: number; seed?: number; headStart?: number } | null
  wiggleTransform?: ShapeWiggle | null
  motionPath?: MotionPathPoint[]
  effects?: ShapeEffect[]
  skew?: number
}

export const shapePropsOf = ({ props }: Pick<TimelineClip, 'props'>): ShapeClipProps => props ?? {}

export const shapeOf = (clip: Pick<TimelineClip, 'props'>): ClipShape => shapePropsOf(clip).shape ?? {}

export const isKeyed = ({ keyframes }: Pick<TimelineClip, 'keyframes'>, key: string): boolean =>
  Boolean(keyframes?.[key]?.length)

const SHAPE_CLIP_PROP_KEYS = {
  posX: 'posX',
  posY: 'posY',
  scaleX: 'scaleX',
  scaleY: 'scaleY',
  rotation: 'rotation',
  opacity: 'opacity',
  width: 'shape.width',
  height: 'shape.height',
  strokeWidth: 'stroke.width',
  trimStart: 'trimPaths.start',
  trimEnd: 'trimPaths.end',
  trimOffset: 'trimPaths.offset',
  anchorX: 'anchorX',
  anchorY: 'anchorY',
  scale: 'scale',
  fillOpacity: 'fill.opacity',
} as const

/** Under which names a shape clip keeps the keyframes of what can move. */
export const shapeClipPropKeys = () => SHAPE_CLIP_PROP_KEYS
