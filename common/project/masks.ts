import type { BezierHandles, EasingName, Point } from './keyframe'

/** Coordinates are percent of the frame. */
export interface MaskVertex extends Point, BezierHandles {
  /** Pixels; overrides the mask's feather at this vertex. */
  feather?: number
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
  /** Effects can be limited to it; the clip itself is not cut. */
  isForEffects?: boolean
  keyframes?: { vertices?: { time: number; vertices: MaskVertex[] }[] }
  firstVertexIndex?: number
}

export interface PaintStroke {
  id?: string
  /** The film's picture that was painted on, counted in the project's frames, so that cuts move nothing. */
  frame: number
  /** `brush`, `eraser` or `clone`. */
  tool: string
  /** Percent of the picture. */
  points: Point[]
  /** The size is in percent of the picture's width, everything else in percent of itself. */
  brush: { size: number; hardness: number; opacity: number; flow: number; color: string }
  /** How far from the stroke its picture comes from, in percent of the picture. */
  cloneSource?: Point
  durationType?: 'all' | 'single' | 'range'
  frameRange?: [number, number]
}

/** Holds a place of the picture; where it stands now is in percent of the picture. */
export interface PuppetPin extends Point {
  id: string
  type: 'deform' | 'bend' | 'starch' | 'overlap'
  /** The place of the undeformed picture that it holds; where it stands when nothing else is said. */
  restX?: number
  restY?: number
  stiffness?: number
  /** How far starch reaches, in percent of the picture's width. */
  extent?: number
  /** What has more of it lies above, where the picture folds over itself. */
  depth?: number
  /** Degrees by which a bend pin turns what is around it. */
  angle?: number
  /** Seconds since the clip's start. */
  keyframes?: (Point & { time: number })[]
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
  /** `no-motion` holds the picture still; `smooth` leaves slow movements. */
  mode?: 'smooth' | 'no-motion'
  method?: 'position' | 'position-scale-rotation'
  /** Percent of the shaking that is taken out. */
  strength?: number
  /** Percent; the more, the slower are the movements that stay. */
  smoothness?: number
  /** Enlarges the picture so far that no edge shows. */
  autoCrop?: boolean
  corrections: SteadyCorrection[]
  /** Shares of the picture that stay. */
  cropRect: { x: number; y: number; width: number; height: number } | null
  /** Size of the picture that was measured. */
  width?: number
  height?: number
  shakiness?: number
}
