import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readCaptions } from '@/common/captions'
import { withNestsOpen } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { captionFileText, captionFileWarnings, subtitlesOf } from '.'
import { complianceQuestion } from './compliance'
import { captionCues, hasCaptions, withoutCaptions } from './cues'
import { sccRows } from './line21Text'
import { buildMccText } from './mcc'
import { captionModeOf, captionWishOf } from './modes'

const timeline = (...clips: Partial<TimelineClip>[]): TimelineTrack[] => [
  {
    id: 't',
    name: 'T',
    type: 'text',
    clips: clips.map((clip) => ({ type: 'text', ...clip })) as TimelineClip[],
  },
]

test('subtitles list the texts by time, whatever field holds them', () => {
  const tracks = timeline(
    { start: 1.001, duration: 360_000, title: 'zwei', props: { text: '' } },
    { start: 0, duration: 2.5, props: { text: 'eins' }, title: 'Titel 1' },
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

test('captions that were written within a scene are in the files of the film, at their times there', () => {
  const scene = [
    track('film', [clip('shot', 0, 6)]),
    ...timeline({ id: 'cap_1', start: 1, duration: 2, title: 'Ja' }),
  ]
  const shown = clip('scene', 10, 2.5, { type: 'precomp', compositionId: 'scene' })
  const film = project([track('main', [shown])])
  const compositions = [...film.compositions, { ...film.compositions[0]!, id: 'scene', tracks: scene }]
  const { tracks } = withNestsOpen({ ...film, compositions })
  expect(captionCues(tracks)).toEqual([{ start: 11, end: 12.5, text: 'Ja' }])
  expect(hasCaptions(withoutCaptions(tracks))).toBe(false)
})

test('no line of a file ends after the next one has begun', () => {
  const lines = Array.from({ length: 200 }, (_, i) => ({
    start: 7 + i * 0.1,
    // As it comes of cuts: the same moment, summed up in another way.
    duration: 7.1 + i * 0.1 - (7 + i * 0.1) + 1e-12,
    props: { text: `${i}` },
  }))
  const read = readCaptions(captionFileText('srt', timeline(...lines))!)
  expect(read.filter(({ end }, i) => end > (read[i + 1]?.start ?? end))).toEqual([])
})

test('a title whose words come one by one is no caption, and a caption stays one without that', () => {
  const title = { id: 't', start: 0, duration: 2, props: { text: 'Titel', wordTimes: [0, 0.3] } }
  const said = { id: 'x', start: 3, duration: 2, isCaption: true, props: { text: 'Gesagt', wordTimes: null } }
  expect(hasCaptions(timeline(title))).toBe(false)
  expect(captionCues(timeline(title, said)).map(({ text }) => text)).toEqual(['Gesagt'])
  expect(withoutCaptions(timeline(title, said))[0]!.clips.map(({ disabled }) => disabled)).toEqual([
    undefined,
    true,
  ])
})

test('a text is whole in a caption file, whatever was typed', () => {
  const text = 'Ich <3 dich\n\n& du?\n'
  const file = captionFileText('vtt', timeline({ start: 0, duration: 2, props: { text } }))!
  expect(readCaptions(file)).toEqual([{ start: 0, end: 2, text: 'Ich <3 dich\n& du?' }])
})

test('a word in angle brackets is there when viewers switch the captions of a film on', () => {
  const input = subtitlesOf(timeline({ start: 0, duration: 2, props: { text: '<lacht> Na <3!' } }))[0]!.text
  const packed = execFileSync('ffmpeg', ['-v', 'error', '-i', '-', '-c:s', 'mov_text', '-f', 'ismv', '-'], {
    input,
  })
  expect(`${packed}`.replaceAll('\u200b', '')).toContain('<lacht> Na <3!')
})

test('captions to switch on come in time after an hour without any, and after one that stays for an hour', () => {
  const { text: input } = subtitlesOf(
    timeline(
      { start: 3600, duration: 2, props: { text: 'eins' } },
      { start: 3602, duration: 3600, props: { text: 'zwei' } },
      { start: 7202, duration: 2, props: { text: 'drei' } },
    ),
  )[0]!
  const folder = mkdtempSync(join(tmpdir(), 'captions-'))
  const film = join(folder, 'film.mp4')
  execFileSync('ffmpeg', ['-v', 'error', '-i', '-', '-c:s', 'mov_text', film], { input })
  const seen = `${execFileSync('ffmpeg', ['-v', 'error', '-i', film, '-f', 'srt', '-'])}`
  rmSync(folder, { recursive: true })
  const found = readCaptions(seen).filter(({ text }) => text !== '\u200b')
  expect(found.map(({ start, text }) => [Math.round(start), text])).toEqual([
    [3600, 'eins'],
    [3602, 'zwei'],
    [5402, 'zwei'],
    [7202, 'drei'],
  ])
})

/** What FFmpeg finds in a caption file: start and end in seconds, and the words. */
function seenByFfmpeg(format: string, input: string): [number, number, string][] {
  const srt = execFileSync('ffmpeg', ['-v', 'error', '-f', format, '-i', '-', '-f', 'srt', '-'], { input })
  return `${srt}`
    .replace(/<[^>]+>|\{\\an\d\}|\\(?=[{}])/g, '')
    .trim()
    .split(/\n\n(?=\d+\n)/)
    .map((entry) => {
      const [, times = '', ...lines] = entry.split('\n')
      const [start = 0, end = 0] = times.split(' --> ').map((time) => {
        const [hours = 0, minutes = 0, seconds = 0] = time.replace(',', '.').split(':').map(Number)
        return (hours * 60 + minutes) * 60 + seconds
      })
      return [start, end, lines.join(' ').replace(/\s+/g, ' ')]
    })
}

const spoken: [number, number, string][] = [
  [3, 5.5, 'Größe "Komm!" - und *lacht* {er}~'],
  [5.5, 8, 'Am Abend zieht der Fischer sein Netz aus dem Wasser ♪'],
  [8, 10.5, 'Am Abend zieht der Fischer sein Netz aus dem Wasser, und es ist'],
  [12, 13, 'Kurz'],
  [13.5, 15, 'Was nachkommt, wird schon vorher geladen'],
  [3700, 3701, 'Ende'],
]

test.each([
  ['srt', 'srt', 25],
  ['vtt', 'webvtt', 25],
  ...[23.976, 25, 29.97, 59.94].flatMap((fps) => [
    ['scc', 'scc', fps] as const,
    ['mcc', 'mcc', fps] as const,
  ]),
] as const)('another program finds each caption of a %s file at its time', (format, name, fps) => {
  const clips = spoken.map(([start, end, text]) => ({ start, duration: end - start, props: { text } }))
  const seen = seenByFfmpeg(name, captionFileText(format, timeline(...clips), fps)!)
  expect(seen.map(([, , text]) => text)).toEqual(spoken.map(([, , text]) => text))
  for (const [i, [start, end]] of seen.entries()) {
    expect(Math.abs(start - spoken[i]![0]), `start of ${i}`).toBeLessThan(0.06)
    expect(Math.abs(end - spoken[i]![1]), `end of ${i}`).toBeLessThan(0.06)
  }
})

test('line 21 writes likenesses of what it lacks, in up to four rows, and says what has none', () => {
  expect(sccRows('„Na“ – cœur … 5 €').rows).toEqual(['"Na" - coeur ... 5 EUR'])
  const said = 'Am Abend zieht der Fischer sein Netz aus dem Wasser, und es ist leer.'
  const rows = ['Am Abend zieht der Fischer sein', 'Netz aus dem Wasser, und es ist', 'leer.']
  expect(sccRows(said)).toEqual({ rows, left: '' })
  expect(sccRows(`${said} ${said}`).left).toContain('ist leer.')
  for (const format of ['scc', 'mcc'] as const)
    expect(
      captionFileWarnings(format, timeline({ start: 0, duration: 2, props: { text: 'Łódź 你好' } })),
    ).toEqual([`Diese Zeichen gibt es in ${format.toUpperCase()}-Dateien nicht, dort steht „?“: Ł 你 好`])
})

test('digital captions travel in packets whose sums are right, with a likeness of each letter', () => {
  const lines = buildMccText([{ id: 'c', startTime: 1, endTime: 3, text: 'Ǧı' }], 30)
    .split('\n')
    .slice(13)
  const packets = lines.map((line) => Buffer.from(line.split('\t')[1]!, 'hex'))
  const sum = (bytes: Uint8Array) => bytes.reduce((total, byte) => total + byte, 0) & 255
  for (const packet of packets) {
    expect([packet[2], packet[5]]).toEqual([packet.length - 4, packet.length - 4])
    expect(sum(packet.subarray(3, -1))).toBe(0)
    expect(sum(packet.subarray(0, -1))).toBe(packet.at(-1))
  }
  const service = packets.flatMap((packet) => {
    const groups = Array.from({ length: packet[11]! & 31 }, (_, i) => packet.subarray(12 + i * 3, 15 + i * 3))
    const block = groups.filter(([kind]) => kind! >= 0xfe).flatMap((group) => [...group.subarray(1)])
    return block.length ? block.slice(2, 2 + (block[1]! & 31)) : []
  })
  expect(Buffer.from(service).toString('hex')).toBe('98004a00602909800c473f89018c01')
})

test('on television the words of two who speak at once are both seen, each as long as it is there', () => {
  const tracks = timeline(
    { start: 1, duration: 4, props: { text: 'Guten Abend' } },
    { start: 3, duration: 4, props: { text: 'Eine Frage' } },
  )
  const seen = seenByFfmpeg('scc', captionFileText('scc', tracks, 25)!)
  expect(seen.map(([start, end, text]) => [Math.round(start), Math.round(end), text])).toEqual([
    [1, 3, 'Guten Abend'],
    [3, 5, 'Guten Abend Eine Frage'],
    [5, 7, 'Eine Frage'],
  ])
})

test.each<[string, (text: string) => Partial<TimelineClip>]>([
  ['from a file', (text) => ({ captionData: { text } })],
  ['of the program', (text) => ({ isCaption: true, props: { text } })],
])('before captions %s leave for television, those that it would refuse are named', (_, said) => {
  const long = 'Diese einzige Zeile ist viel länger, als Fernseher sie zeigen.'
  const tracks = timeline(
    { start: 1, duration: 3, ...said(long) },
    { start: 10, duration: 0.4, ...said('Na\nja') },
    { start: 12, duration: 3, ...said(`${long} ${long} ${long}`) },
    { start: 14, duration: 3, ...said('Halt!') },
  )
  const question = (format: 'srt' | 'scc' | 'mcc', from: number) =>
    complianceQuestion({ tracks, fps: 25 }, format, { startSec: from, endSec: 20 })
  expect(question('scc', 5)?.split('\n\n')).toEqual([
    'Fernsehsender lehnen SCC-Dateien mit solchen Untertiteln oft ab:',
    '00:00:10:00 „Na ja“: zu kurz zu sehen',
    `00:00:12:00 „${long} ${long} ${long}“: zu viele Zeilen`,
    // Both are seen there, one below the other.
    `00:00:14:00 „${long} ${long} ${long} Halt!“: zu viele Zeilen`,
    'Trotzdem exportieren?',
  ])
  expect(question('mcc', 5)).not.toContain('zu viele Zeilen')
  expect([question('scc', 17.5), question('srt', 0), complianceQuestion({ tracks, fps: 25 }, null)]).toEqual([
    null,
    null,
    null,
  ])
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
