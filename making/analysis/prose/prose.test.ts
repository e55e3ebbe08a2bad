/*
 * Checks the report from outside, through buildProseReport: small hand-made records go in, and the
 * wording of one section or of the whole text is compared. Several tests share the record film and
 * widen or strip it with spreads, which leaves the original as it is for the next one. Sentences
 * are asserted literally, so a change of wording in a section has to be carried over here.
 */
import { expect, test } from 'vitest'
import type { Vdm2Record } from '@/common/analysis'
import { buildProseReport } from '.'

/**
 * Gives the text between a title and the next one, or undefined if the title is absent. For the
 * last section the text runs on through the format line.
 */
const section = (record: Vdm2Record, title: string) =>
  buildProseReport(record).split(`**${title}**\n\n`)[1]?.split('\n\n**')[0]

test('what was not measured is said so, and the last line names the wording', () => {
  // With only a frame size known, three of the optional sections fall out: sound, picture and the
  // differing stretches. Frame and Background is optional too but stays, because width and height
  // are there.
  const report = buildProseReport({ media: { video: { width: 1080, height: 1920 } }, run: {} })
  const titles = [...report.matchAll(/^\*\*(.+)\*\*$/gm)].map(([, title]) => title)
  expect(titles).toEqual([
    'Transcript',
    'Concept',
    'Hook',
    'Frame and Background',
    'Look and Grade',
    'Typography and On-Screen Text',
    'Motion, Transitions and Pacing',
    'Shot-by-Shot Breakdown',
    'Editing Notes',
  ])
  expect(report).toContain('**Hook**\n\nNot measured.')
  expect(report).toContain('The video is 1080 x 1920 (9:16, vertical).')
  expect(report).toContain('so the subject of the clip is not established.')
  expect(report).toMatch(/\n\nanalysis-format: vdm2-prose-v3\n$/)
  // The cast takes null past the type, to reach the answer for a missing record.
  expect(buildProseReport(null as never)).toMatch(/^No record was supplied\.\n\nanalysis-format/)
})

test('a broken stage costs only its sections', () => {
  // Beats should be a list; calling map on the number 5 throws inside the sound section. The error
  // text must then stand there although the section is optional.
  const report = buildProseReport({ stages: { music: { tempo_bpm: 90, beats: 5 } } } as never)
  expect(report).toContain('**Music and Sound**\n\nThis section could not be built: ')
  expect(report).toContain('**Editing Notes**')
})

test('bars leave a band of the picture', () => {
  // 1080 less two bars of 140 leaves 800, and 800 / 1080 is 74%. Without bars at the sides the
  // width stays 1920.
  const bars = { letterboxed: true, top_px: 140, bottom_px: 140, visible_aspect: 2.4 }
  expect(
    section(
      { media: { video: { width: 1920, height: 1080 } }, stages: { color: { bars } } },
      'Frame and Background',
    ),
  ).toContain(
    "it sits in a band across the middle, 1920 px wide and 800 px tall, about 74% of the frame's height. A bar above and a bar below, 140 px and 140 px, leaving a visible aspect of 2.40.",
  )
})

test.each([
  [45, 'tempo      not measured (no beat grid was tracked on this audio)', false],
  [96.4, 'tempo      96 BPM, 2 beats tracked', true],
])('a tempo of %s', (tempo_bpm, line, hasBeats) => {
  const body = section({ stages: { music: { tempo_bpm, beats: [0.5, 1.12] } } }, 'Music and Sound')!
  expect(body).toContain(line)
  expect(body.includes('first beats 0.50s, 1.12s')).toBe(hasBeats)
})

test('writing tells where it stands, whether it moves, and what is said meanwhile', () => {
  // The shift moves the box to the right by that many pixels and starts the event as many seconds
  // later. The end stays at 3, so a merged text still stands from 1 to 3.
  const event = (text: string, y: number, shift = 0) => ({
    text,
    start_s: 1 + shift,
    end_s: 3,
    bbox: [100 + shift, y, 300 + shift, y + 40] as [number, number, number, number],
  })
  // Both readings of a text share a key and lie close together, so they merge into one group: OBEN
  // drifts by 3 px and UNTEN by 2 px.
  const events = [event('OBEN', 40), event('OBEN', 40, 3), event('UNTEN', 600), event('UNTEN', 600, 2)]
  const body = section(
    {
      media: { duration_s: 10, video: { width: 1280, height: 720 } },
      stages: {
        ocr: { events, per_frame: [1, 2, 3, 4] },
        asr: { segments: [{ start: 0, end: 4, text: 'Hallo Welt' }] },
      },
    },
    'Typography and On-Screen Text',
  )!
  // The positions are box centres: 60 of 720 is 8% down, 620 of 720 is 86% down, and 200 of 1280
  // is 16% across.
  expect(body).toContain('  8% down   "OBEN" [1] at 16% across\n  86% down   "UNTEN" [2]')
  expect(body).toContain('motion     travels 3 px across the frame')
  // The 2 px of UNTEN do not count as movement, while the 3 px of OBEN above do.
  expect(body).toContain('(it does not move; and')
  expect(body).toContain('speech     "Hallo Welt" is spoken while it is up')
  // Both texts stand over the same words, so the second one refers back instead of quoting them
  // again.
  expect(body).toContain('speech     same as TEXT 1')
  expect(body).toContain('Writing on screen for less than about 2.5s can fall')
})

/**
 * The shots last 1, 9 and 2 seconds, which gives a mean of 4 and a median of 2. The gaps are
 * needed by the tests: shot 2 has no caption, shot 3 no colour, and there are no transitions,
 * faces or writing.
 */
const film: Vdm2Record = {
  media: { duration_s: 12 },
  stages: {
    shots: {
      shots: [
        { index: 1, start_s: 0, end_s: 1, camera_motion: 'static' },
        { index: 2, start_s: 1, end_s: 10 },
        { index: 3, start_s: 10, end_s: 12 },
      ],
    },
    flow: {
      per_shot: [
        { shot: 1, camera_motion: 'static' },
        { shot: 2, camera_motion: 'pan-left' },
        { shot: 3, camera_motion: 'static' },
      ],
    },
    color: {
      per_shot: [
        { shot: 1, brightness: 25 },
        { shot: 2, brightness: 50, warmth: -0.4 },
      ],
    },
    scene: {
      per_shot: [
        { shot: 1, start_s: 0, end_s: 1, caption: 'The image shows a harbour at night. Boats lie there.' },
        { shot: 3, start_s: 10, end_s: 12, caption: 'A dog' },
      ],
    },
    asr: {
      word_count: 3,
      segments: [{ start: 4, end: 6, text: 'Da ist er.' }],
      silence_gaps: [{ start_s: 7, end_s: 9 }],
    },
  },
}

test('a film is told shot by shot, with what differs', () => {
  // The caption's own opening words and its second sentence are gone, and the next picture is
  // dated by the start of its shot, 10 seconds in.
  expect(section(film, 'Concept')).toContain(
    '- The picture shows a harbour at night.\n- By 0:10 it shows a dog.',
  )
  // The only segment starts at 4.
  expect(section(film, 'Hook')).toContain('- Nothing is said until 0:04.')
  expect(section(film, 'Motion, Transitions and Pacing')).toContain(
    '- Camera motion runs static (2), pan-left (1).\n- Shot 1 runs 0:00 to 0:01, 1.0s, camera static.',
  )
  expect(section(film, 'Motion, Transitions and Pacing')).toContain(
    '- There are 2 cut boundaries, at 0:01, 0:10.\n- The mean shot runs 4.0s, median shot 2.00s, longest 9.0s and shortest 1.0s.',
  )
  // Brightness 50 reads as luma 119 and not as half of 255, so the conversion is not a plain
  // share. The shot holds speech from 4 to 6 and a pause from 7 to 9, and speech is what is told.
  expect(section(film, 'Shot-by-Shot Breakdown')).toContain(
    'Shot 2 (0:01-0:10): camera pan-left, luma 119 of 255, moderately cool, speech.',
  )
  // The whole section is compared, so an additional sentence fails too. Shot 3, at half the
  // average, must not be named as short.
  expect(section(film, 'Stretches That Differ from the Rest')).toBe(
    'Shot 1 is 1.00s, well under the 4.00s average.' +
      ' Shot 2 runs 9.00s against a 4.00s average, holding far longer than the rest.' +
      ' Shot 2 is the only pan-left in the clip.' +
      ' Brightness is not even across the clip: it runs 59 to 119 luma out of 255.',
  )
})

test('what was measured of transitions and faces is told', () => {
  // The first shot's "start" is no boundary, so three shots give two: a cut at 1 second and a
  // dissolve at 10.
  const shots = film.stages!.shots!.shots!.map((shot, at) => ({
    ...shot,
    transition: ['start', 'cut', 'dissolve'][at]!,
  }))
  // The box runs from 0.1 to 0.35 of the height, which makes the 25% below.
  const faces = { faces: [{ first_s: 0, last_s: 1, bbox_norm: [0.4, 0.1, 0.6, 0.35] }] }
  const track = { tracks: [{ label: 'person', first_s: 0, last_s: 1, hits: 3 }] }
  const measured = { ...film, stages: { ...film.stages, shots: { shots }, faces, track } } as Vdm2Record
  expect(section(measured, 'Motion, Transitions and Pacing')).toContain(
    'By type, the boundaries are 1 hard cut, 1 dissolve (0:10).',
  )
  expect(section(measured, 'What Is In The Picture')).toContain(
    '1 face was found, the largest 25% of frame height.',
  )
  // No section may go on calling these unmeasured, the closing notes included, where the same
  // words stand in lower case.
  expect(buildProseReport(measured)).not.toMatch(/transition type|Transition type|Face boxes were not/)
  expect(buildProseReport(film)).toMatch(/Transition type was not measured/)
})

test('what nobody listened for or read is not told as missing', () => {
  // Takes the transcription out of a copy of the stages, as if nobody had listened.
  const { asr: _, ...stages } = film.stages!
  const report = (record: Vdm2Record) => buildProseReport(record)
  // The phrases that claim an absence, with either case of the first letter.
  const absent = /[Nn]othing is said|[Nn]o writing|[Nn]o on-screen|[Nn]o speech/
  expect(report({ ...film, stages })).not.toMatch(absent)
  expect(section({ ...film, stages }, 'Hook')).toContain('Whether anything is said over it was not measured.')
  // An empty list is different from a missing stage: here somebody listened and read, and found
  // nothing, so the absence may be told.
  const measured = { ...film, stages: { ...stages, asr: { segments: [] }, ocr: { events: [] } } }
  expect(section(measured, 'Concept')).toContain('Nothing is said anywhere in this video.')
  expect(section(measured, 'Hook')).toContain('No writing appears in the first two seconds.')
  // Only seconds 3 to 5 of 12 were covered, so neither the opening nor the whole film may be
  // called silent or free of writing.
  const later: [number, number][] = [[3, 5]]
  const ranges = { asr: { ranges: later }, ocr: { ranges: later } }
  expect(report({ ...measured, run: { stageCoverage: ranges } })).not.toMatch(absent)
  // Without an audio track silence is certain, even though the transcription is missing.
  const silent = { ...film, media: { ...film.media, has_audio: false }, stages }
  expect(section(silent, 'Concept')).toContain('Nothing is said anywhere in this video.')
})

test('one take has no rhythm to describe', () => {
  // A single shot has no boundaries and nothing to be compared with, so the optional section of
  // differing stretches falls out and the helper gives undefined.
  const record = { media: { duration_s: 7.2 }, stages: { shots: { shots: [{ start_s: 0, end_s: 7.2 }] } } }
  expect(section(record, 'Motion, Transitions and Pacing')).toContain(
    '- The clip is one continuous take of 7.2 seconds.',
  )
  expect(section(record, 'Stretches That Differ from the Rest')).toBeUndefined()
})

test('a concert with thousands of shots and texts is told in seconds, while its window waits', () => {
  // Each shot has a text of its own for the same 4 seconds, so the texts cannot merge into a few
  // groups and the neighbours of a shot only touch it.
  const spans = Array.from({ length: 2000 }, (_, i) => ({ index: i + 1, start_s: 4 * i, end_s: 4 * i + 4 }))
  const events = spans.map(({ index, ...span }) => ({ ...span, text: `Lied ${index}` }))
  const began = performance.now()
  const told = section({ stages: { shots: { shots: spans }, ocr: { events } } }, 'Shot-by-Shot Breakdown')
  expect(told).toContain('writing in frame, not established as added: "Lied 1999"')
  // shownForms keeps the merged groups for each record, so the comparing of 2000 events with the
  // groups found before happens once and not again at each call.
  expect(performance.now() - began).toBeLessThan(8000)
})
