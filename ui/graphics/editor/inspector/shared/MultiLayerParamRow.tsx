/*
 * Builds the rows of a form, each with a stopwatch, a value and keyframe navigation for one
 * property path. What is shown comes from the given row, while the places to change are looked up
 * across all layers. The commands, the frame rate and the lock come from the form context.
 */
import { type GraphicLayer, isPseudoPropertyPath } from '@/common/graphics'
import { alikePlaces, KeyframeNavigator, type PropertyRow, RowValue, StopwatchButton } from '../../properties'
import { useForm } from './FormContext'

interface Layers {
  layers: readonly GraphicLayer[]
}

/** One value of several layers: the row shows that of the first and changes all of them. */
function MultiLayerParamRow({ row, layers }: Layers & { row: PropertyRow }) {
  const { compId, fps, run, getDoc, seekTicks, locked } = useForm()
  const { name, path, prop } = row
  // Being a function, the lookup waits until a control asks for it; layers must not be empty by
  // then.
  const places = () => alikePlaces(layers[0]!, path, layers)
  const keyed = { property: prop, places, compId, run, disabled: locked }
  return (
    <div className="flex min-h-8 items-center gap-1" data-path={path}>
      <span className="w-5 shrink-0">
        {!isPseudoPropertyPath(path) && <StopwatchButton {...keyed} name={name} />}
      </span>
      <RowValue {...keyed} row={row} getDoc={getDoc} />
      <KeyframeNavigator {...keyed} fps={fps} seekTicks={seekTicks} />
    </div>
  )
}

export const Lines = ({ lines, layers }: Layers & { lines: readonly PropertyRow[] }) => (
  <div>
    {lines.map((row) => (
      <MultiLayerParamRow key={row.path} row={row} layers={layers} />
    ))}
  </div>
)
