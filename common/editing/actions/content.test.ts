/*
 * Checks actions that change what clips show and sound like: dragged places, exchanged sources,
 * colour looks, masks, paint, and code or links that point from one clip to another. The tests
 * build a small project, send actions through the reducer and read the resulting clip or state, so
 * they cover the reducer together with its helpers. Many expected numbers come from moving between
 * clocks: timeline seconds, seconds within a clip, seconds of the source file and frames of the
 * project. Where an action must be refused, the test asks for the very same state object, not just
 * an equal one.
 */
import { expect, test } from 'vitest'
import { clipAudioOf, withAudioEffect } from '@/common/audio'
import type { EditorState, EffectInstance, MediaItem, PaintStroke, TimelineClip } from '@/common/project'
import { clipOfMedium, computeEffectiveScale, parentIdOf } from '@/common/timeline'
import { simpleColorOf } from '../effects'
import { createEditorHistory } from '../history/history'
import { copyClips } from '../ops/copy'
import { editorInitialState } from '../reducer/reducer'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, run, track } from '../testing'

const film: MediaItem = { id: 'm', name: 'Film', type: 'video', duration: 20 }

// A keyframe close to the playhead counts as standing there: 2.01 is changed in place for a drag
// at 2 and gets no neighbour. In the followed path the value at 2 was 20 and is dragged to 30, so
// the difference of 10 is added to the whole path and 10, 20, 30 become 20, 30, 40.
test.each([
  ['keyed by auto-keyframe', true, {}, [{ time: 2, value: 30, easing: 'ease-in-out' }]],
  ['set for good without it', false, {}, undefined],
  [
    'keyed where it is animated anyway',
    false,
    { posX: [{ time: 0, value: 5 }] },
    [
      { time: 0, value: 5 },
      { time: 2, value: 30, easing: 'ease-in-out' },
    ],
  ],
  [
    'changed where a keyframe stands, which keeps its easing',
    false,
    { posX: [{ time: 2.01, value: 5, easing: 'linear' as const }] },
    [{ time: 2.01, value: 30, easing: 'linear' }],
  ],
  [
    'taken along all of its way where it follows something',
    false,
    { posX: [1, 2, 3].map((time) => ({ id: `tk-${time}`, time, value: 10 * time })) },
    [1, 2, 3].map((time) => ({ id: `tk-${time}`, time, value: 10 * time + 10 })),
  ],
])('a place dragged on the canvas is %s', (_, autoKeyframe, keyframes, keyed) => {
  const state = { ...project([track('v2', [clip('A', 1, 5, { keyframes })])]), autoKeyframe }
  // Keyframe times count from the start of the clip. It begins at 1, so the playhead at 3 gives
  // the keyframe time 2.
  const payload = { clipId: 'A', props: { posX: 30 }, currentTime: 3 }
  const moved = clipOf(run(state, { type: 'UPDATE_CLIP_PROPS_BATCH', payload }), 'A')
  expect(moved.keyframes?.posX).toEqual(keyed)
  // Only a place without keyframes is read from the props, so the plain value is checked just for
  // that row.
  if (!keyed) expect(moved.props?.posX).toBe(30)
})

test('another source shows itself, and nothing that was made of the old one', () => {
  // The path and its span describe a backwards copy rendered from the old film. They mean nothing
  // for a photo and must go with the source.
  const backwards = {
    isReversed: true,
    reversedMediaPath: '/back.mp4',
    reversedSourceIn: 2,
    reversedSourceOut: 9,
  }
  const state = project([track('v2', [clip('A', 0, 4, backwards)])], {
    media: [film, { id: 'photo', name: 'Foto', type: 'image' }],
  })
  const payload = { clipId: 'A', newMediaId: 'photo' }
  const replaced = clipOf(run(state, { type: 'REPLACE_CLIP_SOURCE', payload }), 'A')
  expect(replaced).toMatchObject({ type: 'image', mediaId: 'photo' })
  expect(replaced).not.toHaveProperty('reversedMediaPath')
})

test.each([
  ['a stereo mix for four microphones keeps its sides', 'mics', 'film', undefined, 'stereo'],
  ['four microphones for a stereo film are heard in the middle', 'film', 'mics', undefined, 'mono-mix'],
  ['what somebody chose for the channels stays', 'mics', 'film', 'left-to-both', 'left-to-both'],
])('another source is heard as it needs it: %s', (_, from, to, mode, heard) => {
  const media: MediaItem[] = [
    { id: 'film', name: 'Film', type: 'video', duration: 20 },
    { id: 'mics', name: 'Rekorder', type: 'video', duration: 20, traits: { microphones: 4 } as never },
  ]
  // The clip is laid from its medium and not written by hand, so that it starts with the channel
  // setting this medium calls for. The exchange then has to tell such a default from a mode that
  // somebody chose.
  const laid = clipOfMedium(media.find(({ id }) => id === from)!, 0)
  const audio = mode ? withAudioEffect(laid.audio, 'channelFill', { mode }) : laid.audio
  const state = project([track('v2', [{ ...laid, id: 'A', props: { volume: 40 }, audio }])], { media })
  const payload = { clipId: 'A', newMediaId: to }
  const replaced = clipAudioOf(clipOf(run(state, { type: 'REPLACE_CLIP_SOURCE', payload }), 'A'))
  // Plain stereo needs no channel work, so there the effect is expected to be switched off.
  expect(replaced.effects!.channelFill).toMatchObject({ mode: heard, enabled: heard !== 'stereo' })
  // The props volume of 40 counts for the clip laid from the film; the one laid from the recorder
  // is expected at 100 in spite of it.
  expect(replaced.volume).toBe(from === 'film' ? 40 : 100)
})

const painted = (frame: number, last: number): PaintStroke => ({
  frame,
  durationType: 'range',
  frameRange: [frame, last],
  tool: 'eraser',
  points: [],
  brush: { size: 1, hardness: 1, opacity: 1, flow: 1, color: '' },
})

test('paint stays on its pictures when the project gets another frame rate', () => {
  // Strokes are stored in frames but belong to moments: 240 and 270 at 30 frames per second are
  // seconds 8 and 9, which are frames 200 and 225 at 25.
  const strokes = { paintStrokes: [painted(240, 270)] }
  const state = { ...project([track('v2', [clip('A', 0, 20, strokes)])]), fps: 30 }
  const slower = run(state, { type: 'SET_CANVAS_SETTINGS', payload: { fps: 25 } })
  expect(clipOf(slower, 'A').paintStrokes).toEqual([painted(200, 225)])
})

// The new file begins 6 seconds into the old one, so spans move back by 6. Without a span the
// cleaned voice covers the old film from 0 to 20, which becomes -6 to 14; the span from 5 to 12
// becomes -1 to 6. Negative starts are right here: the cleaned sound began before the new file
// does.
test.each([
  [undefined, { from: -6, to: 14 }],
  [
    { from: 5, to: 12 },
    { from: -1, to: 6 },
  ],
])('a sharper file of the same take stays steady and keeps its cleaned voice (%o)', (cleaned, now) => {
  const shift = { time: 8, translateX: 5, translateY: 0, rotation: 0, scaleX: 1, scaleY: 1 }
  // The values are placed at source times that stay apart after the move, such as 8 for the
  // correction and the face and 9 for the focus path, so that one left unmoved shows up.
  const made: Partial<TimelineClip> = {
    inPoint: 7,
    outPoint: 11,
    stabilization: { status: 'applied', cropRect: null, corrections: [shift] },
    audio: { volume: 80, effects: { autoLevel: { enabled: true, offsetDb: 6 } } },
    paintStrokes: [painted(240, 270)],
    effectInstances: [{ effectId: 'ultraKey', madeFor: 'm' }, { effectId: 'blur' }] as never,
    props: {
      enhancedAudioSrc: 'local-media:///voice.mp3',
      ...(cleaned && { enhancedAudioSpan: cleaned }),
      autoExposure: { enabled: true, faces: [[8, 0.2]] },
      quality: {
        autoReframe: { enabled: true, focusPath: [{ time: 9, x: 30, y: 50 }] },
        aiFoley: { mediaId: 'waves', begins: 7 },
        aiErase: { mediaId: 'free', begins: 7 },
        aiCompress: { mediaId: 'small' },
        aiVoiceIsolate: { url: 'local-media:///voice.mp3', span: cleaned ?? null },
        aiVoiceClone: { voiceId: 'ada' },
      } as object,
    },
  }
  const sharp: MediaItem = { id: 'sharp', name: 'Film 4K', type: 'video', path: '/sharp.mp4', duration: 8 }
  const state = project([track('v2', [clip('A', 0, 4, { mediaId: 'm', ...made })])], { media: [film, sharp] })
  // The new in and out points 1 and 5 are the old 7 and 11 less 6, so the clip shows the same four
  // seconds of the take.
  const payload = { clipId: 'A', newMediaId: 'sharp', newInPoint: 1, newOutPoint: 5, sameTakeFrom: 6 }
  const replaced = clipOf(run(state, { type: 'REPLACE_CLIP_SOURCE', payload }), 'A')
  expect(replaced.stabilization!.corrections).toEqual([{ ...shift, time: 2 }])
  // Paint moves in frames: 6 seconds at 30 frames per second are 180, so 240 and 270 become 60 and
  // 90.
  expect(replaced.paintStrokes).toEqual([painted(60, 90)])
  // What has a time moves by 6, and the compressed copy, which had no beginning noted, counts as
  // starting at 0 and gets -6. The cloned voice has no place in time and stays as it is.
  expect(replaced.props).toMatchObject({
    enhancedAudioSrc: 'local-media:///voice.mp3',
    enhancedAudioSpan: now,
    autoExposure: { enabled: true, faces: [[2, 0.2]] },
    quality: {
      autoReframe: { focusPath: [{ time: 3, x: 30, y: 50 }] },
      aiFoley: { mediaId: 'waves', begins: 1 },
      aiErase: { mediaId: 'free', begins: 1 },
      aiCompress: { mediaId: 'small', begins: -6 },
      aiVoiceIsolate: { span: now },
      aiVoiceClone: { voiceId: 'ada' },
    },
  })
  // The measured level and the key fitted to the old medium still hold, since picture and sound
  // are of the same take.
  expect(replaced.audio).toEqual(made.audio)
  expect(replaced.effectInstances).toEqual(made.effectInstances)
  // The same exchange without an offset is one for an unrelated source, so what was measured on
  // the old film has to go.
  const other = clipOf(
    run(state, { type: 'REPLACE_CLIP_SOURCE', payload: { ...payload, sameTakeFrom: undefined } }),
    'A',
  )
  // What was chosen stays, and is measured again when people want it.
  const chosen = { autoExposure: { enabled: true }, quality: { autoReframe: { enabled: true } } }
  expect([other.stabilization, other.props]).toEqual([undefined, chosen])
  // The volume was set by hand and stays; the automatic level was measured on the old sound and is
  // dropped.
  expect(other.audio).toEqual({ volume: 80, effects: {} })
  // The key names the medium it was made for and falls away, while the blur fits any picture.
  expect(other.effectInstances, 'a key for painted green would make holes').toEqual([
    made.effectInstances![1],
  ])
})

// From a range of 4 to 8, an Out before the In turns the range round: Out at 1 gives 1 to 4. An
// Out on the In leaves one frame, 1/30 of a second. An In behind the Out does not turn it round
// but opens the end, so In at 9 gives 9 and null.
test.each([
  [{ type: 'SET_TIMELINE_OUT', payload: { time: 1 } }, [1, 4]],
  [{ type: 'SET_TIMELINE_OUT', payload: { time: 4 } }, [4, 4 + 1 / 30]],
  [{ type: 'SET_TIMELINE_IN', payload: { time: 9 } }, [9, null]],
  [{ type: 'SET_TIMELINE_IN', payload: { time: 5 } }, [5, 8]],
  [{ type: 'SET_WORK_AREA', payload: { workAreaOut: 1 } }, [1, 4]],
  [{ type: 'SET_WORK_AREA', payload: { workAreaIn: 9 } }, [9, null]],
] as const)('%j never leaves a range the wrong way round', (action, range) => {
  const marked = run(editorInitialState, {
    type: 'SET_WORK_AREA',
    payload: { workAreaIn: 4, workAreaOut: 8 },
  })
  const { timelineInPoint, timelineOutPoint, workAreaIn, workAreaOut } = run(marked, action)
  // Both pairs are compared with one range, so an action that moved only the points or only the
  // work area would fail.
  expect([timelineInPoint, timelineOutPoint]).toEqual(range)
  expect([workAreaIn, workAreaOut]).toEqual(range)
})

// Three kinds of reference are followed at once: the matte source, the layer parameter of an
// effect, and a clip id written inside expression code. Each has to turn from one id into a list
// and back.
test('a clip stays cut out and changed by another that is cut, joined again or copied with it', () => {
  const displaced = {
    instanceId: 'i',
    effectId: 'displacementMap',
    name: '',
    enabled: true,
    params: { mapLayer: 'M', hAmount: 9 },
    keyframes: {},
  }
  const follows = { type: 'custom', params: { __customCode: 'thisComp.layer("M").transform.rotation.value' } }
  const mattes = {
    trackMatteSource: 'M',
    trackMatteType: 'alpha' as const,
    effectInstances: [displaced],
    props: { expressions: { rotation: follows } },
  }
  // Even a locked one follows: it looks as before.
  const state = project([
    track('v2', [clip('A', 0, 4, { ...mattes, locked: true })]),
    track('v1', [clip('M', 0, 4)]),
  ])
  const mapOf = ({ effectInstances }: TimelineClip) => effectInstances![0]!.params
  // Takes out what stands between the brackets of the layer call, as source text: a quoted id or a
  // JSON list of them.
  const followedBy = ({ props }: TimelineClip) =>
    /layer\((.*?)\)\./.exec(`${props!.expressions!.rotation!.params!.__customCode}`)![1]
  const cut = run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'M', splitTime: 2 } })
  // Cutting M ends its id and makes M_a and M_b. A reference to only one of them would lose the
  // matte for half of the time.
  expect(clipOf(cut, 'A').trackMatteSource).toEqual(['M_a', 'M_b'])
  expect(mapOf(clipOf(cut, 'A'))).toEqual({ mapLayer: ['M_a', 'M_b'], hAmount: 9 })
  expect(followedBy(clipOf(cut, 'A'))).toBe('["M_a","M_b"]')
  const heal = { leftClipId: 'M_a', rightClipId: 'M_b' }
  const healed = run(cut, { type: 'HEAL_THROUGH_EDIT', payload: heal })
  // Joining keeps the id of the left piece, and the list shrinks to a plain id again instead of a
  // list with one entry.
  expect(clipOf(healed, 'A').trackMatteSource).toBe('M_a')
  expect(mapOf(clipOf(healed, 'A')).mapLayer).toBe('M_a')
  expect(followedBy(clipOf(healed, 'A'))).toBe('"M_a"')
  // The track of A comes first, so the copy at index 0 is that of A and the two behind it are the
  // copied pieces of M. The copied A must name these and not the originals.
  const copied = copyClips(
    cut,
    cut.tracks.flatMap(({ clips }) => clips),
  ).clips
  const copies = copied.slice(1).map(({ id }) => id)
  expect([copied[0]!.trackMatteSource, mapOf(copied[0]!).mapLayer]).toEqual([copies, copies])
  expect(followedBy(copied[0]!)).toBe(JSON.stringify(copies))
})

test('a clip goes on following another that is cut, and what is left of it', () => {
  const state = project([
    track('v2', [clip('A', 0, 4, { parentClipId: 'P' })]),
    track('v1', [clip('P', 0, 4, { props: { scale: 200 } })]),
  ])
  // Gives the scale of A once for each clip on the lower track, with that clip as the only
  // possible parent. A piece that A does not follow would give 1 instead of 2.
  const scales = (film: EditorState) =>
    film.tracks[1]!.clips.map((parent) => computeEffectiveScale(clipOf(film, 'A'), [parent]))
  const cut = run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'P', splitTime: 3 } })
  expect(scales(cut)).toEqual([2, 2])
  const exposed = { clipId: 'P', propertyPath: 'scale', label: 'Größe', type: 'number' }
  const template = run(
    state,
    { type: 'EXPOSE_ESSENTIAL_GRAPHIC', payload: exposed },
    { type: 'SPLIT_CLIP', payload: { clipId: 'P', splitTime: 3 } },
  )
  // An exposed control stays a single entry and goes over to the first piece, unlike the parent
  // link, which holds for both.
  expect(template.essentialGraphics).toMatchObject([{ ...exposed, clipId: 'P_a' }])
  expect(scales(run(cut, { type: 'DELETE_CLIP', payload: { clipId: 'P_a' } }))).toEqual([2])
  const payload = { clipId: 'P', trackId: 'v1', freezeTime: 3, duration: 1 }
  // Freezing at 3 leaves three clips, the part before, the still and the rest, and A must follow
  // them all.
  expect(scales(run(state, { type: 'FREEZE_FRAME', payload }))).toEqual([2, 2, 2])
  const gone = run(cut, { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['P_a', 'P_b'] } })
  // With the last piece gone the link ends, rather than naming a clip that no longer exists.
  expect(parentIdOf(clipOf(gone, 'A'))).toBeUndefined()
})

test.each(['C', null])('a clip that follows another can be led by %s', (parentClipId) => {
  const led = clip('A', 0, 2, { parentClipId: 'B' })
  const state = project([track('v', [led, clip('B', 2, 2), clip('C', 4, 2)])])
  const now = run(state, { type: 'SET_PARENT_CLIP', payload: { clipId: 'A', parentClipId } })
  expect(parentIdOf(clipOf(now, 'A')) ?? null).toBe(parentClipId)
  // A already follows B, so B following A would close a circle in which neither has a place of its
  // own. The action is refused and the state stays the same object.
  const circle = run(state, { type: 'SET_PARENT_CLIP', payload: { clipId: 'B', parentClipId: 'A' } })
  expect(circle).toBe(state)
})

test('in and out points and the work area are one range', () => {
  const marked = run(
    editorInitialState,
    { type: 'SET_TIMELINE_IN', payload: { time: 2 } },
    { type: 'SET_TIMELINE_OUT', payload: { time: 8 } },
    { type: 'TOGGLE_WORK_AREA' },
  )
  // Switching the work area off clears the In point but keeps 2 and 8 in the work area. The second
  // toggle takes the points back from there.
  expect(marked).toMatchObject({
    timelineInPoint: null,
    workAreaEnabled: false,
    workAreaIn: 2,
    workAreaOut: 8,
  })
  expect(run(marked, { type: 'TOGGLE_WORK_AREA' })).toMatchObject({ timelineInPoint: 2, timelineOutPoint: 8 })
})

test("what a collaborator sends can edit, but neither replace the project nor move one's view", () => {
  const state = project([track('v2', [clip('A', 0, 5)])])
  const remote = (type: string, payload: unknown) =>
    run(state, { type: 'APPLY_REMOTE_OPERATION', payload: { type, payload } })
  expect(clipOf(remote('MOVE_CLIP', { clipId: 'A', newStart: 3 }), 'A').start).toBe(3)
  // The first three exist as actions but are not open to others. The last is a name that plain
  // objects inherit, so a careless lookup of the type in a table would find something under it.
  for (const type of ['LOAD_PROJECT', 'RESTORE_FULL_STATE', 'SET_PLAYHEAD_POSITION', 'constructor'])
    expect(remote(type, {})).toBe(state)
})

test('tables of colour looks stay as long as a clip has them, also one that was cut out to be pasted or plays its film', () => {
  const state = project([track('v2', [clip('A', 0, 2), clip('B', 2, 2)])])
  // The text serves as file name and as table content, so different looks never share a name here
  // and the tables can be told apart by their codes.
  const apply = (clipId: string, codes: string): EditorAction => ({
    type: 'APPLY_LUT',
    payload: { clipId, lutFilename: codes, lutIntensity: 1, lutTable: { size: 2, codes } },
  })
  const cutOut = run(state, apply('A', 'old'), { type: 'SELECT_CLIP', payload: 'A' }, { type: 'COPY_CLIPS' })
  // A is deleted before B gets its look. When that second table is stored, only the clipboard
  // still holds a clip that needs the first.
  const later = run(cutOut, { type: 'DELETE_CLIP', payload: { clipId: 'A' } }, apply('B', 'new'))
  const codesOf = ({ lutTables = {} }: EditorState) => Object.values(lutTables).map(({ codes }) => codes)
  expect(codesOf(later)).toEqual(['old', 'new'])
  // With the clipboard emptied no clip has the old look, and the next look that is applied clears
  // its table away.
  expect(codesOf(run({ ...later, clipboard: null }, apply('B', 'newer')))).not.toContain('old')

  const render: EditorAction = {
    type: 'REPLACE_WITH_RENDER',
    payload: { clipId: 'A', mediaId: 'r', format: 'mp4' },
  }
  // A now plays its rendered file, yet its look must outlast the table stored for B.
  const rendered = run(state, apply('A', 'old'), render, apply('B', 'new'))
  expect(codesOf(rendered)).toEqual(['old', 'new'])

  const history = createEditorHistory(state)
  history.dispatch(apply('A', 'wrong clip'))
  // The grade is copied before the undo, so its table has to stay even when no clip wears the look
  // any more; otherwise there would be nothing to paste.
  history.dispatch({ type: 'COPY_COLOR_GRADE', payload: { clipId: 'A' } })
  history.undo()
  expect(codesOf(history.getState())).toEqual(['wrong clip'])
})

test('two colour looks whose files have one name can be told apart', () => {
  const state = project([track('v', [clip('A', 0, 2), clip('B', 2, 2), clip('C', 4, 2)])])
  // The file name is the same for each look here, so only the codes can tell them apart.
  const apply = (clipId: string, codes: string): EditorAction => ({
    type: 'APPLY_LUT',
    payload: { clipId, lutFilename: 'Film.cube', lutIntensity: 1, lutTable: { size: 2, codes } },
  })
  const { tracks } = run(state, apply('A', 'warm'), apply('B', 'cold'), apply('C', 'warm'))
  const names = tracks[0]!.clips.map((clip) => simpleColorOf(clip).lut!.filename)
  // Cold finds the name taken by other codes and gets a number. The second warm has the codes of
  // the first and shares its name instead of becoming a third.
  expect(names).toEqual(['Film.cube', 'Film.cube (2)', 'Film.cube'])
  // Whoever compares both on one clip finds both in the list.
  const [compared] = run(state, apply('A', 'warm'), apply('A', 'cold')).tracks[0]!.clips
  // The second look replaces the first on the clip, but the first name still counts as taken.
  // Otherwise both would be listed as one.
  expect(simpleColorOf(compared!).lut!.filename).toBe('Film.cube (2)')
})

test('a new cut-out takes the place of the one before, for effects too', () => {
  const mask = (id: string) => ({ id, name: id, vertices: [] })
  // The effect is limited to both masks by their ids. If only the mask list changed, it would go
  // on naming a mask that is gone.
  const effectInstances = [{ instanceId: 'e', maskIds: ['roto-1', 'own'] }] as EffectInstance[]
  const state = project([
    track('v1', [clip('A', 0, 5, { bezierMasks: [mask('roto-1'), mask('own')], effectInstances })]),
  ])
  const cut = clipOf(
    run(state, { type: 'SET_ROTO_MASK', payload: { clipId: 'A', mask: mask('roto-2') } }),
    'A',
  )
  // The new cut-out goes to the end and the mask called own stays, in the clip and in the effect
  // alike.
  expect(cut.bezierMasks?.map(({ id }) => id)).toEqual(['own', 'roto-2'])
  expect(cut.effectInstances?.[0]?.maskIds).toEqual(['own', 'roto-2'])
})

// The track runs 768 to the right in 4 seconds, which is 40 in the units of the mask, so 10 goes
// to 50. Drawn at second 3, halfway through the title's track, the mask must be at 10 there, so it
// runs from -10 to 30. On a picture of twice the size the same way is only 20 of its own units,
// from 10 to 30.
test.each([
  ['where it was drawn', 3, {}, 1, [-10, 30]],
  ['where something else is tracked in the same long take', 7, {}, 7, [10, 50]],
  ['at the first tracked picture otherwise', undefined, {}, 1, [10, 50]],
  ['on a picture that is twice as large', undefined, { scale: 200 }, 1, [10, 30]],
])('a mask that follows the track beside it fits %s', (_, time, props, begins, places) => {
  const posX = [
    { id: 'tk-0', time: 0, value: 0 },
    { id: 'tk-1', time: 4, value: 768 },
  ]
  const mask = { id: 'm', name: 'Maske', vertices: [{ x: 10, y: 20 }] }
  const state = project([
    track('v1', [clip('film', 0, 9, { props, bezierMasks: [mask] })]),
    track('v2', [
      clip('other', 7, 2, { keyframes: { posX } }),
      clip('title', 1, 5, { keyframes: { posX } }),
      clip('later', 60, 5, { keyframes: { posX } }),
    ]),
  ])
  const payload = { clipId: 'film', maskId: 'm', trackerPointId: 'auto', time }
  const led = clipOf(run(state, { type: 'LINK_MASK_TO_TRACKER', payload }), 'film').bezierMasks![0]!
  const path = led.keyframes!.vertices!
  // Keyframes of the track count from the start of its own clip, those of the mask from the film
  // at 0. The title at 1 therefore gives 1 and 5, the other clip at 7 gives 7 and 11.
  expect(path.map(({ time }) => time)).toEqual([begins, begins + 4])
  expect(path.map(({ vertices }) => Math.round(vertices[0]!.x))).toEqual(places)
})

// Null stands for code that must stay as it is. That holds for code reading the control of the
// same name on A, and for a longer name that merely begins alike.
test.each([
  ['M', 'effect("Regler").value * 2', 'effect("Höhe \\"oben\\"").value * 2'],
  [
    'A',
    `thisComp.layer(["M_a","M_b"]).effect('Regler').value`,
    'thisComp.layer(["M_a","M_b"]).effect("Höhe \\"oben\\"").value',
  ],
  ['M', 'thisComp.layer("A").effect("Regler").value + effect("Regler 2").value', null],
  ['A', 'effect("Regler").value', null],
])('code of %s goes on reading the control of a cut clip that gets another name: %s', (reader, code, now) => {
  const control = (instanceId: string, name: string): EffectInstance => ({
    instanceId,
    effectId: 'sliderControl',
    name,
    enabled: true,
    params: { value: 1 },
    keyframes: {},
  })
  const reading = (id: string) =>
    id === reader ? { expressions: { posX: { type: 'custom', params: { __customCode: code } } } } : {}
  // Two controls with one name on a clip make the order count, since code finds just the first of
  // them.
  const own = [control('first', 'Regler'), control('second', 'Regler')]
  const film = project([
    track('v2', [
      clip('A', 0, 4, { effectInstances: [control('x', 'Regler')], props: reading('A'), locked: true }),
    ]),
    track('v1', [clip('M', 0, 4, { effectInstances: own, props: reading('M') })]),
  ])
  const named = (instanceId: string, name: string): EditorAction => ({
    type: 'UPDATE_EFFECT_INSTANCE',
    payload: { clipId: 'M_b', instanceId, updates: { name } },
  })
  const cut = { type: 'SPLIT_CLIP', payload: { clipId: 'M', splitTime: 2 } } as const
  // Of several with one name, code reads the first.
  const after = run(film, cut, named('second', 'Tiefe'), named('first', 'Höhe "oben"'))
  // M is cut before the renaming, so its code lives on in two pieces, and both must be rewritten
  // although only M_b is named in the action.
  const readers = reader === 'M' ? ['M_a', 'M_b'] : ['A']
  for (const id of readers)
    expect(clipOf(after, id).props!.expressions!.posX!.params!.__customCode).toBe(now ?? code)
  const back = clipOf(run(after, named('first', 'Regler')), readers[0]!)
  // Going back restores the old code except for its quotes: a rewritten name is put in double
  // ones, so the row with single quotes is compared in that form.
  expect(back.props!.expressions!.posX!.params!.__customCode).toBe(code.replace("'Regler'", '"Regler"'))
  const names = (id: string) => clipOf(after, id).effectInstances!.map(({ name }) => name)
  // The piece M_a gets the new name for its first control too, so that code reading both pieces
  // finds it in either. The control on A only shares the old name and keeps it.
  expect([names('M_a')[0], names('M_b'), names('A')]).toEqual([
    'Höhe "oben"',
    ['Höhe "oben"', 'Tiefe'],
    ['Regler'],
  ])
})
