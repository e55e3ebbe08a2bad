import { expect, test } from 'vitest'
import type { EditorState } from '@/common/project'
import { withChosenMusic } from './chosenMusic'
import { carriedOut, filmOf, MEDIA, shown } from './testing'

const CUT = 'Clip [A]: Main Track from 2 for 6 s — target 1.mp4'
const AGAIN = `clear track: [Main Track]\n${CUT}`
const MUSIC = 'Musik [Music 1]: Music at 0 — "jazz"'

const planFor = (film: EditorState, text: string, word: string | null = 'Klavier', runId = 'r1') =>
  withChosenMusic(film, { text, media: [], sources: MEDIA.slice(0, 2), narration: null, runId }, word)

test('music that the user has chosen plays under a film whose plan has none, and under no other', async () => {
  const plan = planFor(filmOf(), CUT, 'ruhiges "Klavier"')
  expect(plan).toContain('"ruhiges Klavier"')
  const { state } = await carriedOut(filmOf(), { plan })
  expect(shown(state)).toContain('Music: Music 1 0–6')
  for (const [film, text, runId] of [
    [filmOf(), `${CUT}\nMusik: keine`, 'r1'],
    [state, `clear track: [Music]\n${AGAIN}`, 'r1'],
    [state, AGAIN, 'r2'],
  ] as const)
    expect(planFor(film, text, 'Klavier', runId)).toBe(`${text}\n${MUSIC.replace('jazz', 'Klavier')}`)
  for (const [film, text, word] of [
    [state, AGAIN, 'Klavier'],
    [filmOf(), `${CUT}\n${MUSIC}`, 'Klavier'],
    [filmOf(), CUT, ''],
    [state, CUT, ''],
    [filmOf(), CUT, null],
  ] as const)
    expect(planFor(film, text, word)).toBe(text)
  // Who wants none does not keep that of the cut before.
  const silent = await carriedOut(state, { plan: planFor(state, AGAIN, '', 'r2'), runId: 'r2' })
  expect(shown(silent.state)).toEqual(['Main Track: A 0–6'])
})
