/*
 * Offers the whole picture or one of the clip's drawn masks as the area of an effect, and shows
 * nothing if the clip has no masks. The choice is stored in the `maskIds` of the effect instance.
 */
import type { EffectInstance } from '@/common/project'
import { useDispatch } from '@/ui/editor/state'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

const EVERYWHERE = ''

/** Limits an effect to what one of the clip's masks covers; the mask then no longer cuts the clip. */
export function EffectMaskRow({ effect }: { effect: EffectInstance }) {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const { instanceId } = effect
  const masks = clip.bezierMasks ?? []
  if (!masks.length) return null
  // Ids that match none of the clip's masks are passed over, and the row then shows the whole
  // picture.
  const chosen = masks.find(({ id }) => effect.maskIds?.includes(id))
  const choose = (id: string) => {
    // Replaces the former list, with one id or with none.
    const updates = { maskIds: id === EVERYWHERE ? [] : [id] }
    dispatch({ type: 'UPDATE_EFFECT_INSTANCE', payload: { clipId: clip.id, instanceId, updates } })
  }
  return (
    <ChoiceRow
      label="Wirkt auf"
      aria-label="Bereich des Effekts"
      value={chosen?.id ?? EVERYWHERE}
      options={[
        { value: EVERYWHERE, label: 'Ganzes Bild' },
        ...masks.map(({ id, name }) => ({ value: id, label: name })),
      ]}
      onChange={choose}
    />
  )
}
