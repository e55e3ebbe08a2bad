import { expect, test } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import type { EditorState, TimelineClip } from '@/common/project'
import { correctionsOf, framesToCheck } from '.'

const made = { runId: 'run', type: 'video' as const }
const film = (main: TimelineClip[], ...more: ReturnType<typeof track>[]) =>
  project([...more, track('t1', main, { name: 'Main Track' })], {
    canvasSettings: { width: 1080, height: 1920 } as EditorState['canvasSettings'],
  })
const captions = (count: number) =>
  Array.from({ length: count }, (_, at) => clip(`u${at}`, at, 1, { type: 'text', runId: 'run' }))
const titles = (clips: TimelineClip[]) => track('u', clips, { name: 'UNTERTITEL', type: 'text' })

test('the first picture is always looked at, others only where nothing lies over them', () => {
  const insert = track('i', [clip('over', 0, 4.5, { type: 'image' })], { name: 'Inserts' })
  const state = film([clip('a', 0, 0.5, made), clip('b', 0.5, 3, made), clip('c', 5, 3, made)], insert)
  expect(framesToCheck(state).pictures).toEqual([
    { t: 0.05, clip: 'a' },
    { t: 5.08, clip: 'c' },
    { t: 6.5, clip: 'c' },
  ])
})

test.each([
  [20, 6],
  [13, 6],
  [3, 3],
])('of %i captions %i are looked at, and no more than fourteen pictures', (count, looked) => {
  const main = Array.from({ length: 20 }, (_, at) => clip(`c${at}`, at, 1, made))
  const frames = framesToCheck(film(main, titles(captions(count))))
  expect([frames.pictures.length, frames.captions.length]).toEqual([14, looked])
})

test('pictures move to whoever is in them, once each; captions change all together', () => {
  const keyed = clip('keyed', 3, 3, { ...made, keyframes: { posX: [{ time: 0, value: 0 }] } })
  const own = clip('own', 6, 3, { type: 'video' })
  const texts = captions(3)
  const state = film([clip('a', 0, 3, { ...made, props: { posX: 10 } }), keyed, own], titles(texts))
  const wrong = (clipId: string, t: number, why = '') => ({
    clip: clipId,
    t,
    why,
    shift_px: { x: 108, y: 0 },
  })
  const { actions, notes, faults } = correctionsOf(
    {
      pictures: [
        wrong('a', 0.1),
        wrong('a', 1.5),
        wrong('keyed', 4),
        wrong('own', 7, 'nobody is in the picture'),
      ],
      captions: { checked: true, ok: false, faults: ['zu klein', 'zu dünn'], fixes: { font_px: 71.6 } },
    },
    state,
    framesToCheck(state).subtitleClips,
  )
  const after = run(state, ...actions)
  expect(clipOf(after, 'a').props).toMatchObject({ posX: 118, scale: 120 })
  expect(texts.map(({ id }) => clipOf(after, id).props?.fontSize)).toEqual([72, 72, 72])
  expect(faults).toBe(6)
  expect(notes).toEqual([
    'Bei 1,5 s: das Gesicht ist angeschnitten.',
    'Bei 4,0 s: das Gesicht ist angeschnitten.',
    'Bei 7,0 s: im Bild ist niemand zu sehen.',
  ])
})
