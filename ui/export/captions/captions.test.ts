import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { readCaptions } from '@/common/captions'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { captionFileText, subtitleText } from '.'
import { captionCues, hasCaptions, sccTimecode, withoutCaptions } from './cues'
import { buildMccText, cea708CaptionBytes } from './mcc'
import { captionModeOf, captionWishOf } from './modes'
import { buildSccText, sccRows } from './scc'

const timeline = (...clips: Partial<TimelineClip>[]): TimelineTrack[] => [
  {
    id: 't',
    name: 'T',
    type: 'text',
    clips: clips.map((clip) => ({ type: 'text', ...clip })) as TimelineClip[],
  },
]
const cue = (text: string, rest = {}) => ({ id: 'c', startTime: 1, endTime: 3, text, ...rest })
const linesOf = (scc: string) => scc.split('\n').filter((line) => line.includes('\t'))

test('subtitles list the texts by time, whatever field holds them', () => {
  const tracks = timeline(
    { start: 1.001, duration: 360_000, title: 'zwei', props: { text: '' } },
    { start: 0, duration: 2.5, text: 'eins', title: 'Titel 1' },
    { start: 5, duration: 1, title: '' },
    { start: 6, duration: 1, title: 'nur beim Schneiden', guideLayer: true },
  )
  expect(captionFileText('srt', tracks)).toBe(
    '1\n00:00:00,000 --> 00:00:02,500\neins\n\n2\n00:00:01,000 --> 100:00:01,000\nzwei\n\n',
  )
  expect(captionFileText('vtt', tracks)).toMatch(/^WEBVTT\n\n00:00:00\.000 --> 00:00:02\.500\neins\n\n/)
  expect(captionFileText('vtt', tracks, 30, { startSec: 2, endSec: 4 })).toBe(
    'WEBVTT\n\n00:00:00.000 --> 00:00:00.500\neins\n\n00:00:00.000 --> 00:00:02.000\nzwei\n\n',
  )
  expect(captionFileText('srt', timeline({ type: 'video', title: 'Film' }))).toBeNull()
  expect(captionFileText('srt', [{ ...tracks[0]!, hidden: true }])).toBeNull()
})

test('a title whose words come one by one is no caption, and a caption stays one without that', () => {
  const title = { id: 't', start: 0, duration: 2, text: 'Titel', props: { wordTimes: [0, 0.3] } }
  const said = { id: 'x', start: 3, duration: 2, text: 'Gesagt', isCaption: true, props: { wordTimes: null } }
  expect(hasCaptions(timeline(title))).toBe(false)
  expect(captionCues(timeline(title, said)).map(({ text }) => text)).toEqual(['Gesagt'])
  expect(withoutCaptions(timeline(title, said))[0]!.clips.map(({ disabled }) => disabled)).toEqual([
    undefined,
    true,
  ])
})

test('a text is whole in a caption file, whatever was typed', () => {
  const text = 'Ich <3 dich\n\n& du?\n'
  const file = captionFileText('vtt', timeline({ start: 0, duration: 2, text }))!
  expect(readCaptions(file)).toEqual([{ start: 0, end: 2, text: 'Ich <3 dich\n& du?' }])
})

test('a word in angle brackets is there when viewers switch the captions of a film on', () => {
  const input = subtitleText(timeline({ start: 0, duration: 2, text: '<lacht> Na <3!' }))!
  const packed = execFileSync('ffmpeg', ['-v', 'error', '-i', '-', '-c:s', 'mov_text', '-f', 'ismv', '-'], {
    input,
  })
  expect(`${packed}`.replaceAll('\u200b', '')).toContain('<lacht> Na <3!')
})

test('line 21 gets the bytes of a caption frame by frame', () => {
  expect(buildSccText([cue('Hallo')])).toBe(
    [
      'Scenarist_SCC V1.0',
      '00:00:01:00\t9420 94ae',
      '00:00:01:01\t94e0 c861',
      '00:00:01:02\tecec',
      '00:00:01:03\tef80',
      '00:00:01:04\t942f',
      '00:00:03:00\t942c\n',
    ].join('\n\n'),
  )
  const rolling = buildSccText([cue('Hallo', { style: 'rollup', row: 3 })])
  expect(rolling).toContain('9425')
  expect(rolling).toContain('9240')
  expect(rolling).not.toContain('942f')
})

test('line 21 writes what its seven bits can hold, in up to four rows', () => {
  expect(linesOf(buildSccText([cue('Größe')]))).toEqual(linesOf(buildSccText([cue('Grosse')])))
  const said = 'Am Abend zieht der Fischer sein Netz aus dem Wasser, und es ist leer.'
  const rows = ['Am Abend zieht der Fischer sein', 'Netz aus dem Wasser, und es ist', 'leer.']
  expect(sccRows(said)).toEqual({ rows, left: '' })
  expect(sccRows(`${said} ${said}`).left).toContain('ist leer.')
  // The last of them stands in the lowest row.
  const written = buildSccText([cue(said)])
  for (const preamble of ['13e0', '9440', '94e0']) expect(written.split(preamble).length).toBe(2)
})

test('digital captions open a window of their size', () => {
  const events = buildMccText([cue('Hi')])
    .split('\n')
    .slice(13)
  expect(events).toEqual(['00:00:01:00\tFC982064a000a501800c4869038901', '00:00:03:00\tFC8a01'])
  expect(buildMccText([], 29.97)).toMatch(/Time Code Rate=29\.97\n$/)
  expect(cea708CaptionBytes(cue('a\nb\n\t'))).toEqual([
    ...[0x98, 0x20, 0x64, 0xa0, 0x02, 0xa5, 0x01, 0x80, 0x0c],
    ...[0x61, 0x0d, 0x62, 0x0d, 0x20, 0x03],
  ])
})

test('a caption on a frame keeps that frame', () => {
  const frames = Array.from({ length: 90 }, (_, frame) => Number(sccTimecode(frame / 30, 30).slice(-2)))
  expect(frames).toEqual(frames.map((_, frame) => frame % 30))
})

test('a project remembers every choice of captions', () => {
  for (const inPicture of [true, false])
    for (const inside of [true, false])
      for (const beside of [null, 'srt', 'vtt', 'scc', 'mcc'] as const) {
        const wish = { inPicture, inside, beside }
        expect(captionWishOf(captionModeOf(wish))).toEqual(wish)
      }
  expect(captionWishOf(undefined)).toEqual({ inPicture: true, inside: false, beside: null })
})
