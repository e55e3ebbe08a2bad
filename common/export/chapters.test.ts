import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { chaptersOf, chapterText } from './chapters'

test('a film has the chapters of its part of the project, each up to the next one', () => {
  const mark = (time: number, more = {}) => ({
    id: `${time}`,
    time,
    isChapter: true,
    label: `${time}`,
    ...more,
  })
  const markers = [mark(9), mark(2), mark(4, { label: '' }), mark(5, { isChapter: false }), mark(1)]
  const chaptersFrom = (startSec: number) => chaptersOf(markers, { startSec, endSec: 8.5 }, 'Urlaub')
  expect(chaptersFrom(2)).toEqual([
    { startMs: 0, endMs: 2000, title: '2' },
    { startMs: 2000, endMs: 6500, title: 'Kapitel 2' },
  ])
  const starts = (startSec: number) => chaptersFrom(startSec).map(({ startMs, title }) => [title, startMs])
  expect(starts(0).slice(0, 2)).toEqual([
    ['Urlaub', 0],
    ['1', 1000],
  ])
  expect(starts(3)).toEqual([
    ['2', 0],
    ['Kapitel 2', 1000],
  ])
})

test('a chapter of which all pictures were cut out is none', () => {
  const markers = ['Eins', 'Zwei', 'Drei'].map((label, i) => ({
    id: label,
    label,
    time: [0, 4, 4][i]!,
    isChapter: true,
  }))
  const titles = chaptersOf(markers, { startSec: 0, endSec: 9 }, 'Film').map(({ title, startMs, endMs }) => [
    title,
    startMs,
    endMs,
  ])
  expect(titles).toEqual([
    ['Eins', 0, 4000],
    ['Drei', 4000, 9000],
  ])
})

test('FFmpeg reads chapters with every sign of their names', () => {
  const input = chapterText([{ startMs: 0, endMs: 1500, title: 'Teil #1: A=B;\nC\\D' }])
  const args = ['-v', 'error', '-f', 'ffmetadata', '-show_chapters', '-of', 'json', '-']
  const { chapters } = JSON.parse(`${execFileSync('ffprobe', args, { input })}`)
  expect(chapters).toMatchObject([
    { start_time: '0.000000', end_time: '1.500000', tags: { title: 'Teil #1: A=B; C\\D' } },
  ])
})
