/*
 * Checks how a change made to the shown clip reaches the clips that are chosen with it. The helper
 * open builds a real edit history and wraps it with editorOfAll and createClipServices; what goes
 * through forAll or services is spread, while what goes to history directly touches the named clip
 * and serves as preparation. Results are read back from the history's current state, and undo
 * shows which changes belong to one step. The later tests ask which clips are meant at all, what
 * the note says about them, and where a panel request leads.
 */
import { expect, test } from 'vitest'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import {
  COLOR_LOOKS,
  createEffectInstance,
  matchingLookId,
  planAddEffectKeyframe,
  planLook,
  planToggleEffectKeyframe,
  simpleColorOf,
} from '@/common/editing/effects'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { TEXT_SUBCATEGORIES } from '@/common/panels'
import type { ClipProps, SpeedSettings, TimelineClip } from '@/common/project'
import { lentEditor } from '@/ui/editor/commands'
import { meantWith } from '@/ui/editor/kit'
import type { EditorContextValue, InspectorRequest } from '@/ui/editor/state'
import { setEditorUiBridge } from '@/ui/editor/tables'
import { sectionsAt } from '../sections/registry'
import { chosenPictures } from './AlignView'
import { createClipServices } from './ClipContext'
import { hasSectionOf, placeFor } from './clipPlace'
import { editorOfAll, meantNote, speedOf } from './forAll'

/**
 * The text equals the id, so a test can tell whether a title kept its own words after a shared
 * change.
 */
const title = (id: string, start: number, props: ClipProps, more = {}) =>
  clip(id, start, 4, { type: 'text', props: { text: id, ...props }, ...more })

/** Three titles over two films, one of which has its sound beside it, and music. */
function open(chosen: string[], shown: string, more: Partial<TimelineClip> = {}) {
  // The titles follow each other at 0, 4 and 8 seconds, and only C takes the extra fields. A and B
  // start with different properties, so that a value copied too widely would show.
  const titles = [title('A', 0, { color: '#fff' }), title('B', 4, { fontSize: 90 }), title('C', 8, {}, more)]
  // Each film brings a setting that the other lacks, lighting here and a kept pitch there. Tests
  // use them to see that a change inside a record leaves its neighbours alone.
  const films = [
    clip('film', 0, 6, { mediaId: 'm', props: { quality: { lighting: { enabled: true } } } }),
    clip('other', 6, 6, { mediaId: 'm', speed: { mode: 'standard', rate: 1, audio: { keepPitch: true } } }),
  ]
  const sounds = [
    clip('sound', 0, 6, { type: 'audio', mediaId: 'm' }),
    clip('music', 6, 6, { type: 'audio' }),
  ]
  const tracks = [
    track('t', titles, { type: 'text' }),
    track('v', films),
    track('a', sounds, { type: 'audio' }),
  ]
  // The link makes 'sound' the audio half of 'film', while 'music' stays independent.
  const history = createEditorHistory({
    ...project(tracks, {
      linkedPairs: [{ videoClipId: 'film', audioClipId: 'sound', id1: 'film', id2: 'sound' }],
    }),
    selectedClipIds: chosen,
    selectedClipId: shown,
  })
  // Just the history and a playhead at 0 stand in for the whole editor context, hence the cast. At
  // 0 the playhead is inside A and 'film' but outside B, C and 'other'.
  const editor = {
    ...history,
    getState: history.getState,
    playhead: { getTime: () => 0 },
  } as unknown as EditorContextValue
  const state = history.getState()
  const forAll = editorOfAll(editor, shown)
  // Looked up again at each call, so that the answer follows edits and a changed selection. The
  // clip given to createClipServices below, in contrast, is the one from the moment of opening.
  const meant = () => meantWith(history.getState(), clipOf(history.getState(), shown))
  const services = createClipServices(editor, clipOf(state, shown), () => {}, { editor: forAll, meant })
  return { history, forAll, services, of: (id: string) => clipOf(history.getState(), id) }
}

test('titles that are chosen together get a new colour, font and size together, and keep their words', () => {
  const { history, services, of } = open(['A', 'B', 'C'], 'A')
  services.editClipProperty('color', '#ff0000')
  services.changeProps({ fontFamily: 'Anton', fontWeight: 400 })
  services.changeProps({ fontSize: 60 })
  for (const id of ['A', 'B', 'C'])
    expect(of(id).props).toMatchObject({ text: id, color: '#ff0000', fontFamily: 'Anton', fontSize: 60 })
  // Each of the three calls above is a step of its own for all titles together. One undo therefore
  // takes back the size alone, and B returns to its 90.
  history.undo()
  expect(of('B').props?.fontSize).toBe(90)
})

test('names that are held at a side stay beside it with larger letters, each by its own width', () => {
  const responsive = { anchorX: 'left', anchorY: 'bottom', marginX: 8, marginY: 8, isFitted: true } as const
  const { history, services, of } = open(['A', 'B'], 'A')
  // Sent to the history itself, since each title needs a name of its own; through services the
  // text would be meant for both.
  const nameOf = (clipId: string, text: string) =>
    history.dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props: { text, responsive } } })
  nameOf('A', 'Anna')
  nameOf('B', 'Maximilian Schneider')
  const marginOf = (id: string) => of(id).props!.responsive!.marginX!
  services.changeProps({ fontSize: 120 })
  const [short, long] = [marginOf('A'), marginOf('B')]
  // Both margins start at 8. The longer name grows by more when the letters do, so its margin must
  // move further, here to more than twice that of the short one.
  expect(short).toBeGreaterThan(8)
  expect(long).toBeGreaterThan(2 * short)
  services.editClipProperty('scale', 50)
  expect(marginOf('B')).toBeLessThan(long)
  // The margin is adjusted in the same step as the change that causes it: the first undo removes
  // the scale and brings back the margin for size 120, the second removes the size and brings back
  // 8.
  history.undo()
  expect([marginOf('B'), of('B').props?.scale]).toEqual([long, undefined])
  history.undo()
  expect([marginOf('B'), of('A').props?.fontSize]).toEqual([8, undefined])
  // A style preset sent straight to the history moves the margin as well, so this does not depend
  // on the change being spread to several clips.
  const styled = { clipId: 'A', presetId: 'poster', styleProps: { fontSize: 200 } }
  history.dispatch({ type: 'APPLY_TEXT_STYLE_PRESET', payload: styled })
  expect(of('A').props!.responsive!.marginY).toBeGreaterThan(12)
})

test('a movement elsewhere in the film stays when a title that is chosen with it gets another size', () => {
  // The index serves as the time, giving 100 at 0 seconds and 150 at 1 second. C lies from 8 to 12
  // seconds, so the playhead at 0 is outside it and its keyframes must remain untouched.
  const scale = [100, 150].map((value, time) => ({ time, value, easing: 'linear' as const }))
  const { history, services, of } = open(['A', 'B', 'C'], 'A', { keyframes: { scale } })
  services.editClipProperty('scale', 120)
  expect([of('A').props?.scale, of('B').props?.scale]).toEqual([120, 120])
  expect(of('C').keyframes).toEqual({ scale })
  expect(meantNote(history.getState(), of('A'))).toMatch(/Bewegungen bleiben/)
})

test('of what is changed in a record, the rest stays as each clip has it', () => {
  const { history, services, forAll, of } = open(['film', 'sound', 'other'], 'other')
  // Only denoise is named in the change, so the lighting that 'film' has must survive beside it.
  // Replacing the whole quality record would lose it.
  services.changeProps({ quality: { denoise: { enabled: true } } })
  expect(of('film').props?.quality).toEqual({ lighting: { enabled: true }, denoise: { enabled: true } })
  // Compared with what 'other' has, only the rate differs; keepPitch is true already. So 'film'
  // takes over the rate of 2 and stays at keepPitch false.
  const speed = { mode: 'standard' as const, rate: 2, audio: { keepPitch: true } }
  forAll.apply([{ type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'other', speed } }])
  expect(of('film').speed).toMatchObject({ rate: 2, audio: { keepPitch: false } })
  const accent = (clipId: string, effectId: string, intensity: number): EditorAction => ({
    type: 'UPDATE_SPEED_TRANSITION',
    payload: { clipId, transition: { effectId, intensity } },
  })
  // From here on the two transitions differ in one part at a time. Going from whip 50 to whip 80
  // changes the intensity alone, so 'film' keeps its glitch and goes to 80.
  history.apply([accent('other', 'whip', 50), accent('film', 'glitch', 50)])
  forAll.dispatch(accent('other', 'whip', 80))
  expect(of('film').speed?.transition).toEqual({ effectId: 'glitch', intensity: 80 })
  // Now the intensity stays at 80 and the effect changes, so 'film' takes flash-zoom but keeps its
  // own 30.
  history.apply([accent('film', 'glitch', 30)])
  forAll.dispatch(accent('other', 'flash-zoom', 80))
  expect(of('film').speed?.transition).toEqual({ effectId: 'flash-zoom', intensity: 30 })
  // Without a transition there is nothing whose intensity could change, so going from 80 to 60
  // leaves 'film' without one. Choosing another effect afterwards does give it one, complete with
  // the intensity of 60.
  history.apply([{ type: 'UPDATE_SPEED_TRANSITION', payload: { clipId: 'film', transition: null } }])
  forAll.dispatch(accent('other', 'flash-zoom', 60))
  expect(of('film').speed?.transition).toBeFalsy()
  forAll.dispatch(accent('other', 'whip', 60))
  expect(of('film').speed?.transition).toEqual({ effectId: 'whip', intensity: 60 })
})

test('a film whose faces nobody has measured is not said to keep them bright, when one beside it does so again', () => {
  const { history, forAll, of } = open(['film', 'other'], 'film')
  const set = (clipId: string, value: object): EditorAction => ({
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId, property: 'autoExposure', value },
  })
  // The measured faces belong to the picture of 'film'. Switching on changes only the enabled
  // flag, and since 'other' has no such record, it must get neither the flag nor faces that were
  // measured elsewhere.
  const measured = { enabled: false, faces: [[0, 0.4]] }
  history.dispatch(set('film', measured))
  forAll.apply([set('film', { ...measured, enabled: true })])
  expect(['film', 'other'].map((id) => of(id).props?.autoExposure)).toEqual([
    { ...measured, enabled: true },
    undefined,
  ])
})

test('an effect that is switched off for several clips is off for all, also where it was before', () => {
  const { history, forAll, of } = open(['film', 'other', 'A'], 'film')
  const blur = (clipId: string, enabled: boolean): EditorAction => ({
    type: 'ADD_EFFECT_INSTANCE',
    payload: {
      clipId,
      effectInstance: {
        instanceId: `of ${clipId}`,
        effectId: 'gaussianBlur',
        name: '',
        enabled,
        params: {},
        keyframes: {},
      },
    },
  })
  // The title A starts switched off while both films are on. If each clip were merely flipped, A
  // would come on when the films go off; instead all take the state that the shown clip ends up
  // with.
  history.apply([blur('film', true), blur('other', true), blur('A', false)])
  const toggle = { clipId: 'film', instanceId: 'of film' }
  forAll.dispatch({ type: 'TOGGLE_EFFECT', payload: toggle })
  const shown = () => ['film', 'other', 'A'].map((id) => of(id).effectInstances![0]!.enabled)
  expect(shown()).toEqual([false, false, false])
  forAll.dispatch({ type: 'TOGGLE_EFFECT', payload: toggle })
  expect(shown()).toEqual([true, true, true])
  expect(sectionsAt('video', 'video', 'effekte')[0]!.ofOne).toBeFalsy()
  // This second effect exists in 'film' alone. The change to the blur finds its counterpart in
  // 'other' although the instance ids differ, whereas the change to sharpen finds none and must
  // not add one there.
  const sharpen = createEffectInstance('sharpen')!
  history.dispatch({ type: 'ADD_EFFECT_INSTANCE', payload: { clipId: 'film', effectInstance: sharpen } })
  for (const instanceId of ['of film', sharpen.instanceId])
    forAll.apply([
      {
        type: 'UPDATE_EFFECT_INSTANCE',
        payload: { clipId: 'film', instanceId, updates: { params: { amount: 7 } } },
      },
    ])
  expect(of('other').effectInstances).toMatchObject([{ instanceId: 'of other', params: { amount: 7 } }])
  // A function, because the second plan has to see the keyframe that the first one has set. With
  // the clip as it was before, the toggle would be planned without it.
  const target = () => ({ clip: of('film'), instance: of('film').effectInstances![0]!, paramName: 'amount' })
  forAll.apply(planAddEffectKeyframe(target(), 0, 20))
  forAll.apply(planToggleEffectKeyframe(target(), 0, 20))
  // Setting and removing the keyframe leaves 20 in 'film', while 'other' keeps the 7 it got
  // before.
  const amounts = ['film', 'other'].map((id) => of(id).effectInstances![0]!.params?.amount)
  expect(amounts).toEqual([20, 7])
})

test.each<ClipProps>([
  { clipRect: { x: 10, y: 10, w: 50, h: 50 } },
  { mask: { enabled: true, feather: 0.1 } },
  { textPath: { pathData: 'M 0 0 L 900 0', spacing: 1 } },
])('what only one of the chosen titles has is changed of that alone: %o', (props) => {
  const { history, services, of } = open(['A', 'B'], 'A')
  history.apply([{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'A', props } }])
  // Takes the single key of the record, such as clipRect, so that the same lines serve all three
  // cases. Each case has one field below that really changes: x from 10 to 20, feather from 0.1 to
  // 0.5, or spacing from 1 to 2.
  const [[name, thing] = []] = Object.entries(props)
  services.changeProps({ [name!]: { ...(thing as object), x: 20, feather: 0.5, spacing: 2 } })
  // B has no such record, and a changed part alone would make an incomplete one. It must stay
  // exactly as it was opened.
  expect(of('B').props).toEqual({ text: 'B', fontSize: 90 })
})

test('a film that runs along a curve gets the speed of the one that is chosen with it', () => {
  const { history, forAll, of } = open(['film', 'sound', 'other'], 'other')
  // A curve at speed 2 throughout halves the 6 seconds of 'film' to 3.
  const points = [0, 1].map((t) => ({ t, v: 2 }))
  const change = (clipId: string, speed: SpeedSettings): EditorAction => ({
    type: 'UPDATE_CLIP_SPEED',
    payload: { clipId, speed },
  })
  history.dispatch(change('film', { mode: 'curve', curve: { points, easing: 'linear' } }))
  // For 'other' only the rate changes, as its mode is standard already. 'film' must nevertheless
  // leave its curve, or the rate would not decide its length: at 0.5 both films of 6 seconds last
  // 12.
  forAll.apply([change('other', { ...of('other').speed, mode: 'standard', rate: 0.5 })])
  expect(['film', 'other'].map((id) => of(id).duration)).toEqual([12, 12])
})

test.each([2, 0.5])(
  'cameras above each other that run %d times as fast stay in step on their tracks',
  (rate) => {
    // Four clips of 10 seconds without gaps, at 0, 10, 20 and 30, on each of two tracks. The upper
    // track is locked in sync, the lower one is the main track.
    const camera = (id: string) => [0, 1, 2, 3].map((at) => clip(id + at, 10 * at, 10, { mediaId: id }))
    const above = track('v2', camera('B'), { syncLock: true })
    const tracks = [above, track('v1', camera('A'), { isMainTrack: true })]
    const selectedClipIds = tracks.flatMap(({ clips }) => clips.map(({ id }) => id))
    const history = createEditorHistory({ ...project(tracks), selectedClipIds })
    const speed = { ...speedOf(clipOf(history.getState(), 'A0')), mode: 'standard' as const, rate }
    const forAll = editorOfAll(history as unknown as EditorContextValue, 'A0')
    forAll.apply([{ type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A0', speed } }])
    const starts = history.getState().tracks.map(({ clips }) => clips.map(({ start }) => start))
    // At rate 2 the clips start at 0, 5, 10 and 15, at rate 0.5 at 0, 20, 40 and 60. If a change
    // of length on one track moved the other in addition to its own change, the two lists would
    // drift apart.
    const expected = [0, 1, 2, 3].map((at) => (10 * at) / rate)
    expect(starts).toEqual([expected, expected])
  },
)

test('a LUT colours all chosen films, each beside its own light, in one step', () => {
  const { history, forAll, of } = open(['film', 'sound', 'other'], 'film')
  const simpleColor = { adjust: { light: { exposure: 20 } } }
  // Prepares 'other' alone with its own exposure; the LUT has to be added to that record rather
  // than take its place.
  history.dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'other', props: { simpleColor } } })
  const payload = { clipId: 'film', lutFilename: 'warm', lutIntensity: 1 }
  forAll.dispatch({ type: 'APPLY_LUT', payload })
  const lut = { filename: 'warm', intensity: 1 }
  expect([of('film'), of('other')].map(({ props }) => props?.simpleColor)).toEqual([
    { lut },
    { ...simpleColor, lut },
  ])
  // One undo clears the LUT from both films and leaves the exposure, which was a step before it.
  history.undo()
  expect([of('film').props?.simpleColor, of('other').props?.simpleColor]).toEqual([undefined, simpleColor])
})

test('titles that are chosen together follow one of them, which goes its own way', () => {
  const { history, forAll, of } = open(['A', 'B', 'C'], 'A')
  // The expression names C as the layer to follow. C is chosen as well but must not receive it, as
  // it would then depend on itself.
  const expression = { type: 'custom', params: { __customCode: 'thisComp.layer("C").rotation' } }
  forAll.dispatch({ type: 'SET_EXPRESSION', payload: { clipId: 'A', propertyName: 'posX', expression } })
  const all = () => ['A', 'B', 'C'].map((id) => of(id).props?.expressions?.posX)
  expect(all()).toEqual([expression, expression, undefined])
  history.undo()
  expect(all()).toEqual([undefined, undefined, undefined])
})

test('pieces of a title that was cut sway on where the cut is when they are made to sway further', () => {
  const { history, forAll, of } = open(['A'], 'A')
  const sway = (clipId: string, amplitude: number): EditorAction => {
    const expression = { type: 'wiggle', params: { amplitude } }
    return { type: 'SET_EXPRESSION', payload: { clipId, propertyName: 'posX', expression } }
  }
  // B runs from 4 to 8 seconds, so the cut at 5 leaves a second piece that begins 1 second into
  // the movement. That is the headStart of 1 expected below.
  history.apply([sway('B', 10), { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 5 } }])
  // Read from the track because the id of the new piece arises with the cut. In order these are A,
  // both pieces of B, and C.
  const chosen = history.getState().tracks[0]!.clips.map(({ id }) => id)
  history.dispatch({ type: 'SELECT_CLIPS', payload: chosen })
  forAll.dispatch(sway('A', 50))
  const further = { type: 'wiggle', params: { amplitude: 50 } }
  // The new amplitude reaches all four, but the headStart stays with the piece that has it.
  // Copying the expression of A as a whole would drop it, and the movement would jump at the cut.
  expect(chosen.map((id) => of(id).props?.expressions?.posX)).toEqual([
    further,
    further,
    { ...further, headStart: 1 },
    further,
  ])
})

test('a look that is tried on several films and taken away leaves each its own light', () => {
  const { history, forAll, of } = open(['film', 'sound', 'other'], 'film')
  const light = (exposure: number) => ({ adjust: { light: { exposure } } })
  const set = (clipId: string, exposure: number) =>
    history.dispatch({
      type: 'UPDATE_CLIP_PROPS',
      payload: { clipId, props: { simpleColor: light(exposure) } },
    })
  set('film', 10)
  set('other', 30)
  const adjusted = () => [of('film'), of('other')].map((one) => simpleColorOf(one).adjust)
  // Remembered before the look is tried, with exposures of 10 and 30. The plans are made from
  // 'film' alone, so 'other' could easily end up with the 10 of 'film' when the look is removed.
  const own = adjusted()
  forAll.apply(planLook(of('film'), COLOR_LOOKS[0]!.id))
  expect(adjusted().map((adjust) => matchingLookId(adjust!))).toEqual(Array(2).fill(COLOR_LOOKS[0]!.id))
  forAll.apply(planLook(of('film'), null))
  expect(adjusted()).toMatchObject(own)
})

test('a film and a photo that are chosen together both smear where they move, and keep a new distance to the side', () => {
  const motionBlur = { enabled: true }
  const responsive = { anchorX: 'left', marginX: 5 } as const
  // The photo already has a margin of 8 and the film has no such record. The new 5 must reach the
  // photo although the two are clips of different kinds.
  const photo = clip('photo', 6, 4, { type: 'image', props: { responsive: { ...responsive, marginX: 8 } } })
  const history = createEditorHistory({
    ...project([track('v', [clip('film', 0, 6), photo])]),
    selectedClipIds: ['film', 'photo'],
  })
  const editor = { ...history, playhead: { getTime: () => 0 } } as unknown as EditorContextValue
  const props = { motionBlur, responsive }
  editorOfAll(editor, 'film').dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'film', props } })
  expect(clipOf(history.getState(), 'photo').props).toMatchObject(props)
})

// The locked C drops out of both the clips and the count in the note. A film chosen with its
// linked sound counts as one clip, and for a single clip there is no note.
test.each<[string, string[], Partial<TimelineClip>, string[], string | null]>([
  ['all', ['A', 'B', 'C'], {}, ['A', 'B', 'C'], 'Gilt für alle 3 ausgewählten Clips.'],
  [
    'no locked ones',
    ['A', 'B', 'C'],
    { locked: true },
    ['A', 'B'],
    'Gilt für alle 2 ausgewählten Clips. Gesperrte bleiben, wie sie sind.',
  ],
  ['a film and not its sound', ['film', 'sound'], {}, ['film'], null],
])('a change means %s', (_, chosen, more, meant, note) => {
  const { history, of } = open(chosen, chosen[0]!, more)
  const state = history.getState()
  expect(meantWith(state, of(chosen[0]!)).map(({ id }) => id)).toEqual(meant)
  expect(meantNote(state, of(chosen[0]!))).toBe(note)
})

test('of a group, the clip that was clicked is changed alone', () => {
  const { history, of } = open(['A', 'B'], 'A')
  // Both titles are still chosen, but being in one group narrows the change to the clip that is
  // shown, and the note speaks of the group.
  history.dispatch({ type: 'GROUP_CLIPS', payload: { clipIds: ['A', 'B'] } })
  expect(meantWith(history.getState(), of('A'))).toEqual([of('A')])
  expect(meantNote(history.getState(), of('A'))).toMatch(/Gruppe/)
})

test('captions that were made together and are chosen are all meant', () => {
  // These share a groupId just like an ordinary group; it is isCaption that sets them apart and
  // keeps both of them meant.
  const captions = ['A', 'B'].map((id, i) => title(id, i * 4, {}, { isCaption: true, groupId: 'run' }))
  const state = { ...project([track('t', captions, { type: 'text' })]), selectedClipIds: ['A', 'B'] }
  expect(meantWith(state, captions[0]!)).toHaveLength(2)
})

test('a title, a shape and a logo that are chosen together move, fade and grow together', () => {
  const kinds = { title: 'text', shape: 'shape', logo: 'image' } as const
  // The clips start at 0, 1 and 2 seconds and last 4. With the playhead at 1.5, the title and the
  // shape contain it but the logo, which begins at 2, does not; this is why the note below
  // mentions keyframes.
  const chosen = Object.entries(kinds).map(([id, type], i) => clip(id, i, 4, { type, props: {} }))
  const tracks = chosen.map((one) => track(one.id, [one], { type: one.type === 'text' ? 'text' : 'video' }))
  const history = createEditorHistory({
    ...project(tracks),
    selectedClipIds: Object.keys(kinds),
    selectedClipId: 'title',
  })
  const editor = {
    ...history,
    getState: history.getState,
    playhead: { getTime: () => 1.5 },
  } as unknown as EditorContextValue
  const shown = chosen[0]!
  // The sections shown for the title decide who is included: a clip is meant if its kind has at
  // least one of them. Shapes and images share one with the content tab, so opacity, scale and
  // position reach them.
  const inPlace = sectionsAt('text', TEXT_SUBCATEGORIES, 'inhalt')
  const hasThese = (one: TimelineClip) => hasSectionOf(one.type!, inPlace)
  const all = {
    editor: editorOfAll(editor, shown.id, hasThese),
    meant: () => meantWith(history.getState(), clipOf(history.getState(), shown.id), hasThese),
  }
  createClipServices(editor, shown, () => {}, all).editClipProperties({ opacity: 40, scale: 80, posX: 120 })
  for (const id of Object.keys(kinds))
    expect(clipOf(history.getState(), id).props).toMatchObject({ opacity: 40, scale: 80, posX: 120 })
  expect(meantNote(history.getState(), shown, hasThese, 1.5)).toBe(
    'Gilt für alle 3 ausgewählten Clips. Keyframes bekommen nur Clips, in denen die Abspielposition steht. Clips anderer Art bekommen nur, was auch sie haben.',
  )
  const fonts = sectionsAt('text', TEXT_SUBCATEGORIES, 'stil')
  // The style tab has no section in common with images or shapes, so the same question excludes
  // them there.
  expect(['text', 'image', 'shape'].map((type) => hasSectionOf(type as never, fonts))).toEqual([
    true,
    false,
    false,
  ])
})

test.each([
  ['text', TEXT_SUBCATEGORIES, 'animation'],
  ['video', 'animation', 'einblenden'],
] as const)('the assistant shows where a clip of the kind “%s” is animated', (type, category, tab) => {
  const requests: InspectorRequest[] = []
  // The bridge merely collects requests here. It is set back to null after the call, as it is
  // shared state that would otherwise outlast this test.
  setEditorUiBridge({ setRightPanelTab() {}, setInspectorRequest: (request) => requests.push(request) })
  lentEditor.showPanel('inspector', 'animation')
  setEditorUiBridge(null)
  const [{ category: asked = '', tab: askedTab } = {}] = requests
  // The same request for 'animation' is resolved by kind: a text finds it as a tab within its own
  // category, a video as a category with its first tab.
  expect(placeFor(type, { category: asked, tab: askedTab })).toMatchObject({ category, tab })
})

test('captions of files, which make room by themselves, are no pictures to line up', () => {
  const { history } = open(['A', 'B'], 'A')
  expect(chosenPictures(history.getState())).toHaveLength(2)
  // The same clip B counted as a picture a moment ago; getting caption data is what takes it out
  // of the list.
  history.dispatch({ type: 'UPDATE_CAPTION', payload: { clipId: 'B', caption: { text: 'Guten Tag' } } })
  expect(chosenPictures(history.getState()).map(({ id }) => id)).toEqual(['A'])
})
