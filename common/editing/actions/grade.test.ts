/*
 * Checks how colour grades, effects and masks travel between clips, and when a clip counts as
 * graded at all. Most tests put a source clip and one or more targets on a single track, copy from
 * one, paste onto the others through the reducer's actions and compare what the target then holds.
 * A grade can live in three places: the simple colour settings, some of the effect instances, and
 * the plain props of older projects. The tests pin down which of these a paste replaces and which
 * it leaves.
 */
import { expect, test } from 'vitest'
import type { SimpleColor } from '@/common/effects'
import type { EditorState, EffectInstance, TimelineClip } from '@/common/project'
import { hasGrade } from '../effects'
import { isThroughEdit } from '../ops/join'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, project, run, track } from '../testing'

/**
 * The instance id derives from the effect id alone, so the same effect on two clips has the same
 * instance id.
 */
const effect = (effectId: string): EffectInstance => ({
  instanceId: `${effectId}-1`,
  effectId,
  name: effectId,
  enabled: true,
  params: {},
  keyframes: {},
})
const simpleColor = { adjust: { light: { exposure: 20 } }, lut: { filename: 'warm', intensity: 1 } }
/**
 * The source mixes three colour effects with a blur, so a paste that takes too much or too little
 * shows in the list of ids.
 */
const film = (to: Partial<TimelineClip> = {}) =>
  project([
    track('v', [
      clip('from', 0, 4, {
        props: { simpleColor },
        effectInstances: ['liftGammaGain', 'hueCurves', 'hslSecondary', 'gaussianBlur'].map(effect),
      }),
      clip('to', 4, 4, to),
      clip('held', 8, 4, { locked: true }),
    ]),
  ])

/**
 * Both clipboards are filled before pasting, so the same helper serves a pasted grade and pasted
 * attributes.
 */
const pasted = (state: EditorState, ...paste: EditorAction[]) => {
  const now = run(
    state,
    { type: 'SELECT_CLIPS', payload: ['from'] },
    { type: 'COPY_CLIPS' },
    { type: 'COPY_COLOR_GRADE', payload: { clipId: 'from' } },
    { type: 'SELECT_CLIPS', payload: ['to', 'held'] },
    ...paste,
  )
  const { props, effectInstances = [] } = clipOf(now, 'to')
  return [props?.simpleColor, effectInstances.map(({ effectId }) => effectId)]
}
const attributes = (wanted: Record<string, boolean>): EditorAction => ({
  type: 'PASTE_ATTRIBUTES',
  payload: { attributes: wanted },
})
/**
 * Those of the source's effects that belong to a grade; gaussianBlur is left out on purpose.
 */
const TOOLS = ['liftGammaGain', 'hueCurves', 'hslSecondary']

test('a grade is pasted whole and leaves other effects alone; a locked clip among the chosen ones stays as it is', () => {
  const own = { effectInstances: [effect('gaussianBlur'), effect('liftGammaGain')] }
  // The target's own liftGammaGain is replaced, not doubled, while its blur stays in front.
  expect(pasted(film(own), { type: 'PASTE_COLOR_GRADE' })).toEqual([simpleColor, ['gaussianBlur', ...TOOLS]])
})

test('a grade of an older project takes the place of another one, too', () => {
  // Here the grade sits in plain props. Saturation and vignette are part of it, scale is not.
  const row = [
    clip('from', 0, 4, { props: { saturation: 0, vignette: 40, scale: 50 } }),
    clip('to', 4, 4, { props: { simpleColor, contrast: 150, scale: 80 } }),
  ]
  const copied = run(
    project([track('v', row)]),
    { type: 'COPY_COLOR_GRADE', payload: { clipId: 'from' } },
    { type: 'SELECT_CLIPS', payload: ['to'] },
    { type: 'PASTE_COLOR_GRADE' },
  )
  // The newer colour settings and the contrast go although the pasted grade has neither, and the
  // target keeps its own scale of 80.
  expect(clipOf(copied, 'to').props).toEqual({ saturation: 0, vignette: 40, scale: 80 })
  const film: EditorAction = {
    type: 'REPLACE_WITH_RENDER',
    payload: { clipId: 'from', mediaId: 'film', format: 'mp4' },
  }
  const fromFilm = run(project([track('v', row)]), film, {
    type: 'COPY_COLOR_GRADE',
    payload: { clipId: 'from' },
  })
  // Replacing the clip with its rendered film must not lose the grade: copying from it gives the
  // same clipboard as before.
  expect(fromFilm.colorClipboard).toEqual(copied.colorClipboard)
  expect(hasGrade(clipOf(copied, 'to'))).toBe(true)
  // As earlier versions made each clip.
  expect(hasGrade({ props: { saturation: 100, hue: 0, lutPreset: 'none' } })).toBe(false)
})

const curve = (...points: [x: number, y: number][]) => ({
  rgb: { points: points.map(([x, y]) => ({ x, y })) },
})
// Settings at their neutral value count as no grade, and so does a range that was merely opened. A
// curve counts once it has an extra point, even one on the diagonal such as 0.5, 0.5, or when it
// doesn't reach from 0 to 1.
test.each<[string, SimpleColor, boolean]>([
  ['a range that was only looked at', { hsl: { active: 'blau', values: {}, customHue: 200 } }, false],
  [
    'what was put back',
    { adjust: { light: { exposure: 0 } }, curves: curve([0, 0], [1, 1]), lut: null },
    false,
  ],
  [
    'paler blue',
    { hsl: { active: 'rot', values: { blau: { hue: 0, sat: -5, lum: 0 } }, customHue: 0 } },
    true,
  ],
  ['a bent curve', { curves: curve([0, 0], [0.5, 0.6], [1, 1]) }, true],
  ['a curve that is steeper around a point', { curves: curve([0, 0], [0.5, 0.5], [1, 1]) }, true],
  ['a curve that ends early', { curves: curve([0.2, 0.2], [1, 1]) }, true],
])('%s: whether a piece of a clip has other colours than the one beside it', (_, simpleColor, isOther) => {
  const payload = { clipId: 'A_b', property: 'simpleColor', value: simpleColor }
  // The second round puts a colour effect on the clip before it is split. Both pieces then count
  // as graded, but the cut between them stays a through edit as long as the simple colours don't
  // differ.
  for (const effectInstances of [[], [effect('liftGammaGain')]]) {
    const film = project([track('v', [clip('A', 0, 4, { effectInstances })])])
    const cut = run(film, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 2 } })
    const [left, right] = run(cut, { type: 'UPDATE_CLIP_PROPS', payload }).tracks[0]!.clips
    expect([hasGrade(right!), isThroughEdit(left!, right!)]).toEqual([
      isOther || effectInstances.length > 0,
      !isOther,
    ])
  }
})

test.each([
  ['colours', { colorGrade: true }, [simpleColor, TOOLS]],
  ['effects', { effects: true }, [undefined, ['gaussianBlur']]],
  ['both', { colorGrade: true, effects: true }, [simpleColor, [...TOOLS, 'gaussianBlur']]],
])('of the attributes, %s are just that', (_name, wanted, expected) => {
  const state = film()
  // The locked clip is taken out, which leaves a track with just the source and the target.
  const open = { ...state, tracks: [{ ...state.tracks[0]!, clips: state.tracks[0]!.clips.slice(0, 2) }] }
  expect(pasted(open, attributes(wanted))).toEqual(expected)
})

test('effects from elsewhere leave a clip the colours that they bring none of', () => {
  const own = { effectInstances: [effect('liftGammaGain'), effect('hueCurves'), effect('sharpen')] }
  const payload = { clipId: 'to', effectInstances: [effect('gaussianBlur'), effect('hueCurves')] }
  // The stack has no frame and no masks. Its hueCurves replaces the clip's, sharpen goes because
  // it is no colour effect, and liftGammaGain stays.
  const now = clipOf(run(film(own), { type: 'APPLY_EFFECT_STACK', payload }), 'to')
  expect(now.effectInstances!.map(({ effectId }) => effectId)).toEqual([
    'liftGammaGain',
    'gaussianBlur',
    'hueCurves',
  ])
})

test.each<[string, EditorAction[]]>([
  ['colours', [{ type: 'COPY_COLOR_GRADE', payload: { clipId: 'from' } }, { type: 'PASTE_COLOR_GRADE' }]],
  ['effects', [attributes({ effects: true })]],
  ['masks', [attributes({ mask: true })]],
])(
  '%s of a face act on it in the next shot, and go on following it in a piece of the same take',
  (what, paste) => {
    const vertices = [0, 1, 2].map((i) => ({ x: i, y: i * i }))
    const still = { id: 'face', name: 'Gesicht', vertices }
    // Same id and shape as the still mask, but with keyframes: this is how the piece of the same
    // take already follows the face.
    const following = { ...still, keyframes: { vertices: [{ time: -4, vertices }] } }
    // With masks alone being pasted, the source has no effects, so nothing but the mask itself can
    // bring it over.
    const effectInstances =
      what === 'masks'
        ? []
        : ['liftGammaGain', 'gaussianBlur'].map((id) => ({ ...effect(id), maskIds: ['face'] }))
    const own = { ...still, id: 'own' }
    const others = [{ ...effect('sharpen'), maskIds: ['own'] }]
    const clips = [
      clip('from', 0, 4, { effectInstances, bezierMasks: [still] }),
      clip('shot', 4, 4, { effectInstances: others, bezierMasks: [own] }),
      clip('piece', 8, 4, { effectInstances, bezierMasks: [following] }),
    ]
    const now = run(
      project([track('v', clips)]),
      { type: 'SELECT_CLIPS', payload: ['from'] },
      { type: 'COPY_CLIPS' },
      { type: 'SELECT_CLIPS', payload: ['shot', 'piece'] },
      ...paste,
    )
    // The piece already has a mask with this id, and the still one from the source must not
    // overwrite its keyframes.
    expect(clipOf(now, 'piece').bezierMasks).toEqual([following])
    const shot = clipOf(now, 'shot')
    // The next shot keeps its own mask and gets the face behind it; further fields on the pasted
    // mask are allowed.
    expect(shot.bezierMasks).toMatchObject([own, still])
    // Goes over whichever effects the paste left: sharpen must still point to its own mask, the
    // pasted ones to the face.
    for (const { effectId, maskIds } of shot.effectInstances!)
      expect(maskIds).toEqual([effectId === 'sharpen' ? 'own' : 'face'])
  },
)
