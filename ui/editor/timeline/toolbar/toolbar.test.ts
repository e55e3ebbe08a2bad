import { expect, test } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { EditorState } from '@/common/project'
import { registerBuiltInCommands } from '@/ui/editor/commands'
import { factsOf } from './facts'
import { fittingTools, hiddenTools } from './fitting'
import { moreMenuEntries } from './moreMenu'
import { TOOLS } from './tools'
import { sliderToZoom, zoomToSlider } from './zoom'

registerBuiltInCommands()

test.each([1300, 900, 500, 250, 40])('at %i px every tool is a button or once in the menu', (width) => {
  const shown = fittingTools(width)
  const hidden = hiddenTools(shown)
  const menu = moreMenuEntries({
    editor: { playhead: {}, getState: () => project([]) },
    facts: { off: '' },
    hidden,
    hiddenView: [],
    hidesTransport: true,
    visibleWidth: () => width,
  } as never).map((entry) => (entry && typeof entry === 'object' && 'label' in entry ? entry.label : ''))
  for (const { key, entry, title } of TOOLS) {
    if (!hidden.includes(key) || key === 'split' || key === 'delete') continue
    const names = menu.filter((label) => label.replace(/ \(.*\)$/, '') === (entry ?? title))
    expect(names, key).toHaveLength(1)
  }
  expect(shown.has('more')).toBe(true)
})

test('in a narrow window the menu says the rate of a cinema camera as the toolbar does', () => {
  const menu = moreMenuEntries({
    editor: { playhead: {}, getState: () => project([]) },
    facts: factsOf(project([], { fps: 24000 / 1001 })),
    hidden: [],
    hiddenView: ['fpsBadge'],
  } as never)
  expect(menu).toContainEqual(expect.objectContaining({ label: 'Project FPS', hint: '23.98' }))
})

test('the zoom slider covers the whole range evenly for the eye', () => {
  expect([0, 0.5, 1].map((position) => Number(sliderToZoom(position).toFixed(2)))).toEqual([0.02, 2, 200])
  expect(zoomToSlider(sliderToZoom(0.3))).toBeCloseTo(0.3)
})

test('only tools that have something to do can be pressed, the keyframe or gap that was chosen included', () => {
  const film = project([track('v1', [clip('A', 0, 4)])])
  const offWith = (more: Partial<EditorState>) => factsOf({ ...film, ...more }).off.split(' ')
  expect(offWith({})).toEqual(expect.arrayContaining(['delete', 'copy', 'paste', 'markerNext', 'kfNext']))
  expect(offWith({ selectedGap: { trackId: 'v1', start: 4, end: 5 } as never })).not.toContain('delete')
})
