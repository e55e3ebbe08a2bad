/*
 * Reads the property group of a text selector into a typed record for one moment. The 'kind' leaf
 * picks the shape of the record, and small readers fetch each setting and replace what is missing
 * or does not fit. The result carries no trace of keys, so it has to be read again for another
 * time. Ranges are not enforced: a start behind the end or an amount of 250 goes through
 * unchanged.
 */
import { movingValueAt } from '../keys/speed'
import { finiteOr } from '../model/checks'
import { findLeafProperty } from '../model/tree'
import type { GraphicGroup } from '../model/types'

export type SelectorKind = 'range' | 'wiggly'

export const TEXT_SELECTOR_KIND_LABELS: Readonly<Record<SelectorKind, string>> = {
  range: 'Bereichsauswahl',
  wiggly: 'Zufallsauswahl',
}

/**
 * The first entry of each of these lists is the fallback for a missing or unknown value, so their
 * order matters.
 */
const SELECTOR_UNITS = ['characters', 'charactersExSpaces', 'words', 'lines'] as const
const SELECTOR_MODES = ['add', 'subtract', 'intersect', 'min', 'max', 'difference'] as const
const SELECTOR_SHAPES = ['square', 'rampUp', 'rampDown', 'triangle', 'round', 'smooth'] as const

interface SelectorBase {
  basedOn: (typeof SELECTOR_UNITS)[number]
  mode: (typeof SELECTOR_MODES)[number]
  seed: number
}

/** Takes a part of the text, from a start to an end. */
export interface RangeSelector extends SelectorBase {
  kind: 'range'
  start: number
  end: number
  offset: number
  /**
   * Tells how start, end and offset are to be understood.
   */
  units: 'percent' | 'index'
  amount: number
  shape: (typeof SELECTOR_SHAPES)[number]
  easeHigh: number
  easeLow: number
  randomize: boolean
}

/** Takes each part of the text more or less, and changes that with time. */
export interface WigglySelector extends SelectorBase {
  kind: 'wiggly'
  maxAmount: number
  minAmount: number
  wigglesPerSecond: number
  correlation: number
  temporalPhase: number
  spatialPhase: number
  lockDimensions: boolean
}

export type TextSelector = RangeSelector | WigglySelector

export function textSelectorAt(group: GraphicGroup, t: number): TextSelector | null {
  // Gives undefined for a missing leaf, which the readers below turn into their fallbacks.
  const read = (name: string) => {
    const leaf = findLeafProperty(group, name)
    return leaf ? movingValueAt(leaf, t) : undefined
  }
  const number = (name: string, fallback: number) => finiteOr(read(name), fallback)
  // Returns the entry from the list and not the value read, which gives the narrow type without a
  // cast.
  const choice = <Choice extends string>(name: string, choices: readonly Choice[]) => {
    const value = read(name)
    return choices.find((known) => known === value) ?? choices[0]!
  }
  // A function, so that nothing shared is read for an unknown kind. Seeds are made whole: 2.6
  // becomes 3.
  const base = (): SelectorBase => ({
    basedOn: choice('basedOn', SELECTOR_UNITS),
    mode: choice('mode', SELECTOR_MODES),
    seed: Math.round(number('seed', 0)),
  })
  switch (read('kind')) {
    case 'range':
      return {
        kind: 'range',
        ...base(),
        start: number('start', 0),
        end: number('end', 100),
        offset: number('offset', 0),
        units: read('units') === 'index' ? 'index' : 'percent',
        amount: number('amount', 100),
        shape: choice('shape', SELECTOR_SHAPES),
        easeHigh: number('easeHigh', 0),
        easeLow: number('easeLow', 0),
        randomize: read('randomize') === 1,
      }
    case 'wiggly':
      return {
        kind: 'wiggly',
        ...base(),
        maxAmount: number('maxAmount', 100),
        minAmount: number('minAmount', -100),
        wigglesPerSecond: number('wigglesPerSecond', 2),
        correlation: number('correlation', 50),
        temporalPhase: number('temporalPhase', 0),
        spatialPhase: number('spatialPhase', 0),
        lockDimensions: read('lockDimensions') === 1,
      }
    default:
      // textAnimatorsAt leaves such a selector out and keeps the rest of the animator.
      return null
  }
}
