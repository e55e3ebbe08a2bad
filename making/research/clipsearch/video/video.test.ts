/*
 * Checks the video helpers on small made-up inputs, without network or real files. The earlier
 * cases call pure functions; the last one runs fetchSection with faked downloads and watches how
 * many run at once and which candidates fall back to the whole video.
 */
import { expect, test, vi } from 'vitest'
import type { SearchDeps } from '../deps/types'
import { sessionFor } from '../session'
import type { ClipCandidate } from '../types'
import { chooseSection } from './choose'
import { fetchSection, withRoom } from './fetch'
import { momentFrames } from './moment'
import { fromOwnShow, sameVideoTitle } from './ownShows'
import { youtubeId } from './results'
import { parseVtt } from './subtitles'

const cue = (start: number, text: string) => ({ start, end: start + 2, text })
const words = { queryWords: ['tower'], topicWords: ['paris', 'night'] }
const seen = { atS: 98, shows: 'a tower', fits: 9, frames: 18 }

test.each([
  ['nothing is known', {}, [10, 14], '10 %'],
  ['it is played most', { heatmap: [{ start_time: 40, end_time: 50, value: 1 }] }, [43, 47], 'meistgesehen'],
  [
    'it is said',
    { cues: [cue(5, 'Paris'), cue(20, 'the tower'), cue(60, 'a tower')], words },
    [20, 24],
    'Untertitel',
  ],
  ['it was seen', { seen, cues: [cue(5, 'tower')], words }, [96, 100], 'gesehen'],
])('where %s', (_, known, [startS, endS], how) => {
  expect(chooseSection({ duration: 100, seconds: 4, ...known })).toMatchObject({ startS, endS, how })
})

test('rolling captions are read once', () => {
  const block = (start: number, ...lines: string[]) =>
    `00:0${start}.000 --> 00:0${start + 1}.500\n${lines.join('\n')}`
  // A line holding one space keeps its block together, since only empty lines part blocks. The
  // last block says nothing new and so gives no cue.
  const vtt = [
    'WEBVTT',
    block(1, 'hello'),
    block(2, 'hello', '<c>world</c>'),
    block(3, 'world', 'again'),
    block(6, ' ', 'later'),
    block(7, 'later', ' '),
  ].join('\n\n')
  // The replacement puts hours in front, as in `00:00:01.000`, so the longer form of a time is
  // read here.
  expect(parseVtt(vtt.replaceAll('00:0', '00:00:0'))).toMatchObject([
    { start: 1, end: 2.5, text: 'hello' },
    { start: 2, text: 'world' },
    { start: 3, text: 'again' },
    { start: 6, text: 'later' },
  ])
})

test('preview pictures from all over a video, without its ends', () => {
  // The ends left out are frames 0 to 3 and 96 to 99.
  const board = { count: 100, cols: 5, rows: 4, intervalS: 2, sheets: ['a', 'b', 'c', 'd', 'e'] }
  const frames = momentFrames(board)
  expect(frames).toHaveLength(18)
  expect([frames[0], frames.at(-1)]).toEqual([
    { n: 1, atS: 8, sheet: 0, cell: 4 },
    { n: 18, atS: 190, sheet: 4, cell: 15 },
  ])
  expect(momentFrames({ ...board, count: 2 })).toHaveLength(1)
  expect(withRoom({ startS: 1, endS: 5 }, 7)).toEqual({ startS: 0, endS: 7 })
})

test('the user’s own video is known by its title, and its channel in the titles of others', () => {
  const own = { titles: ['My Trip To Rome 2024.mp4'], channels: new Set(['ada travels']) }
  const video = (title: string, channel = '') => ({ title, channel }) as ClipCandidate
  expect(sameVideoTitle('Rome trip', own.titles[0]!)).toBe(false)
  // The hits come by title, by channel and by the channel's name inside a title, in that order.
  const found = [
    video('my trip to rome'),
    video('Rome', 'Ada Travels'),
    video('Ada travels, day 2'),
    video('Rome trip'),
  ]
  expect(found.map((one) => fromOwnShow(one, own))).toEqual([true, true, true, false])
})

// The id is well formed in every row, so the last two fail by path and by host alone.
test.each([
  ['https://www.youtube.com/watch?v=abcdefghi_1&t=3', 'abcdefghi_1'],
  ['https://youtu.be/abcdefghi_1', 'abcdefghi_1'],
  ['https://m.youtube.com/shorts/abcdefghi_1', 'abcdefghi_1'],
  ['https://www.youtube.com/channel/abcdefghi_1', null],
  ['https://elsewhere.example/watch?v=abcdefghi_1', null],
])('%s names %s', (link, id) => {
  expect(youtubeId(link)).toBe(id)
})

test('many inserts load a few pieces at a time, and no long film in place of one', async () => {
  // One counter for both kinds of download, so the limit below holds for pieces and whole videos
  // together.
  const running = { now: 0, most: 0 }
  const takingTime = async () => {
    running.most = Math.max(running.most, ++running.now)
    await new Promise((done) => setTimeout(done, 5))
    running.now--
    // This must not be noted as a refusal, or no whole video would be tried after it.
    throw new Error('ffmpeg exited with code 8')
  }
  const downloadWhole = vi.fn(takingTime)
  const deps = {
    session: sessionFor('/project', {}),
    // Links ending in `long` last 10800 s, far over the 600 s up to which a whole video is loaded.
    videoInfo: async (link: string) => ({ duration: link.endsWith('long') ? 10_800 : 60 }),
    downloadSection: takingTime,
    downloadWhole,
    // Needed for the fallback: without cutSection no whole video is tried.
    cutSection: async () => ({ id: 'a', url: null }),
  } as unknown as SearchDeps
  const candidates = Array.from({ length: 12 }, (_, i) => ({
    url: `https://site/${i}${i % 2 ? 'long' : ''}`,
    source: 'YouTube',
  }))
  const all = candidates.map((one) => fetchSection({ seconds: 3 } as never, one as ClipCandidate, deps))
  for (const { status } of await Promise.allSettled(all)) expect(status).toBe('rejected')
  expect(running.most).toBeLessThanOrEqual(3)
  // Half of the 12 are short, and each of those tries the whole video once after its piece fails.
  expect(downloadWhole).toHaveBeenCalledTimes(6)
  expect(downloadWhole).toHaveBeenCalledWith('https://site/0', { longestS: 600 }, undefined)
})
