import { cx } from '@/ui/shell/kit'

export type KeyGlyphKind = 'linear' | 'bezier' | 'hold' | 'roving'

/** Outlines in a square of 11 by 11: a diamond, an hourglass, a square and a disc. */
const OUTLINES: Readonly<Record<KeyGlyphKind, string>> = {
  linear: 'M5.5.75 10.25 5.5 5.5 10.25.75 5.5Z',
  bezier: 'M1.25 1.25H9.75L7 5.5 9.75 9.75H1.25L4 5.5Z',
  hold: 'M1.75 1.75H9.25V9.25H1.75Z',
  roving: 'M5.5 2A3.5 3.5 0 1 1 5.5 9 3.5 3.5 0 1 1 5.5 2Z',
}

interface KeyframeGlyphProps {
  kind: KeyGlyphKind
  selected?: boolean
  hollow?: boolean
  size?: number
}

/** Its shape tells how the value moves around the key. */
export const KeyframeGlyph = ({ kind, selected = false, hollow = false, size = 11 }: KeyframeGlyphProps) => (
  <svg width={size} height={size} viewBox="0 0 11 11" aria-hidden="true" className="block">
    <path
      d={OUTLINES[kind] ?? OUTLINES.linear}
      className={cx(
        hollow ? 'fill-none stroke-muted' : 'stroke-surface',
        !hollow && (selected ? 'fill-accent' : 'fill-muted'),
      )}
    />
  </svg>
)
