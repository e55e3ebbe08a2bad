/*
 * Switches the animation of a property on or off, in all places that belong to it. The button is
 * pressed as soon as the property has a key.
 */
import type { GraphicLeaf } from '@/common/graphics'
import { SmallIconButton } from '@/ui/shell/kit'
import type { RunGraphicCommand } from '../../editing'
import { editKey } from '../values/editKey'

export interface KeyedValue {
  property: GraphicLeaf
  /** Where the same is done, itself included. */
  places: () => readonly { layerId: string; path: string; property: GraphicLeaf }[]
  compId: string
  run: RunGraphicCommand
  disabled?: boolean
}

export function StopwatchButton(props: KeyedValue & { name: string }) {
  const { property, places, compId, run, disabled, name } = props
  const isAnimated = property.keys.length > 0
  // The command toggles, so places in the other state are left out: if the shown property is
  // animated and another is not, a click would otherwise switch that one on. The shared key ties
  // the commands of one click together.
  const toggle = () => {
    const coalesceKey = editKey('stopwatch')
    for (const { property: own, ...place } of places())
      if (own.keys.length > 0 === isAnimated)
        run('prop.toggleAnimated', { compId, ...place }, { coalesceKey })
  }
  return (
    <SmallIconButton
      icon="timer"
      title="Stoppuhr"
      aria-label={`Stoppuhr ${name}`}
      pressed={isAnimated}
      disabled={disabled}
      onClick={toggle}
      className="size-5! shrink-0 rounded!"
    />
  )
}
