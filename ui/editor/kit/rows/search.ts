/*
 * Decides whether an inspector section fits a search text. The words come from the section's
 * title, a table of synonyms keyed by that title in lower case, and the strings found in its React
 * elements without rendering them. The search is cut at white space, and each word has to occur
 * somewhere in that text, in whatever order.
 */
import { createContext, isValidElement, type ReactNode } from 'react'

/** The inspector's search text; sections that don't match it hide. */
export const InspectorSearchContext = createContext('')

const MAX_DEPTH = 6

/** Further words by which people look for a section. */
const SECTION_SYNONYMS: Record<string, string> = {
  transform: 'position skalierung größe drehung rotation deckkraft opacity scale bewegung',
  effekte: 'filter effect fx preset unschärfe blur',
  'clip-typ': 'lautheit lufs sprache dialog musik sfx atmo',
  lautstärke: 'ton audio volume pegel pan stumm',
  'ein-/ausblenden': 'ton audio fade',
  'auto-ducking': 'ton audio ducking sprache musik',
  'rauschen entfernen': 'denoise',
  'stimme verbessern': 'sprache deesser',
  equalizer: 'eq klang bass höhen',
  hall: 'reverb',
  echo: 'delay',
  sättigung: 'verzerrung distortion',
  tonhöhe: 'pitch',
  kanäle: 'mono stereo',
  geschwindigkeit: 'speed tempo zeitlupe zeitraffer rückwärts umkehren',
  geschwindigkeitskurve: 'speed tempo zeitlupe zeitraffer ramp rampe',
  geschwindigkeitseffekte: 'flash-zoom glitch whip-blur schockwelle',
  übergang: 'transition schnitt überblendung kreuzblende schwarzblende weißblende wischen schieben',
  einblenden: 'animation',
  ausblenden: 'animation',
  schleife: 'animation loop',
  stabilisierung: 'stabilisieren wackeln',
  'bewegung verfolgen': 'tracking folgen',
  'voice cloning': 'stimme klonen',
  ausrichten: 'align',
  verteilen: 'distribute',
}

type TextProps = { label?: unknown; title?: unknown; placeholder?: unknown; children?: ReactNode }

/** The words that a piece of the screen shows, as far as they can be told without drawing it. */
function collectSearchText(node: ReactNode, depth = 0): string[] {
  if (depth > MAX_DEPTH) return []
  if (typeof node === 'string' || typeof node === 'number') return [String(node)]
  // An array is no level of its own, so lists of rows don't use up MAX_DEPTH.
  if (Array.isArray(node)) return node.flatMap((child) => collectSearchText(child, depth))
  // Null and booleans end here. Of a component only the props are read; text that it makes while
  // rendering is not found.
  if (!isValidElement<TextProps>(node)) return []
  const { label, title, placeholder, children } = node.props
  const own = [label, title, placeholder].filter(
    (text) => typeof text === 'string' || typeof text === 'number',
  )
  return [...own.map(String), ...collectSearchText(children, depth + 1)]
}

export function matchesSearch(search: string, title: ReactNode, content: ReactNode): boolean {
  const name = typeof title === 'string' ? title.toLowerCase() : ''
  // A title without synonyms gives undefined, which join turns into an empty string.
  const text = [name, SECTION_SYNONYMS[name], ...collectSearchText(content)].join(' ').toLowerCase()
  // An empty search splits into one empty word, which every text includes, so the section matches;
  // spaces at either end add such empty words and change nothing.
  return search
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word))
}
