import { type GraphicLayer, layerPropertyAt } from '@/common/graphics'
import {
  ChoiceValueEditor,
  DashPatternField,
  editKey,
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
  targets: readonly { layer: GraphicLayer; path: string }[]
}

/** One value of several layers: it shows that of the first and changes all of them. */
export function MultiLayerParamRow({ row, targets }: MultiLayerParamRowProps) {
  const { compId, fps, run, getDoc, seekTicks, locked } = useForm()
  const [first] = targets
  const property = first && layerPropertyAt(first.layer, first.path)
  if (!first || !property) return null
  const { label, kind, field, held, keyframeable } = row
  const places = targets.map(({ layer, path }) => ({ layerId: layer.id, path }))
  const toggleAnimated = () => {
    const coalesceKey = editKey('stopwatch')
    const isAnimated = property.keys.length > 0
    for (const { layer, path } of targets) {
      const leaf = layerPropertyAt(layer, path)
      if (leaf && leaf.keys.length > 0 === isAnimated)
        run('prop.toggleAnimated', { compId, layerId: layer.id, path }, { coalesceKey })
    }
  }
  const common = { property, name: label, set: setOnTargets(compId, places, run, getDoc), locked }
  return (
    <div className="flex min-h-8 items-center gap-1" data-path={first.path}>
      <span className="w-5 shrink-0">
        {keyframeable && (
          <StopwatchButton
            animated={property.keys.length > 0}
            name={label}
            disabled={locked}
            onToggle={toggleAnimated}
          />
        )}
      </span>
      {kind === 'select' || kind === 'toggle' || kind === 'point' ? (
        <ChoiceValueEditor {...common} row={{ ...row, name: label, paramKind: kind }} />
      ) : kind === 'stops' ? (
        <GradientStopsField {...common} />
      ) : kind === 'dashes' ? (
        <DashPatternField {...common} />
      ) : (
        <PropertyValueEditor {...common} field={field} held={held} />
      )}
      {targets.length === 1 &&
        (keyframeable ? (
          <KeyframeNavigator
            property={property}
            path={first.path}
            layerId={first.layer.id}
            {...{ compId, fps, run, seekTicks }}
            disabled={locked}
          />
        ) : (
          <span className="w-12 shrink-0" />
        ))}
    </div>
  )
}
