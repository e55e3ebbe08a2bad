/*
 * Checks the table of clip properties from two sides: which of them go along when attributes are
 * pasted, and what the history calls them. The labels are asked for directly, without running the
 * actions.
 */
import { expect, test } from 'vitest'
import { CLIP_PROPERTIES, type ClipPropertyName } from '@/common/project'
import { historyActionLabel } from '../history/labels'
import { clip, clipOf, project, run, track } from '../testing'

const NAMES = Object.keys(CLIP_PROPERTIES) as ClipPropertyName[]
/**
 * Each property gets a number of its own, 11, 12 and so on, so that a value that lands under the
 * wrong name is noticed.
 */
const uneven = Object.fromEntries(NAMES.map((name, index) => [name, 11 + index]))

test('pasted attributes take the whole place along, also the turn in space, and nothing else', () => {
  const from = clip('from', 0, 4, { props: uneven, enable3D: true })
  const state = project([track('v', [from, clip('to', 4, 4, { props: { opacity: 70 } })])])
  const pasted = run(
    state,
    { type: 'SELECT_CLIPS', payload: ['from'] },
    { type: 'COPY_CLIPS' },
    { type: 'SELECT_CLIPS', payload: ['to'] },
    { type: 'PASTE_ATTRIBUTES', payload: { attributes: { transform: true } } },
  )
  const { props, enable3D } = clipOf(pasted, 'to')
  const placed = NAMES.filter((name) => ['place', 'stretch', 'space'].includes(CLIP_PROPERTIES[name].group))
  // The target's opacity of 70 has to survive, while the three groups of the place arrive with the
  // source's numbers.
  expect(props).toEqual({ opacity: 70, ...Object.fromEntries(placed.map((name) => [name, uneven[name]])) })
  expect(enable3D).toBe(true)
})

test('pasted sound settings bring whole fades, not the rest of one that was cut', () => {
  const audio = { volume: 60, fadeIn: 2, fadeOut: 3 }
  // The cut at 1 falls into the fade-in of 2 seconds. The piece from_b starts in the middle of it,
  // so fadeIn is pasted as 0, while the fade-out of 3 lies whole in that piece and is kept.
  const pasted = run(
    project([track('v', [clip('from', 0, 8, { audio }), clip('to', 8, 4)])]),
    { type: 'SPLIT_CLIP', payload: { clipId: 'from', splitTime: 1 } },
    { type: 'SELECT_CLIPS', payload: ['from_b'] },
    { type: 'COPY_CLIPS' },
    { type: 'SELECT_CLIPS', payload: ['to'] },
    { type: 'PASTE_ATTRIBUTES', payload: { attributes: { audio: true } } },
  )
  expect(clipOf(pasted, 'to').audio).toEqual({ ...audio, fadeIn: 0 })
})

test.each([
  ['rotationX', 'Kippen'],
  ['shape.roundness', 'Rundung'],
  ['trimPaths.offset', 'Linie: Versatz'],
  ['stroke.dashOffset', 'Kontur: Versatz'],
  ['effects.0.radius', 'radius'],
])('a keyframe of %s too is named as the inspector does', (property, name) => {
  const state = project([track('v', [clip('a', 0, 4, { title: 'Titel' })])])
  // The last case has no name of its own in this list: the label falls back to the end of the
  // path, radius.
  const payload = { clipId: 'a', property, keyframe: { time: 2, value: 12 } }
  expect(historyActionLabel({ type: 'ADD_KEYFRAME', payload }, state, state)).toBe(
    `Keyframe [Titel]: ${name} bei 0:02.0`,
  )
})

test.each([
  ['rotationX', 'Kippen [Titel]: 12°'],
  ['translateZ', 'Tiefe [Titel]: 12 px'],
  ['scaleX', 'Skalierung X [Titel]: 12%'],
])('the history names %s as the inspector does', (property, label) => {
  const state = project([track('v', [clip('a', 0, 4, { title: 'Titel' })])])
  const payload = { clipId: 'a', property, value: 12 }
  expect(historyActionLabel({ type: 'UPDATE_CLIP_PROPS', payload }, state, state)).toBe(label)
})
