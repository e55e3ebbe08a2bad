import { isRecord } from '@/common/basics'
import { changesAtFirst, type Entity, type PlaceState, withoutVoices } from '@/making/script'
import { changeIn, listAfter } from './posture'

const asLeft = (changed: readonly string[] = []): PlaceState => ({ changed, light: '', sounds: '' })

/** Remembers how each place was left. */
export function rememberPlaces(entities: readonly Entity[]) {
  const left = new Map<string, PlaceState>()
  for (const entity of entities)
    if (entity.kind === 'environment') left.set(entity.id, asLeft(changesAtFirst(entity)))
  return {
    arriveAt: (id: string): PlaceState => left.get(id) ?? asLeft(),
    leave(id: string, state: PlaceState) {
      if (left.has(id)) left.set(id, state)
    },
    /** Light and sounds belong to a scene: the next one there may be at night. */
    endScene() {
      for (const [id, { changed }] of left) left.set(id, asLeft(changed))
    },
    /** What is otherwise in all others. */
    beside: (id: string) =>
      entities.flatMap((other) => {
        const changed = left.get(other.id)?.changed ?? []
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
