import { valuesEqual } from '../model/checks'
import { makeGraphicId } from '../model/ids'
import type { GraphicKey, Interpolation } from '../model/types'

/** Keys say "hold" on the side that they are reached by, too, where nothing is held. */
const moving = (interp: Interpolation): Interpolation => (interp === 'hold' ? 'bezier' : interp)

const turned = (key: GraphicKey): GraphicKey => ({
  ...key,
  inInterp: key.outInterp,
  outInterp: moving(key.inInterp),
  easeIn: key.easeOut,
  easeOut: key.easeIn,
  ...(key.spatial && {
    spatial: {
      ...key.spatial,
      inTangent: key.spatial.outTangent,
      outTangent: key.spatial.inTangent,
    },
  }),
})

/**
 * Keys whose times run backwards already, for the same course the other way. A value that is held belongs to the key
 * at the other end of its stretch then; the last one, which nothing ended, begins where the layer does.
 */
export function reversedKeys(
  keys: readonly GraphicKey[],
  jumps: boolean,
  start: number,
  frame: number,
): GraphicKey[] {
  /** What was held from a key on to the one that lies before it now. */
  const isHeld = (key: GraphicKey | undefined) =>
    key !== undefined && (jumps || key.outInterp === 'hold' || typeof key.v === 'string')
  if (keys.length < 2 || !keys.slice(1).some(isHeld)) return keys.map(turned)
  const held = (key: GraphicKey, t: number): GraphicKey => ({ ...turned(key), t, outInterp: 'hold' })
  return keys.flatMap((key, index) => {
    const [last, next] = [keys[index - 1], keys[index + 1]]
    const wasHeld = last !== undefined && isHeld(key)
    if (!isHeld(next)) {
      if (!wasHeld) return turned(key)
      return next ? { ...turned(key), id: makeGraphicId('key') } : []
    }
    const jump = { ...held(next!, key.t), inInterp: key.outInterp, easeIn: key.easeOut }
    if (!last) return [held(key, Math.min(start, key.t - frame)), jump]
    // What moved up to here arrives before it jumps.
    const arrives = !wasHeld && !valuesEqual(key.v, next!.v) && key.t - frame > last.t
    return arrives ? [held(key, key.t - frame), jump] : jump
  })
}
