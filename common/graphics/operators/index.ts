import { pucker, twist } from './bend'
import { offset } from './offset'
import { roundCorners } from './roundCorners'
import { trim } from './trim'
import type { PathOperator } from './types'
import { wiggle } from './wiggle'
import { zigzag } from './zigzag'

/** What an operator among the contents of a shape layer does to the paths before it, by its kind. */
export const SHAPE_PATH_OPERATORS = {
  trim,
  offset,
  pucker,
  roundCorners,
  zigzag,
  twist,
  wiggle,
} as const satisfies Record<string, PathOperator>

export type PathOperatorKind = keyof typeof SHAPE_PATH_OPERATORS

export const isPathOperatorKind = (kind: string | null): kind is PathOperatorKind =>
  kind !== null && Object.hasOwn(SHAPE_PATH_OPERATORS, kind)

export * from './noise'
export * from './types'
