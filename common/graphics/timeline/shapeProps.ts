import type { ClipProps, Point, TimelineClip } from '@/common/project'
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
  startPoint?: Point
  endPoint?: Point
  pathData?: string
  shapeVertices?: unknown
}

export interface ClipGradient {
  angle?: number
  stops?: Partial<GradientStop>[]
  keyframes?: unknown[]
  gradientMode?: string
  type?: string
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
  taper?: unknown
  paintStyle?: string
}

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
