import { isRecord } from '@/common/basics'
import { changesAtFirst, type Entity, type PlaceState, withoutVoices } from '@/making/script'
import { changeIn, listAfter } from './posture'

/** Remembers how each place was left. */
export function rememberPlaces(entities: readonly Entity[]) {
  const left = new Map<string, readonly string[]>()
  for (const entity of entities)
    if (entity.kind === 'environment') left.set(entity.id, changesAtFirst(entity))
  return {
    /** Light and sounds belong to a scene: the next one there may be at night. */
    arriveAt: (id: string): PlaceState => ({ changed: left.get(id) ?? [], light: '', sounds: '' }),
    leave(id: string, changed: readonly string[]) {
      if (left.has(id)) left.set(id, changed)
    },
    /** What is otherwise in all others. */
    beside: (id: string) =>
      entities.flatMap((other) => {
        const changed = left.get(other.id) ?? []
        return other.id !== id && changed.length > 0 ? [{ name: other.name, changed }] : []
      }),
  }
}

/** What a model says of a place; what it leaves out is as before. */
export function placeAfter(value: unknown, before: PlaceState): PlaceState {
  if (!isRecord(value)) return { ...before, changed: listAfter(value, before.changed) }
  return {
    changed: listAfter(value.changed, before.changed),
    light: changeIn(value.light) || before.light,
    sounds: withoutVoices(changeIn(value.sounds)) || before.sounds,
  }
}
