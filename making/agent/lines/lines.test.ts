/*
 * Checks the German lines that tell people what a list of editor actions will change. Some tests
 * run a tool call on a shadow of an opened project and then describe the actions the shadow has
 * collected; the others write the actions by hand and give them straight to describeChanges. That
 * function takes the actions and the state before them, and in a few tests also the state after
 * them, which supplies what the earlier state does not know. Many expected words rest on the ids,
 * titles and times in film(), so a change to that fixture moves expectations far from it.
 */
import { expect, test } from 'vitest'
import { createShadow, type EditorAction, editorReducer, propertyActions } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { Desk } from '@/common/graphics/testing'
import { clipTypesWhere, KIND_PROPERTIES, type Marker, type PropertyRow } from '@/common/project'
import { describeChanges } from '../changeLines'
import { buildPlan } from '../plan'
import { localCheck, openProject } from '../testing'
import { executeToolCall } from '../tools/execute'
import type { ToolInput } from '../types'

/**
 * The source range starts at 0 and is as long as the clip, so source time and clip time agree
 * unless `more` says otherwise. `more` is spread last and therefore wins, which is how „Meer“ gets
 * an inPoint of 4.
 */
const titled = (id: string, start: number, duration: number, title: string, more: object = {}) =>
  clip(id, start, duration, { title, mediaId: 'm', inPoint: 0, outPoint: duration, ...more })
/**
 * Builds a new project on each call, so no test sees another's changes. The times are chosen to
 * meet: „Strand“ fills 0 to 4 s and „Meer“ 4 to 10 s without a gap, and the caption u1 at 5 to 7 s
 * lies within „Meer“, which is why deleting that clip also counts one caption. The clip marker at
 * 1 s is told as 5 s, since its clip starts at 4.
 */
const film = () =>
  project(
    [
      { ...track('tx', [titled('t', 1, 3, 'Sommer', { type: 'text', text: 'Sommer' })]), type: 'text' },
      { ...track('u', [titled('u1', 5, 2, 'Ahoi', { type: 'text', isCaption: true })]), type: 'text' },
      {
        ...track('t1', [
          titled('a', 0, 4, 'Strand'),
          titled('b', 4, 6, 'Meer', {
            inPoint: 4,
            outPoint: 10,
            markers: [{ id: 'c', time: 1 }],
            effectInstances: [
              { instanceId: 'e', effectId: 'gaussianBlur', name: 'Weichzeichner', params: {} },
            ],
          }),
        ]),
        name: 'Bilder',
      },
      { ...track('a1', [titled('s', 0, 10, 'Lied', { type: 'audio' })]), name: 'Musik', type: 'audio' },
    ],
    {
      media: [{ id: 'm', name: 'Meer.mp4', type: 'video', url: 'x', duration: 20 }],
      markers: [{ id: 'k', time: 5, label: 'Torte' }] as Marker[],
    },
  )

// Each row holds a tool name, its input and the complete list of lines expected. Times in the
// words are mostly those of the film: a scale move that starts 1 s into „Meer“ and lasts 2 s reads
// 5 s to 7 s, because the clip starts at 4. An effect keyframe is the exception and keeps the
// clip's own time, „nach 1,5 s“. Moving „Strand“ to 30 gives 6 s, as „Meer“ closes up to 0 and is
// 6 s long.
test.each<[string, ToolInput, string[]]>([
  ['update_clip_prop', { clipId: 'a', property: 'volume', value: 40 }, ['Lautstärke von „Strand“: 40 %']],
  [
    'update_clip_prop',
    { clipId: 't', property: 'fontSize', value: 82 },
    ['Schriftgröße von „Sommer“: 82 px'],
  ],
  ['update_clip_prop', { clipId: 't', property: 'text', value: 'Herbst' }, ['Text von „Sommer“: „Herbst“']],
  [
    'update_clip_prop',
    { clipId: 't', property: 'shadowColor', value: 'rot' },
    ['Schattenfarbe von „Sommer“: #ff0000'],
  ],
  ['update_clip_prop', { clipId: 't', property: 'shadow', value: true }, ['Schatten von „Sommer“: ja']],
  ['update_clip_prop', { clipId: 't', property: 'glow', value: true }, ['Leuchten von „Sommer“: ja']],
  [
    'update_clip_prop',
    { clipId: 't', property: 'glowColor', value: 'rot' },
    ['Leuchtfarbe von „Sommer“: #ff0000'],
  ],
  [
    'update_clip_prop',
    { clipId: 't', property: 'italic', value: true },
    ['Schriftstil von „Sommer“: Kursiv'],
  ],
  [
    'update_clip_prop',
    { clipId: 't', property: 'background', value: 'rot' },
    ['Hintergrundfarbe von „Sommer“: #ff0000'],
  ],
  [
    'update_clip_prop',
    { clipId: 't', property: 'background', value: 'schwarz' },
    ['Hintergrundfarbe von „Sommer“: #000000'],
  ],
  [
    'update_clip_prop',
    { clipId: 'b', property: 'blurredBackground', value: true },
    ['Unscharfer Hintergrund von „Meer“: ja'],
  ],
  [
    'trim_clip',
    { clipId: 'b', newStart: 5.2, newDuration: 4.8, newInPoint: 5.2, newOutPoint: 10 },
    ['„Meer“ vorne zuschneiden: dann 4,8 s lang'],
  ],
  ['delete_clip', { clipId: 'b' }, ['„Meer“ löschen (löscht auch 1 Untertitel)']],
  ['set_canvas', { width: 1080, height: 1920 }, ['Bildformat: Hochformat, 1080 × 1920']],
  ['set_color', { clipId: 'b', temperature: 20 }, ['Farben von „Meer“: Temperatur 20']],
  ['apply_lut', { clipId: 'b', lut: 'warm', intensity: 55 }, ['LUT „warm“ auf „Meer“: 55 %']],
  [
    'set_transition',
    { clipId: 'b', direction: 'in', kind: 'dip-black', duration: 0.7 },
    ['Übergang „Schwarzblende“ (0,7 s) am Anfang von „Meer“'],
  ],
  [
    'apply_effect',
    { clipId: 'a', effect_id: 'gaussianBlur' },
    ['Effekt „Gaußscher Weichzeichner“ auf „Strand“'],
  ],
  [
    'apply_effect',
    { clipId: 'a', effect_id: 'gaussianBlur', params: { radius: 40 } },
    ['Effekt „Gaußscher Weichzeichner“ auf „Strand“: Radius 40'],
  ],
  // Where its middle lies is no setting.
  [
    'apply_effect',
    { clipId: 'a', effect_id: 'zoom-blur', params: { amount: 40 } },
    ['Effekt „Zoom-Unschärfe“ auf „Strand“: Stärke 40'],
  ],
  // As the inspector calls it.
  ['set_audio_role', { clip_id: 's', role: 'ambience' }, ['Clip-Typ von „Lied“: Atmo']],
  [
    'insert_from_source',
    { media_id: 'm', in_time: 1, out_time: 3, mode: 'insert' },
    ['„Meer.mp4“ (1 s bis 3 s) bei 0 s einfügen'],
  ],
  ['extract_range', { in_time: 2, out_time: 3.5 }, ['2 s bis 3,5 s herausschneiden']],
  [
    'update_clip_prop',
    { clipId: 'a', property: 'fitMode', value: 'cover' },
    ['Bild im Rahmen von „Strand“: Ausfüllen'],
  ],
  ['text_preset', { clipId: 't', in: 'Einblenden' }, ['Animation von „Sommer“: am Anfang „Einblenden“']],
  [
    'animate_text',
    { clipId: 't', count: { from: 0, to: 3 } },
    ['Wechselnder Text von „Sommer“: „0“ bis „3“'],
  ],
  [
    'manage_bin',
    { action: 'create', name: 'Interviews', media_ids: ['m'] },
    ['Neuer Ordner „Interviews“', '„Meer.mp4“ in den Ordner „Interviews“ verschieben'],
  ],
  ['set_playhead', { time: 5 }, ['Abspielkopf auf 5 s setzen']],
  [
    'keyframe_effect',
    { clip_id: 'b', instance_id: 'e', param: 'radius', time: 1.5, value: 30 },
    ['Effekt „Weichzeichner“ auf „Meer“: Radius 30, nach 1,5 s'],
  ],
  ['remove_effect', { clip_id: 'b', instance_id: 'e' }, ['Effekt „Weichzeichner“ auf „Meer“ entfernen']],
  [
    'update_effect',
    { clip_id: 'b', instance_id: 'e', enabled: false },
    ['Effekt „Weichzeichner“ auf „Meer“ ausschalten'],
  ],
  [
    'update_clip_prop',
    { clipId: 'b', property: 'scale', value: { from: 100, to: 130, start: 1, duration: 2 } },
    ['Bewegung von „Meer“: Skalierung 100 % → 130 %, 5 s bis 7 s'],
  ],
  ['update_clip_prop', { clipId: 's', property: 'pan', value: -100 }, ['Balance von „Lied“: -100 %']],
  ['set_loudness_target', { true_peak: -2 }, ['Spitzen des Films: höchstens -2 dB']],
  [
    'extract_range',
    { in_time: 2, out_time: 3, keep_track_ids: ['Musik', 'tx', 'u'] },
    ['2 s bis 3 s herausschneiden: Spur „Bilder“'],
  ],
  // The row has no gaps.
  ['move_clip', { clipId: 'a', start: 30 }, ['„Strand“ nach 6 s verschieben']],
  ['remove_marker', { marker_id: 'k' }, ['Marker löschen: „Torte“ bei 5 s']],
  ['remove_marker', { marker_id: 'clip:b:c' }, ['Clip-Marker löschen [Meer]: bei 5 s']],
  ['update_marker', { marker_id: 'k', time: 7 }, ['Marker auf 7 s verschieben: „Torte“ bei 5 s']],
  ['update_marker', { marker_id: 'k', name: 'Kuss' }, ['Marker umbenennen in „Kuss“: „Torte“ bei 5 s']],
  [
    'update_marker',
    { marker_id: 'k', time: 7, name: 'Kuss' },
    ['Marker auf 7 s verschieben und umbenennen in „Kuss“: „Torte“ bei 5 s'],
  ],
])('a plan with %s %j says it in plain words', async (name, input, lines) => {
  // A fresh film for each row, opened as a project. The tool works on a shadow of it, so
  // open.state() can still serve below as the state from before the call.
  const { project: open } = openProject(film())
  const shadow = createShadow(open)
  const { result } = await executeToolCall({ id: 'x', name, input }, { project: shadow, check: localCheck })
  // Checked before the words, so that a refused tool call fails here with its own result and not
  // later as a puzzling difference between lines.
  expect(result).toMatchObject({ ok: true })
  // The plan needs both sides: the state of the opened project as its base, and the actions that
  // the tool left in the shadow. The order of the steps counts too, since the labels are compared
  // as one list.
  const plan = await buildPlan({ baseState: open.state(), actions: shadow.actions })
  expect(plan!.steps.map(({ label }) => label)).toEqual(lines)
})

/**
 * Crosses each clip type with the properties its kind can have, read from the project's own table,
 * so a property added there gets a test case without a change here. Rows of the kind 'record' are
 * left out, because the test below has no single plain value to set for them.
 */
const settable = clipTypesWhere(() => true).flatMap((type) =>
  Object.entries<PropertyRow>(KIND_PROPERTIES[type]).flatMap(([name, row]) =>
    row.kind === 'record' ? [] : [[type, name, row] as const],
  ),
)
test.each(settable)('whoever accepts a plan reads no name of the code: %s, %s', (type, name, row) => {
  const subject = clip('c', 0, 4, { type, title: 'Sommer' })
  const state = project([track('t1', [subject])])
  // Picks a value that fits the row: the last key of its choices, 7 for a number, and true for
  // whatever kind is left. Taking the last choice makes it likelier that the value differs from
  // the default.
  const value = row.kind === 'choice' ? Object.keys(row.choices).at(-1) : row.kind === 'number' ? 7 : true
  const lines = describeChanges(propertyActions(state, subject, name, value), state)
  expect(lines[0]).toMatch(/ von „Sommer“/)
  // Guards against a property without a proper label, where the raw name would show through in the
  // line. The comparison heeds capitals, so „Deckkraft“ passes for opacity. For the property text
  // it looks for 'props' instead.
  expect(lines.join()).not.toContain(name === 'text' ? 'props' : name)
})

test('a new format says it once, not by each clip that keeps its place in it', () => {
  // The `others` beside the first clip mark a change that follows from the film's new format; a
  // payload that carries them gets an empty line, whatever its props say.
  const places = { clipId: 'a', props: { posX: 20 }, others: [{ clipId: 'b', props: { posX: 30 } }] }
  // Eight actions, of which only the frame rate and the size may speak. Moved clips, keyframes,
  // guides, the background blur and the locking of a track around the change must all stay silent,
  // or accepting a new format would read like a long list of unrelated edits.
  const changes: EditorAction[] = [
    { type: 'SET_CANVAS_SETTINGS', payload: { fps: 29.97 } },
    { type: 'SET_CANVAS_SETTINGS', payload: { width: 1080, height: 1920 } },
    { type: 'UPDATE_TRACK', payload: { trackId: 't1', updates: { locked: false } } },
    { type: 'UPDATE_CLIP_PROPS', payload: places },
    { type: 'SET_KEYFRAMES', payload: { clipId: 'a', property: 'posX' } },
    { type: 'SET_GUIDES', payload: [] },
    { type: 'SET_CANVAS_SETTINGS', payload: { backgroundBlur: 40 } },
    { type: 'UPDATE_TRACK', payload: { trackId: 't1', updates: { locked: true } } },
  ]
  const lines = ['Bildrate: 29,97 fps', 'Bildformat: Hochformat, 1080 × 1920']
  expect(describeChanges(changes, film())).toEqual(lines)
})

test('a new medium is told by the clip that plays it, and by itself where none does', () => {
  // Plays the medium n through its mediaId, while nothing plays o. That is the whole difference
  // between the two imports below.
  const added = clip('new', 20, 4, { title: 'Boot', mediaId: 'n' })
  const changes: EditorAction[] = [
    { type: 'ADD_MEDIA', payload: { id: 'n', name: 'Boot.mp4', type: 'video' } },
    { type: 'ADD_MEDIA', payload: { id: 'o', name: 'Hafen.mp4', type: 'video' } },
    { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 't1', clip: added } },
  ]
  // The state after the changes is made by running the same actions through the reducer. Only
  // „Hafen.mp4“ keeps a line for its import; „Boot.mp4“ is covered by the line of the clip that
  // shows it, and both lines keep the order of their actions.
  expect(describeChanges(changes, film(), changes.reduce(editorReducer, film()))).toEqual([
    'Medium „Hafen.mp4“ importieren',
    '„Boot“ auf Spur „Bilder“ einfügen: ab 20 s, 4 s lang',
  ])
})

test('removed clips are named, and many are counted', () => {
  const remove = (...clipIds: string[]) => [{ type: 'DELETE_SELECTED_CLIPS' as const, payload: { clipIds } }]
  expect(describeChanges(remove('a', 'b'), film())).toEqual(['„Strand“, „Meer“ löschen'])
  // Four different names are past the limit of three, so the line turns from names to a number.
  expect(describeChanges(remove('a', 'b', 's', 't'), film())).toEqual(['4 Clips löschen'])
  // Two clips of one title and the same span on two tracks, like a picture and its sound. Deleting
  // both must name „Interview“ once, without a count.
  const filmed = ['v', 'a'].map((id) => track(id, [titled(id, 0, 5, 'Interview')]))
  expect(describeChanges(remove('v', 'a'), project(filmed))).toEqual(['„Interview“ löschen'])
  const linked = { type: 'LINK_CLIPS', payload: { clipId1: 'a', clipId2: 's' } } as const
  expect(describeChanges([linked], film())).toEqual(['Clips verknüpfen: „Strand“, „Lied“'])
})

test('a changed text is told with the words of before', () => {
  const before = film()
  const actions = [
    { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 't', props: { text: 'Herbst' } } } as const,
  ]
  // The action puts in „Herbst“, yet the clip is still called „Sommer“: people must recognise it
  // by the name they see before they accept.
  expect(describeChanges(actions, before)).toEqual(['Text von „Sommer“: „Herbst“'])
})

test('what a run sets of a clip at once is one line', () => {
  // Three properties in one action, told in one line. The words put the position before the scale
  // although the props come the other way round, so the order is not that of the payload, and
  // fitContain is not mentioned at all.
  const props = { scale: 140, posX: 480, fitContain: true }
  const placed = { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'b', props } } as const
  expect(describeChanges([placed], film())).toEqual([
    'Einstellungen von „Meer“: Position X 480 px, Skalierung 140 %',
  ])
  // Both props belong to ducking. On its own isDuckable would be silent, so this also holds the
  // order of checks in which duckAmount comes first.
  const low = { clipId: 's', props: { isDuckable: true, duckAmount: 90 } }
  expect(describeChanges([{ type: 'UPDATE_CLIP_PROPS', payload: low }], film())).toEqual([
    '„Lied“ wird leiser, solange jemand spricht',
  ])
})

test('another look of all captions is one line', () => {
  const restyled = ['a', 'b', 's'].map((clipId) => ({
    type: 'UPDATE_CAPTION' as const,
    payload: { clipId, caption: { style: { size: 40 } } },
  }))
  // These captions carry captionData, while the ones further down are marked by isCaption. Both
  // kinds have to be recognised as captions.
  const old = ['a', 'b', 's'].map((id, at) => clip(id, at, 1, { type: 'text', captionData: { text: id } }))
  expect(describeChanges(restyled, project([track('u', old)]))).toEqual(['Untertitel: Größe 40'])
  // The slice leaves only the action for b. A caption that changes alone is named by its words,
  // whereas three that change alike share one line without names.
  expect(describeChanges(restyled.slice(1, 2), project([track('u', old)]))).toEqual([
    'Untertitel „b“: Größe 40',
  ])
  const said = ['eins', 'zwei'].map((id, at) => clip(id, at, 1, { type: 'text', title: id, isCaption: true }))
  // Gives the change as a property and a value instead of as props. Both forms of the payload must
  // lead to the same kind of line.
  const larger = said.map(({ id: clipId }) => ({
    type: 'UPDATE_CLIP_PROPS' as const,
    payload: { clipId, property: 'fontSize', value: 64 },
  }))
  expect(describeChanges(larger, project([track('w', said)]))).toEqual(['Untertitel: Schriftgröße 64 px'])
})

test.each<[string, ToolInput, string[]]>([
  ['delete_shape', { id: 'box' }, ['Ebenen löschen: „Box“']],
  [
    'animate_shape',
    { id: 'box', animations: [{ property: 'deckkraft', from: 0, to: 100 }] },
    ['Keyframes setzen: „Box“, Deckkraft'],
  ],
  [
    'add_shapes',
    { shapes: [{ shapeType: 'Kreis', name: 'Sonne', x: 0, y: 0, w: 9, h: 9 }] },
    ['Neue Formebene: „Sonne“'],
  ],
])('in a graphic, %s %j says which layer', async (name, input, lines) => {
  const box = { layerId: 'box', shape: { type: 'rect' }, name: 'Box', size: [9, 9] }
  // The document is made by running the real command, so the layer has what the graphic commands
  // expect of it. The project around it has no tracks; the names in the lines can only come from
  // the graphic or from the call.
  const graphicDocument = new Desk().run('layer.new.shape', box).doc
  const { project: open } = openProject(project([], { graphicDocument }))
  const shadow = createShadow(open)
  // The result is not looked at here. A refused call would leave the shadow without the expected
  // action and fail in the comparison below.
  await executeToolCall({ id: 'x', name, input }, { project: shadow, check: localCheck })
  expect(describeChanges(shadow.actions, open.state())).toEqual(lines)
})

test('a new text of a graphic is told with its words', () => {
  // The spaces at both ends and the line break in the middle are there on purpose: the words have
  // to come out trimmed and on one line, „Ein blauer Kreis“.
  const params = { compId: 'c', text: { content: ' Ein\nblauer Kreis ' } }
  const payload = { id: 'layer.new.text', params }
  expect(describeChanges([{ type: 'GFX_COMMAND', payload }], film())).toEqual([
    'Neue Textebene „Ein blauer Kreis“',
  ])
})

test('what somebody else has added meanwhile has its name', () => {
  // The clip 'new' exists in this state but not in film(), which is given as the state before. Its
  // title can therefore be found only through the third argument.
  const later = project([track('t1', [titled('new', 0, 5, 'Strand', { props: { opacity: 40 } })])])
  const fainter: EditorAction = {
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId: 'new', props: { opacity: 40 } },
  }
  expect(describeChanges([fainter], film(), later)).toEqual(['Deckkraft von „Strand“: 40 %'])
})

test('pieces that are called alike are told apart by their places, and counted where all of them change', () => {
  // Three clips with the same title at 0, 70 and 90 s, so that a name alone cannot say which one
  // is meant.
  const pieces = [0, 70, 90].map((start, at) => titled(`p${at}`, start, 5, 'Interview'))
  const cut = project([track('t1', pieces)])
  const remove = (clipId: string): EditorAction => ({ type: 'DELETE_CLIP', payload: { clipId } })
  // One of several namesakes changes, so its start is added: 70 s reads 1:10. When two deletions
  // would give the same words, as in the next check, they become one line with 2× and the places
  // are dropped.
  expect(describeChanges([remove('p1')], cut)).toEqual(['„Interview“ (ab 1:10) löschen'])
  expect(describeChanges([remove('p1'), remove('p0')], cut)).toEqual(['„Interview“ löschen (2×)'])
  // Cuts p0 at 2 s, and the deletion that follows takes the right half under the id p0_b. That id
  // is in no state given here, so its name has to come from the whole, and its place, 2 s, from
  // the cut. Only the last line is compared, because the split has one of its own.
  const split: EditorAction = { type: 'SPLIT_CLIP', payload: { clipId: 'p0', splitTime: 2 } }
  expect(describeChanges([split, remove('p0_b')], cut).at(-1)).toBe('„Interview“ (ab 2 s) löschen')
})
