/*
 * Runs tellInGerman on a film of two pictures with a scripted answer, and checks which
 * translations end up in the run and whether a warning is told.
 */
import { expect, test, vi } from 'vitest'
import { scriptedTransport } from '@/common/models/testing'
import type { StepControl } from '@/making/runs'
import { storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps } from '../deps'
import { createManifest } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { tellInGerman } from './inGerman'

// The two texts are sent under the keys 1 and 2. An answer without 2 keeps one translation and
// warns once; an empty one keeps nothing, so inGerman is never set.
test.each([
  ['{"1": "Vera backt.", "2": "Toni lacht."}', ['Vera backt.', 'Toni lacht.'], 0],
  ['{"1": "Vera backt."}', ['Vera backt.'], 1],
  ['{}', undefined, 1],
])(
  'pictures are told in German before a release, and it is said where they are not: %s',
  async (answer, told, warned) => {
    const scenes = [{ narration: [], shots: [{ action: 'Vera bakes.' }, { action: 'Toni laughs.' }] }]
    const { storyboard } = storyboardFromModel({ title: 'Brot', entities: [], scenes })
    let state: AutoVideoManifest = {
      ...createManifest({ runId: 'r', brief: DEFAULT_AUTO_BRIEF }),
      storyboard,
    }
    const ctl = {
      signal: new AbortController().signal,
      throwIfStopped() {},
      state: () => state,
      // Merges plain objects only: an updater function passed to this keep would be spread into
      // nothing.
      keep: async (more: object) => void (state = { ...state, ...more }),
    }
    const tell = vi.fn()
    const deps = { tell, qwen: scriptedTransport(() => answer).transport }
    await tellInGerman(deps as unknown as AutoDeps, ctl as unknown as StepControl<AutoVideoManifest>)
    expect(state.inGerman && Object.values(state.inGerman)).toEqual(told)
    expect(tell).toHaveBeenCalledTimes(warned)
  },
)
