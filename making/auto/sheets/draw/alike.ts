import type { ReferenceImage } from '@/making/generation'
import type { Entity, Storyboard } from '@/making/script'
import type { DrawOptions } from './options'

/**
 * Whoever is drawn at one age is the model for the other one, a twin for the other, and a place for itself in other
 * years; a prince is none for the frog that he becomes.
 */
export async function drawnAlike(
  { id, name, sameAs, kind, animal }: Entity,
  { entities }: Pick<Storyboard, 'entities'>,
  { shelf }: Pick<DrawOptions, 'shelf'>,
): Promise<ReferenceImage[]> {
  const other = entities.find(
    (one) => (one.id === sameAs || one.sameAs === id) && Boolean(one.animal) === Boolean(animal),
  )
  const { faceFront, master } = other ? await shelf.packOf(other.id) : {}
  const picture = faceFront ?? master
  const label =
    kind === 'environment'
      ? `${name} in other years — the same shape, size, walls, windows and view; but furniture, surfaces and light as told here`
      : `a model for ${name}’s face — the same eyes, nose, mouth and bones; but age, skin, hair, build and clothes as told here`
  return picture ? [{ ...picture, label }] : []
}
