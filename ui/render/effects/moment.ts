import type { EffectFrame } from './types'

/** What is another one at each moment of a clip. */
const MOVING = [
  'time',
  'currentTime',
  'clipSourceTime',
  'frequencyData',
  'earlierFrame',
  'getLayerFrame',
  'getDepthMap',
] as const satisfies (keyof EffectFrame)[]

/** A frame that knows whether an effect looked at what moves: if none did, its picture can be kept. */
export function watchMoment(frame: EffectFrame): { frame: EffectFrame; wasRead(): boolean } {
  let isRead = false
  const watched = { ...frame }
  for (const name of MOVING)
    Object.defineProperty(watched, name, {
      enumerable: true,
      get() {
        isRead = true
        return frame[name]
      },
    })
  return { frame: watched, wasRead: () => isRead }
}
