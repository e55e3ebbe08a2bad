import { isRecord } from '@/common/basics'
import { type PlaceState, withoutVoices } from '@/making/script'
import { changeIn, listAfter } from './posture'

/** How a scene finds a place: light and sounds are its own, since the next one there may be at night. */
export const asLeft = (changed: readonly string[] = []): PlaceState => ({ changed, light: '', sounds: '' })

/** What a model says of a place; what it leaves out is as before. */
export function placeAfter(value: unknown, before: PlaceState): PlaceState {
  if (!isRecord(value)) return { ...before, changed: listAfter(value, before.changed) }
  return {
    changed: listAfter(value.changed, before.changed),
    light: changeIn(value.light) || before.light,
    sounds: withoutVoices(changeIn(value.sounds)) || before.sounds,
  }
}
