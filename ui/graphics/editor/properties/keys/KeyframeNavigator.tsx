import { type FrameRate, type GraphicLeaf, valuesEqual } from '@/common/graphics'
import { Icon, PlainButton } from '@/ui/shell/kit'
import type { RunGraphicCommand } from '../../editing'
import { graphicViewStore, useGraphicView } from '../../view'
import { KeyframeGlyph } from './KeyframeGlyph'
import { keyNeighbours } from './neighbours'

interface KeyframeNavigatorProps {
  property: GraphicLeaf
  path: string
  layerId: string
  compId: string
  fps: FrameRate
  run: RunGraphicCommand
  seekTicks: (ticks: number) => void
  disabled?: boolean
}

const BUTTON =
  'grid size-4 shrink-0 place-items-center rounded text-muted not-disabled:hover:bg-text/10 not-disabled:hover:text-text disabled:opacity-25'

/** Steps from key to key, and sets or removes one at the playhead. */
export function KeyframeNavigator(props: KeyframeNavigatorProps) {
  const { property, path, layerId, compId, fps, run, seekTicks, disabled = false } = props
  const { previous, current, next } = useGraphicView(
    ({ time }) => keyNeighbours(property, time, fps),
    valuesEqual,
  )
  if (property.keys.length === 0) return <span className="w-12 shrink-0" />
  const toggle = () => {
    if (!current) return run('keys.add', { compId, layerId, path })
    run('keys.delete', { compId, keyRefs: [{ layerId, path, keyId: current.id }] })
    const { selectedKeyIds } = graphicViewStore.get()
    if (selectedKeyIds.includes(current.id))
      graphicViewStore.set({ selectedKeyIds: selectedKeyIds.filter((id) => id !== current.id) })
  }
  const label = current ? 'Keyframe entfernen' : 'Keyframe hinzufügen'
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
