import type { EasingName, Point } from './keyframe'

/** Coordinates are percent of the frame. */
export interface MaskVertex extends Point {
  inX?: number
  inY?: number
  outX?: number
  outY?: number
  /** Pixels; overrides the mask's feather at this vertex. */
  feather?: number
}

interface MaskPathKeyframe {
  time: number
  vertices: MaskVertex[]
}

export interface BezierMask {
  id: string
  name: string
  vertices: MaskVertex[]
  closed?: boolean
  mode?: 'add' | 'subtract' | 'intersect' | 'difference'
  opacity?: number
  feather?: number
  expansion?: number
  inverted?: boolean
  locked?: boolean
  rotoBezier?: boolean
  keyframes?: { vertices?: MaskPathKeyframe[] }
  firstVertexIndex?: number
}

export interface PaintStroke {
  id?: string
  frame: number
  tool: string
  points: Point[]
  brush: { size: number; hardness: number; opacity: number; flow: number; color: string }
  cloneSource?: unknown
  durationType?: 'all' | 'single' | 'range'
  frameRange?: [number, number]
}

export interface PuppetPin extends Point {
  id: string
  type: 'deform' | 'bend' | 'starch' | 'overlap'
  easing?: EasingName
}

/** What moves one picture against the camera's shaking. */
export interface SteadyCorrection {
  /** Source seconds. */
  time: number
  /** Pixels of the source picture. */
  translateX: number
  translateY: number
  /** Degrees. */
  rotation: number
  scaleX: number
  scaleY: number
}

export interface Stabilization {
  status: 'applied' | null
  mode?: 'smooth' | 'no-motion'
  method?: 'position' | 'position-scale-rotation'
  strength?: number
  smoothness?: number
  autoCrop?: boolean
  corrections: SteadyCorrection[]
  /** Shares of the picture that stay. */
  cropRect: { x: number; y: number; width: number; height: number } | null
  /** Size of the picture that was measured. */
  width?: number
  height?: number
  shakiness?: number
}
