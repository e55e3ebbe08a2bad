import type { GraphicLeaf, GraphicValue } from '@/common/graphics'

/** Which part of a list has changed, for several layers that keep their other parts. */
interface DimensionChange {
  dim: number
  dimValue: number
}

export type SetValue = (value: GraphicValue, coalesceKey: string, change?: DimensionChange) => void

export interface EditorProps {
  property: GraphicLeaf
  name: string
  set: SetValue
  locked: boolean
}
