/*
 * Condenses an analysis record into short German rows of name and text. Each stage is optional: a
 * stage that is absent adds no row, while several that ran and found nothing say so. Rows are
 * collected with texts that may be empty or missing, and one filter at the end drops those. The
 * dialog and the assistant's summary both use the result.
 */
import type { Vdm2Record } from '@/common/analysis'
import { counted, firstOf } from '@/common/basics'
import { deriveEditorialSuggestions } from '@/making/analysis'
import { moment, number } from './forms'
import { peopleWords, thingWords } from './sightings'

const seconds = (value: number) => `${number(value)} s`

/** What only models find that can't come along. */
const WITHOUT_MODEL: Readonly<Record<string, string>> = {
  asr: 'Gesprochenes',
  speakers: 'Sprecher',
  depth: 'Tiefe',
  action: 'Handlungen',
  typography: 'Schriftarten',
}

const CAMERA: Readonly<Record<string, string>> = {
  static: 'steht still',
  handheld: 'aus der Hand',
  'zoom-in': 'fährt heran',
  'zoom-out': 'fährt zurück',
  diagonal: 'schwenkt schräg',
  'pan-left': 'schwenkt nach links',
  'pan-right': 'schwenkt nach rechts',
  'tilt-up': 'schwenkt nach oben',
  'tilt-down': 'schwenkt nach unten',
}
const QUALITY: Readonly<Record<string, string>> = { good: 'gut', fair: 'mittel', poor: 'schwach' }

/** What an analysis found that helps with cutting, in a few lines: name and text. */
export function findingsOf(record: Vdm2Record): [name: string, text: string][] {
  const { media, stages = {}, run } = record
  const rows: [string, string | false | undefined][] = []
  const shots = stages.shots?.shots
  if (shots?.length) {
    // Without a duration of the medium, the end of the last shot serves as the length.
    const length = media?.duration_s ?? shots.at(-1)!.end_s ?? 0
    const starts = firstOf(
      shots.map(({ start_s = 0 }) => moment(start_s)),
      12,
      ' · ',
    )
    rows.push([
      'Schnitte',
      shots.length === 1
        ? 'Keine: eine einzige Einstellung'
        : `${shots.length} Einstellungen, im Mittel ${seconds(length / shots.length)} lang, ab ${starts}`,
    ])
    // A motion that is missing or not in the table yields an empty list, which flatMap drops. The
    // set then names each motion once, in order of first appearance.
    const motions = shots.flatMap(({ camera_motion }) => CAMERA[camera_motion ?? ''] ?? [])
    rows.push(['Kamera', firstOf([...new Set(motions)])])
  }
  const { asr, music, quality, ocr, faces, segment } = stages
  // The full text comes first; if it is blank, the trimmed segments are joined instead.
  const spoken = asr?.text?.trim() || asr?.segments?.map(({ text }) => text?.trim()).join(' ')
  rows.push(['Menschen', peopleWords(stages)], ['Dinge', thingWords(stages)])
  // If the stage ran but there are no words, the row says so; without the stage there is no row.
  if (spoken) rows.push(['Gesprochen', spoken])
  else if (asr) rows.push(['Gesprochen', 'Nichts'])
  if (music) {
    // The key is named only together with a tempo. Loudness is tested by type, so 0 is kept: with
    // nothing but -14.2 the row is "Ton" with "Lautheit -14,2 LUFS".
    const { tempo_bpm: tempo, key, lufs } = music
    const parts = [
      tempo && `${Math.round(tempo)} Schläge in der Minute`,
      tempo && key && `Tonart ${key}`,
      typeof lufs === 'number' && `Lautheit ${number(lufs)} LUFS`,
    ]
    rows.push([tempo ? 'Musik' : 'Ton', parts.filter(Boolean).join(', ')])
  }
  const texts = ocr?.unique_text?.map((one) => (typeof one === 'string' ? one : one.text))
  // Edges of things are read as single letters.
  const isWriting = (text?: string): text is string => /\p{L}{3}|\d{2}/u.test(text ?? '')
  // Needs three letters in a row or two digits: "AB" is dropped, "Exit" and "24" stay. If nothing
  // passes, the row says "Keine".
  if (texts) rows.push(['Schrift im Bild', firstOf(texts.filter(isWriting)) || 'Keine'])
  const people = (faces as { faces?: unknown[] } | undefined)?.faces
  if (people) rows.push(['Gesichter', people.length > 0 ? String(people.length) : 'Keine'])
  const masks = segment?.masks?.length
  if (masks) rows.push(['Ausgeschnitten', `Menschen in ${counted(masks, 'Einstellung', 'Einstellungen')}`])
  // A verdict outside the table gives undefined, and the row falls away at the end.
  if (quality) rows.push(['Bildqualität', QUALITY[quality.verdict ?? '']])
  // Listed by time below. The sort works in place, but on the array that map makes here, so the
  // derived suggestions keep their order.
  const best = deriveEditorialSuggestions(record).thumbnail_candidates.map(({ time_s }) => time_s)
  rows.push([
    'Gute Titelbilder',
    best.length > 0 &&
      `bei ${best
        .sort((a, b) => a - b)
        .map(moment)
        .join(' · ')}`,
  ])
  // Only missing models that the table knows are reported; other warnings are passed over.
  const missing = run?.warnings?.flatMap(({ stage, code }) =>
    code === 'ENOMODEL' && WITHOUT_MODEL[stage!] ? WITHOUT_MODEL[stage!]! : [],
  )
  rows.push(['Nicht untersucht', missing?.length ? `${missing.join(', ')}: Dafür fehlt ein Modell.` : ''])
  return rows.filter((row): row is [string, string] => Boolean(row[1]))
}
