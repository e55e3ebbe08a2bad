import { memo, useMemo } from 'react'
import { type GraphicLayer, isPseudoPropertyPath } from '@/common/graphics'
import { cx } from '@/ui/shell/kit'
import {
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
  textFontEdits,
  WeightRow,
} from '../../properties'
import { useDesk } from '../desk'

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
  const { compId, fps, run, seekTicks } = useDesk()
  const { path, name, prop, depth } = row
  const layerId = layer.id
  const { locked } = layer.switches
  const isStill = isPseudoPropertyPath(path)
  const set: SetValue = (value, coalesceKey) =>
    run('prop.set', { compId, layerId, path, value }, { coalesceKey })
  return (
    <div className={cx(ROW_CLASS, '[&_input]:h-6')} data-path={path}>
      {isStill ? (
        <span className="w-12 shrink-0" />
      ) : (
        <KeyframeNavigator
          property={prop}
          {...{ path, layerId, compId, fps, run, seekTicks }}
          disabled={locked}
        />
      )}
      <Indent depth={depth} />
      <span className="mr-1 w-5 shrink-0">
        {!isStill && (
          <StopwatchButton
            animated={prop.keys.length > 0}
            name={name}
            disabled={locked}
            onToggle={() => run('prop.toggleAnimated', { compId, layerId, path })}
          />
        )}
      </span>
      <ValueOf row={row} layerId={layerId} set={set} locked={locked} />
    </div>
  )
})

interface ValueOfProps {
  row: PropertyRow
  layerId: string
  set: SetValue
  locked: boolean
}

function ValueOf({ row, layerId, set, locked }: ValueOfProps) {
  const { name, prop, paramKind, field, held, shownAt, fontProp } = row
  const { compId, run, getDoc } = useDesk()
  const fonts = useMemo(() => textFontEdits(run, getDoc), [run, getDoc])
  const common = { property: prop, name, set, locked }
  switch (paramKind) {
    case 'font':
      return <FontRow {...common} onPick={(font) => void fonts.pickFont(compId, [layerId], font)} />
    case 'weight':
      return (
        <WeightRow
          {...common}
          fontProp={fontProp}
          onPick={(weight) => void fonts.pickWeight(compId, [layerId], weight)}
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
