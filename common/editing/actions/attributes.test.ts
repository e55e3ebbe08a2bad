/*
 * Copies one clip, pastes chosen groups of its attributes onto another and checks what arrives and
 * what the target keeps. Most tests start from `film`, where A has its sound beside it as A_audio
 * and B still has its own, so that each way between the two can be tried. `pasted` then selects,
 * copies, selects again and pastes; this order matters, as the paste reads the clipboard and goes
 * to what is selected at that moment. What is compared is mostly the result as it is seen or
 * heard, such as a volume, a place or the layout of a track.
 */
import { expect, test } from 'vitest'
import { clipVolumeAt } from '@/common/audio'
import { clipCropInsets } from '@/common/geometry'
import { propsAt } from '@/common/keyframes'
import { drawnPicture, SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import type { EditorState, TimelineClip } from '@/common/project'
import { interview } from '../anyInterview/film'
import { createEffectInstance } from '../effects'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, layout, project, run, track } from '../testing'

/**
 * Falls from 100 at second 0 to 20 at second 1, in the time of the clip that it is given to.
 */
const drawn = [100, 20].map((value, time) => ({ time, value }))
const own = { mediaId: 'own' }

/** The sound of A lies on a track of its own, B has its own in it. */
const film = (a: Partial<TimelineClip> = {}, b: Partial<TimelineClip> = {}): EditorState =>
  run(
    project([
      track('v', [clip('A', 0, 4, { ...own, ...a }), clip('B', 10, 4, b)]),
      track('a', [], { type: 'audio' }),
    ]),
    { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'A' } },
  )

/** As people do it: pictures are chosen with their sounds. */
const pasted = (state: EditorState, from: string, to: string, attributes: Record<string, boolean>) =>
  run(
    state,
    { type: 'SELECT_CLIP', payload: from },
    { type: 'COPY_CLIPS' },
    { type: 'SELECT_CLIP', payload: to },
    { type: 'PASTE_ATTRIBUTES', payload: { attributes } },
  )

/**
 * In percent and in the order picture A, its sound, B. The picture counts as well, because a
 * volume pasted onto it must not make it heard next to its own sound.
 */
const heard = (state: EditorState, time = 0) =>
  ['A', 'A_audio', 'B'].map((id) => Math.round(clipVolumeAt(clipOf(state, id), time) * 100))

test.each<[string, EditorState, string, string, number[]]>([
  ['from a picture with its sound beside it', film({ audio: { volume: 30 } }), 'A', 'B', [0, 30, 30]],
  ['to a picture with its sound beside it', film({}, { audio: { volume: 30 } }), 'B', 'A', [0, 30, 30]],
  [
    'to a drawn volume',
    film({ keyframes: { volume: drawn } }, { audio: { volume: 50 } }),
    'B',
    'A',
    [0, 50, 50],
  ],
])('a pasted volume is heard once: %s', (_name, state, from, to, volumes) => {
  // The drawn volume begins at 100, so to be heard at 50 its keyframes have to change; a new
  // `audio.volume` alone would be covered by them.
  expect(heard(pasted(state, from, to, { audio: true }))).toEqual(volumes)
})

test.each([
  ['at a side that holds it', { responsive: { anchorX: 'left', marginX: 10 }, posX: 0 }],
  ['anywhere', { posX: 300 }],
])('a name that stands %s gives another one its place', (_, props) => {
  // B is held at the right, so a paste that only added values would leave it there with the place
  // of A. The old hold has to go even where A has none.
  const held = { responsive: { anchorX: 'right' }, posX: 0 }
  const names = [props, held].map((props, i) => clip('AB'[i]!, 5 * i, 4, { type: 'text', props }))
  const after = pasted(project([track('t', names, { type: 'text' })]), 'A', 'B', { transform: true })
  // Keys that are present but undefined count as missing here, which is how a released hold looks.
  expect(clipOf(after, 'B').props).toEqual(props)
})

test('a name on a line at a side gives another one its place, and not its line', () => {
  const textPath = { pathData: 'M 0 0 L 900 0', startOffset: 60 }
  // The hold is fitted to the name, and B is a longer one, so its layout is worked out again after
  // the paste. Just the side is compared, as the numbers beside it depend on the text.
  const onLine = { text: 'Ada', textPath, responsive: { anchorX: 'left', isFitted: true } } as const
  const names = [onLine, { text: 'Maximilian Sommerfeld, Hebamme in Husum' }]
  const clips = names.map((props, i) => clip('AB'[i]!, 5 * i, 4, { type: 'text', props }))
  const after = pasted(project([track('t', clips, { type: 'text' })]), 'A', 'B', { transform: true })
  expect(clipOf(after, 'B').props).toMatchObject({ responsive: { anchorX: 'left' } })
  expect(clipOf(after, 'B').props?.textPath).toBeUndefined()
})

test('pasted sound settings leave each clip the gain that was measured for it', () => {
  // What is passed as `more` stands for settings that may be copied, unlike the gain beside them.
  const audio = (gain: number, more = {}) => ({
    volume: 100,
    effects: { autoLevel: { enabled: true, gain }, ...more },
  })
  const state = film({ audio: audio(-6) }, { audio: audio(12, { reverb: { enabled: true } }) })
  // The reverb comes from B, while −6 stays instead of the 12 that was measured for B.
  expect(clipOf(pasted(state, 'B', 'A', { audio: true }), 'A_audio').audio?.effects).toEqual({
    autoLevel: { enabled: true, gain: -6 },
    reverb: { enabled: true },
  })
  // Without a gain of its own the target gets none, rather than the one of the copied sound.
  const plain = clipOf(pasted(film({}, { audio: audio(12) }), 'B', 'A', { audio: true }), 'A_audio')
  expect(plain.audio?.effects?.autoLevel).toBeUndefined()
})

test.each([
  ['of its own', film({}, { keyframes: { volume: drawn, scale: drawn } }), 'B', 'B'],
  ['beside it', film({ keyframes: { volume: drawn, scale: drawn } }), 'A', 'A_audio'],
])(
  'pasted keyframes of a picture leave another one the drawn volume of a sound %s',
  (_, state, to, sound) => {
    // It has no volume keyframes, so the paste has nothing to put in place of the drawn volume and
    // must not clear it either.
    const photo = clip('photo', 20, 4, { type: 'image', keyframes: { opacity: drawn } })
    const tracks = state.tracks.with(0, { ...state.tracks[0]!, clips: [...state.tracks[0]!.clips, photo] })
    const now = pasted({ ...state, tracks }, 'photo', to, { keyframes: true })
    // The scale keyframes are gone: a paste of keyframes replaces how the picture moves, and of
    // the old ones keeps those for sound.
    expect(clipOf(now, to).keyframes).toEqual({ volume: drawn, opacity: drawn })
    expect(clipOf(now, sound).keyframes?.volume).toEqual(drawn)
  },
)

test('a round mask is as round on an upright film that it is pasted to', () => {
  const mask = { enabled: true, presetId: 'circle', transform: { scale: 1 } }
  const media = [
    { id: 'own', name: 'own', type: 'video' as const, width: 1920, height: 1080 },
    { id: 'phone', name: 'phone', type: 'video' as const, width: 1080, height: 1920 },
  ]
  // An animated scale overrides the one in the mask, so both have to be converted: by 1080 / 1920
  // = 0.5625, which makes 1.125 of 2. For this the keyframes must be on the clip before the mask
  // is fitted to it.
  const keyframes = { maskScale: [{ time: 0, value: 2 }] }
  const state = { ...film({ props: { mask }, keyframes }, { mediaId: 'phone' }), media }
  expect(clipOf(pasted(state, 'A', 'B', { mask: true, keyframes: true }), 'B')).toMatchObject({
    props: { mask: { transform: { scale: expect.closeTo(0.5625) } } },
    keyframes: { maskScale: [{ value: expect.closeTo(1.125) }] },
  })
})

test('masks are pasted by themselves, and those that an effect acts in come with it', () => {
  // What sets the two apart is `maskIds` of the blur: a mask that is named there limits the
  // effect, and one that isn't cuts out the clip itself.
  const [cut, forBlur] = ['cut', 'forBlur'].map((id) => ({ id, name: id, vertices: [{ x: 50, y: 20 }] }))
  const blur = { ...createEffectInstance('gaussianBlur')!, maskIds: ['forBlur'] }
  const mask = { enabled: true, type: 'shape', presetId: 'circle' }
  const state = film({ bezierMasks: [cut!, forBlur!], effectInstances: [blur], props: { mask } })
  const masked = clipOf(pasted(state, 'A', 'B', { mask: true }), 'B')
  // Arrays have to match in length, so this also proves that the other mask stayed behind.
  expect(masked).toMatchObject({ bezierMasks: [cut], props: { mask } })
  const blurred = clipOf(pasted(state, 'A', 'B', { effects: true }), 'B')
  expect(blurred).toMatchObject({ bezierMasks: [forBlur], effectInstances: [{ maskIds: ['forBlur'] }] })
  // It would cut out a title or a photo, which have no earlier pictures.
  const echo = { ...createEffectInstance('echo')!, maskIds: ['forBlur'] }
  // The mask is left out together with its effect, since without an effect that names it, it would
  // act on the whole clip.
  for (const type of ['text', 'image'] as const) {
    const still = film({ bezierMasks: [forBlur!], effectInstances: [echo] }, { type })
    expect(clipOf(pasted(still, 'A', 'B', { effects: true }), 'B').bezierMasks).toBeUndefined()
  }
  // “Auf Auswahl”, and an own preset.
  const stack = { effectInstances: [blur], bezierMasks: [cut!, forBlur!] }
  // Both ways are handed the two masks, and just the one that the blur names may reach the clip.
  const stacked = run(state, { type: 'APPLY_EFFECT_STACK', payload: { clipId: 'B', ...stack } })
  const saved = run(state, { type: 'SAVE_EFFECT_PRESET', payload: { name: 'Gesicht', ...stack } })
  const presetId = saved.effectPresets[0]!.id
  const loaded = run(saved, { type: 'LOAD_EFFECT_PRESET', payload: { clipId: 'B', presetId } })
  for (const film of [stacked, loaded])
    expect(clipOf(film, 'B')).toMatchObject({
      bezierMasks: [forBlur],
      effectInstances: [{ maskIds: ['forBlur'] }],
    })
})

test('a preset from a wide film hides the same part of a picture in an upright one, as much as there', () => {
  const media = [{ id: 'own', name: 'own', type: 'video' as const, width: 1920, height: 1080 }]
  const blur = { ...createEffectInstance('gaussianBlur', { radius: 32 })!, maskIds: ['face'] }
  const bezierMasks = [{ id: 'face', name: 'Gesicht', vertices: [{ x: 30, y: 20, outX: 10, outY: 10 }] }]
  // The film that the preset is saved in has the format of the picture, so the picture fills it
  // and a percentage of the frame is also one of the picture.
  const wide = { ...film({}, own), media, canvasSettings: { width: 1920, height: 1080 } } as EditorState
  const payload = { name: 'Gesicht', effectInstances: [blur], bezierMasks }
  const saved = run(wide, { type: 'SAVE_EFFECT_PRESET', payload })
  // Just the canvas changes between saving and loading, so the differences below come from its
  // format alone.
  const upright = { ...saved, canvasSettings: { ...saved.canvasSettings, width: 1080, height: 1920 } }
  const presetId = saved.effectPresets[0]!.id
  const { bezierMasks: [mask] = [], effectInstances: [effect] = [] } = clipOf(
    run(upright, { type: 'LOAD_EFFECT_PRESET', payload: { clipId: 'B', presetId } }),
    'B',
  )
  // The picture is 607.5 pixels high there, in the middle.
  const share = 607.5 / 1920
  // The point lies 30 above the middle and its handle reaches 10 down. Both shrink by 0.316 to
  // about 9.5 and 3.2, so y becomes about 40.5. Across, the picture still fills the frame, and x
  // stays.
  const [y, outY] = [50 - 30 * share, 10 * share].map((value) => expect.closeTo(value))
  expect(mask!.vertices).toEqual([{ x: expect.closeTo(30), y, outX: expect.closeTo(10), outY }])
  // The picture is 1080 wide instead of 1920, so a radius of 32 becomes 18 to look as strong.
  expect(effect!.params.radius).toBeCloseTo(18)
})

test('a pasted value shows at the playhead where the clip is animated', () => {
  const state = film({ keyframes: { opacity: drawn } }, { props: { opacity: 40 } })
  // The playhead is within A, so the value becomes a keyframe at second 2 and the earlier ones
  // stay.
  const { keyframes } = clipOf(pasted({ ...state, playheadPosition: 2 }, 'B', 'A', { opacity: true }), 'A')
  expect(keyframes?.opacity?.at(-1)).toMatchObject({ time: 2, value: 40 })
})

test('with all that moves pasted, a clip that moved stands where the copied one does', () => {
  const state = film({ keyframes: { posX: drawn } }, { props: { posX: 300 } })
  const after = pasted(state, 'B', 'A', { transform: true, keyframes: true })
  // Its old keyframes would put it at 20 here. They are dropped before the values are pasted, so
  // 300 holds at each moment.
  expect(propsAt(clipOf(after, 'A'), 1)?.posX).toBe(300)
})

test('a place that is pasted onto a clip that moves somewhere else in the film holds for all of it', () => {
  const state = film({ props: { posX: 300 } }, { keyframes: { posX: drawn, opacity: drawn } })
  const { keyframes, props } = clipOf(pasted(state, 'A', 'B', { transform: true }), 'B')
  // With the playhead outside B, nobody would see a keyframe being set, so those of the pasted
  // property go and the value counts throughout. Opacity wasn't pasted and keeps its course.
  expect([props?.posX, keyframes]).toEqual([300, { opacity: drawn }])
})

test('a sound that begins before its picture stays in step with it at a pasted speed', () => {
  const state = film({ start: 4 }, { speed: { mode: 'standard', rate: 2 } })
  // The sound now runs from 3 to 8, one second ahead of the picture.
  const early = run(state, {
    type: 'TRIM_CLIP',
    payload: { clipId: 'A_audio', newStart: 3, newDuration: 5 },
  })
  const faster = pasted(early, 'B', 'A', { speed: true })
  // At double speed its five seconds become 2.5 and the lead of one second becomes half a second,
  // so it starts at 3.5 and still ends with the picture.
  expect([layout(faster, 'v'), layout(faster, 'a')]).toEqual(['A 4–6, B 10–14', 'A_audio 3.5–6'])
})

test('with its speed pasted, a clip also moves and sounds as the copied one', () => {
  const fast: Partial<TimelineClip> = {
    speed: { mode: 'standard', rate: 2 },
    audio: { volume: 30 },
    keyframes: { scale: drawn },
  }
  const after = pasted(film({}, fast), 'B', 'A', { speed: true, audio: true, keyframes: true })
  // The times are the same as on B, though A became faster in the same paste: the speed is changed
  // first, so keyframes that are pasted afterwards aren't squeezed by it.
  expect(clipOf(after, 'A').keyframes?.scale).toEqual(drawn)
  expect(heard(after)).toEqual([0, 30, 30])
})

test('a photo and a picture that stands still last as long at a pasted speed', () => {
  const fast = clip('fast', 0, 4, { speed: { mode: 'standard', rate: 2 } })
  // Neither has a speed, just a length that can be chosen freely, so to apply the rate would halve
  // how long they stay.
  const still = [clip('photo', 4, 4, { type: 'image' }), clip('held', 8, 4, { isFreezeFrame: true })]
  const after = run(
    project([track('v', [fast, ...still])]),
    { type: 'SELECT_CLIPS', payload: ['fast'] },
    { type: 'COPY_CLIPS' },
    { type: 'SELECT_CLIPS', payload: ['photo', 'held'] },
    { type: 'PASTE_ATTRIBUTES', payload: { attributes: { speed: true } } },
  )
  expect(layout(after, 'v')).toBe('fast 0–4, photo 4–8, held 8–12')
})

test('a photo that stays longer makes no film slower', () => {
  // The rate of 0.5 on a photo says nothing about a speed, so the paste must not take it from
  // there.
  const longer = film({}, { type: 'image', speed: { mode: 'standard', rate: 0.5 } })
  expect(layout(pasted(longer, 'B', 'A', { speed: true }), 'v')).toBe(layout(longer, 'v'))
})

test('the sound beside a locked picture stays in step with it', () => {
  const state = run(film({}, { speed: { mode: 'standard', rate: 2 } }), {
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId: 'A', props: { locked: true } },
  })
  // The sound is selected together with its picture and isn't locked itself. It is passed over all
  // the same, because it follows the picture, and that keeps its speed.
  const after = pasted(state, 'B', 'A', { speed: true })
  expect(clipOf(after, 'A_audio')).toEqual(clipOf(state, 'A_audio'))
})

test('beside a picture the camera gets the level of the copied camera, and the recorder that of the recorder', () => {
  const sounds = ['camera', 'recorder']
  const level = (name: string, volume: number): EditorAction => ({
    type: 'UPDATE_CLIP_AUDIO',
    payload: { clipId: `p0-${name}`, audio: { volume } },
  })
  // The picture comes first, so it is the source of the paste, and its two sounds are on the
  // clipboard with it.
  const choose = (id: string): EditorAction => ({
    type: 'SELECT_CLIPS',
    payload: [id, ...sounds.map((name) => `${id}-${name}`)],
  })
  const state = run(
    interview(5),
    level('camera', 10),
    level('recorder', 120),
    choose('p0'),
    { type: 'COPY_CLIPS' },
    choose('p3'),
    { type: 'PASTE_ATTRIBUTES', payload: { attributes: { audio: true } } },
  )
  // Each sound takes the level that was copied from its own track. With levels this far apart, a
  // swap or one level for both would show.
  expect(sounds.map((name) => clipOf(state, `p3-${name}`).audio?.volume)).toEqual([10, 120])
})

test('a pasted place keeps two speakers side by side', () => {
  const half = splitLayoutProps(SPLIT_LAYOUTS[1]!, { width: 1920, height: 1080 })
  const state = run(interview(5), { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'p0', props: half } })
  // The crop and the part of the frame have to come along with the place, or the second speaker
  // would cover the first one.
  expect(clipOf(pasted(state, 'p0', 'p3', { transform: true }), 'p3').props).toMatchObject(half)
})

test('a pasted half of the frame is filled by somebody who was filmed upright, too', () => {
  const sizes = { wide: { width: 1920, height: 1080 }, phone: { width: 1080, height: 1920 } }
  const media = Object.entries(sizes).map(([id, size]) => ({ id, name: id, type: 'video' as const, ...size }))
  // The frame stays wide in both cases and just the picture differs, so the crop for the phone has
  // to be worked out anew instead of being copied.
  const half = (size = sizes.wide) =>
    splitLayoutProps(SPLIT_LAYOUTS[1]!, sizes.wide, drawnPicture({}, size, sizes.wide))
  const film = [clip('A', 0, 4, { mediaId: 'wide', props: half() }), clip('B', 4, 4, { mediaId: 'phone' })]
  const state = pasted(project([track('v', film)], { media }), 'A', 'B', { transform: true })
  expect(clipOf(state, 'B').props).toMatchObject(half(sizes.phone))
})

test('a pasted place leaves a title whole', () => {
  const half = splitLayoutProps(SPLIT_LAYOUTS[1]!, { width: 1920, height: 1080 })
  const title = clip('T', 5, 4, { type: 'text', props: { text: 'Willkommen' } })
  const state = project([track('v', [clip('A', 0, 4, { props: half }), title])])
  const { props = {} } = clipOf(pasted(state, 'A', 'T', { transform: true }), 'T')
  // The title moves to the middle of the left half, a quarter of 1920 from the centre, but takes
  // no crop, which would cut off its letters.
  expect([props.posX, clipCropInsets(props, null, { width: 1920, height: 1080 })]).toEqual([-480, null])
})
