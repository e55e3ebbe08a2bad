/*
 * Stacks the given rows in their order, keyed by path, and hands the same layers to each.
 */
import type { GraphicLayer } from '@/common/graphics'
import { MultiLayerParamRow } from '../shared/MultiLayerParamRow'
import type { ParamRow } from '../shared/paramRow'

export const Lines = ({ lines, layers }: { lines: readonly ParamRow[]; layers: readonly GraphicLayer[] }) => (
  <div>
    {lines.map((row) => (
      <MultiLayerParamRow key={row.path} row={row} layers={layers} />
    ))}
  </div>
)
