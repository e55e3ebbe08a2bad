/**
 * Puts the progress of an analysis into German sentences for the user. The stage of the engine
 * picks its sentence here, and a missing or unknown one gets a general sentence.
 */
const STAGES: Readonly<Record<string, string>> = {
  music: 'Ton und Rhythmus werden gemessen…',
  shots: 'Schnitte werden gesucht…',
  flow: 'Die Bewegung der Kamera wird verfolgt…',
  color: 'Farben werden gemessen…',
  quality: 'Die Schärfe wird gemessen…',
  detect: 'Menschen und Dinge werden gesucht…',
  track: 'Menschen und Dinge werden verfolgt…',
  pose: 'Haltungen werden erkannt…',
  segment: 'Menschen werden ausgeschnitten…',
  asr: 'Gesprochenes wird mitgeschrieben…',
  faces: 'Gesichter werden gesucht…',
  ocr: 'Schrift im Bild wird gelesen…',
  scene: 'Die Einstellungen werden beschrieben…',
}

/** What the engine does right now, for people. */
const stageWords = (stage?: string): string => STAGES[stage ?? ''] ?? 'Das Video wird analysiert…'

/**
 * Counts in steps of 1e9 and rounds to one decimal: 470e6 gives 0,5 GB, and anything below 50e6
 * gives 0 GB.
 */
export const gigabytes = (bytes: number) =>
  `${(bytes / 1e9).toLocaleString('de-DE', { maximumFractionDigits: 1 })} GB`

export function eventWords({
  stage,
  engineStage,
  downloadBytes,
}: {
  stage: string
  engineStage?: string
  downloadBytes?: number
}): string {
  // The engine's stage counts only outside of runtime, and the size only within it; a size of 0
  // reads as mere preparation.
  if (stage !== 'runtime') return stageWords(engineStage)
  return downloadBytes
    ? `Für die Videoanalyse werden einmalig ${gigabytes(downloadBytes)} geladen…`
    : 'Die Analyse wird vorbereitet…'
}
