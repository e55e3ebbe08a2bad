import { type AppliedStyle, finiteOr } from '@/common/graphics'

/** Soft edges end a little beyond where they should. */
const MARGIN = 4

/** How far a style is drawn beyond its layer, in the layer's pixels. */
export function styleReach({ style, params }: AppliedStyle): number {
  const length = (name: string) => Math.max(0, finiteOr(params[name], 0))
  const size = length('size')
  switch (style) {
    case 'dropShadow':
      return length('distance') + size + size * Math.min(1, length('spread') / 100)
    case 'outerGlow':
      return size
    case 'stroke':
      return params.position === 'outside' ? size : params.position === 'center' ? size / 2 : 0
    case 'bevelEmboss':
      return params.style === 'outer' ? size : 0
    default:
      return 0
  }
}

export const maxStyleReach = (styles: readonly AppliedStyle[]): number =>
  Math.max(0, ...styles.map(styleReach))

/** Pixels of the drawn picture that styles need on each side. */
export function stylePadding(styles: readonly AppliedStyle[], scale: number): number {
  const reach = maxStyleReach(styles)
  return reach > 0 ? reach * scale + MARGIN : 0
}
