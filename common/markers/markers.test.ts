/*
 * Runs small projects through collecting, filtering and CSV export of markers, and through a real
 * cut of a clip. They share a builder that puts timeline markers, and if asked one clip, into a
 * fresh editor state.
 */
import { expect, test } from 'vitest'
import { run } from '@/common/editing/testing'
import { createEditorState, type Marker, type TimelineClip } from '@/common/project'
import { collectMarkerRows, filterMarkerRows, markerColors, markerCsvFileName, markersToCsv } from '.'

/**
 * The clip starts at 4 and lasts 3 unless the test overrides it, so a marker at 1 inside of it
 * lies at 5 on the timeline.
 */
function project(markers: Marker[], clip?: Partial<TimelineClip>) {
  const state = createEditorState()
  state.markers = markers
  if (clip) state.tracks[0]!.clips = [{ id: 'c', type: 'video', start: 4, duration: 3, ...clip }]
  return state
}

test('markers of timeline and clips share one list in time order', () => {
  const state = project(
    [
      { id: 'm', time: 5, duration: 2, color: '#ff0000' },
      { id: 'bad', time: Number.NaN, duration: -3, color: '#FF0000' },
    ],
    { title: 'Intro Shot', markers: [{ id: 'k', time: 1, color: '#00ff00' }] },
  )
  const rows = collectMarkerRows(state)
  // An unreadable time and a negative duration both count as 0. The two markers at 5 are ordered
  // by key, where "clip:" comes before "seq:".
  expect(rows.map((row) => [row.key, row.in, row.out])).toEqual([
    ['seq:bad', 0, 0],
    ['clip:c:k', 5, 5],
    ['seq:m', 5, 7],
  ])
  expect(filterMarkerRows(rows, { query: ' intro ' }).map((row) => row.key)).toEqual(['clip:c:k'])
  expect(filterMarkerRows(rows, { color: '#Ff0000', category: 'default' })).toHaveLength(2)
  // The capital spelling wins because its marker sorts first, at 0.
  expect(markerColors(rows)).toEqual(['#FF0000', '#00ff00'])
})

test('a marker that is being named stays the same one when somebody cuts its clip', () => {
  const state = project([], {
    markers: [
      { id: 'k', time: 1 },
      { id: 'l', time: 2 },
    ],
  })
  // The cut at 5.5 falls between the markers at 5 and 6, so each half keeps one.
  const cut = run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'c', splitTime: 5.5 } })
  const [before, after] = [state, cut].map(collectMarkerRows)
  // Keys are built from the id of the uncut clip, so they survive although the clip ids change.
  expect(after!.map(({ key }) => key)).toEqual(before!.map(({ key }) => key))
  expect(after!.map(({ clipId }) => clipId)).toEqual(['c_a', 'c_b'])
})

test('the list is written as CSV that keeps free text in one field', () => {
  const rows = collectMarkerRows(
    project([{ id: 'm', time: -3, duration: 1.5, label: 'Halt, "jetzt"', notes: 'a\nb', category: 'todo' }], {
      title: 'Intro',
      markers: [{ id: 'k', time: 0 }],
    }),
  )
  // The first marker runs from -3 to -1.5, so both times print as zero, while its duration of 1.5
  // seconds stays: 37.5 frames at 25 per second, cut down to 1 second and 12 frames.
  expect(markersToCsv(rows, 25)).toBe(
    'Name,Beschreibung,In,Out,Dauer,Farbe,Kategorie\r\n' +
      '"Halt, ""jetzt""","a\nb",00:00:00:00,00:00:00:00,00:00:01:12,#FF6B6B,To-do\r\n' +
      ',,00:00:04:00,00:00:04:00,00:00:00:00,#FFD700,Clip-Marke (Intro)\r\n',
  )
  expect(markersToCsv([], 25)).toBe('Name,Beschreibung,In,Out,Dauer,Farbe,Kategorie\r\n')
  expect(markerCsvFileName('Film: Teil 1/2')).toBe('Film_ Teil 1_2_Marken.csv')
  expect(markerCsvFileName('')).toBe('Projekt_Marken.csv')
})
