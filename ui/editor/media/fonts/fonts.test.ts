/*
 * Checks where a font title lands on the timeline and which fonts the panel lists. The title cases
 * run the produced actions on small projects and look at the resulting tracks.
 */
import { expect, test } from 'vitest'
import { clip, project, run, track } from '@/common/editing/testing'
import { FONT_LIBRARY } from '@/common/fonts'
import { shownFonts } from './catalog'
import { fontTitleActions } from './place'

test('a font becomes a title behind the texts that are there, on a text track of its own if need be', () => {
  const first = run(project([track('v', [])]), ...fontTitleActions(project([]), 'Anton', 4))
  // The first title covers 4 to 9. One asked for at 2 would last until 7 and overlap it, so it is
  // expected behind, at 9.
  const state = run(first, ...fontTitleActions(first, 'Inter', 2))
  const texts = state.tracks[0]!
  expect([texts.name, texts.type]).toEqual(['Text 1', 'text'])
  expect(texts.clips.map(({ start, duration, props }) => [start, duration, props?.fontFamily])).toEqual([
    [4, 5, 'Anton'],
    [9, 5, 'Inter'],
  ])

  // A locked text track cannot take the title, so a second track is expected.
  const locked = { ...track('l', [clip('x', 0, 9)]), type: 'text' as const, locked: true }
  expect(run(project([locked]), ...fontTitleActions(project([locked]), 'Inter', 0)).tracks).toHaveLength(2)

  // On a canvas of 3840×2160 the font size stays 72 and the scale of 200 does the enlarging.
  const { canvasSettings } = project([])
  const fine = project([], { canvasSettings: { ...canvasSettings, width: 3840, height: 2160 } })
  expect(run(fine, ...fontTitleActions(fine, 'Inter', 0)).tracks[0]!.clips[0]!.props).toMatchObject({
    fontSize: 72,
    scale: 200,
  })
})

test.each([
  ['all', 'MONO', (name: string) => /mono/i.test(name)],
  ['favorites', '', (name: string) => name === 'Anton'],
  ['serif', '', (name: string) => name === 'Playfair Display'],
])('category %s with "%s" shows its fonts', (category, search, expected) => {
  // 'Weg' stands for a starred name that the library is not expected to have.
  const shown = shownFonts(FONT_LIBRARY, { category, search, favorites: ['Anton', 'Weg'] })
  expect(shown.some(({ name }) => expected(name))).toBe(true)
  // Staying under half of the library shows that the filter leaves fonts out, which the check
  // above alone would not prove.
  expect(shown.length).toBeLessThan(FONT_LIBRARY.length / 2)
})
