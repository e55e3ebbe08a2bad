import type { MaskVertex } from '@/common/project'

/** What a shape looks like depends on. */
export interface ShapeMoment {
  /** Seconds from the clip's start. */
  time: number
  /** Pixels of the film's frame. */
  frame: { width: number; height: number }
  /** A property by its name, such as `stroke.width`, as it is keyed and moved now. */
  at(property: string, fallback: number): number
  /** How much farther expressions will have moved the clip after some seconds. */
  delayed?(seconds: number): { x: number; y: number }
  /** Keyframes of the outline itself. */
  vertexKeyframes?: readonly { time: number; vertices: MaskVertex[] }[]
}
