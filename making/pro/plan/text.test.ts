import { expect, test } from 'vitest'
import { carriedOut, filmOf, shown } from './testing'
import { clearedTracks, planLines, withChosenMusic } from './text'

test('what a plan does to the old cut stands before its lines, also what nobody can read', () => {
  const read = ['- clear track: [Main Track], [Inserts]', 'clear track [Mus', 'Leere [Voice]']
  const plan = { step0: ['Der alte Schnitt geht.', ...read], instruction: 'Ende: {}' }
  expect(planLines(plan).text).toBe([...read, 'Ende: {}'].join('\n'))
  expect(clearedTracks(plan)).toEqual(['Main Track', 'Inserts'])
  expect(planLines({ step0: null, instruction: 'Ende: {}' }).text).toBe('Ende: {}')
})

test('music that the user has chosen plays under a film whose plan has none, and under no other', async () => {
  const cut = 'Clip [A]: Main Track from 2 for 6 s — target 1.mp4'
  const music = 'Musik [Music 1]: Music at 0 — "jazz"'
  const plan = withChosenMusic(cut, filmOf(), 'ruhiges "Klavier"')
  expect(plan).toContain('"ruhiges Klavier"')
  const { state } = await carriedOut(filmOf(), { plan })
  expect(shown(state)).toContain('Music: Music 1 0–6')
  expect(withChosenMusic(`${cut}\nMusik: keine`, filmOf(), 'Klavier')).toContain('"Klavier"')
  for (const [text, film, word] of [
    [cut, state, 'Klavier'],
    [`${cut}\n${music}`, filmOf(), 'Klavier'],
    [cut, filmOf(), ''],
    [cut, filmOf(), null],
  ] as const)
    expect(withChosenMusic(text, film, word)).toBe(text)
})
