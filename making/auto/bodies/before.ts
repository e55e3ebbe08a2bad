/*
 * Turns the stored state of a shot into a plain record of its start and end, with entities keyed
 * by their id. A shot without a state gives an empty list.
 */
import { describedOutfit, type Entity, type Shot } from '@/making/script'

/** What was known of a shot, as a model tells it, for when none follows it again. */
export function toldBefore(
  { id, state }: Shot,
  entities: readonly (Pick<Entity, 'id'> & Partial<Entity>)[],
  placeId: string,
): Record<string, unknown>[] {
  if (!state) return []
  const { isLater, place, things, byNow } = state
  const at = (moment: 'start' | 'end') => {
    const told = entities.flatMap((entity): [string, object][] => {
      const [body, is, remains] = [
        state[moment][entity.id],
        byNow?.[moment][entity.id],
        things?.[moment][entity.id],
      ]
      // An entity of which nothing is known at this moment is left out, so it may appear at the
      // end only.
      if (!body && !is && !remains) return []
      const { posture, doing, wears = describedOutfit({ wardrobe: '', gear: '', ...entity }) } = body ?? {}
      return [[entity.id, { is, remains, ...(body && { ...body, posture: doing ?? posture, wears }) }]]
    })
    // The looks of the place are kept among the things, under the id of the place.
    const where = place && { ...place[moment], looks: things?.[moment][placeId] }
    return { ...Object.fromEntries(told), ...(where && { place: where }) }
  }
  return [{ id, time_passed: isLater, start: at('start'), end: at('end') }]
}
