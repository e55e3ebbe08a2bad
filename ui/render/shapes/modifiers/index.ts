import { withoutFillRule } from '../pathText'
import { puckerBloat, twist } from './bend'
import { offsetPath, roundCorners, zigZag } from './edges'
import { mergePaths } from './merge'
import type { ModifierEntry, PathModifier } from './types'
import { wigglePaths, wiggleTransform } from './wiggle'

export const PATH_MODIFIERS: Readonly<Record<string, PathModifier>> = {
  zigZag,
  offsetPath,
  puckerBloat,
  twist,
  roundCorners,
  wigglePaths,
  wiggleTransform,
  mergePaths,
}

/** A path after all modifiers, one after the other; unknown ones are left out. */
export const applyPathModifiers = (
  path: string,
  modifiers: readonly ModifierEntry[] | null | undefined,
): string =>
  (modifiers ?? []).reduce(
    (changed, { type, params }) =>
      Object.hasOwn(PATH_MODIFIERS, type)
        ? // The mark of an excluding merge is no path; what follows it works on the outline alone.
          PATH_MODIFIERS[type]!(withoutFillRule(changed).path, params ?? {})
        : changed,
    path,
  )

export { clipPolygonConvex, flattenPathToPoints, polygonToPathData, reversePathPolyline } from './merge'
export type { ModifierEntry, ModifierParams } from './types'
