/*
 * Checks the German rows made from analysis records, and the form in which the assistant gets
 * them. Each case gives a small record and the exact set of rows expected, so a row too many fails
 * as well as a missing one. The last test runs the same shots through knowledgeOf.
 */
import { expect, test } from 'vitest'
import type { Vdm2Record } from '@/common/analysis'
import { findingsOf } from './findings'
import { knowledgeOf } from './knowledge'

/**
 * Lasting 20 and 60 seconds, these give a mean of 40,0 s over the film's 80. Both tests use them.
 */
const shots = [
  { start_s: 0, end_s: 20, camera_motion: 'static' },
  { start_s: 20, end_s: 80, camera_motion: 'pan-left' },
]

// The expected values pin down joining, too: people on the left at 0–4 and 5–7.5 seconds become
// one span up to 0:07,5, while the one on the right from second 62 is listed apart as 1:02,0.
test.each<[string, Vdm2Record, object]>([
  [
    'a cut film',
    { media: { duration_s: 80 }, stages: { shots: { shots }, quality: { verdict: 'fair' } } },
    {
      Schnitte: '2 Einstellungen, im Mittel 40,0 s lang, ab 0:00,0 · 0:20,0',
      Kamera: 'steht still, schwenkt nach links',
      Bildqualität: 'mittel',
      'Gute Titelbilder': 'bei 0:10,0',
    },
  ],
  [
    'a sharp talk, which is as good everywhere',
    {
      stages: {
        quality: {
          verdict: 'good',
          per_frame: Array.from({ length: 100 }, (_, time_s) => ({ time_s, score: time_s === 3 ? 0.9 : 1 })),
        },
      },
    },
    { Bildqualität: 'gut', 'Gute Titelbilder': 'bei 0:10,0 · 0:30,0 · 0:50,0 · 1:10,0 · 1:30,0' },
  ],
  [
    'speech without a model, and sound without a beat',
    {
      run: {
        warnings: [
          { stage: 'asr', code: 'ENOMODEL' },
          { stage: 'depth', code: 'ENOMODEL' },
        ],
      },
      stages: { music: { lufs: -14.2 }, ocr: { unique_text: [] } },
    },
    {
      Ton: 'Lautheit -14,2 LUFS',
      'Schrift im Bild': 'Keine',
      'Nicht untersucht': 'Gesprochenes, Tiefe: Dafür fehlt ein Modell.',
    },
  ],
  [
    'people and things',
    {
      stages: {
        detect: { per_frame: [{ objects: [{ label: 'person' }, { label: 'person' }, { label: 'car' }] }] },
        track: {
          tracks: [
            { label: 'person', first_s: 0, last_s: 4, bbox_norm: [0.1, 0, 0.3, 1] },
            { label: 'person', first_s: 5, last_s: 7.5, bbox_norm: [0, 0, 0.4, 1] },
            { label: 'person', first_s: 62, last_s: 63, bbox_norm: [0.7, 0, 0.9, 1] },
            { label: 'car', first_s: 1, last_s: 2, bbox_norm: [0.4, 0, 0.6, 1] },
          ],
        },
        segment: { masks: [{ shot: 1 }] },
      },
    },
    {
      Menschen: 'bis zu 2 zugleich: links 0:00,0–0:07,5 · rechts 1:02,0–1:03,0',
      Dinge: 'Auto in der Mitte 0:01,0–0:02,0',
      Ausgeschnitten: 'Menschen in 1 Einstellung',
    },
  ],
  ['an analysis that was stopped at once', { run: { cancelled: true } }, {}],
])('says of %s what helps with cutting', (_, record, rows) => {
  // As an object the rows lose their order, so only names and texts are compared.
  expect(Object.fromEntries(findingsOf(record))).toEqual(rows)
})

// The shot that starts at 0 gives no scene time, as there is no cut at the beginning; only 20
// remains.
test('the assistant reads the same, with the cuts and what is said', () => {
  const asr = { segments: [{ start: 1, end: 2, text: 'Guten Tag.' }] }
  expect(knowledgeOf({ stages: { shots: { shots }, asr } })).toEqual({
    summary: expect.stringContaining('Gesprochen: Guten Tag.'),
    sceneTimes: [20],
    transcriptSegments: asr.segments,
  })
})
