import { memo } from 'react'
import { type GraphicLayer, isPseudoPropertyPath } from '@/common/graphics'
import { cx } from '@/ui/shell/kit'
import { alikePlaces, KeyframeNavigator, type PropertyRow, RowValue, StopwatchButton } from '../../properties'
import { useDesk } from '../desk'
import { layersWith } from '../keys/selection'

export const ROW_CLASS = 'flex h-full items-center border-line/40 border-b pr-2'

/** Pixels for each level of the list. */
const INDENT = 14

export const Indent = ({ depth }: { depth: number }) => (
  <span className="shrink-0" style={{ width: depth * INDENT + 16 }} />
)

interface PropertyRowEditorProps {
  row: PropertyRow
  layer: GraphicLayer
}

/** A value of a layer: its keys, its stopwatch and the editor that fits it. */
export const PropertyRowEditor = memo(function PropertyRowEditor({ row, layer }: PropertyRowEditorProps) {
  const { compId, fps, run, getComp, getDoc, seekTicks } = useDesk()
  const { path, name, prop, depth } = row
  const { locked } = layer.switches
  /** With all that are chosen with it and have such a value; words are each layer's own. */
  const isMeant = ({ id, switches }: GraphicLayer) =>
    id === layer.id || (row.paramKind !== 'text' && !switches.locked)
  const meant = () => alikePlaces(layer, path, layersWith(getComp(), layer.id).filter(isMeant))
  const keyed = { property: prop, places: meant, compId, run, disabled: locked }
  return (
    <div className={cx(ROW_CLASS, '[&_input]:h-6 [&_[role=status]]:hidden')} data-path={path}>
      <KeyframeNavigator {...keyed} fps={fps} seekTicks={seekTicks} />
      <Indent depth={depth} />
      <span className="mr-1 w-5 shrink-0">
        {!isPseudoPropertyPath(path) && <StopwatchButton {...keyed} name={name} />}
      </span>
      {/* Of a point, only the numbers fit into a row. */}
      <RowValue
        {...keyed}
        row={row.paramKind === 'point' ? { ...row, paramKind: 'value' } : row}
        getDoc={getDoc}
      />
    </div>
  )
})
