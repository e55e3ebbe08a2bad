/*
 * Runs two checks on each timeline, whose name fills the title and is the argument.
 */
import { test } from 'vitest'
import { comesBack, isSameInside } from './checks'
import { TIMELINES } from './timelines'

test.each(Object.keys(TIMELINES))('%s: doing the opposite brings the film back', comesBack)
test.each(Object.keys(TIMELINES))('%s: each edit does the same in a nested composition', isSameInside)
