import { expect, test } from 'vitest'
import { clip, clipOf, project, run, track } from '../testing'

const picture = (id: string, posX: number) => clip(id, 0, 4, { mediaId: 'm', props: { posX, scale: 10 } })

test('pictures line up by their edges, titles as they are drawn, and sounds count for nothing', () => {
  const title = clip('title', 0, 4, { type: 'text', mediaId: null, props: { posX: 40 } })
  const state = project([
    track('t', [title]),
    track('v2', [picture('a', -300)]),
    track('v3', [{ ...picture('b', 100), keyframes: { posX: [{ time: 1, value: 100 }] } }]),
    track('a1', [clip('sound', 0, 4, { type: 'audio' })]),
  ])
  const left = run(state, {
    type: 'ALIGN_CLIPS',
    payload: {
      clipIds: ['a', 'b', 'title', 'sound'],
      alignType: 'left',
      drawn: { title: { x: 900, y: 500, width: 200, height: 80 } },
    },
  })
  // A tenth of the canvas wide, its left edge at −300 − 96.
  expect(['a', 'b', 'title'].map((id) => clipOf(left, id).props?.posX)).toEqual([-300, -300, 40 - 336])
  expect(clipOf(left, 'b').keyframes?.posX?.[0]?.value).toBe(-300)
  expect(clipOf(left, 'sound')).toBe(clipOf(state, 'sound'))
})
