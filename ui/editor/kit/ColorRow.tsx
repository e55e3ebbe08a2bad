import { useRef, useState } from 'react'
import { ColorSwatchRow } from './ColorSwatchRow'
import { HsvColorPicker } from './pickers/HsvColorPicker'

interface ColorRowProps {
  label: string
  color: string
  onChange: (hex: string) => void
  /** Percent; without it the row has no opacity. */
  opacity?: number
  onOpacityChange?: (percent: number) => void
}

/** A colour with its value, and a picker that opens under it. */
export function ColorRow({ label, color, onChange, opacity, onOpacityChange }: ColorRowProps) {
  const [isOpen, setOpen] = useState(false)
  // A press on the swatch closes the picker before the click comes.
  const wasOpen = useRef<boolean | null>(null)
  const remember = () => {
    wasOpen.current = isOpen
  }
  const toggle = () => {
    setOpen(!(wasOpen.current ?? isOpen))
    wasOpen.current = null
  }
  return (
    <div onPointerDownCapture={remember}>
      <ColorSwatchRow
        label={label}
        color={color}
        onColorChange={onChange}
        opacity={opacity}
        onOpacityChange={onOpacityChange}
        onSwatchClick={toggle}
      >
        {isOpen && (
          <HsvColorPicker
            color={color}
            opacity={opacity}
            onColorChange={onChange}
            onOpacityChange={onOpacityChange}
            onClose={() => setOpen(false)}
          />
        )}
      </ColorSwatchRow>
    </div>
  )
}
