import type { ReferenceStyle } from '../records'

/** One line that says what a film follows, and who has described it. */
export function referenceStyleNotice({ kind, engine, writtenBy, styleBible }: ReferenceStyle): string {
  const palette = styleBible?.palette ?? []
  return [
    `${kind === 'image' ? 'Referenzbild' : 'Referenzvideo'}: ${engine.toUpperCase() || '?'}`,
    writtenBy === 'fallback'
      ? 'Ersatz-Bibel (Modell nicht erreichbar)'
      : `Bibel von ${writtenBy || 'unbekannt'}`,
    ...(palette.length > 0 ? [`Palette: ${palette.join(', ')}`] : []),
  ].join(' · ')
}
