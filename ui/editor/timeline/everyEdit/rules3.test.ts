/*
 * Runs keepsRules on every third timeline, starting with the third.
 */
import { test } from 'vitest'
import { keepsRules } from './checks'
import { TIMELINES } from './timelines'

test.each(Object.keys(TIMELINES).filter((_, i) => i % 3 === 2))('%s: each edit keeps the rules', keepsRules)
