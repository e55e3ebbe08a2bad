import type { HTMLAttributes } from 'react'
import { cx } from '../classes'
import { iconGlyphName } from './names'

interface IconProps extends Omit<HTMLAttributes<HTMLSpanElement>, 'children'> {
  /** An icon id of the application or a glyph name of the icon font. */
  name?: string | null
  /** Pixels, or a length of the style sheet. */
  size?: number | string
  filled?: boolean
  strokeWidth?: number
}

function strokeWeight(strokeWidth?: number): number {
  if (!strokeWidth) return 300
  return Math.min(700, Math.max(100, Math.round(strokeWidth * 200)))
}

export function Icon({ name, size = 18, filled = false, strokeWidth, className, style, ...rest }: IconProps) {
  const length = typeof size === 'number' ? `${size}px` : size
  return (
    <span
      aria-hidden="true"
      className={cx('icon', filled && 'fill', className)}
      style={{
        fontSize: length,
        width: length,
        height: length,
        fontVariationSettings: `'FILL' ${filled ? 1 : 0}, 'wght' ${strokeWeight(strokeWidth)}`,
        ...style,
      }}
      {...rest}
    >
      {iconGlyphName(name)}
    </span>
  )
}
