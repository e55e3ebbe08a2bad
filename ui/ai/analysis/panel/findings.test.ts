import { expect, test } from 'vitest'
import type { Vdm2Record } from '@/common/analysis'
import { findingsOf } from './findings'

const shots = [
  { start_s: 0, end_s: 20, camera_motion: 'static' },
  { start_s: 20, end_s: 80, camera_motion: 'pan-left' },
]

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
    'speech without a model, and sound without a beat',
    {
      run: { warnings: [{ stage: 'asr', code: 'ENOMODEL' }] },
      stages: { music: { lufs: -14.2 }, ocr: { unique_text: [] } },
    },
    {
      Gesprochen: 'Nicht untersucht: Dafür ist kein Sprachmodell eingerichtet.',
      Ton: 'Lautheit -14,2 LUFS',
      'Schrift im Bild': 'Keine',
    },
  ],
  ['an analysis that was stopped at once', { run: { cancelled: true } }, {}],
])('says of %s what helps with cutting', (_, record, rows) => {
  expect(Object.fromEntries(findingsOf(record))).toEqual(rows)
})
