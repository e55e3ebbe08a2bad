/*
 * Checks how editor settings reach a new project: the wished values are laid over an empty
 * project's payload, and the real reducer loads the result. The assertions look at the loaded
 * state, so the settings, the mapping and LOAD_PROJECT are tested together.
 */
import { expect, test, vi } from 'vitest'
import { editorInitialState, editorReducer } from '@/common/editing'
import { effectiveGuideAreas, loadProjectPayload, type SafeArea } from '@/common/project'

// The stub must stand before the dynamic imports below; static imports would be evaluated before
// this line runs.
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
const { editorSettings } = await import('@/ui/settings')
const { wishedForNewProjects } = await import('./wishes')

test.each([
  ['timeline.snapToClips', 'snapping'],
  ['playback.loopPlayback', 'loopPlayback'],
  ['playback.audioScrubbing', 'audioScrubEnabled'],
  ['preview.showSafeZones', 'showSafeMargins'],
  ['preview.showGrid', 'gridVisible'],
] as const)('a new project begins with the setting %s', (setting, field) => {
  // Both values are tried, so a field that merely happens to match its default cannot pass.
  for (const wanted of [true, false]) {
    editorSettings.set(setting, wanted)
    const payload = { ...loadProjectPayload({}), ...wishedForNewProjects() }
    expect(editorReducer(editorInitialState, { type: 'LOAD_PROJECT', payload })[field]).toBe(wanted)
  }
})

test('safe areas that new projects show are switched one by one', () => {
  editorSettings.set('preview.showSafeZones', true)
  const payload = { ...loadProjectPayload({}), ...wishedForNewProjects() }
  const opened = editorReducer(editorInitialState, { type: 'LOAD_PROJECT', payload })
  const press = (state: typeof opened, payload: SafeArea) =>
    editorReducer(state, { type: 'TOGGLE_SAFE_AREA', payload })
  // Safe zones begin with action and title areas on; the two presses turn titleSafe off and
  // ruleOfThirds on, and actionSafe stays.
  const shown = effectiveGuideAreas(press(press(opened, 'titleSafe'), 'ruleOfThirds'))
  expect(shown).toEqual({ actionSafe: true, titleSafe: false, ruleOfThirds: true, centerCross: false })
})
