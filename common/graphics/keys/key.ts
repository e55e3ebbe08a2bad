/*
 * Builds keys, puts them in time order, finds the one at a given time, and translates between the
 * interpolation of two neighbouring keys and an easing word. A word describes the stretch from one
 * key to the next, so it touches the out side of the first and the in side of the second. Keys and
 * lists are never changed in place.
 */
import type { EasingName } from '@/common/project'
import { snapTicksToFrame } from '@/common/time'
import { makeGraphicId } from '../model/ids'
import type { FrameRate, GraphicKey, GraphicValue, KeyEase } from '../model/types'

const NEUTRAL_EASE: KeyEase = { speed: 0, influence: 16.67 }
const EASY_EASE: KeyEase = { speed: 0, influence: 33.33 }

export const makeKey = (t: number, v: GraphicValue, id = makeGraphicId('key')): GraphicKey => ({
  id,
  t,
  v,
  inInterp: 'linear',
  outInterp: 'linear',
  easeIn: NEUTRAL_EASE,
  easeOut: NEUTRAL_EASE,
})

export type KeySide = 'in' | 'out' | 'both'

export const easyEaseKey = (key: GraphicKey, side: KeySide): GraphicKey => ({
  ...key,
  ...(side !== 'out' && { inInterp: 'bezier', easeIn: EASY_EASE }),
  ...(side !== 'in' && { outInterp: 'bezier', easeOut: EASY_EASE }),
})

/**
 * The sort is stable, so keys at the same time keep their order, which decides the value after a
 * jump.
 */
export const sortKeysByTime = <Key extends { t: number }>(keys: readonly Key[]): Key[] =>
  keys.toSorted((a, b) => a.t - b.t)

/**
 * Gives back the same array when it is in order, so the result must not be changed.
 */
export const inTimeOrder = <Key extends { t: number }>(keys: readonly Key[]): readonly Key[] =>
  keys.every((key, index) => index === 0 || keys[index - 1]!.t <= key.t) ? keys : sortKeysByTime(keys)

/** The key at a time; a roving one lies between frames and counts for the nearest. */
export function findKeyIndexAt(keys: readonly GraphicKey[], t: number, fps?: FrameRate): number {
  // A key exactly at the time wins over a roving one that merely rounds to it.
  const exact = keys.findIndex((key) => key.t === t)
  if (exact >= 0 || !fps) return exact
  return keys.findIndex((key) => key.roving && snapTicksToFrame(key.t, fps) === t)
}

/** How it goes from one key to the next, as far as a word says it. */
export function easingBetween(a: GraphicKey, b: GraphicKey): EasingName {
  // A hold wins whatever the next key's in side says.
  if (a.outInterp === 'hold') return 'hold'
  const isSoft = b.inInterp === 'bezier'
  if (a.outInterp === 'bezier') return isSoft ? 'ease-in-out' : 'ease-in'
  return isSoft ? 'ease-out' : 'linear'
}

/**
 * With 'ease-in', a leaves softly and b is reached linearly; an unknown or missing word makes both
 * sides linear.
 */
export const easedBetween = (a: GraphicKey, b: GraphicKey, easing?: string): [GraphicKey, GraphicKey] => [
  easing === 'ease-in' || easing === 'ease-in-out'
    ? easyEaseKey(a, 'out')
    : { ...a, outInterp: easing === 'hold' ? 'hold' : 'linear' },
  easing === 'ease-out' || easing === 'ease-in-out' ? easyEaseKey(b, 'in') : { ...b, inInterp: 'linear' },
]
