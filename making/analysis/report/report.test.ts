/*
 * Checks the Markdown report, the editing suggestions and the subtitle files through their public
 * functions, with small hand-made records. Most report tests cut one section out of the full
 * document by its title and compare that text, so they also depend on how headings and blank lines
 * are written. The suggestion test runs the same record twice, the second time with limited
 * coverage, to show that unmeasured time yields no claims.
 */
import { expect, test } from 'vitest'
import type { AnalysedShot, Vdm2Record } from '@/common/analysis'
import { buildMarkdownReport, buildTranscriptFile, deriveEditorialSuggestions } from '.'
import { duration, size, timecode } from './forms'

// The same 59.9996 seconds carry into the next minute as a timecode but stay "60.00s" as a
// duration, because the duration chooses its form before it rounds.
test.each([
  [timecode(59.9996), '00:01:00.000'],
  [timecode(3725.5, true), '01:02:05'],
  [timecode(-1), '—'],
  [duration(59.9996), '60.00s'],
  [duration(65.3), '1m 5.3s'],
  [duration(119.97), '2m 0.0s'],
  [size(1_572_864), '1.5 MB'],
  [size(512), '512 B'],
])('%s is written as %s', (written, expected) => expect(written).toBe(expected))

/**
 * Shots last one second and follow each other without a gap: shot 2 runs from 1 to 2.
 */
const shot = (index: number): AnalysedShot => ({ index, start_s: index - 1, end_s: index })
/**
 * The title has to be followed by a blank line to match, which its link in the contents is not.
 * The text then ends at the next second-level heading.
 */
const section = (record: Vdm2Record, title: string) =>
  buildMarkdownReport(record).split(`. ${title}\n\n`).at(-1)!.split('\n\n## ')[0]!

test('a long list shows its first rows and says how many there are', () => {
  const shots = Array.from({ length: 201 }, (_, index) => shot(index + 1))
  const body = section({ stages: { shots: { shots } } }, 'Shot list')
  // Counts only rows that start with a number, so the header and the rule below it do not add to
  // the 200.
  expect(body.match(/^\| \d+ /gm)).toHaveLength(200)
  expect(body).toContain('_Showing the first 200 of 201 shots. The complete set is in `vdm2.json`._')
})

// The cases go from a stage that was not planned, through planned and failed ones, to one that ran
// and found nothing. The last also names the range, since an empty result holds only for the time
// covered.
test.each([
  [{}, '_Not run in this preset._'],
  [{ run: { stagesPlanned: ['ocr'] } }, '_Stage was planned but produced no output._'],
  [
    { run: { warnings: [{ stage: 'ocr', message: 'no reader' }] } },
    '_Not available — ocr failed: no reader_',
  ],
  [{ stages: { ocr: { events: [] } } }, '_No on-screen text was found._'],
  [
    { stages: { ocr: { events: [] } }, run: { stageCoverage: { ocr: { ranges: [[0, 2]] } } } },
    '_Measured only at 00:00:00.000 → 00:00:02.000._\n\n_No on-screen text was found._',
  ],
] as [Vdm2Record, string][])('what is missing says why: %j', (record, note) => {
  expect(section(record, 'On-screen text')).toBe(note)
})

test('the report numbers what it has, and one broken section costs only itself', () => {
  // A number in place of the list of sections makes the music section fail while it is rendered.
  // The record breaks its own type for this, hence the cast.
  const record = {
    run: { cancelled: true },
    stages: { action: { per_shot: [{}] }, music: { tempo_bpm: 90, sections: 5 } },
  } as unknown as Vdm2Record
  const report = buildMarkdownReport(record)
  expect(report).toContain('**This analysis was cancelled before it finished.**')
  expect(report).toContain('Cancelled — this document is partial')
  expect(report).toContain('## 10. On-screen text')
  expect(report).toMatch(/Music & rhythm\n\n_Could not render this section: /)
  expect(report).toContain('1. [Source & run](#1-source-run)')
})

test('text cannot break a table', () => {
  const events = [{ start_s: 0, end_s: 1, text: 'AUF | ZU\nheute' }]
  expect(section({ stages: { ocr: { events } } }, 'On-screen text')).toContain('| AUF \\| ZU heute |')
})

test('suggestions join cuts with beats, and silence with pictures', () => {
  const record: Vdm2Record = {
    media: { duration_s: 9 },
    stages: {
      shots: { shots: [shot(1), { ...shot(2), camera_motion: 'static' }, shot(3)] },
      music: { beats: [0.94, { time: 2.5 }] },
      asr: { segments: [{ start: 0, end: 0.9 }], silence_gaps: [{ start_s: 2, end_s: 4.5 }] },
      ocr: {
        events: [
          { start_s: 3, end_s: 5 },
          { start_s: 1.5, end_s: 4 },
        ],
      },
    },
  }
  const found = deriveEditorialSuggestions(record)
  // The cut at 1 second lies 60 ms from the beat at 0.94. The cut at 2 seconds is 500 ms from its
  // nearest beat and is not suggested.
  expect(found.cut_points).toEqual([
    { time_s: 1, shot: 2, beat_offset_ms: expect.closeTo(60), confidence: expect.closeTo(0.5) },
  ])
  expect(found.b_roll_candidates.map(({ reason }) => reason)).toEqual([
    'keine Sprache · static',
    'keine Sprache',
  ])
  // The two texts overlap and arrive out of order. Together they cover 1.5 to 5, which leaves the
  // time before and after them within the 9 seconds.
  expect(found.caption_safe_regions.map(({ start_s, end_s }) => [start_s, end_s])).toEqual([
    [0, 1.5],
    [5, 9],
  ])
  expect(found.silence_trims[0]!.reason).toBe('2.5s ohne Sprache')

  // Nothing is said of what nobody has heard or read.
  const seen = { ranges: [[0, 2.8]] as [number, number][] }
  // Coverage ends at 2.8, so the shot from 2 to 3 is not fully heard and drops out, as does the
  // free region from 5 to 9.
  const inPart = deriveEditorialSuggestions({ ...record, run: { stageCoverage: { asr: seen, ocr: seen } } })
  expect(inPart.b_roll_candidates.map(({ start_s }) => start_s)).toEqual([1])
  expect(inPart.caption_safe_regions.map(({ start_s, end_s }) => [start_s, end_s])).toEqual([[0, 1.5]])
})

test('speech becomes subtitles in both formats', () => {
  const record = { stages: { asr: { segments: [{ start: 0.5, end: 2, text: ' Guten Tag. ' }] } } }
  // The spaces around the spoken text are trimmed. The default format writes a comma before the
  // milliseconds, while the other writes a point and begins with its header line.
  expect(buildTranscriptFile(record)).toBe('1\n00:00:00,500 --> 00:00:02,000\nGuten Tag.\n')
  expect(buildTranscriptFile(record, 'vtt')).toBe('WEBVTT\n\n1\n00:00:00.500 --> 00:00:02.000\nGuten Tag.\n')
  // A record without speech gives an empty string, not a file with no entries.
  expect(buildTranscriptFile({})).toBe('')
})
