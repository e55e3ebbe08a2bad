/**
 * Holds the categories that the stock panels offer, written as short rows and turned into objects.
 * The id tells categories apart in code, the label is what the user reads, and the query is what
 * is sent to the service, in English even under a German label.
 */
export interface StockCategory {
  id: string
  label: string
  /** Without one, the service's own list or the user's favourites. */
  query?: string
}

/**
 * A row of two leaves the query undefined, which marks a category without search words.
 */
const categories = (rows: readonly [id: string, label: string, query?: string][]): StockCategory[] =>
  rows.map(([id, label, query]) => ({ id, label, query }))

/**
 * The id 'trending' is also the popular value of VIDEO_SOURCE, whose find compares the query with
 * it. Change them together, or the word would be searched for as plain text.
 */
export const STOCK_VIDEO_CATEGORIES = categories([
  ['favorites', 'Favoriten'],
  ['trending', 'Angesagt'],
  ['greenscreen', 'Greenscreen', 'green screen chroma key'],
  ['background', 'Hintergrund', 'background loop abstract'],
  ['intro', 'Intro & Ende', 'intro outro logo reveal'],
  ['nature', 'Natur', 'nature landscape'],
  ['business', 'Business', 'business office'],
  ['technology', 'Technologie', 'technology digital'],
  ['people', 'Menschen', 'people lifestyle'],
  ['travel', 'Reisen', 'travel adventure'],
  ['food', 'Essen', 'food cooking'],
  ['sports', 'Sport', 'sports fitness'],
  ['abstract', 'Abstrakt', 'abstract motion'],
  ['city', 'Stadt', 'city urban'],
])

/**
 * 'curated' is tied to IMAGE_SOURCE in the same way.
 */
export const STOCK_IMAGE_CATEGORIES = categories([
  ['favorites', 'Favoriten'],
  ['curated', 'Kuratiert'],
  ['nature', 'Natur', 'nature landscape'],
  ['backgrounds', 'Hintergründe', 'background texture'],
  ['business', 'Business', 'business office'],
  ['technology', 'Technologie', 'technology computer'],
  ['people', 'Menschen', 'people portrait'],
  ['food', 'Essen', 'food cooking'],
  ['travel', 'Reisen', 'travel destination'],
  ['architecture', 'Architektur', 'architecture building'],
  ['animals', 'Tiere', 'animals wildlife'],
])

/**
 * Shared with the audio panel, which compares the chosen category with it to show the own sounds
 * alone.
 */
export const LOCAL_SFX_CATEGORY = 'sfx-local'

export const STOCK_AUDIO_CATEGORIES = categories([
  [LOCAL_SFX_CATEGORY, 'Soundeffekte'],
  ['favorites', 'Favoriten'],
  ['whoosh', 'Whoosh', 'whoosh swoosh'],
  ['impact', 'Impact', 'impact hit punch'],
  ['transition', 'Transition', 'transition sweep'],
  ['ui', 'UI', 'ui click button notification'],
  ['nature', 'Natur', 'nature ambient birds water'],
  ['city', 'Stadt', 'city urban traffic'],
  ['music', 'Musik', 'music loop beat'],
  ['voice', 'Stimme', 'voice human speaking'],
  ['cartoon', 'Cartoon', 'cartoon funny comic'],
  ['horror', 'Horror', 'horror scary dark'],
])
