import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { linkPair } from '@/common/editing/ops/links'
import { clip, project, track } from '@/common/editing/testing'
import { createStore } from '@/common/store'
import { parentIdOf } from '@/common/timeline'
import type { MenuEntry, MenuItem } from '@/ui/shell/kit'
import type { Stage } from '../stage'
import { clipMenuEntries } from './clipMenu'
import { clipSwitches } from './HoverControls'

/** B is hidden, C stays unchosen; a is the sound of A. */
const film = () => {
  const pictures = ['A', 'B', 'C'].map((id, i) => clip(id, i * 4, 4, { type: 'video', disabled: id === 'B' }))
  const sounds = [clip('a', 0, 4, { type: 'audio' })]
  return project([track('t1', pictures, { isMainTrack: true }), track('a1', sounds, { type: 'audio' })], {
    linkedPairs: [linkPair('A', 'a')],
    selectedClipIds: ['A', 'a', 'B'],
  })
}

const entryOf = (editor: ReturnType<typeof createEditorHistory>, id: string, label: string) => {
  const tracks = () => editor.getState().tracks
  const entries = clipMenuEntries({
    stage: { editor, tracks, overlay: createStore(null) } as unknown as Stage,
    clip: tracks()
      .flatMap(({ clips }) => clips)
      .find((one) => one.id === id)!,
    track: tracks()[0]!,
    swatch: () => null,
  })
  const isMeant = (one: MenuEntry) => one && typeof one === 'object' && 'label' in one && one.label === label
  return entries.find(isMeant) as MenuItem
}

test.each([
  ['Hide Clip', 'A', ['A', 'B']],
  ['Hide Clip', 'C', ['B', 'C']],
  ['Show Clip', 'B', []],
  ['Lock', 'A', ['A', 'B']],
  ['Lock', 'C', ['C']],
  ['Extract Audio', 'B', ['B_audio']],
  ['Duplicate', 'A', 3],
  ['Duplicate', 'C', 1],
])('“%s” in the menu of %s means the chosen clips when it is one of them', (label, id, expected) => {
  const editor = createEditorHistory(film())
  const tracks = () => editor.getState().tracks
  const all = () => tracks().flatMap(({ clips }) => clips)
  const known = new Set(all().map((one) => one.id))
  entryOf(editor, id, label).onSelect!()
  const added = all().filter((one) => !known.has(one.id))
  if (typeof expected === 'number') return expect(added).toHaveLength(expected)
  const changed = all().filter((one) =>
    label === 'Lock' ? one.locked : label === 'Extract Audio' ? !known.has(one.id) : one.disabled,
  )
  expect(changed.map((one) => one.id)).toEqual(expected)
})

test.each(['A', 'music'])(
  'music that is chosen with pictures is locked with them by the menu of %s',
  (id) => {
    const before = film()
    const music = track('a2', [clip('music', 0, 12, { type: 'audio' })], { type: 'audio' })
    const selectedClipIds = ['A', 'a', 'B', 'music']
    const editor = createEditorHistory({ ...before, tracks: [...before.tracks, music], selectedClipIds })
    entryOf(editor, id, 'Lock').onSelect!()
    const locked = editor.getState().tracks.flatMap(({ clips }) => clips.filter((one) => one.locked))
    expect(locked.map((one) => one.id)).toEqual(expect.arrayContaining(['A', 'B', 'music']))
  },
)

test.each([
  ['A', ['A', 'B']],
  ['C', ['C']],
])('a switch on %s itself means the chosen clips, too, when it is one of them', (id, expected) => {
  const editor = createEditorHistory(film())
  const pictures = () => editor.getState().tracks[0]!.clips
  const stage = { editor, tracks: () => editor.getState().tracks } as unknown as Stage
  const clip = pictures().find((one) => one.id === id)!
  clipSwitches(stage, clip)
    .find(({ glyph }) => glyph === 'T')!
    .toggle()
  expect(pictures().flatMap((one) => (one.preserveTransparency ? one.id : []))).toEqual(expected)
})

test.each([
  ['Delete', 8],
  ['Ripple Delete', 0],
])('“%s” leaves the next clip at %s s while ripple edits are on, as its key does', (label, start) => {
  const editor = createEditorHistory({ ...film(), rippleMode: true })
  entryOf(editor, 'A', label).onSelect!()
  expect(editor.getState().tracks[0]!.clips).toMatchObject([{ id: 'C', start }])
})

test.each([
  // Only its sound would change.
  ['Replace Source...', 'A'],
  ['Sequence Layers', 'A'],
  // A picture and its own sound are no sequence.
  ['Sequence Layers', 'B'],
  ['Time Stretch...', 'A'],
  ['Wiggler', 'A'],
])('“%s” is off while clip %s is locked', (label, clipId) => {
  const editor = createEditorHistory(film())
  const isOff = () => entryOf(editor, 'A', label).disabled === true
  expect(isOff()).toBe(false)
  editor.dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props: { locked: true } } })
  expect(isOff()).toBe(true)
})

test('colours are copied and pasted where a clip has any: on titles nothing would happen', () => {
  const tracks = [track('t1', [clip('A', 0, 4, { type: 'video' }), clip('Titel', 4, 4, { type: 'text' })])]
  const editor = createEditorHistory(project(tracks))
  const isOff = (id: string, label: string) => entryOf(editor, id, label).disabled === true
  expect(['A', 'Titel'].map((id) => isOff(id, 'Farbkorrektur kopieren'))).toEqual([false, true])
  entryOf(editor, 'A', 'Farbkorrektur kopieren').onSelect!()
  expect(['A', 'Titel'].map((id) => isOff(id, 'Farbkorrektur einfügen'))).toEqual([false, true])
})

test.each([
  ['N1', ['in0', 'in1', 'N3']],
  ['N3', ['N1', 'N2', 'in2']],
])('all chosen compositions are dissolved by the menu of %s, as one step', (id, expected) => {
  const inner = (i: number) => track(`inner${i}`, [clip(`in${i}`, 0, 4, { type: 'video' })])
  const compositions = [0, 1, 2].map((i) => ({ id: `comp${i}`, name: `${i}`, tracks: [inner(i)] }))
  const clips = compositions.map((one, i) =>
    clip(`N${i + 1}`, i * 4, 4, { type: 'precomp', compositionId: one.id }),
  )
  const selectedClipIds = ['N1', 'N2']
  const editor = createEditorHistory(
    project([track('t1', clips, { isMainTrack: true })], { compositions, selectedClipIds } as never),
  )
  const steps = editor.historyStack.length
  entryOf(editor, id, 'Flatten Composition').onSelect!()
  expect(editor.getState().tracks.flatMap((one) => one.clips.map((two) => two.id))).toEqual(expected)
  expect(editor.historyStack).toHaveLength(steps + 1)
})

test.each([
  ['A', ['A', 'a', 'B']],
  ['C', ['C']],
])('a composition is made of %s, also where others are still chosen', (id, expected) => {
  const editor = createEditorHistory(film())
  entryOf(editor, id, 'Pre-compose').onSelect!()
  expect(editor.getState().selectedClipIds).toEqual(expected)
  expect(Boolean(entryOf(createEditorHistory(film()), id, 'Sequence Layers'))).toBe(expected.length > 1)
})

test('all chosen pictures follow the clip that is set as parent, which no sound can be', () => {
  const editor = createEditorHistory(film())
  const parents = entryOf(editor, 'A', 'Set Parent').items as MenuItem[]
  expect(parents.flatMap((one) => (one?.disabled ? one.label : []))).toEqual(['a'])
  parents.find((one) => one?.label === 'C')!.onSelect!()
  const following = editor
    .getState()
    .tracks.flatMap(({ clips }) => clips.filter((one) => parentIdOf(one) === 'C'))
  expect(following.map(({ id }) => id)).toEqual(['A', 'B'])
})

test('a film of thousands of clips offers as parents those that are seen with the clip, and all get a colour at once', () => {
  const pictures = Array.from({ length: 2000 }, (_, i) => clip(`P${i}`, i * 4, 4))
  const names = [clip('Name', 41, 5, { type: 'text' }), clip('Ende', 7000, 5, { type: 'text' })]
  const film = project(
    [track('names', names, { type: 'text' }), track('t1', pictures, { isMainTrack: true })],
    {
      selectedClipIds: pictures.map(({ id }) => id),
    },
  )
  const editor = createEditorHistory(film)
  const parents = entryOf(editor, 'Name', 'Set Parent').items as (MenuItem | null)[]
  expect(parents.flatMap((one) => one?.label ?? [])).toEqual(['P10', 'P11'])
  const alone = entryOf(editor, 'P3', 'Set Parent').items as MenuItem[]
  expect(alone.map(({ label }) => label)).toEqual(['Keine Clips zur selben Zeit'])
  const [red] = entryOf(editor, 'P0', 'Label-Farbe').items as MenuItem[]
  const start = performance.now()
  red!.onSelect!()
  expect(performance.now() - start).toBeLessThan(15_000)
  expect(editor.getState().tracks[1]!.clips.every(({ labelColor }) => labelColor === '#ef4444')).toBe(true)
})
