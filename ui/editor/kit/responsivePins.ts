type AnchorX = 'left' | 'center' | 'right'
type AnchorY = 'top' | 'center' | 'bottom'

interface ResponsivePin {
  anchorX: AnchorX
  anchorY: AnchorY
  pin: string
  label: string
}

const pin = (anchorX: AnchorX, anchorY: AnchorY, id: string, label: string): ResponsivePin => ({
  anchorX,
  anchorY,
  pin: id,
  label,
})

/** Row by row. */
export const RESPONSIVE_PINS: readonly ResponsivePin[] = [
  pin('left', 'top', 'topLeft', 'Oben links'),
  pin('center', 'top', 'topCenter', 'Oben mittig'),
  pin('right', 'top', 'topRight', 'Oben rechts'),
  pin('left', 'center', 'middleLeft', 'Mitte links'),
  pin('center', 'center', 'center', 'Mitte'),
  pin('right', 'center', 'middleRight', 'Mitte rechts'),
  pin('left', 'bottom', 'bottomLeft', 'Unten links'),
  pin('center', 'bottom', 'bottomCenter', 'Unten mittig'),
  pin('right', 'bottom', 'bottomRight', 'Unten rechts'),
]
