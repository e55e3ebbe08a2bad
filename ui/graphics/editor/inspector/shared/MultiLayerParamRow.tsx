import { type GraphicLayer, isPseudoPropertyPath } from '@/common/graphics'
import {
  alikePlaces,
  ChoiceValueEditor,
  DashPatternField,
  GradientStopsField,
  KeyframeNavigator,
  type PropertyRow,
  PropertyValueEditor,
  StopwatchButton,
  setOnTargets,
} from '../../properties'
import { useForm } from './FormContext'

interface MultiLayerParamRowProps {
  row: PropertyRow
  /** The row is the first one's. */
  layers: readonly GraphicLayer[]
}

/** One value of several layers: it shows that of the first and changes all of them. */
function MultiLayerParamRow({ row, layers }: MultiLayerParamRowProps) {
  const { compId, fps, run, getDoc, seekTicks, locked } = useForm()
  const places = alikePlaces(layers[0]!, row.path, layers)
  const [first] = places
  if (!first) return null
  const { property } = first
  const { name, paramKind, field, held } = row
  const isStill = isPseudoPropertyPath(row.path)
  const keyed = { property, places: () => places, compId, run, disabled: locked }
  const common = { property, name, set: setOnTargets(compId, places, run, getDoc), locked }
  return (
    <div className="flex min-h-8 items-center gap-1" data-path={first.path}>
      <span className="w-5 shrink-0">{!isStill && <StopwatchButton {...keyed} name={name} />}</span>
      {paramKind === 'select' || paramKind === 'toggle' || paramKind === 'point' ? (
        <ChoiceValueEditor {...common} row={row} />
      ) : paramKind === 'stops' ? (
        <GradientStopsField {...common} />
      ) : paramKind === 'dashes' ? (
        <DashPatternField {...common} />
      ) : (
        <PropertyValueEditor {...common} field={field} held={held} />
      )}
      {isStill ? (
        <span className="w-12 shrink-0" />
      ) : (
        <KeyframeNavigator {...keyed} fps={fps} seekTicks={seekTicks} />
      )}
    </div>
  )
}

export const Lines = ({
  lines,
  layers,
}: Pick<MultiLayerParamRowProps, 'layers'> & { lines: readonly PropertyRow[] }) => (
  <div>
    {lines.map((row) => (
      <MultiLayerParamRow key={row.path} row={row} layers={layers} />
    ))}
  </div>
)
