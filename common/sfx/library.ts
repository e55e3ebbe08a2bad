export interface SfxEntry {
  id: string
  nameDe: string
  category: 'whoosh' | 'impact' | 'transition' | 'ui'
  /** In the folder of sounds beside the pages. */
  file: string
  /** Seconds. */
  duration: number
  /** Seconds from the file's start to its loudest moment, which placing puts on the wanted time. */
  peakS: number
  peakDb: number
  /** The loudest 50 ms. */
  loudestWindowDb: number
}

type Row = [
  id: string,
  nameDe: string,
  category: SfxEntry['category'],
  duration: number,
  peakS: number,
  peakDb: number,
  loudestWindowDb: number,
]

const ROWS: readonly Row[] = [
  ['whoosh', 'Whoosh', 'whoosh', 0.7, 0.31, -2.7, -14],
  ['whoosh-long', 'Whoosh lang', 'whoosh', 1.4, 0.85, -2.8, -14],
  ['swoosh', 'Swoosh', 'whoosh', 0.45, 0.13, -3.3, -14],
  ['swish', 'Swish', 'whoosh', 0.25, 0.13, -3.8, -14],
  ['impact', 'Impact', 'impact', 0.8, 0.01, -8.3, -14.4],
  ['boom', 'Boom', 'impact', 1.6, 0.01, -10.5, -14.1],
  ['riser', 'Riser', 'transition', 2, 1.97, -9.2, -14.2],
  ['glitch', 'Glitch', 'transition', 0.4, 0.05, -5.7, -14.3],
  ['camera-shutter', 'Kamera-Auslöser', 'ui', 0.35, 0.01, -2.8, -20.8],
  ['pop', 'Pop', 'ui', 0.15, 0.01, -6.8, -14.3],
  ['click', 'Klick', 'ui', 0.06, 0.01, -6, -24.3],
  ['light-leak-shimmer', 'Lichtschimmer', 'transition', 1, 0.33, -3.1, -14],
]

/** The editor's own sounds; `scripts/sounds.mjs` makes their files. */
export const SFX_LIBRARY: readonly SfxEntry[] = ROWS.map(
  ([id, nameDe, category, duration, peakS, peakDb, loudestWindowDb]) => ({
    id,
    nameDe,
    category,
    file: `${id}.wav`,
    duration,
    peakS,
    peakDb,
    loudestWindowDb,
  }),
)

const byId = new Map(SFX_LIBRARY.map((entry) => [entry.id, entry]))

export const getSfxById = (id: unknown): SfxEntry | null =>
  (typeof id === 'string' && byId.get(id.trim().toLowerCase())) || null

export const sfxMediaId = (id: string) => `sfx_media_${id}`
export const sfxClipIdFor = (clipId: string) => `sfx_${clipId}`

/** Clip volume in percent. */
export const sfxGainToVolume = (gainDb: unknown): number =>
  typeof gainDb === 'number' && Number.isFinite(gainDb) ? Math.round(1000 * 10 ** (gainDb / 20)) / 10 : 100
