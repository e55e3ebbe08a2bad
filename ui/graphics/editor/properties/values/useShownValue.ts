import { type GraphicLeaf, type GraphicValue, samplePropertyAt, valuesEqual } from '@/common/graphics'
import { useGraphicView } from '../../view'

/** The value at the playhead; renders again only when that changes. */
export const useShownValue = (property: GraphicLeaf, held = false, shownAt?: (t: number) => GraphicValue) =>
  useGraphicView(
    ({ time }) => (shownAt ? shownAt(time) : samplePropertyAt(property, time, held)),
    valuesEqual,
  )
