import type { ReactNode } from 'react'

export const WIDTH = 160
export const HEIGHT = 90

/** What scenes and patterns draw with. */
export interface Drawing {
  ground: string
  accent: string
  main: string
  /** Names an element so that other drawings on the page keep theirs. */
  id(name: string): string
  random(): number
}

export type Scene = (drawing: Drawing) => ReactNode

export const times = <T>(count: number, make: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => make(index))

/** The corners of a shape. */
export const points = (...pairs: [number, number][]) => pairs.map((pair) => pair.join(',')).join(' ')
