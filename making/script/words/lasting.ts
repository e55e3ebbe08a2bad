import type { Entity } from '../records'
import { letterWords } from './motion'

const COUNTS = new Set('the a an of one two three four five six both all some his her its their'.split(' '))
const thingsIn = (change: string) =>
  letterWords(change).flatMap((word) => (COUNTS.has(word) ? [] : word.replace(/s$/, '')))

/** What is told of a place when the film begins. */
export const changesAtFirst = ({ atFirst, leftAs }: Pick<Entity, 'atFirst' | 'leftAs'> = {}): string[] =>
  (atFirst || leftAs)?.split('; ') ?? []

/** What is still told of a place after more has changed, here or elsewhere: of each thing only what was said last. */
export const stillTrueAfter = (before: readonly string[], made: readonly string[]): string[] =>
  before.filter((earlier) => !made.some((change) => thingsIn(earlier).includes(thingsIn(change)[0] ?? '')))

/** What has changed so far, with more of it. */
export const lastingChanges = (before: readonly string[], made: readonly string[]): string[] =>
  made.reduce<string[]>((lasting, change) => [...stillTrueAfter(lasting, [change]), change], [...before])
