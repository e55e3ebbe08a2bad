import { isOfClip } from '@/common/project'
import { isEqual } from './flatten'

type Item = { id: string }

/** Things as they stood before a turn that has moved them, unless somebody has moved them since. */
export function inFormerOrder<Thing extends Item>(
  { before, after, current }: Record<'before' | 'after' | 'current', readonly Item[]>,
  things: readonly Thing[],
): Thing[] {
  const orderIn = (list: readonly Item[]) =>
    list
      .map(({ id }) => id)
      .filter((id) => [before, after, current].every((state) => state.some((thing) => thing.id === id)))
  const isMoved = !isEqual(orderIn(before), orderIn(after)) && isEqual(orderIn(after), orderIn(current))
  if (!isMoved) return [...things]
  const isOf = (whole: string) => (thing: Thing) => isOfClip(thing.id, whole)
  const former = [...new Set(before.flatMap(({ id }) => things.filter(isOf(id))))]
  const places = new Set(former)
  return things.map((thing) => (places.has(thing) ? former.shift()! : thing))
}
