/*
 * Draws the two arrows and the key button of an animated property. The neighbours of the playhead
 * come from the view store and decide what is enabled and whether the middle button adds or
 * removes. A click applies to all `places()`, but the property shown here sets the direction for
 * them.
 */
import { type FrameRate, valuesEqual } from '@/common/graphics'
import { Icon, PlainButton } from '@/ui/shell/kit'
import { graphicViewStore, useGraphicView } from '../../view'
import { editKey } from '../values/editKey'
import { KeyframeGlyph } from './KeyframeGlyph'
import { keyNeighbours } from './neighbours'
import type { KeyedValue } from './StopwatchButton'

interface KeyframeNavigatorProps extends KeyedValue {
  fps: FrameRate
  seekTicks: (ticks: number) => void
}

const BUTTON =
  'grid size-4 shrink-0 place-items-center rounded text-muted not-disabled:hover:bg-text/10 not-disabled:hover:text-text disabled:opacity-25'

/** Steps from key to key, and sets or removes one at the playhead. */
export function KeyframeNavigator(props: KeyframeNavigatorProps) {
  const { property, places, compId, fps, run, seekTicks, disabled = false } = props
  // `keyNeighbours` builds a new object on each call, so the results are compared by value;
  // otherwise every move of the playhead would count as a change.
  const { previous, current, next } = useGraphicView(
    ({ time }) => keyNeighbours(property, time, fps),
    valuesEqual,
  )
  // Without keys an empty box as wide as the three buttons holds the place, so the columns of the
  // rows stay aligned.
  if (property.keys.length === 0) return <span className="w-12 shrink-0" />
  // Adding runs inside the loop, once for each place that is animated and has no key on this
  // frame. Removing just collects references there, for a single command afterwards. With a key
  // shown here, places without one on this frame are passed over.
  const toggle = () => {
    // Read at the click, so that time and selection are those of this moment and not of the last
    // render.
    const { time, selectedKeyIds } = graphicViewStore.get()
    // One key for all the additions of a click, since each place is a command of its own.
    const coalesceKey = editKey('key')
    const keyRefs = places().flatMap(({ property: own, ...place }) => {
      const key = keyNeighbours(own, time, fps).current
      if (!current && !key && own.keys.length > 0) run('keys.add', { compId, ...place }, { coalesceKey })
      return current && key ? { ...place, keyId: key.id } : []
    })
    if (!current) return
    run('keys.delete', { compId, keyRefs })
    // The deleted ids must leave the selection too, or it would name keys that are gone.
    const isGone = (id: string) => keyRefs.some(({ keyId }) => keyId === id)
    graphicViewStore.set({ selectedKeyIds: selectedKeyIds.filter((id) => !isGone(id)) })
  }
  const label = current ? 'Keyframe entfernen' : 'Keyframe hinzufügen'
  // The ticks of a neighbour are already those of its frame, so a key between two frames is
  // reached on the frame that it counts for.
  const step = (name: string, icon: string, key: typeof next) => (
    <PlainButton label={name} disabled={!key} onClick={() => key && seekTicks(key.t)} className={BUTTON}>
      <Icon name={icon} size={14} />
    </PlainButton>
  )
  return (
    <span className="flex w-12 shrink-0 items-center">
      {step('Vorheriger Keyframe', 'chevron_left', previous)}
      <PlainButton label={label} disabled={disabled} onClick={toggle} className={BUTTON}>
        <KeyframeGlyph kind="linear" hollow={!current} size={10} />
      </PlainButton>
      {step('Nächster Keyframe', 'chevron_right', next)}
    </span>
  )
}
