import type { ExpressionParams } from './types'

/** A parameter as a number. Only a missing one takes its default: an amplitude of 0 stands still. */
export function numberOf(params: ExpressionParams, name: string, fallback: number): number {
  const value = params[name]
  if (value === undefined || value === null || value === '') return fallback
  return Number.isFinite(Number(value)) ? Number(value) : fallback
}

export const fraction = (value: number) => value - Math.floor(value)
