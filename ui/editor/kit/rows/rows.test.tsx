/*
 * Checks the helpers behind the inspector's rows: which keyframes count as here or beside, what
 * code a link between properties becomes, which sections a search finds, and the colour conversion
 * of the picker. Two of the link cases go further than comparing strings, one through a real split
 * of a clip, one through the expression engine.
 */
import { expect, test } from 'vitest'
import { piecesOf } from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import { clip, project, run, track } from '@/common/editing/testing'
import type { KeyframeMap, TimelineClip } from '@/common/project'
import { ExpressionEngine, loadExpressions } from '@/ui/render/expressions'
import { hexToHsv, hsvToHex } from '../pickers/hsv'
import { isKeyedAt, keyframesInClip, neighbourKeyframes } from './keyframes'
import { linkableOf, linkExpression } from './links'
import { matchesSearch } from './sections'

test('a keyframe belongs to its picture alone, also where others stand beside it', () => {
  const keyframes = { scale: [30, 32].map((frame) => ({ time: frame / 30, value: 1 })) } as KeyframeMap
  // At 30 fps the pictures are about 0.033 s apart, so frame 31 lies between two keyed pictures
  // and must still answer false.
  const keyed = [29, 30, 31, 32].map((frame) => isKeyedAt(keyframes, 'scale', frame / 30, 30))
  expect(keyed).toEqual([false, true, false, true])
  expect(neighbourKeyframes(keyframes, 'scale', 31 / 30)).toEqual({ previous: 1, next: 32 / 30 })
  expect(neighbourKeyframes(keyframes, 'scale', 1)).toEqual({ previous: null, next: 32 / 30 })
  expect(isKeyedAt(undefined, 'scale', 1)).toBe(false)
})

test('nobody is led to the keyframes that a cut has left outside of its pieces', () => {
  const keyframes = { scale: [-1, 1, 3].map((time) => ({ time, value: time })) } as KeyframeMap
  // With a duration of 2, the keyframes at -1 and 3 are dropped and the one at 1 is where the
  // playhead stands, so neither side has a goal. Unfiltered, they would be -1 and 3.
  expect(neighbourKeyframes(keyframesInClip({ duration: 2, keyframes }), 'scale', 1)).toEqual({
    previous: null,
    next: null,
  })
})

test('a linked clip is named by its id, which no other title changes', () => {
  const reader = { clipId: 'a', propName: 'posX' }
  const code = (clipId: string) => linkExpression(reader, { clipId, propName: 'scale' }).params?.__customCode
  expect(code('a')).toBe('thisLayer.transform.scale.value[0] - value')
  expect(code('b')).toBe('thisComp.layer("b").transform.scale.value[0] - value')
})

test('a clip that was cut while it was chosen is linked as one that is cut later', () => {
  const reader = { clipId: 'a', propName: 'posX' }
  const read = { clipId: 'b', propName: 'posX' }
  const linked = clip('a', 0, 4, { props: { expressions: { posX: linkExpression(reader, read) } } })
  const start = project([track('t1', [linked]), track('t2', [clip('b', 0, 4)])])
  const { tracks } = run(start, { type: 'SPLIT_CLIP', payload: { clipId: 'b', splitTime: 2 } })
  const pieces = piecesOf(tracks, 'b').map(({ id }) => id)
  expect(pieces).toHaveLength(2)
  // The split has to rewrite the expression in the other track to what linkExpression writes for
  // both pieces, an array of their ids in place of the single one.
  expect(tracks[0]!.clips[0]!.props!.expressions).toEqual({ posX: linkExpression(reader, read, pieces) })
})

test('a property takes the number of each control that it can be linked to', async () => {
  await loadExpressions()
  const controls = {
    pointControl: { x: 500, y: -250 },
    angleControl: 45,
    checkboxControl: true,
    colorControl: '#ff0000',
  }
  const effectInstances = Object.entries(controls).map(([id, value]) => createEffectInstance(id, { value })!)
  const clip = { id: 'a', effectInstances } as unknown as TimelineClip
  const linked = linkableOf(clip).filter(({ label }) => label.startsWith('Steuerung'))
  const values = linked.map(({ label, value: propName }) => {
    const { params } = linkExpression({ clipId: 'a', propName: 'posX' }, { clipId: 'a', propName })
    // The engine's answer is an offset from the property's own 7: for the angle, 45 - 7 = 38, and
    // 7 + 38 gives 45 again. The colour control has no line among the results because linkableOf
    // leaves it out.
    return [
      label,
      7 + ExpressionEngine('custom', params!, 0, 7, 4, { thisLayer: clip, thisProperty: 'posX' }),
    ]
  })
  expect(values).toEqual([
    ['Steuerung: Punkt X', 500],
    ['Steuerung: Punkt Y', -250],
    ['Steuerung: Winkel', 45],
    ['Steuerung: Schalter', 1],
  ])
})

test('a section is found by its title, its other names and the words inside', () => {
  const content = (
    <div>
      <input placeholder="Radius" />
    </div>
  )
  expect(matchesSearch('drehung', 'Transform', null, 'transform drehung')).toBe(true)
  expect(matchesSearch('reverb', 'Hall', null, ['Echo delay', 'Hall reverb'])).toBe(true)
  // Only the entry that begins with the title counts, so a word of Echo doesn't find Hall.
  expect(matchesSearch('delay', 'Hall', null, ['Echo delay', 'Hall reverb'])).toBe(false)
  expect(matchesSearch(' RADIUS ', 'Weich', content)).toBe(true)
  expect(matchesSearch('xyz', 'Weich', content)).toBe(false)
  expect(matchesSearch('', 'Weich', null)).toBe(true)
})

// The third colour has a hue below zero before it wraps: (0 - 64) / 128 * 60 = -30, which becomes
// 330.
test.each([
  ['#ffffff', { h: 0, s: 0, v: 1 }],
  ['#00ff00', { h: 120, s: 1, v: 1 }],
  ['#800040', { h: 330, s: 1, v: 128 / 255 }],
])('the colour %s is %j and back', (hex, hsv) => {
  expect(hexToHsv(hex)).toEqual(hsv)
  expect(hsvToHex(hsv.h, hsv.s, hsv.v)).toBe(hex)
})
