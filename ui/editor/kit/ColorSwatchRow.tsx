import type { ReactNode } from 'react'
import { InlineNumberField, PlainButton, useTypedText } from '@/ui/shell/kit'
import { parseHexColor, showHexColor } from './hexColor'

export const CHECKERBOARD =
  'repeating-conic-gradient(var(--color-surface-3) 0 25%, var(--color-muted) 0 50%) 0 0 / 12px 12px'

interface HexFieldProps {
  color: string | null | undefined
  onChange: (hex: string) => void
  label?: string
}

/** Commits a colour when it is left; anything else gives the last colour back. */
export function HexField({ color, onChange, label = 'Farbwert' }: HexFieldProps) {
  const field = useTypedText(showHexColor(color), (text) => {
    const hex = parseHexColor(text)
    if (hex && hex !== color?.toLowerCase()) onChange(hex)
  })
  return (
    <input
      {...field}
      aria-label={label}
      spellCheck={false}
      className="h-7 w-[70px] shrink-0 rounded-md border border-line bg-surface-2 px-1.5 font-mono text-[11px]"
    />
  )
}

export interface ColorSwatchRowProps {
  label: string
  color: string
  onColorChange: (hex: string) => void
  /** Percent; without it the row has no opacity field. */
  opacity?: number
  onOpacityChange?: (percent: number) => void
  onSwatchClick?: () => void
  children?: ReactNode
}

export const ColorSwatchRow = ({
  label,
  color,
  onColorChange,
  opacity,
  onOpacityChange,
  onSwatchClick,
  children,
}: ColorSwatchRowProps) => (
  <div className="relative">
    <div className="flex h-8 items-center gap-2">
      <span title={label} className="min-w-0 flex-1 truncate text-muted text-xs">
        {label}
      </span>
      <PlainButton
        label={label}
        onClick={onSwatchClick}
        style={{ background: CHECKERBOARD }}
        className="size-6 shrink-0 overflow-hidden rounded-md border border-line"
      >
        <span className="block size-full" style={{ background: color, opacity: (opacity ?? 100) / 100 }} />
      </PlainButton>
      <HexField color={color} onChange={onColorChange} label={`${label}: Farbwert`} />
      {opacity !== undefined && (
        <InlineNumberField
          value={opacity}
          unit="%"
          min={0}
          max={100}
          onChange={(value) => onOpacityChange?.(Math.min(100, Math.max(0, Math.round(value))))}
        />
      )}
    </div>
    {children}
  </div>
)
