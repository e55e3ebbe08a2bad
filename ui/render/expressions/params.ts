import { numberIn } from '@/common/basics'
import type { ExpressionParams } from './types'

/** A parameter as a number. Only a missing one takes its default: an amplitude of 0 stands still. */
export const numberOf = (params: ExpressionParams, name: string, fallback: number): number =>
  numberIn(params[name]) ?? fallback
