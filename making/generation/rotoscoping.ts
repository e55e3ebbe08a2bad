import { withComma } from '@/common/basics'

const ROUNDING_S = 0.05

/** Why the service that changes films doesn't take one of so many seconds; null when it does, or nobody knows. */
export function unfitToChange(seconds: number): string | null {
  if (!seconds || (seconds > 1 - ROUNDING_S && seconds < 30 + ROUNDING_S)) return null
  return `Runway ändert Filme von 1 bis 30 Sekunden, dieser hat ${withComma(seconds, 1)}. Mach den Clip ${seconds > 30 ? 'kürzer' : 'länger'}.`
}

/** What can stand behind somebody who is cut out of a film. */
export const ROTO_BACKGROUNDS = [
  { id: 'green', label: 'Green Screen', color: '#00ff00', description: 'Fuer Chroma-Key Compositing' },
  { id: 'black', label: 'Schwarz', color: '#000000', description: 'Schwarzer Hintergrund' },
  { id: 'white', label: 'Weiss', color: '#ffffff', description: 'Weisser Hintergrund' },
  { id: 'blur', label: 'Unschaerfe', color: null, description: 'Hintergrund stark weichzeichnen' },
] as const

/** What can be cut out. */
export const ROTO_SUBJECT_PRESETS = [
  { id: 'person', label: 'Person', prompt: 'the person' },
  { id: 'people', label: 'Personen', prompt: 'all people' },
  { id: 'face', label: 'Gesicht', prompt: 'the face and head' },
  { id: 'car', label: 'Auto', prompt: 'the car' },
  { id: 'animal', label: 'Tier', prompt: 'the animal' },
  { id: 'object', label: 'Hauptobjekt', prompt: 'the main foreground object' },
  { id: 'text', label: 'Text/Logo', prompt: 'all text and logos' },
] as const
