/*
 * Finds the entity linked to this one by `sameAs` and hands its face, or else its master picture,
 * on as a labelled reference; the list is empty without either.
 */
import type { ReferenceImage } from '@/making/generation'
import type { Entity, Storyboard } from '@/making/script'
import type { DrawOptions } from './options'

/** Whoever is drawn at one age is the model for the other one. */
export async function atOtherAge(
  { id, name, sameAs }: Entity,
  { entities }: Pick<Storyboard, 'entities'>,
  { shelf }: Pick<DrawOptions, 'shelf'>,
): Promise<ReferenceImage[]> {
  // The link may stand on either side, so both directions are compared.
  const other = entities.find((one) => one.id === sameAs || one.sameAs === id)
  const { faceFront, master } = other ? await shelf.packOf(other.id) : {}
  const picture = faceFront ?? master
  return picture
    ? [
        {
          ...picture,
          label: `${name} at another age — the same person: the same eyes, nose, mouth and bones; but age, skin, hair, build and clothes as told here`,
        },
      ]
    : []
}
