import { expect, test, vi } from 'vitest'
import { editorInitialState, editorReducer } from '@/common/editing'
import { loadProjectPayload } from '@/common/project'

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
  for (const wanted of [true, false]) {
    editorSettings.set(setting, wanted)
    const payload = { ...loadProjectPayload({}), ...wishedForNewProjects() }
    expect(editorReducer(editorInitialState, { type: 'LOAD_PROJECT', payload })[field]).toBe(wanted)
  }
})
