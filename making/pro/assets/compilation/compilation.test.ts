import { expect, test } from 'vitest'
import { clipName, fetchCompilationClips } from '.'
import type { CompilationDeps } from './find'
import { passagesOf } from './passages'
import { parsePick } from './pick'

const cue = (start: number, text: string, length = 2) => ({ start, end: start + length, text })

test('the passages of about the wanted length that say most are offered, in their order', () => {
  const cues = [
    cue(0, 'Welcome back everybody'),
    cue(2, 'please subscribe'),
    cue(4, 'The ocean keeps all of our heat'),
    cue(6, 'and it will not give it back'),
    cue(8, 'Thanks'),
    cue(30, 'Ocean', 20),
  ]
  // For 4 seconds a passage grows until it spans at least 3.4. The one from 4 to 8 has both words
  // and is taken first, which shuts out its overlapping neighbours from 2 and 6; the one from 0
  // only touches it and stays. The late cue of 20 seconds exceeds the limit of 8.4.
  const passages = passagesOf(cues, 4, ['ocean', 'give'], 2)
  expect(passages.map(({ start, end, hits }) => [start, end, hits])).toEqual([
    [0, 4, 0],
    [4, 8, 2],
  ])
})

test.each([
  ['Sure: {"pick": 2, "why": "whole"} Bye', { index: 1, why: 'whole' }],
  ['{"pick": 0}', null],
  ['{"pick": 9}', null],
  ['{"pick": 1.5}', null],
  ['none', null],
])('the answer %s picks %j', (answer, pick) => {
  // Picks count from 1, so 2 becomes index 1; 0, a number above 8 and a fraction choose nothing.
  expect(parsePick(answer, 8)).toEqual(pick)
})

test('a clip is called by who speaks in it', () => {
  expect(clipName({ channel: 'Café Été', title: 'x' }, 0)).toBe('clip-1-cafe-ete.mp4')
  expect(clipName({ channel: '', title: '!' }, 1)).toBe('clip-2.mp4')
})

const VTT = 'WEBVTT\n\n00:10.000 --> 00:13.000\nWe all need the sea\n'
const video = (id: string, more = {}) => ({
  url: `https://www.youtube.com/watch?v=${id}`,
  title: id,
  channel: 'Sea',
  duration: 60,
  ...more,
})

test('each place gets a stretch of a video of its own; why others get none is told', async () => {
  const cut: unknown[] = []
  const deps = {
    youtube: async (query: string) => {
      if (query === 'broken') throw new Error('offline')
      return query === 'silent' ? [video('silent1')] : [video('short99', { duration: 2 }), video('speaks1')]
    },
    subtitles: async (url: string) => (url.includes('speaks1') ? VTT : null),
    askText: async () => '{"pick": 1, "why": "ja"}',
    async downloadSection(_: string, stretch: unknown) {
      cut.push(stretch)
      return { path: '/tmp/clip.mp4' }
    },
  } as unknown as CompilationDeps
  const wish = (id: string, ...queries: string[]) => ({ id, line: 'the sea', seconds: 3, queries })
  const { signal } = new AbortController()
  const wishes = [wish('a', 'broken', 'sea'), wish('b', 'sea'), wish('c', 'silent'), wish('d')]
  // Wishes a and b both want the video speaks1, as short99 is shorter than 3 seconds. Only one can
  // have it, and the checks don't fix which.
  const { clips, missing } = await fetchCompilationClips({ wishes }, { deps, signal, onStatus() {} })
  expect(clips).toMatchObject([{ path: '/tmp/clip.mp4', says: 'We all need the sea', why: 'ja' }])
  // The cue runs from 10 to 13 seconds; the lead of 0.6 and the tail of 0.9 make it 9.4 to 13.9.
  expect(cut).toEqual([{ startS: 9.4, endS: 13.9 }])
  expect(missing.slice(-2)).toEqual([
    { wish: 'c', missing: 'silent1: keine Untertitel' },
    { wish: 'd', missing: 'keine Treffer' },
  ])
})
