import { expect, test } from 'vitest'
import type { ReferenceStory } from '@/making/script'
import { widenedBox } from '../cut/grey'
import { pickRoomViews } from './rooms'

const shot = (start: number, face: number, size = 'MS') => ({
  start,
  end: start + 4,
  size,
  labels: [],
  text: false,
  faces: { a: face },
})
const story = {
  candidateTimes: [2],
  shots: [shot(0, 0), shot(4, 0.3), shot(8, 0.1), shot(12, 0.2), shot(16, 0, 'ECU')],
} as unknown as ReferenceStory
const picture = (t: number) => ({ base64: String(t), mimeType: 'image/png', dataUrl: '' })

async function views(answers: (string | null)[], onError = (_: string) => {}) {
  const asked: string[] = []
  const found = await pickRoomViews({
    story,
    onError,
    place: { id: 'hall', name: 'Halle' },
    frameAt: async (t) => picture(t),
    throwIfStopped() {},
    async ask({ images }) {
      asked.push(images[1]!)
      const direction = answers.shift()
      return direction
        ? { ok: true, answer: JSON.stringify({ same_place: true, room_view: true, direction }) }
        : { ok: false, error: 'kein Modell' }
    },
  })
  return { asked, views: found.map(({ view, t }) => `${view} ${t}`) }
}

test('a room is seen from several sides, each from a shot of its own, the emptiest first', async () => {
  expect(await views(['opposite', 'opposite', 'same'])).toEqual({
    asked: ['10', '14', '6'],
    views: ['master 2', 'opposite 10', 'left 14'],
  })
})

test('a model that is missing leaves the main view, and says why', async () => {
  const errors: string[] = []
  const { views: found } = await views([null], (error) => errors.push(error))
  expect([found, errors]).toEqual([['master 2'], ['kein Modell']])
})

test('people are hidden down to the floor', () => {
  const box = widenedBox([0.4, 0.3, 0.5, 0.9]).map((side) => Number(side.toFixed(2)))
  expect(box).toEqual([0.31, 0.06, 0.59, 1])
})
