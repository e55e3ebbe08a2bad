import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, layout, project, track } from '@/common/editing/testing'
import { registerBuiltInCommands, runCommand } from '@/ui/editor/commands'
import type { EditorContextValue } from '@/ui/editor/state'
import { keyOf } from '@/ui/settings'
import { fittingTools, hiddenTools } from './fitting'
import { nextTime } from './jumps'
import { moreMenuEntries } from './moreMenu'
import { TOOLS } from './tools'
import { sliderToZoom, zoomToSlider } from './zoom'

test.each([1300, 900, 500, 250, 40])('at %i px every tool is a button or once in the menu', (width) => {
  const shown = fittingTools(width)
  const hidden = hiddenTools(shown)
  const menu = moreMenuEntries({
    editor: { playhead: {} },
    facts: {},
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

test('jumps skip what lies at the playhead itself', () => {
  const times = [1, 4, 9]
  expect(nextTime(times, 4.00005, 1, 0.0001)).toBe(9)
  expect(nextTime(times, 4, -1, 0.01)).toBe(1)
  expect(nextTime(times, 9, 1, 0.01)).toBeNull()
})

test('the zoom slider covers the whole range evenly for the eye', () => {
  expect([0, 0.5, 1].map((position) => Number(sliderToZoom(position).toFixed(1)))).toEqual([0.4, 8.9, 200])
  expect(zoomToSlider(sliderToZoom(0.3))).toBeCloseTo(0.3)
})

registerBuiltInCommands()

test.each(TOOLS.flatMap(({ command, key, run }) => (command ? [{ command, key, run }] : [])))(
  '$key does what the key in its tooltip does',
  ({ command, key, run }) => {
    expect(keyOf(command)).not.toBe('')
    const keyframes = { opacity: [0.5, 3].map((time) => ({ time, value: 50 })) }
    const film = project([track('v1', [clip('A', 0, 4, { keyframes }), clip('B', 4, 4)]), track('v2', [])], {
      // With a clip selected the key marks that clip.
      ...(key !== 'marker' && { selectedClipId: 'A', selectedClipIds: ['A'] }),
      clipboard: [{ clip: clip('C', 0, 1), trackId: 'v2' }] as never,
      markers: [1, 6].map((time) => ({ id: `${time}`, time, label: '' })),
    })
    const outcome = (act: (editor: EditorContextValue) => void) => {
      const history = createEditorHistory(film)
      const asked: unknown[] = []
      const ask = (what: unknown) => () => asked.push(what)
      const playhead = { getTime: () => 2, getEditTime: () => 2, seek: (time: number) => asked.push(time) }
      act({ ...history, playhead, undo: ask('undo'), redo: ask('redo') } as never)
      const state = history.getState()
      const { toolMode, clipboard, markers, snapping, seekRequest } = state
      if (seekRequest) asked.push(seekRequest.time)
      const clips = state.tracks.map(({ id }) => layout(state, id).replace(/clip_\w+/g, 'new'))
      const curves = state.tracks[0]!.clips.map((one) => one.keyframes)
      return { clips, curves, toolMode, clipboard, marks: markers.map(({ time }) => time), snapping, asked }
    }
    const byKey = outcome((editor) => runCommand(command, { ...editor, ui: editor }, { time: 2 }))
    expect(byKey).toEqual(outcome(run))
  },
)
