/*
 * Checks where imported captions land, by running the resulting actions on small projects. Covered
 * are times that count from a full hour, files taken in twice or corrected, and captions that meet
 * those of another file.
 */
import { expect, test } from 'vitest'
import { clip, project, run, track } from '@/common/editing/testing'
import { captionClipActions } from './place'

// The columns are film length, start of the first caption, expected starts and the gap to the
// second caption. In the second case 3602 and 8602 both lose 3600, the full hours of the earliest
// one, although only the later lies behind the film.
test.each<[string, number, number, number[], number?]>([
  ['that count from 01:00:00 lie over the film', 16, 3602, [2, 4]],
  ['that count from 01:00:00 lie over a film of more than an hour', 5400, 3602, [2, 5002], 5000],
  ['of a film that is as long stay at their times', 4000, 3602, [3602, 3604]],
  ['stay at their times where there is no film yet', 0, 3602, [3602, 3604]],
  ['behind the film that count from its beginning stay there', 16, 20, [20, 22]],
])('captions %s', (_, length, start, expected, later = 2) => {
  const film = project([track('v', length ? [clip('film', 0, length)] : [])])
  const captions = [start, start + later].map((at) => ({ start: at, end: at + 1, text: 'Hallo' }))
  const after = run(film, ...captionClipActions(film, captions))
  expect(after.tracks[0]!.clips.map((one) => one.start)).toEqual(expected)
})

test('captions of a file that is taken in twice are there once, and those of a corrected one in their place', () => {
  const captions = ['Guten Abend', 'und herzlich', 'willkommen'].map((text, i) => ({
    start: 2 * i,
    end: 2 * i + 1,
    text,
  }))
  const film = project([track('v', [clip('film', 0, 9)])])
  const after = run(film, ...captionClipActions(film, captions))
  // Takes the files in one after another, on top of the first import, and gives the text of each
  // caption track still visible.
  const seenWith = (...files: (typeof captions)[]) =>
    files
      .reduce((film, more) => run(film, ...captionClipActions(film, more)), after)
      .tracks.filter(({ id, hidden }) => id !== 'v' && !hidden)
      .map(({ clips }) => clips.map(({ captionData }) => captionData!.text).join(' '))
  expect(captionClipActions(after, captions)).toEqual([])
  // A changed word leaves two of three texts known, which is more than half and so a correction. A
  // changed end leaves all three, but the times no longer match, so it isn't taken as already
  // there.
  for (const change of [{ text: 'willkommen!' }, { end: 5.5 }]) {
    const corrected = captions.with(2, { ...captions[2]!, ...change })
    expect(seenWith(corrected)).toEqual([corrected.map(({ text }) => text).join(' ')])
    // Who wants the earlier ones back takes their file in again.
    expect(seenWith(corrected, captions)).toEqual(['Guten Abend und herzlich willkommen'])
  }
  // A second language is no correction.
  const english = captions.map((one, i) => ({ ...one, text: `${i}` }))
  // None of the texts are shared, so the first track stays visible beside the new one.
  expect(seenWith(english)).toHaveLength(2)
})

// From 0 the second captions overlap the first and move to the top. From 4 they begin just where
// the first end, and touching is no overlap, so they get no position.
test.each([
  ['of a second language stand above the others', 0, 'top'],
  ['that go on where those of the first half end stand where they did', 4, undefined],
])('captions %s', (_, later, position) => {
  const said = (words: string[], from: number) =>
    words.map((text, i) => ({ start: from + 2 * i, end: from + 2 * i + 2, text }))
  const film = project([track('v', [clip('film', 0, 9)])])
  const first = run(film, ...captionClipActions(film, said(['Guten', 'Abend'], 0)))
  const both = run(first, ...captionClipActions(first, said(['Good', 'evening'], later)))
  const places = both.tracks[0]!.clips.map(({ captionData }) => captionData!.style?.position)
  expect(places).toEqual([position, position])
})
