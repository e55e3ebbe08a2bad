import { HEX6_PATTERN } from './hexColor'

interface ColorInputProps {
  label: string
  color: string | undefined
  /** The browser's chooser knows whole values alone. */
  fallback?: string
  onChange: (color: string) => void
}

/** A small swatch that opens the browser's own chooser. */
export const ColorInput = ({ label, color, fallback = '#ffffff', onChange }: ColorInputProps) => (
  <input
    type="color"
    aria-label={label}
    title={label}
    value={color && HEX6_PATTERN.test(color) ? color.toLowerCase() : fallback}
    onChange={({ target }) => onChange(target.value)}
    className="size-6 shrink-0 cursor-pointer rounded border border-line bg-transparent p-0"
  />
)
