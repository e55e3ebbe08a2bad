import type { GraphicLayer } from '@/common/graphics'
import {
  alikePlaces,
  ChoiceValueEditor,
  DashPatternField,
  GradientStopsField,
  KeyframeNavigator,
  PropertyValueEditor,
  StopwatchButton,
  setOnTargets,
} from '../../properties'
import { useForm } from './FormContext'
import type { ParamRow } from './paramRow'

interface MultiLayerParamRowProps {
  row: ParamRow
  /** The row is the first one's. */
  layers: readonly GraphicLayer[]
}

/** One value of several layers: it shows that of the first and changes all of them. */
export function MultiLayerParamRow({ row, layers }: MultiLayerParamRowProps) {
  const { compId, fps, run, getDoc, seekTicks, locked } = useForm()
  const places = alikePlaces(layers[0]!, row.path, layers)
  const [first] = places
  if (!first) return null
  const { property } = first
  const { label, kind, field, held, keyframeable } = row
  const keyed = { property, places: () => places, compId, run, disabled: locked }
  const common = { property, name: label, set: setOnTargets(compId, places, run, getDoc), locked }
  return (
    <div className="flex min-h-8 items-center gap-1" data-path={first.path}>
      <span className="w-5 shrink-0">{keyframeable && <StopwatchButton {...keyed} name={label} />}</span>
      {kind === 'select' || kind === 'toggle' || kind === 'point' ? (
        <ChoiceValueEditor {...common} row={{ ...row, name: label, paramKind: kind }} />
      ) : kind === 'stops' ? (
        <GradientStopsField {...common} />
      ) : kind === 'dashes' ? (
        <DashPatternField {...common} />
      ) : (
        <PropertyValueEditor {...common} field={field} held={held} />
      )}
      {keyframeable ? (
        <KeyframeNavigator {...keyed} fps={fps} seekTicks={seekTicks} />
      ) : (
        <span className="w-12 shrink-0" />
      )}
    </div>
  )
}
