/*
 * Checks the pure helpers behind the file dialogs: what is listed and in which order, how names
 * get or lose their endings, and how paths are told apart and split. All of them work on plain
 * values, with no dialog or file system.
 */
import { expect, test } from 'vitest'
import type { FolderEntry } from '@/common/dialogs'
import { isWholePath, pathSteps, stemLength, visibleEntries, withExtension } from './entries'

/**
 * The size doubles as the time of change, so both sort keys give the same order.
 */
const file = (name: string, size = 1): FolderEntry => ({ name, isFolder: false, size, modifiedAt: size })
const entries = [
  file('clip10.MP4', 5),
  file('Clip2.mp4', 9),
  file('notiz.txt'),
  { ...file('Ältere'), isFolder: true },
]
const view = { search: '', sortBy: 'name', descending: false, foldersOnly: false } as const
const videos = { name: 'Videos', extensions: ['mp4'] }
const names = (more: object) => visibleEntries(entries, { ...view, ...more }).map(({ name }) => name)

test('the list shows folders first and files as people count', () => {
  // 2 comes before 10 although "1" sorts before "2" as text, and capitals make no difference.
  expect(names({})).toEqual(['Ältere', 'Clip2.mp4', 'clip10.MP4', 'notiz.txt'])
  // The folder stays first though it is smaller and the order is descending; the filter drops only
  // the text file.
  expect(names({ filter: videos, sortBy: 'size', descending: true })).toEqual([
    'Ältere',
    'Clip2.mp4',
    'clip10.MP4',
  ])
  expect(names({ search: 'CLIP1' })).toEqual(['clip10.MP4'])
  expect(names({ foldersOnly: true })).toEqual(['Ältere'])
})

test.each([
  ['film', 'film.mp4'],
  ['film.MP4', 'film.MP4'],
  ['Teil 1.5', 'Teil 1.5.mp4'],
  ['  ', ''],
])('"%s" is saved as "%s"', (typed, saved) => expect(withExtension(typed, videos)).toBe(saved))

const sound = { name: 'Ton', extensions: ['omf.xml'] }
// In "Teil 1.5.mp4" no ending of the filter fits, so the last dot decides. Without a filter the
// whole name counts, dots included.
test.each([
  ['Reise.mp4', 'Reise', sound],
  ['Teil 1.5.mp4', 'Teil 1.5', sound],
  ['Reise.omf.xml', 'Reise', sound],
  ['Reise', 'Reise', sound],
  ['Projekt 28.12.2026', 'Projekt 28.12.2026', undefined],
])('of the proposed name "%s", "%s" is written anew', (name, stem, filter) =>
  expect(name.slice(0, stemLength(name, filter))).toBe(stem),
)

test('every step of a path leads to its folder', () => {
  expect(pathSteps('/home/a').map(({ path }) => path)).toEqual(['/', '/home', '/home/a'])
  expect(pathSteps('C:\\Filme\\b').map(({ path }) => path)).toEqual(['C:\\', 'C:\\Filme', 'C:\\Filme\\b'])
})

test.each([
  ['/home/a', true],
  [' ~/Filme', true],
  ['~', true],
  ['"/home/a/Film „Meer“"', true],
  ['D:\\Filme', true],
  ['~neu.mp4', false],
  ['a/b', false],
])('"%s" is a place of its own: %s', (typed, isWhole) => expect(isWholePath(typed)).toBe(isWhole))
