import { memo, useMemo } from 'react'
import { type GraphicLayer, isPseudoPropertyPath } from '@/common/graphics'
import { cx } from '@/ui/shell/kit'
import {
  alikePlaces,
  ChoiceValueEditor,
  DashPatternField,
  FontRow,
  GradientStopsField,
  KeyframeNavigator,
  type PropertyRow,
  PropertyValueEditor,
  type SetValue,
  SourceTextEditor,
  StopwatchButton,
  setOnTargets,
  textFontEdits,
  WeightRow,
} from '../../properties'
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
  const layerId = layer.id
  const { locked } = layer.switches
  const isStill = isPseudoPropertyPath(path)
  /** With all that are chosen with it and have such a value; words are each layer's own. */
  const meant = () =>
    alikePlaces(
      layer,
      path,
      layersWith(getComp(), layerId).filter(
        ({ id, switches }) => id === layerId || (row.paramKind !== 'text' && !switches.locked),
      ),
    )
  const set: SetValue = (...change) => setOnTargets(compId, meant(), run, getDoc)(...change)
  const keyed = { property: prop, places: meant, compId, run, disabled: locked }
  return (
    <div className={cx(ROW_CLASS, '[&_input]:h-6')} data-path={path}>
      {isStill ? (
        <span className="w-12 shrink-0" />
      ) : (
        <KeyframeNavigator {...keyed} fps={fps} seekTicks={seekTicks} />
      )}
      <Indent depth={depth} />
      <span className="mr-1 w-5 shrink-0">{!isStill && <StopwatchButton {...keyed} name={name} />}</span>
      <ValueOf row={row} layerIds={() => meant().map((one) => one.layerId)} set={set} locked={locked} />
    </div>
  )
})

interface ValueOfProps {
  row: PropertyRow
  layerIds: () => string[]
  set: SetValue
  locked: boolean
}

function ValueOf({ row, layerIds, set, locked }: ValueOfProps) {
  const { name, prop, paramKind, field, held, shownAt, fontProp } = row
  const { compId, run, getDoc } = useDesk()
  const fonts = useMemo(() => textFontEdits(run, getDoc), [run, getDoc])
  const common = { property: prop, name, set, locked }
  switch (paramKind) {
    case 'font':
      return <FontRow {...common} onPick={(font) => void fonts.pickFont(compId, layerIds(), font)} />
    case 'weight':
      return (
        <WeightRow
          {...common}
          fontProp={fontProp}
          onPick={(weight) => void fonts.pickWeight(compId, layerIds(), weight)}
        />
      )
    case 'text':
      return <SourceTextEditor {...common} />
    case 'stops':
      return <GradientStopsField {...common} />
    case 'dashes':
      return <DashPatternField {...common} />
    case 'select':
    case 'toggle':
      return <ChoiceValueEditor {...common} row={row} />
    default:
      return <PropertyValueEditor {...common} {...{ field, held, shownAt }} />
  }
}
