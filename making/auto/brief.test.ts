/*
 * Hands the loader absent, broken and outdated stored text and checks that just the unusable
 * fields fall back to their defaults.
 */
import { expect, test } from 'vitest'
import { DEFAULT_AUTO_BRIEF, loadAutoBrief } from './brief'

test.each<[string, string | null, object]>([
  ['nothing', null, {}],
  ['a number', '7', {}],
  ['no JSON', '{"styleId', {}],
  ['an engine without a key', '{"engineId":"gen4.5","targetSeconds":20}', { targetSeconds: 20 }],
  ['a style that is gone', '{"styleId":"weg","language":"fr"}', { language: 'fr' }],
  ['a local engine', '{"engineId":"wan-2.2-s2v-local"}', { engineId: 'wan-2.2-s2v-local' }],
])('%s in the storage leaves a brief that a run can use', (_, stored, different) => {
  // The whole brief is compared, so a stray extra field fails too.
  expect(loadAutoBrief({ getItem: () => stored })).toEqual({ ...DEFAULT_AUTO_BRIEF, ...different })
})
