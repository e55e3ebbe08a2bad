/*
 * Draws one line of the timeline panel, placed at `top` by absolute position, with a header of
 * fixed width and a lane that takes the rest. A null `row` stands for the layer itself, which gets
 * the layer header and its time bar. A 'prop' row gets a value editor and a lane of keys, while a
 * group row has a header and an empty lane.
 */
import { memo, type PointerEvent } from 'react'
import { cx } from '@/ui/shell/kit'
import { graphicViewStore } from '../../view'
import type { TimeView } from '../axis/timeView'
import { KeyLane } from '../keys/KeyLane'
import { LayerRowHeader, type LayerRowHeaderProps } from '../layers/LayerRowHeader'
import { LayerTimeBar } from '../layers/LayerTimeBar'
import { GroupRowHeader } from '../properties/GroupRowHeader'
import { PropertyRowEditor } from '../properties/PropertyRowEditor'
import type { Line } from './lines'

/**
 * `expanded` is left out because it comes from `isOpen`, which serves group headers as well.
 */
interface LineRowProps extends Omit<LayerRowHeaderProps, 'expanded'> {
  row: Line['row']
  top: number
  height: number
  headWidth: number
  laneWidth: number
  view: TimeView
  isOpen: boolean
}

/**
 * A press with the main button drops the chosen keys. Presses on the bar or on keys bubble up to
 * here too, unless they are stopped there.
 */
const clearKeys = (event: PointerEvent) => {
  if (event.button === 0) graphicViewStore.set({ selectedKeyIds: [] })
}

/** One line of the panel: what it is on the left, when it is on the right. */
export const LineRow = memo(function LineRow(props: LineRowProps) {
  const { row, top, height, headWidth, laneWidth, view, isOpen, ...header } = props
  const { layer, selected } = header
  return (
    <div className="absolute inset-x-0 flex" style={{ top, height }}>
      <div className="shrink-0 overflow-hidden" style={{ width: headWidth }}>
        {row === null ? (
          <LayerRowHeader {...header} expanded={isOpen} />
        ) : row.kind === 'group' ? (
          <GroupRowHeader row={row} layer={layer} isOpen={isOpen} />
        ) : (
          <PropertyRowEditor row={row} layer={layer} />
        )}
      </div>
      <div
        data-lane={row?.path}
        onPointerDown={clearKeys}
        className={cx(
          'relative min-w-0 flex-1 overflow-hidden border-b',
          row === null ? 'border-line/60' : 'border-line/40 bg-surface/40',
          row === null && selected && 'bg-accent/8',
          !layer.switches.visible && 'opacity-50',
        )}
      >
        {row === null && <LayerTimeBar layer={layer} view={view} selected={selected} />}
        {row?.kind === 'prop' && (
          <KeyLane row={row} view={view} laneWidth={laneWidth} locked={layer.switches.locked} />
        )}
      </div>
    </div>
  )
})
