import { useRef, useState } from 'react'
import { ColorSwatchRow, type ColorSwatchRowProps } from './ColorSwatchRow'
import { HsvColorPicker } from './pickers/HsvColorPicker'

interface ColorRowProps extends Pick<ColorSwatchRowProps, 'label' | 'color' | 'opacity' | 'onOpacityChange'> {
  onChange: (hex: string) => void
  /** Hears when the picker opens and closes; what it changes in between belongs together. */
  onPicker?: (isOpen: boolean) => void
}

/** A colour with its value, and a picker that opens under it. */
export function ColorRow({ label, color, onChange, opacity, onOpacityChange, onPicker }: ColorRowProps) {
  const [isOpen, setShown] = useState(false)
  const setOpen = (next: boolean) => {
    if (next !== isOpen) onPicker?.(next)
    setShown(next)
  }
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
