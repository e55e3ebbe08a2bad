const STAGES: Record<string, string> = {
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

export const stageWords = (stage?: string) => STAGES[stage ?? ''] ?? 'Das Video wird analysiert…'

export const gigabytes = (bytes: number) =>
  `${(bytes / 1e9).toLocaleString('de-DE', { maximumFractionDigits: 1 })} GB`
