import type { GraphicEditor } from '../../editing'
import { FontRow, WeightRow } from '../fonts/FontRows'
import { textFontEdits } from '../fonts/fontEdits'
import { GradientStopsField } from '../gradient/GradientStopsField'
import type { KeyedValue } from '../keys/StopwatchButton'
import type { PropertyRow } from '../rows'
import { ChoiceValueEditor } from './ChoiceValueEditor'
import { DashPatternField } from './DashPatternField'
import { PropertyValueEditor } from './PropertyValueEditor'
import { SourceTextEditor } from './SourceTextEditor'
import { setOnTargets } from './setOnTargets'
import type { SetValue } from './types'

interface RowValueProps extends Omit<KeyedValue, 'property'> {
  row: PropertyRow
  getDoc: GraphicEditor['getDoc']
}

/** The editor that fits the value of a row; it changes all places that are meant. */
export function RowValue({ row, places, compId, run, getDoc, disabled: locked = false }: RowValueProps) {
  const { name, prop, paramKind, field, held, shownAt, fontProp } = row
  const fonts = textFontEdits(run, getDoc)
  const layerIds = () => places().map(({ layerId }) => layerId)
  const set: SetValue = (...change) => setOnTargets(compId, places(), run, getDoc)(...change)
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
    case 'point':
      return <ChoiceValueEditor {...common} row={row} />
    default:
      return <PropertyValueEditor {...common} {...{ field, held, shownAt }} />
  }
}
