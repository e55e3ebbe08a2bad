import type { Vdm2Record } from '@/common/analysis'
import { deriveEditorialSuggestions } from '@/making/analysis'

const number = (value: number, digits = 1) =>
  value.toLocaleString('de-DE', { minimumFractionDigits: digits, maximumFractionDigits: digits })
const seconds = (value: number) => `${number(value)} s`

function moment(value: number): string {
  const tenths = Math.round(value * 10)
  const rest = number((tenths % 600) / 10).padStart(4, '0')
  return `${Math.floor(tenths / 600)}:${rest}`
}

const MOST = 12

function listOf(texts: readonly string[], separator = ', '): string {
  const more = texts.length - MOST
  return texts.slice(0, MOST).join(separator) + (more > 0 ? ` … und ${more} weitere` : '')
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
    const length = media?.duration_s ?? shots.at(-1)!.end_s ?? 0
    const starts = listOf(
      shots.map(({ start_s = 0 }) => moment(start_s)),
      ' · ',
    )
    rows.push([
      'Schnitte',
      shots.length === 1
        ? 'Keine: eine einzige Einstellung'
        : `${shots.length} Einstellungen, im Mittel ${seconds(length / shots.length)} lang, ab ${starts}`,
    ])
    const motions = shots.flatMap(({ camera_motion }) => CAMERA[camera_motion ?? ''] ?? [])
    rows.push(['Kamera', listOf([...new Set(motions)])])
  }
  const { asr, music, quality, ocr, faces } = stages
  const spoken = asr?.text?.trim() || asr?.segments?.map(({ text }) => text?.trim()).join(' ')
  const hasNoModel = run?.warnings?.some(({ stage, code }) => stage === 'asr' && code === 'ENOMODEL')
  if (spoken) rows.push(['Gesprochen', spoken])
  else if (hasNoModel)
    rows.push(['Gesprochen', 'Nicht untersucht: Dafür ist kein Sprachmodell eingerichtet.'])
  else if (asr) rows.push(['Gesprochen', 'Nichts'])
  if (music) {
    const { tempo_bpm: tempo, key, lufs } = music
    const parts = [
      tempo && `${Math.round(tempo)} Schläge in der Minute`,
      tempo && key && `Tonart ${key}`,
      typeof lufs === 'number' && `Lautheit ${number(lufs)} LUFS`,
    ]
    rows.push([tempo ? 'Musik' : 'Ton', parts.filter(Boolean).join(', ')])
  }
  const texts = ocr?.unique_text?.map((one) => (typeof one === 'string' ? one : one.text))
  if (texts) rows.push(['Schrift im Bild', listOf(texts.filter((text) => text !== undefined)) || 'Keine'])
  const people = (faces as { faces?: unknown[] } | undefined)?.faces
  if (people) rows.push(['Gesichter', people.length > 0 ? String(people.length) : 'Keine'])
  if (quality) rows.push(['Bildqualität', QUALITY[quality.verdict ?? '']])
  const best = deriveEditorialSuggestions(record).thumbnail_candidates.map(({ time_s }) => time_s)
  rows.push([
    'Gute Titelbilder',
    best.length > 0 &&
      `bei ${best
        .sort((a, b) => a - b)
        .map(moment)
        .join(' · ')}`,
  ])
  return rows.filter((row): row is [string, string] => Boolean(row[1]))
}
