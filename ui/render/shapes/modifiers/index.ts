import type { PathModifierEntry } from '@/common/graphics'
import { asEvenOdd, withoutFillRule } from '../pathText'
import * as bend from './bend'
import * as edges from './edges'
import { mergePaths } from './merge'
import type { PathModifier } from './types'
import * as wiggle from './wiggle'

const PATH_MODIFIERS: Readonly<Record<string, PathModifier>> = { ...bend, ...edges, ...wiggle, mergePaths }

/** They go by the sides of a path, which a twist before them leaves whole. */
const BY_SIDES: readonly string[] = ['zigZag', 'puckerBloat', 'roundCorners', 'wigglePaths']

/** A path after all modifiers, one after the other; unknown ones are left out. */
export const applyPathModifiers = (
  path: string,
  modifiers: readonly PathModifierEntry[] | null | undefined,
): string =>
  (modifiers ?? []).reduce((changed, { type, params }, at, all) => {
    if (!Object.hasOwn(PATH_MODIFIERS, type)) return changed
    // The mark of an excluding merge is no path, but it holds for what later ones make of it.
    const { path: plain, isEvenOdd } = withoutFillRule(changed)
    const isWhole = all.slice(at + 1).some((later) => BY_SIDES.includes(later.type))
    const next = PATH_MODIFIERS[type]!(plain, { ...params, isWhole })
    return isEvenOdd && !withoutFillRule(next).isEvenOdd ? asEvenOdd(next) : next
  }, path)
