import { changed, changesBetween, same, withPart } from './changes'
import type { Loose } from './normalize'
import type { ProjectDetails } from './record'

/** Carries over only what the edits changed since `base`: what others wrote meanwhile stays. */
export const mergeEdits = <Value>(base: Value, edited: Value, latest: Value): Value =>
  same(base, latest)
    ? edited
    : changesBetween(base, edited).reduce<Value>(
        (known, change) => withPart(known, change.at, (now) => changed(now, change, change.is)) as Value,
        latest,
      )

const LOOKS = ['appearance', 'wardrobe', 'description', 'anchors'] as const

/** Notes who had another name before, and whose pictures no longer show what somebody has written of them. */
export function withNewLooks(base: ProjectDetails, edited: ProjectDetails): ProjectDetails {
  const noted = <
    Entry extends Pick<
      ProjectDetails['places'][number],
      'id' | 'name' | 'formerNames' | 'images' | 'newLook'
    >,
  >(
    before: readonly Entry[],
    entries: readonly Entry[],
  ): Entry[] =>
    entries.map((now) => {
      const old = before.find(({ id }) => id === now.id)
      const names = new Set([...now.formerNames, old?.name ?? ''].filter((name) => name && name !== now.name))
      const entry = { ...now, formerNames: [...names] }
      // Whoever takes one away leaves the others as old as they are.
      const isRest = entry.images.length > 0 && entry.images.every((image) => old?.images.includes(image))
      if (!old || !(isRest || same(old.images, entry.images))) return { ...entry, newLook: false }
      // First words beside a picture don't belie it.
      const isOther = LOOKS.some((name) => {
        const said = (old as Loose)[name] as string | string[] | undefined
        return said?.length && !same(said, (entry as Loose)[name])
      })
      return isOther ? { ...entry, newLook: true } : entry
    })
  return {
    ...edited,
    characters: noted(base.characters, edited.characters),
    places: noted(base.places, edited.places),
    objects: noted(base.objects, edited.objects),
  }
}
