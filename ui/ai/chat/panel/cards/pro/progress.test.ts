import { describe, expect, test, vi } from 'vitest'
import type { MessageOf } from '@/making/chat/messages'
import { percentIn, remainingText } from './progress'
import { withoutVideo } from './withoutVideo'

vi.mock('@/making/runs', () => ({ runRegistry: {} }))

test('how much longer a step takes, once that is more than a guess', () => {
  const rows: [string, number][] = [
    ['Video wird exportiert… 42 %', 60],
    ['Schnitt 50%', 119.7],
    ['2 %', 60],
    ['100 %', 60],
    ['42 %', 9],
    ['Ton wird gemischt', 60],
  ]
  const texts = rows.map(([status, elapsed]) => remainingText(elapsed, percentIn(status)))
  expect(texts).toEqual(['noch ca. 1:23', 'noch ca. 2:00', '', '', '', ''])
})

describe('what stands where a film would be', () => {
  const video = (fields: object) => ({ id: 'v', role: 'pro_video', ...fields }) as MessageOf<'pro_video'>
  test.each([
    [{ videoError: 'Platte voll', appliedCount: 3 }, true, /nicht gerendert werden: Platte voll$/],
    [{ appliedCount: 3 }, true, /Erzeuge das Video/],
    [{ appliedCount: 3, filmBy: 'run' }, true, /übernommen\.$/],
    [{ appliedCount: 3, filmBy: 'run', restored: true }, true, /Erzeuge das Video/],
    [{}, true, /lässt sich neu rendern\.$/],
    [{}, false, /nicht mehr im Speicher\.$/],
  ])('%j, can be rendered: %s', (fields, canRender, text) => {
    expect(withoutVideo(video(fields), canRender)).toMatch(text)
  })
})
